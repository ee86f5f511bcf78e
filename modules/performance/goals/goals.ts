/*
 * Sends the requests that load, create, change and close goals, projects and routines, and keeps a
 * current record of each kind. Where `mapArgument` is used, the argument is completed first and
 * then goes out through `defineRequest`. Answers to the public Retrive and Create requests are
 * handed to the current record of that kind, whereas Save, Close and similar requests leave it
 * alone. The `SynGet` methods and `GetOnGoingPlanByGoalIds` reach the same endpoints through
 * separate fetchers, so they don't touch the current records. Lists of pending plans come from the
 * base class.
 */
import { type Callback, CurrentRecord, type Result } from "#client";
import { bool, type CConfig, day, double, dword, nested, qword, text } from "#records";
import { mapArgument, withValueAsSecondCallbackArgument } from "../operations.ts";
import {
  listProjectPriorityChoices,
  listWeightChoices,
  pendingPlanStateTitleOf,
  planStateTitleOf,
  weightTitleOf,
} from "../texts.ts";
import { listOpenProjects, listOpenRoutineTasksToWarnAbout } from "./open-plans.ts";
import { PendingPlanMgr } from "./pending-plans.ts";
import { CEmpGoal, CProject, CRoutine } from "./records.ts";
import * as columns from "./request-columns.ts";

const {
  goalIdColumns,
  planIdColumns,
  goalRequestColumns,
  projectRequestColumns,
  routineTaskRequestColumns,
  rightsOptionColumns,
} = columns;
const newManagerColumn = dword("NewMgrUid");

/**
 * Changes the given record in place, so screens that already hold it see the new id and number.
 * Both come from the server's answer to a create request.
 */
function setIdAndNumber(plan: CProject | CRoutine, response: CConfig): void {
  Object.assign(plan, { nId: response.ReadDWord("", "ID"), stNumber: response.ReadString("", "Number") });
}

/**
 * Turns a failed request into null, so callers learn that it failed but not why. `makeRecord` runs
 * only for a good answer.
 */
async function makeRecordOrNull<T>(
  response: Promise<Result<CConfig>>,
  makeRecord: (tree: CConfig) => T,
): Promise<T | null> {
  const result = await response;
  return result.bOk ? makeRecord(result.value) : null;
}

/** The goals of employees, with the projects and routines that lead to them. */
export class CEmpGoalMgr extends PendingPlanMgr {
  /**
   * Each kind has its own holder, so loading a project leaves the current goal as it is. Class
   * fields are set up from top to bottom, so these three must stay above the fields that use them,
   * such as `GetCurGoal`.
   */
  private readonly currentGoal = new CurrentRecord(() => CEmpGoal);
  private readonly currentProject = new CurrentRecord(() => CProject);
  private readonly currentRoutineTask = new CurrentRecord(() => CRoutine);
  m_tblEmpGoal: Record<string, CEmpGoal> = {};

  GetCurGoal = this.currentGoal.get;
  GetCurProject = this.currentProject.get;
  GetCurRoutine = this.currentRoutineTask.get;

  // ---- goals ----

  RetriveGoal = this.currentGoal.loadWith((readResponse) =>
    this.defineRequest(
      "POST RetriveGoal",
      { stEmpCheckID: qword("ID"), nGoalID: dword("GoalID"), ...rightsOptionColumns },
      (response, { nGoalID }) => readResponse(nGoalID, response),
    ),
  );
  /**
   * Completes the input, sends it and writes the new id into the current goal. `CreateGoal` wraps
   * it to serve `iOut` too.
   */
  private readonly addGoal = mapArgument(
    columns.addGoalDefaults<{ stWorkFlowId: string } & columns.GoalInput>,
    this.currentGoal.updateWith(
      (update) =>
        this.defineRequest("POST CreateGoal", { ...columns.evaluationIdColumns, ...goalRequestColumns }, (response) =>
          update((goal) => {
            goal.nId = response.ReadDWord("", "ID");
          }),
        ),
      this.currentGoal.get,
    ),
  );
  /** Creates a goal. Its id is written into the current goal, if there is one, and into `iOut`. */
  CreateGoal(
    input: { stWorkFlowId: string } & columns.GoalInput,
    fnCb?: Callback | null,
    scope?: unknown,
    iOut?: { nId?: number },
  ) {
    // This inner callback gets the response as a fourth argument, which the caller's callback
    // doesn't receive.
    return this.addGoal(input, (bOk: boolean, stErrId: string, stErrMsg: string, response: CConfig) => {
      // Filled before `fnCb` runs, so the callback can already read `iOut.nId`. After a failure
      // `iOut` keeps what it had.
      if (bOk && iOut) iOut.nId = response.ReadDWord("", "ID");
      // Without a scope, `this` in the callback is the manager. The callback may be null or left
      // out.
      fnCb?.apply(scope ?? this, [bOk, stErrId, stErrMsg] as never[]);
    });
  }
  /**
   * The answer isn't read, so saving doesn't update the current goal. `SaveProject` and
   * `SaveRoutine` work the same way.
   */
  SaveGoal = mapArgument(
    columns.addGoalDefaults<columns.GoalReference & columns.GoalInput>,
    this.defineRequest("POST SaveGoal", { ...goalIdColumns, ...goalRequestColumns }),
  );
  RemoveGoal = this.defineRequest("DELETE RemoveGoal", goalIdColumns);
  ChangeGoalManager = this.defineRequest("PUT ChangeGoalManager", { ...goalIdColumns, nNewMgrUid: newManagerColumn });
  CloseGoal = this.defineRequest("PUT CloseGoal", goalIdColumns);
  ReOpenGoal = this.defineRequest("PUT ReOpenGoal", goalIdColumns);

  /** Replaces the goals in `m_tblEmpGoal` with those in a response. */
  RefreshGoal(tree: CConfig): void {
    const goalIds = tree.listSubkeyNames(false);
    // Builds a new table with new records instead of merging. If it held goals 3 and 7 and the
    // response has 7 and 9, then 3 is gone and 7 is a different object, so references to the old
    // records go stale.
    this.m_tblEmpGoal = Object.fromEntries(goalIds.map((id) => [id, new CEmpGoal(id, tree.ObtainSubkey(id))]));
  }

  // ---- projects ----

  RetriveProject = this.currentProject.loadWith((readResponse) =>
    this.defineRequest("POST RetriveProject", { ...planIdColumns, ...rightsOptionColumns }, (response, { nSchdID }) =>
      readResponse(nSchdID, response),
    ),
  );
  /**
   * Takes the id of the goal, since the project has none until the server answers. The answer's id
   * and number then go into the current project.
   */
  CreateProject = mapArgument(
    columns.addProjectDefaults<columns.GoalReference & columns.ProjectInput>,
    this.currentProject.updateWith(
      (update) =>
        this.defineRequest("POST CreateProject", { ...goalIdColumns, ...projectRequestColumns }, (response) =>
          update((project) => setIdAndNumber(project, response)),
        ),
      this.currentProject.get,
    ),
  );
  SaveProject = mapArgument(
    columns.addProjectDefaults<columns.PlanReference & columns.ProjectInput>,
    this.defineRequest("PUT SaveProject", { ...planIdColumns, ...projectRequestColumns }),
  );
  /** Changes the days on which a project begins and ends. */
  ChangeProject = this.defineRequest("PUT ChangeProject", {
    ...planIdColumns,
    iProject: nested("Project", { stBegin: day("Begin"), stSchdEnd: day("SchdEnd") }),
  });
  ChangeProjectManager = this.defineRequest("PUT ChangeProjectManager", {
    ...planIdColumns,
    nNewMgrUid: newManagerColumn,
  });
  CloseProject = mapArgument(
    columns.pickResultValuesOfScoringMethod,
    this.defineRequest("PUT CloseProject", { ...planIdColumns, ...columns.projectResultColumns }),
  );
  /**
   * Sends the quality alone, at the top level of the request, without the project's other results.
   */
  RateProject = this.defineRequest("PUT RateProject", { ...planIdColumns, nQuality: dword("Quality") });
  ReOpenProject = this.defineRequest("PUT ReOpenProject", planIdColumns);

  // ---- routines ----

  RetriveRoutine = this.currentRoutineTask.loadWith((readResponse) =>
    this.defineRequest("POST RetriveRoutine", { ...planIdColumns, ...rightsOptionColumns }, (response, { nSchdID }) =>
      readResponse(nSchdID, response),
    ),
  );
  /**
   * Follows the same path as `CreateProject`, but updates the current routine.
   */
  CreateRoutine = mapArgument(
    columns.addRoutineTaskDefaults<columns.GoalReference & columns.RoutineTaskInput>,
    this.currentRoutineTask.updateWith(
      (update) =>
        this.defineRequest("POST CreateRoutine", { ...goalIdColumns, ...routineTaskRequestColumns }, (response) =>
          update((routine) => setIdAndNumber(routine, response)),
        ),
      this.currentRoutineTask.get,
    ),
  );
  SaveRoutine = mapArgument(
    columns.addRoutineTaskDefaults<columns.PlanReference & columns.RoutineTaskInput>,
    this.defineRequest("PUT SaveRoutine", { ...planIdColumns, ...routineTaskRequestColumns }),
  );
  /** Adds an entry about progress to a routine. */
  AddDetailRecord = this.defineRequest("POST AddDetailRecord", {
    ...planIdColumns,
    nDelta: double("Record\\Delta"),
    stDesc: text("Record\\Desc"),
    stOccurrenceDay: day("Record\\Occurrence Day"),
  });
  /**
   * One number serves as score or quantity, and no other field of the request says which it is.
   * The end of the period is sent as a qword, unlike the `day` column in `AddDetailRecord`.
   */
  EvaluateRoutine = this.defineRequest("POST EvaluateRoutine", {
    ...planIdColumns,
    nScoreOrQuantity: double("ScoreOrQuantity"),
    stPrdEnd: qword("PrdEnd"),
  });
  /**
   * Routines are closed and reopened with POST, projects with PUT. The verb is part of the
   * request's name, so mind it when copying one to the other.
   */
  CloseRoutine = this.defineRequest("POST CloseRoutine", planIdColumns);
  ReOpenRoutine = this.defineRequest("POST ReOpenRoutine", planIdColumns);
  /** Sets whether a period that has a score may be scored again. */
  ResetRoutineOverwriteMode = this.defineRequest("POST ResetRoutineOverwriteMode", {
    ...planIdColumns,
    bOverwrite: bool("Overwrite"),
  });

  // ---- plans of either kind ----

  /** Removes a project or routine. */
  RemoveSchedule = this.defineRequest("DELETE RemoveSchedule", planIdColumns);
  /** Calls the callback with (bOk, type, stErrId, stErrMsg). */
  GetScheduleType = withValueAsSecondCallbackArgument(
    this,
    1,
    this.defineRequest("POST GetScheduleType", planIdColumns, (response) => response.ReadDWord("", "Type")),
  );

  // ---- requests that don't change the current records ----

  private readonly fetchGoal = this.defineRequest(
    "POST RetriveGoal",
    { ...goalIdColumns, ...rightsOptionColumns },
    (tree) => tree,
  );
  /**
   * Hands back the raw tree as the result's value, from which `SynGetProjectById` builds a
   * separate record.
   */
  private readonly fetchProject = this.defineRequest(
    "POST RetriveProject",
    { ...planIdColumns, ...rightsOptionColumns },
    (tree) => tree,
  );
  private readonly fetchRoutineTask = this.defineRequest(
    "POST RetriveRoutine",
    { ...planIdColumns, ...rightsOptionColumns },
    (tree) => tree,
  );

  /** Loads a goal, but doesn't make it the current one. */
  SynGetGoalById = (stWorkFlowId: string, nGoalID: number): Promise<CEmpGoal | null> =>
    makeRecordOrNull(
      this.fetchGoal({ stWorkFlowId, nGoalID, bWithPermInfo: false }),
      (tree) => new CEmpGoal(nGoalID, tree),
    );
  /** Loads a project, but doesn't make it the current one. */
  SynGetProjectById = (stWorkFlowId: string, nSchdID: number): Promise<CProject | null> =>
    makeRecordOrNull(
      this.fetchProject({ stWorkFlowId, nSchdID, bWithPermInfo: false }),
      (tree) => new CProject(nSchdID, tree),
    );
  /** Loads a routine, but doesn't make it the current one. */
  SynGetRoutineById = (stWorkFlowId: string, nSchdID: number): Promise<CRoutine | null> =>
    makeRecordOrNull(this.fetchRoutineTask({ stWorkFlowId, nSchdID }), (tree) => new CRoutine(nSchdID, tree));

  /**
   * Returns the open projects and routines of several goals, projects first. Sets `bHaveProject` if there is a project.
   * Goals that can't be loaded are skipped.
   */
  async GetOnGoingPlanByGoalIds(query?: { stEmpCheckID: string; gnGoalIds?: number[]; bHaveProject?: boolean }) {
    const goals: CConfig[] = [];
    // Without a query or ids the loop doesn't run and the result is empty. An id given twice is
    // loaded twice, and its plans appear twice.
    for (const nGoalID of query?.gnGoalIds ?? []) {
      // The id of the evaluation is what the request calls `stWorkFlowId`. Goals are loaded one
      // after another, so they keep the order of `gnGoalIds`.
      const goalResult = await this.fetchGoal({ stWorkFlowId: query!.stEmpCheckID, nGoalID, bWithPermInfo: false });
      if (goalResult.bOk) goals.push(goalResult.value);
    }
    const projects = goals.flatMap(listOpenProjects);
    // Is only ever set to true here. A caller that uses the same query object again has to reset
    // it first. `query` can't be missing at this point, because projects are found only through
    // its ids.
    if (projects.length > 0) query!.bHaveProject = true;
    // If goal 1 has project A and routine B, and goal 2 has project C, the rows come as A, C, B.
    return [...projects, ...goals.flatMap(listOpenRoutineTasksToWarnAbout)];
  }

  // ---- texts ----

  TranslateGoalState = planStateTitleOf;
  /**
   * Goals, projects and routines share one function, so equal state codes get equal titles.
   * Pending states have their own.
   */
  TranslateProjectState = planStateTitleOf;
  TranslateRoutineState = planStateTitleOf;
  TranslatePendingState = pendingPlanStateTitleOf;
  TranslateWeight = weightTitleOf;
  GetWeightList = listWeightChoices;
  /** Returns the priorities of projects as choices. */
  GetFocusedOnList = listProjectPriorityChoices;
}
