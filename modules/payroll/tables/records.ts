/** What the tables of settings hold, in the order of the wire. The practice server uses them too. */
import { mapColumn, bool, type Column, day, dword, fullRecord, listRow, nested, text, withRights } from "#records";

/** One subkey a name. What is no longer in the map stays in the tree. */
export const byName = <T>(path: string, column: Column<T>): Column<Record<string, T>> => ({
  sent: true,
  has: (tree) => tree.IsSubkeyExist(path),
  read(tree) {
    const below = tree.ObtainSubkeyIfExist(path);
    const names = below.GetAllSubkeys(false);
    return Object.fromEntries(names.map((name) => [name, column.read(below.ObtainSubkey(name), name)]));
  },
  write(tree, map, server) {
    const below = tree.GainSubkey(path);
    for (const [name, value] of Object.entries(map ?? {})) column.write(below.GainSubkey(name), value, server);
  },
});

// ---- periods ----

const period = {
  stName: text("Name"),
  /** A day of the month; from `endOfMonth` on it is the last. */
  stSettlementDay: dword("Settlement Day"),
  _stLastSettlementDay: day("_Last Settlement Day"),
};
export const endOfMonth = 29;

export class CPartPayRollPrd extends listRow(period) {}
export class CPayRollPrd extends withRights(fullRecord(period), {
  Basic: "#hr.pr.period.basic.",
  Cust: "#hr.pr.period.cust.",
}) {}

// ---- social-security rule sets ----

const ruleSet = { stName: text("Name"), nCity: dword("City"), stDesc: text("Desc") };
const formula = { stFormula: text("Formula"), stRemarks: text("Remarks") };

export class CPartPayRollSosec extends listRow(ruleSet) {}
export class CPayRollSosec extends withRights(
  fullRecord({ ...ruleSet, iRules: byName("Rules", nested("", formula)) }),
  {
    Basic: "#hr.pr.sosec.basic.",
    Further: "#hr.pr.sosec.further.",
    Cust: "#hr.pr.sosec.cust.",
  },
) {
  GetRules(): [name: string, formula: string, remarks: string][] {
    return Object.entries(this.iRules).map(([name, { stFormula, stRemarks }]) => [name, stFormula, stRemarks]);
  }
}

// ---- salary sets of books ----

const books = { stName: text("Name"), stDesc: text("Desc") };
/** A bit a month. An editor may hand over a list of them. */
const months = mapColumn(
  dword("Active Months"),
  (bits): number | number[] => bits,
  (bits) => [bits].flat().reduce((all, bit) => all | bit, 0),
);
const payRule = {
  stFormula: text("Formula"),
  nActiveMonths: months,
  bHideFromReview: bool("Hide from review"),
  stRemarks: text("Remarks"),
};
const wholeBooks = fullRecord({
  ...books,
  stNetPayFormula: text("Net Pay Formula"),
  stRemitFormula: text("Remit Formula"),
  iSalaryStructure: byName("Salary Structure", nested("", { stRemarks: text("Remarks") })),
  iRules: byName("Rules", nested("", payRule)),
});

export class CPartSsob extends listRow(books) {}
export class CPayRollSsob extends withRights(wholeBooks, {
  Basic: "#hr.pr.ssob.basic.",
  Further: "#hr.pr.ssob.further.",
  Cust: "#hr.pr.ssob.cust.",
}) {
  GetSalaryStructure(): [item: string, remarks: string][] {
    return Object.entries(this.iSalaryStructure).map(([item, { stRemarks }]) => [item, stRemarks]);
  }
  GetRules(): [name: string, formula: string, months: number | number[], isHidden: boolean, remarks: string][] {
    return Object.entries(this.iRules).map(([name, rule]) => [
      name,
      rule.stFormula,
      rule.nActiveMonths,
      rule.bHideFromReview,
      rule.stRemarks,
    ]);
  }
}
