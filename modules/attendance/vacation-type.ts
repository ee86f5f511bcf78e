/** A vacation type with the rules by which the server grants it. The client only edits the rules. */
import {
  type CConfig,
  type Column,
  day,
  dword,
  editorRows,
  exists,
  fullRecord,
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
import { stagingColumns, vacationCountingColumns, vacationTypeColumns } from "./records.ts";

export type { CPartVacationType } from "./records.ts";

// ---- conditions: the server reads the tree, the desktop's editor reads its own rows ----

const conditionRows = (condition: string) =>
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

function splitCondition(condition: string): [code: string, value: string] {
  if (conditionsWithoutValue.includes(condition)) return [condition, ""];
  const [code = "", value] = condition.split(",");
  return value === undefined ? ["", ""] : [code, value];
}

/** Minutes in one unit of the editor: durations are in days of 24 hours, or in hours. */
const unitOf = (tree: CConfig): number => (tree.ReadBool("", "With Nature Day") ? 1440 : 60);

function rulesOf(noTimes: number): Column<VacationRuleRow[]> {
  const stored = rows(
    "Rules",
    {
      key: key(),
      condition: text("Condition"),
      minutes: signed("Num. of Minutes"),
      maxDelta: signed("Max. Delta"),
      maxCumulation: signed("Max. Cumulation"),
      oneShot: dword("One-shot Minutes"),
      maxTimes: signed("Max. Times", noTimes),
      months: dword("Max. Delta Months"),
      args: subtree("CondiArgs") as Column<CConfig | undefined>,
      argRows: editorRows("CondiArgs\\AdvOpt", "~CondiArgsCsvExpr") as Column<unknown[][] | undefined>,
    },
    2,
  );
  return {
    sent: true,
    has: stored.has,
    read(tree) {
      const unit = unitOf(tree);
      return stored
        .read(tree, "")
        .map((one, index) => [
          one.key,
          ...splitCondition(one.condition),
          one.minutes / unit,
          one.maxTimes,
          one.maxDelta / unit,
          one.maxCumulation / unit,
          one.months,
          one.args!,
          one.argRows!,
          index + 1,
          one.oneShot / unit,
        ]);
    },
    write(tree, list, server) {
      const unit = unitOf(tree);
      const minutes = (duration: number) => Math.round(duration * unit);
      const sent = (list ?? []).map((row) => {
        const [name, code, value, duration, maxTimes, maxDelta, maxCumulation, months, args, argRows, , oneShot] = row;
        const isQuery = code === "Q,";
        return {
          key: name,
          condition: conditionsWithoutValue.includes(code) ? code : `${code},${value}`,
          minutes: minutes(duration),
          maxDelta: minutes(maxDelta),
          maxCumulation: minutes(maxCumulation),
          oneShot: minutes(oneShot),
          maxTimes,
          months,
          args: isQuery ? args : undefined,
          argRows: isQuery ? argRows : undefined,
        };
      });
      stored.write(tree, sent, server);
    },
  };
}

// ---- the record ----

const fullStaging = { ...stagingColumns, nPAAlgm: dword("PA Algm.") };
const pending = "Pending Solution";

const fullType = fullRecord({
  ...vacationTypeColumns,
  iStaging: nested("Staging", fullStaging),
  stSalaryFormula: text("Salary Formula"),
  cfgQueryUserCondition: subtree("Qualified Employees"),
  stQueryUserConditionGrdData: conditionRows("Qualified Employees"),
  cfgUseConditions: subtree("Use Conditions"),
  stUseConditionsGrdData: conditionRows("Use Conditions"),
  gRules: rulesOf(-1),
  bUsePendingSolution: exists(pending),
  iPendingSolution: nested(pending, {
    stEffectiveDay: sentIf(day("Effective Day"), Boolean),
    ...vacationCountingColumns,
    stSolutionSalaryFormula: sentIf(text("Salary Formula"), Boolean),
    gRules: rulesOf(0),
  }),
  bChangePendingAutoBind: exists(`${pending}\\Qualified Employees`),
  cfgPendingQueryUserCondition: subtree(`${pending}\\Qualified Employees`),
  stPendingQueryUserConditionGrdData: conditionRows(`${pending}\\Qualified Employees`),
  cfgPendingUseConditions: subtree(`${pending}\\Use Conditions`),
  stPendingUseConditionsGrdData: conditionRows(`${pending}\\Use Conditions`),
  bEnablePendingStaging: exists(`${pending}\\Staging`),
  iPendingStaging: nested(`${pending}\\Staging`, fullStaging),
});

export class CVacationType extends withRights(fullType, {
  Basic: "#hr.am.vatype.basic.",
  Further: "#hr.am.vatype.further.",
  Cust: "#hr.am.vatype.cust.",
}) {
  /** "Auto binding" grants the type to all employees who meet its conditions. If this is false, the conditions aren't saved. */
  declare bChangeAutoBind: boolean;

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.bChangeAutoBind = this._bAutoBinding;
    // the pending solution has the rules for a later day; the editor numbers them after the current rules
    for (const [index, row] of this.iPendingSolution.gRules.entries()) row[10] = this.gRules.length + index + 1;
  }

  override write(tree: CConfig, server = false): CConfig {
    super.write(tree, server);
    const isSent = {
      "Qualified Employees": this.bChangeAutoBind || server,
      Staging: this.bEnableStaging,
      [`${pending}\\Qualified Employees`]: this.bChangePendingAutoBind,
      [`${pending}\\Staging`]: this.bEnablePendingStaging,
      [pending]: this.bUsePendingSolution,
    };
    for (const [path, isNeeded] of Object.entries(isSent)) if (!isNeeded) tree.RemoveSubkey(path);
    return tree;
  }

  GetAlgorithmAndPAAlgmDisValue({ nAlgorithm, nPAAlgm } = this.iStaging): string {
    return `${["A1", "A2", "B1", "B2"][nAlgorithm]}/${["X", "Y", "Z"][nPAAlgm]}`;
  }
}
