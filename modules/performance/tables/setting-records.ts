/** Records of evaluation periods and department targets. The practice server uses them, too. */
import { day, defineFullRecord, dword, key, mapColumn, nested, rows, text, withRights } from "#records";
import { dateRangeColumns, periodColumns, targetColumns } from "./list-rows.ts";

// ---- evaluation periods ----

const PeriodRecordBase = defineFullRecord({
  ...periodColumns,
  iEmployeePePrdDef: nested("Employee", {
    /** Employees who were hired after this day have no mid-term evaluation. */
    stCutoffday: day("Cut off day"),
    iPlan: nested("Plan", dateRangeColumns),
    iMidterm: nested("Midterm", dateRangeColumns),
    iFinal: nested("Final", dateRangeColumns),
  }),
  i360PePrdDef: nested("360", dateRangeColumns),
  iDptPePrdDef: nested("Dpt", dateRangeColumns),
});
export class CPePrd extends withRights(PeriodRecordBase, {
  PePrdBasic: "#hr.pe.period.basic.",
  PePrdCust: "#hr.pe.period.cust.",
}) {}

// ---- department targets ----

/** Levels of a target: [key, description, lowest score]. A level covers ten points. The server computes the lowest score. */
const criteriaLevelsColumn = mapColumn(
  rows("Criteria", [key(), text("Desc"), dword("_Floor")], "index"),
  (levels) => levels,
  // "00" is put before each index, so the eleventh key is "0010"
  (levels) =>
    levels.map(([, description, floor], index): (typeof levels)[number] => [`00${index}`, description, floor]),
);

export const formatScoreBand = (floor: number): string => `${floor}-${floor + 9}`;

export class CDptPeTarget extends withRights(defineFullRecord({ ...targetColumns, gCriteria: criteriaLevelsColumn }), {
  Basic: "#hr.pe.dpttarget.basic.",
  Cust: "#hr.pe.dpttarget.cust.",
}) {
  /** Returns the levels of the criteria as rows. */
  GetCriteriaLevel(): [level: number, description: string, band: string][] {
    return this.gCriteria
      .map(([, description, floor], index): [number, string, string] => [
        index + 1,
        description,
        formatScoreBand(floor),
      ])
      .filter(Boolean);
  }
}
