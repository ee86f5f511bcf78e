/** A vacation type with the rules by which the server grants it. The client only edits the rules. */
import {
  bool,
  type CConfig,
  type Column,
  day,
  defineFullRecord,
  dword,
  editorRows,
  exists,
  type Id,
  key,
  nested,
  rows,
  sentIf,
  signed,
  subtree,
  text,
  withRights,
} from "#records";
import { partialVacationGrantColumns, vacationTypeColumns, vacationUseRuleColumns } from "./records.ts";

export type { CPartVacationType } from "./records.ts";

// ---- conditions: the server reads the tree, the desktop's editor reads its own rows ----

const makeEmployeeConditionEditorColumn = (condition: string) =>
  editorRows(`${condition}\\AdvOpt\\HrAm`, "~EditCurVaTypeBindUserCsvExpr", "~EditCurVaTypeBindUserExpr");

// ---- grants ----

type VacationRuleRow = [
  key: string,
  condition: string,
  value: string,
  duration: number,
  maxTimes: number,
  maxDelta: number,
  maxCumulation: number,
  maxDeltaMonths: number,
  arguments: CConfig,
  argumentRows: unknown[][],
  sequence: number,
  oneShot: number,
];

/** "A,": all employees; "Q,": the employees that a query finds. */
const conditionsWithoutValue = ["A,", "Q,", ""];

/**
 * Splits "LoS,12" into "LoS" and "12". Text without a comma that isn't a known code gives two
 * empty strings, and anything after a second comma is dropped.
 */
function splitCondition(condition: string): [code: string, value: string] {
  // Must come before the split: "Q," has to keep its comma, because `write` compares the code with
  // "Q," to decide whether the arguments are saved.
  if (conditionsWithoutValue.includes(condition)) return [condition, ""];
  const [code = "", value] = condition.split(",");
  return value === undefined ? ["", ""] : [code, value];
}

/** Minutes in one unit of the editor: durations are in days of 24 hours, or in hours. */
const minutesPerUnitOf = (tree: CConfig): number => (bool.readAt(tree, "", "With Nature Day") ? 1440 : 60);

/**
 * Converts between stored rules, in whole minutes, and editor rows, in days or hours. The default
 * is used when a rule has no maximum of times: -1 for the current rules, 0 for the pending ones.
 */
function makeGrantRulesColumn(defaultMaxTimes: number): Column<VacationRuleRow[]> {
  const storedRulesColumn = rows(
    "Rules",
    {
      key: key(),
      condition: text("Condition"),
      minutes: signed("Num. of Minutes"),
      maxDelta: signed("Max. Delta"),
      maxCumulation: signed("Max. Cumulation"),
      oneShot: dword("One-shot Minutes"),
      maxTimes: signed("Max. Times", defaultMaxTimes),
      months: dword("Max. Delta Months"),
      args: subtree("CondiArgs") as Column<CConfig | undefined>,
      argRows: editorRows("CondiArgs\\AdvOpt", "~CondiArgsCsvExpr") as Column<unknown[][] | undefined>,
    },
    2,
  );
  return {
    sent: true,
    has: storedRulesColumn.has,
    read(tree) {
      // The unit comes from the same tree as the rules, so a pending solution follows its own
      // setting. 7200 minutes are 5 with natural days and 120 without.
      const minutesPerUnit = minutesPerUnitOf(tree);
      // The order of the cells must match `VacationRuleRow`, since other code reads them by
      // position: `Import` renumbers pending rules through cell 10.
      return storedRulesColumn
        .read(tree, "")
        .map((rule, index) => [
          rule.key,
          ...splitCondition(rule.condition),
          rule.minutes / minutesPerUnit,
          rule.maxTimes,
          rule.maxDelta / minutesPerUnit,
          rule.maxCumulation / minutesPerUnit,
          rule.months,
          rule.args!,
          rule.argRows!,
          index + 1,
          rule.oneShot / minutesPerUnit,
        ]);
    },
    write(tree, ruleRows, server) {
      // The tree being written must already contain "With Nature Day" at this point. Without it
      // hours are assumed, and 5 days would be saved as 300 minutes instead of 7200.
      const minutesPerUnit = minutesPerUnitOf(tree);
      // Stored minutes are whole numbers, but dividing and multiplying again can leave a tiny
      // error. Rounding brings 13 / 1440 days back to 13 minutes.
      const toMinutes = (duration: number) => Math.round(duration * minutesPerUnit);
      // A missing list is written like an empty one.
      const storedRules = (ruleRows ?? []).map((row) => {
        // The skipped cell is the sequence number. It isn't stored, because reading derives it
        // from the position.
        const [name, code, value, duration, maxTimes, maxDelta, maxCumulation, months, args, argRows, , oneShot] = row;
        // Arguments belong only to the query condition. When a rule gets another condition, its
        // old arguments stay in the row but are left out of the saved tree.
        const selectsEmployeesByQuery = code === "Q,";
        return {
          key: name,
          condition: conditionsWithoutValue.includes(code) ? code : `${code},${value}`,
          minutes: toMinutes(duration),
          maxDelta: toMinutes(maxDelta),
          maxCumulation: toMinutes(maxCumulation),
          oneShot: toMinutes(oneShot),
          maxTimes,
          months,
          args: selectsEmployeesByQuery ? args : undefined,
          argRows: selectsEmployeesByQuery ? argRows : undefined,
        };
      });
      storedRulesColumn.write(tree, storedRules, server);
    },
  };
}

// ---- the record ----

const partialVacationGrantColumnsOfFullRecord = { ...partialVacationGrantColumns, nPAAlgm: dword("PA Algm.") };
const futureRulesKey = "Pending Solution";

/**
 * Several columns read the same section in different forms: a flag for its existence, the raw
 * tree, and the rows of the desktop's editor. The flags are taken from the tree on reading; on
 * writing they decide in `CVacationType.write` which sections remain. A new optional section
 * therefore needs both its flag here and an entry there.
 */
const vacationTypeRecord = defineFullRecord({
  ...vacationTypeColumns,
  iStaging: nested("Staging", partialVacationGrantColumnsOfFullRecord),
  stSalaryFormula: text("Salary Formula"),
  cfgQueryUserCondition: subtree("Qualified Employees"),
  stQueryUserConditionGrdData: makeEmployeeConditionEditorColumn("Qualified Employees"),
  cfgUseConditions: subtree("Use Conditions"),
  stUseConditionsGrdData: makeEmployeeConditionEditorColumn("Use Conditions"),
  gRules: makeGrantRulesColumn(-1),
  bUsePendingSolution: exists(futureRulesKey),
  iPendingSolution: nested(futureRulesKey, {
    stEffectiveDay: sentIf(day("Effective Day"), Boolean),
    ...vacationUseRuleColumns,
    stSolutionSalaryFormula: sentIf(text("Salary Formula"), Boolean),
    gRules: makeGrantRulesColumn(0),
  }),
  bChangePendingAutoBind: exists(`${futureRulesKey}\\Qualified Employees`),
  cfgPendingQueryUserCondition: subtree(`${futureRulesKey}\\Qualified Employees`),
  stPendingQueryUserConditionGrdData: makeEmployeeConditionEditorColumn(`${futureRulesKey}\\Qualified Employees`),
  cfgPendingUseConditions: subtree(`${futureRulesKey}\\Use Conditions`),
  stPendingUseConditionsGrdData: makeEmployeeConditionEditorColumn(`${futureRulesKey}\\Use Conditions`),
  bEnablePendingStaging: exists(`${futureRulesKey}\\Staging`),
  iPendingStaging: nested(`${futureRulesKey}\\Staging`, partialVacationGrantColumnsOfFullRecord),
});

/**
 * Adds to the record what single columns can't do because it depends on several fields: numbering
 * the pending rules after the current ones, and dropping sections that are switched off.
 */
export class CVacationType extends withRights(vacationTypeRecord, {
  Basic: "#hr.am.vatype.basic.",
  Further: "#hr.am.vatype.further.",
  Cust: "#hr.am.vatype.cust.",
}) {
  declare bChangeAutoBind: boolean; // true if employees get it automatically. If not, its conditions aren't saved

  override Import(id: Id, tree: CConfig): void {
    // Fills the fields first; the lines below need both lists of rules and `_bAutoBinding`.
    super.Import(id, tree);
    // Editing works on this copy. `_bAutoBinding` itself isn't exported, so a change to it alone
    // wouldn't be saved.
    this.bChangeAutoBind = this._bAutoBinding;
    // the pending solution has the rules for a later day; the editor numbers them after the current rules
    for (const [index, row] of this.iPendingSolution.gRules.entries()) row[10] = this.gRules.length + index + 1;
  }

  /**
   * Changes the given tree and returns the same one. All columns are written first and the
   * unwanted sections removed afterwards, so the record keeps their data and switching a flag on
   * again brings them back.
   */
  override write(tree: CConfig, server = false): CConfig {
    super.write(tree, server);
    // `server` keeps just the qualified employees regardless of their flag; the other sections
    // follow their flags in both cases. Without the pending solution its subsections disappear
    // with it, whatever their own flags say.
    const isSectionSentByPath = {
      "Qualified Employees": this.bChangeAutoBind || server,
      Staging: this.bEnableStaging,
      [`${futureRulesKey}\\Qualified Employees`]: this.bChangePendingAutoBind,
      [`${futureRulesKey}\\Staging`]: this.bEnablePendingStaging,
      [futureRulesKey]: this.bUsePendingSolution,
    };
    for (const [path, isNeeded] of Object.entries(isSectionSentByPath)) if (!isNeeded) tree.RemoveSubkey(path);
    return tree;
  }

  /** Returns the codes of both algorithms, such as "B1/X". */
  GetAlgorithmAndPAAlgmDisValue({ nAlgorithm, nPAAlgm } = this.iStaging): string {
    // The numbers are indexes into these lists: 2 and 0 give "B1/X". A number outside them would
    // show as "undefined", so a new algorithm needs its code here.
    return `${["A1", "A2", "B1", "B2"][nAlgorithm]}/${["X", "Y", "Z"][nPAAlgm]}`;
  }
}
