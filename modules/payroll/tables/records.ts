/** Records of the tables of settings. The columns are sent in this order. The practice server uses them, too. */
import {
  bool,
  type Column,
  day,
  defineFullRecord,
  defineListRow,
  dword,
  mapColumn,
  nested,
  text,
  withRights,
} from "#records";

/** A column whose value is an object with a member for each subkey. Writing keeps subkeys that the object lacks. */
export const makeValuesBySubkeyColumn = <T>(path: string, column: Column<T>): Column<Record<string, T>> => ({
  sent: true,
  has: (tree) => tree.IsSubkeyExist(path),
  read(tree) {
    const entriesTree = tree.getSubkeyOrEmpty(path);
    const entryNames = entriesTree.listSubkeyNames(false);
    return Object.fromEntries(entryNames.map((name) => [name, column.read(entriesTree.ObtainSubkey(name), name)]));
  },
  write(tree, map, server) {
    const entriesTree = tree.GainSubkey(path);
    for (const [name, value] of Object.entries(map ?? {})) column.write(entriesTree.GainSubkey(name), value, server);
  },
});

// ---- periods ----

const periodColumns = {
  stName: text("Name"),
  /** Day of the month. `lastDayOfMonthCode` and higher numbers stand for the last day. */
  stSettlementDay: dword("Settlement Day"),
  _stLastSettlementDay: day("_Last Settlement Day"),
};
export const lastDayOfMonthCode = 29;

export class CPartPayRollPrd extends defineListRow(periodColumns) {}
export class CPayRollPrd extends withRights(defineFullRecord(periodColumns), {
  Basic: "#hr.pr.period.basic.",
  Cust: "#hr.pr.period.cust.",
}) {}

// ---- social-security rule sets ----

const ruleSetColumns = { stName: text("Name"), nCity: dword("City"), stDesc: text("Desc") };
const formulaColumns = { stFormula: text("Formula"), stRemarks: text("Remarks") };

export class CPartPayRollSosec extends defineListRow(ruleSetColumns) {}
export class CPayRollSosec extends withRights(
  defineFullRecord({ ...ruleSetColumns, iRules: makeValuesBySubkeyColumn("Rules", nested("", formulaColumns)) }),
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

// ---- formula sets for salaries ----

const formulaSetColumns = { stName: text("Name"), stDesc: text("Desc") };
/** A bit for each month. Editors may also set an array of such bits. */
const activeMonthsColumn = mapColumn(
  dword("Active Months"),
  (bits): number | number[] => bits,
  (bits) => [bits].flat().reduce((all, bit) => all | bit, 0),
);
const payRuleColumns = {
  stFormula: text("Formula"),
  nActiveMonths: activeMonthsColumn,
  bHideFromReview: bool("Hide from review"),
  stRemarks: text("Remarks"),
};
const FormulaSetRecord = defineFullRecord({
  ...formulaSetColumns,
  stNetPayFormula: text("Net Pay Formula"),
  stRemitFormula: text("Remit Formula"),
  iSalaryStructure: makeValuesBySubkeyColumn("Salary Structure", nested("", { stRemarks: text("Remarks") })),
  iRules: makeValuesBySubkeyColumn("Rules", nested("", payRuleColumns)),
});

export class CPartSsob extends defineListRow(formulaSetColumns) {}
export class CPayRollSsob extends withRights(FormulaSetRecord, {
  Basic: "#hr.pr.ssob.basic.",
  Further: "#hr.pr.ssob.further.",
  Cust: "#hr.pr.ssob.cust.",
}) {
  /** Returns the salary items with their remarks. */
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
