/** Setting tables of performance evaluations on the practice server: periods, targets, goal templates and samples. */
import { CConfig } from "#records";
import { localize } from "../../../server/localize.ts";
import { createTableRoutes, PracticeTable } from "../../../server/setting-table.ts";
import { listEntries, type NumberedEntries } from "../goals/plans.ts";
import { CPartDptPeTarget, CPartGoalModel, CPartPePrd, CPartPersonPeTarget } from "../tables/list-rows.ts";
import { CDptPeTarget, CPePrd } from "../tables/setting-records.ts";
import { GoalSample, GoalTemplate } from "../tables/template-columns.ts";

/**
 * Builds four PracticeTables with sample rows and joins their routes under one path. Their record
 * classes override `write`: when `server` is true they first set the derived fields (states,
 * lowest scores, numbers) on the record and then let the base class write it, so the order of
 * these two steps matters. Evaluations reach the tables through makeSettingTables, which gives
 * them the current period, a lookup of periods, and the targets of a category. Dates are
 * YYYY-MM-DD strings in UTC, which sort as text in the order of time.
 */
const apiPath = "/KVB/DAPI/HR/PE";

// ---- periods ----

const getToday = (): string => new Date().toISOString().slice(0, 10);
const makeDateRange = (stBegin: string, stEnd: string) => ({ stBegin, stEnd });

/**
 * The phases leave gaps that become the two halves of the year: planning lasts through 1 March,
 * the mid-term takes July, and the final evaluation starts on 1 December. So 10 April is in the
 * first half (2) and 5 October in the second (4).
 */
function makeYearPeriod(year: number): Partial<CPePrd> {
  const [spring, summer, winter] = [`${year}-03-01`, `${year}-07-01`, `${year}-12-01`];
  return {
    stName: localize(`${year} 年度|Year ${year}`),
    ...makeDateRange(`${year}-01-01`, `${year}-12-31`),
    iEmployeePePrdDef: {
      stCutoffday: `${year}-06-30`,
      iPlan: makeDateRange(`${year}-01-01`, spring),
      iMidterm: makeDateRange(summer, `${year}-07-31`),
      iFinal: makeDateRange(winter, `${year}-12-31`),
    },
    i360PePrdDef: makeDateRange(`${year}-01-01`, `${year}-12-31`),
    iDptPePrdDef: makeDateRange(`${year}-01-01`, `${year}-12-31`),
  };
}

/**
 * Both days belong to the range. Without a begin it never starts, and without an end it never
 * finishes.
 */
const stateOfDateRange = ({ stBegin, stEnd }: { stBegin: string; stEnd: string }): number => {
  if (stBegin === "" || getToday() < stBegin) return 0; // not begun
  return stEnd === "" || getToday() <= stEnd ? 1 : 2; // ongoing or finished
};

/**
 * Returns today's state of the employees' evaluations in a period: 0 not begun, 1 planning, 2 first half, 3 mid-term,
 * 4 second half, 5 final evaluation, 6 finished.
 */
export function evaluationStateOfPeriod(period: CPePrd): number {
  const today = getToday();
  const { iPlan, iMidterm, iFinal } = period.iEmployeePePrdDef;
  // An empty date has to be ruled out first: as text it is less than any day, so it would count as
  // long past.
  const hasBegun = (begin: string) => begin !== "" && today >= begin;
  const hasEnded = (end: string) => end !== "" && today > end;
  if (!hasBegun(period.stBegin)) return 0;
  // The end of the whole period outweighs the dates of its phases.
  if (hasEnded(period.stEnd)) return 6;
  // From here the latest phase is asked first, because earlier phases have begun as well by then.
  // The end of the final evaluation isn't looked at: 5 lasts until the period ends.
  if (hasBegun(iFinal.stBegin)) return 5;
  if (hasEnded(iMidterm.stEnd)) return 4;
  if (hasBegun(iMidterm.stBegin)) return 3;
  // Reached while the mid-term hasn't begun or has no dates. Without an end, planning goes on
  // until then.
  return hasEnded(iPlan.stEnd) ? 2 : 1;
}

/** A period that computes its states from today's date whenever it is stored. */
class StoredPeriod extends CPePrd {
  override write(tree: CConfig, server = false): CConfig {
    // Other writes keep the states that the record already has.
    if (server) {
      this._stState = evaluationStateOfPeriod(this);
      this._st360State = stateOfDateRange(this.i360PePrdDef);
      this._nDptState = stateOfDateRange(this.iDptPePrdDef);
    }
    return super.write(tree, server);
  }
}

function makePeriodTable() {
  // The year in UTC, to agree with the dates that the states are compared with.
  const currentYear = new Date().getUTCFullYear();
  const periodTable = new PracticeTable({
    path: `${apiPath}/Period`,
    right: "#hr.pe.period.",
    restrictedParts: ["basic", "cust"],
    row: CPartPePrd,
    record: StoredPeriod,
    notFoundError: "err.peprd.notexist",
    sampleRecords: [makeYearPeriod(currentYear - 1), makeYearPeriod(currentYear), makeYearPeriod(currentYear + 1)],
  });
  // Holds as long as this year's period is second in `sampleRecords` and the records are numbered
  // from 1.
  const currentPeriodId = 2; // id of this year's period
  const writePeriodTable = (tree: CConfig) => {
    // The rows go first; the ids of the current period are then added to the same "Content".
    periodTable.writeTo(tree);
    for (const valueName of ["_Current", "_Current360", "_CurrentDpt"])
      tree.WriteDWord("Content", valueName, currentPeriodId);
    return tree;
  };
  // The table's own routes come first, so that this list, with the current ids, takes the place of
  // one with the same key.
  const routes = {
    ...periodTable.routes,
    [`GET ${apiPath}/Period/RetriveList`]: () => writePeriodTable(new CConfig()),
  };
  return { table: periodTable, current: currentPeriodId, writeTo: writePeriodTable, routes };
}

// ---- targets ----

/** A target that sets the lowest score of each level when it is stored: 0, 10, 20… */
class StoredTarget extends CDptPeTarget {
  override write(tree: CConfig, server = false): CConfig {
    // Replaces whatever lowest score was sent, so the order of the levels alone decides: three
    // levels get 0, 10 and 20.
    if (server) this.gCriteria = this.gCriteria.map(([name, description], index) => [name, description, index * 10]);
    return super.write(tree, server);
  }
}

/**
 * The score of 0 has no effect, since StoredTarget sets it by position.
 */
const makeCriteriaLevels = (...descriptions: string[]) =>
  descriptions.map((description): [string, string, number] => ["", localize(description), 0]);

const makeTargetTable = () =>
  new PracticeTable({
    path: `${apiPath}/DptTarget`,
    right: "#hr.pe.dpttarget.",
    restrictedParts: ["basic", "cust"],
    row: CPartDptPeTarget,
    record: StoredTarget,
    // The texts of a target that a search looks at.
    searchTexts: ({ stTarget, stCategory }) => [stTarget, stCategory],
    notFoundError: "err.pe.dpttar.notexist",
    sampleRecords: [
      {
        stCategory: localize("销售|Sales"),
        stTarget: localize("新客户|New customers"),
        nSignificance: 5,
        gCriteria: makeCriteriaLevels("少于计划|Below plan", "完成计划|As planned", "超过计划|Above plan"),
      },
      {
        stCategory: localize("销售|Sales"),
        stTarget: localize("回款|Payments received"),
        nSignificance: 4,
        gCriteria: makeCriteriaLevels("逾期|Late", "按时|On time"),
      },
      {
        stCategory: localize("研发|Development"),
        stTarget: localize("按时交付|Delivery on time"),
        nSignificance: 4,
        gCriteria: makeCriteriaLevels("延期|Delayed", "按时|On time"),
      },
      {
        stCategory: localize("研发|Development"),
        stTarget: localize("纸质归档|Paper archive"),
        nSignificance: 1,
        stDeprecated: "1609459200000000",
      },
    ],
  });

// ---- templates and samples ----

const addMissingNumbers = <P extends { nId: number; stNumber: string }>(
  entries: NumberedEntries<P>,
  letter: string,
) => {
  // Fills in empty numbers only: a project with the id 3 becomes "P3", while a number that
  // somebody entered stays.
  for (const entry of listEntries(entries)) entry.stNumber ||= `${letter}${entry.nId}`;
};

class StoredTemplate extends GoalTemplate {
  override write(tree: CConfig, server = false): CConfig {
    if (server) {
      // Read from the custom settings at each such write, so a changed sequence there takes effect
      // with the next one.
      this._stSeq = this.cfgCust.ReadString("", "Sequence");
      addMissingNumbers(this.iProject, "P");
      addMissingNumbers(this.iRoutine, "R");
    }
    return super.write(tree, server);
  }
}

class StoredSample extends GoalSample {
  override write(tree: CConfig, server = false): CConfig {
    if (server) {
      this._stSeq = this.cfgCust.ReadString("", "Sequence");
      addMissingNumbers(this.iGoals, "G");
      // Plans are numbered within their goal, so two goals may each have a "P1".
      for (const { iProject, iRoutine } of listEntries(this.iGoals)) {
        addMissingNumbers(iProject, "P");
        addMissingNumbers(iRoutine, "R");
      }
    }
    return super.write(tree, server);
  }
}

/**
 * A backslash in a name separates folders: "Sales\\Quarterly\\Payments" is the template "Payments"
 * in the folder "Quarterly" of "Sales".
 */
const makeGoalTemplateTable = () =>
  new PracticeTable({
    path: `${apiPath}/GoalTmpl`,
    right: "#hr.pe.goaltmpl.",
    restrictedParts: ["basic", "cust"],
    row: CPartPersonPeTarget,
    record: StoredTemplate,
    notFoundError: "err.goaltmpl.notexist",
    sampleRecords: [
      {
        stName: localize("销售\\季度\\回款|Sales\\Quarterly\\Payments"),
        stGoal: localize("按时收回应收账款|Collect receivables on time"),
        nPercentage: 40,
      },
      {
        stName: localize("销售\\新客户|Sales\\New Customers"),
        stGoal: localize("拓展新客户|Win new customers"),
        nPercentage: 30,
      },
      {
        stName: localize("研发\\质量|Development\\Quality"),
        stGoal: localize("减少缺陷|Fewer defects"),
        nPercentage: 50,
      },
    ],
  });

/**
 * These samples have names but no goals, so there is nothing to number until goals are added.
 */
const makeGoalSampleTable = () =>
  new PracticeTable({
    path: `${apiPath}/EmpSample`,
    right: "#hr.pe.empsample.",
    restrictedParts: ["basic", "cust"],
    row: CPartGoalModel,
    record: StoredSample,
    notFoundError: "err.empsample.notexist",
    sampleRecords: [
      { stName: localize("销售\\客户经理|Sales\\Account Manager") },
      { stName: localize("研发\\工程师|Development\\Engineer") },
    ],
  });

/** Returns the tables' calls, and the settings that evaluations need. */
export function makeSettingTables(getEvaluationOptions: () => CConfig) {
  const [periodTable, targetTable, templateTable, sampleTable] = [
    makePeriodTable(),
    makeTargetTable(),
    makeGoalTemplateTable(),
    makeGoalSampleTable(),
  ];
  // Has no routes of its own and just adds the options to the response. They are fetched at each
  // write, so changes to them show up.
  const evaluationOptionsWriter = { routes: {}, writeTo: (tree: CConfig) => tree.Import("", getEvaluationOptions()) };
  const settingTables = {
    Period: periodTable,
    GoalTmpl: templateTable,
    EmpSample: sampleTable,
    DptTarget: targetTable,
  };
  /** The active targets of a category, as evaluations store them. */
  const targetsOf = (category: string): CConfig => {
    // A new tree for each call, so evaluations don't share one.
    const targetsTree = new CConfig();
    const targetRowsTree = targetTable.writeRows().getSubkeyOrEmpty("Content");
    for (const id of targetRowsTree.listSubkeyNames(false)) {
      const target = targetTable.get(Number(id));
      // An id without a record is skipped, as undefined equals no category. Subkeys keep the
      // target's id, and `true` makes StoredTarget fill in the lowest scores.
      if (target?.stCategory === category && !target.bIsDeprecated) target.write(targetsTree.GainSubkey(id), true);
    }
    // Empty if nothing matches; the caller decides whether that is an error.
    return targetsTree;
  };
  const routes = createTableRoutes(apiPath, { ...settingTables, EmpSvoAdvOpt: evaluationOptionsWriter });
  // `period` is the id of the current period, while `periodOf` looks up the record for any id.
  return { routes, targetsOf, period: periodTable.current, periodOf: (id: number) => periodTable.table.get(id) };
}
export type EvaluationSettingTables = ReturnType<typeof makeSettingTables>;
