/** Evaluation periods and department targets, in the order of the wire. The practice server uses them too. */
import { mapColumn, day, dword, fullRecord, key, nested, rows, text, withRights } from "#records";
import { period, span, target } from "./rows.ts";

// ---- evaluation periods ----

const fullPeriod = fullRecord({
  ...period,
  iEmployeePePrdDef: nested("Employee", {
    /** Who came back to the company after this day has no mid-term evaluation. */
    stCutoffday: day("Cut off day"),
    iPlan: nested("Plan", span),
    iMidterm: nested("Midterm", span),
    iFinal: nested("Final", span),
  }),
  i360PePrdDef: nested("360", span),
  iDptPePrdDef: nested("Dpt", span),
});
export class CPePrd extends withRights(fullPeriod, {
  PePrdBasic: "#hr.pe.period.basic.",
  PePrdCust: "#hr.pe.period.cust.",
}) {}

// ---- department targets ----

/** Each level opens a band of ten points; the server says where. */
const criteriaLevels = mapColumn(
  rows("Criteria", [key(), text("Desc"), dword("_Floor")], "index"),
  (levels) => levels,
  // the eleventh level is "0010"
  (levels) =>
    levels.map(([, description, floor], index): (typeof levels)[number] => [`00${index}`, description, floor]),
);

export const scoreBand = (floor: number): string => `${floor}-${floor + 9}`;

export class CDptPeTarget extends withRights(fullRecord({ ...target, gCriteria: criteriaLevels }), {
  Basic: "#hr.pe.dpttarget.basic.",
  Cust: "#hr.pe.dpttarget.cust.",
}) {
  GetCriteriaLevel(): [level: number, description: string, band: string][] {
    return this.gCriteria
      .map(([, description, floor], index): [number, string, string] => [index + 1, description, scoreBand(floor)])
      .filter(Boolean);
  }
}
