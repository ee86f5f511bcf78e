import { type Callback, CurrentRecord, type Result } from "#client";
import { bool, type CConfig, day, double, dword, nested, qword, text } from "#records";
import { mapArgument, valueAsSecondArgument } from "../operations.ts";
import { focusChoices, pendingStateTitle, planStateTitle, weightChoices, weightTitle } from "../texts.ts";
import { openProjects, openRoutines } from "./open-plans.ts";
import { PendingPlans } from "./pending-plans.ts";
import { CEmpGoal, CProject, CRoutine } from "./records.ts";
import * as columns from "./request-columns.ts";

const { goalKeys, planKeys, sentGoal, sentProject, sentRoutine, rightsOption } = columns;
const nNewMgrUid = dword("NewMgrUid");

function setIdAndNumber(plan: CProject | CRoutine, response: CConfig): void {
  Object.assign(plan, { nId: response.ReadDWord("", "ID"), stNumber: response.ReadString("", "Number") });
}

async function recordOrNull<T>(response: Promise<Result<CConfig>>, make: (tree: CConfig) => T): Promise<T | null> {
  const result = await response;
  return result.bOk ? make(result.value) : null;
}

/** The goals of employees, with the projects and routines that lead to them. */
export class CEmpGoalMgr extends PendingPlans {
  private readonly goal = new CurrentRecord(() => CEmpGoal);
  private readonly project = new CurrentRecord(() => CProject);
  private readonly routine = new CurrentRecord(() => CRoutine);
  m_tblEmpGoal: Record<string, CEmpGoal> = {};

  GetCurGoal = this.goal.get;
  GetCurProject = this.project.get;
  GetCurRoutine = this.routine.get;

  // ---- goals ----

  RetriveGoal = this.goal.loadWith((take) =>
    this.request(
      "POST RetriveGoal",
      { stEmpCheckID: qword("ID"), nGoalID: dword("GoalID"), ...rightsOption },
      (response, { nGoalID }) => take(nGoalID, response),
    ),
  );
  private readonly addGoal = mapArgument(
    columns.withGoalDefaults<{ stWorkFlowId: string } & columns.GoalInput>,
    this.goal.updateWith(
      (update) =>
        this.request("POST CreateGoal", { ...columns.processKey, ...sentGoal }, (response) =>
          update((goal) => {
            goal.nId = response.ReadDWord("", "ID");
          }),
        ),
      this.goal.get,
    ),
  );
  /** Creates a goal. Its id is written into the current goal, if there is one, and into `iOut`. */
  CreateGoal(
    input: { stWorkFlowId: string } & columns.GoalInput,
    fnCb?: Callback | null,
    scope?: unknown,
    iOut?: { nId?: number },
  ) {
    return this.addGoal(input, (bOk: boolean, stErrId: string, stErrMsg: string, response: CConfig) => {
      if (bOk && iOut) iOut.nId = response.ReadDWord("", "ID");
      fnCb?.apply(scope ?? this, [bOk, stErrId, stErrMsg] as never[]);
    });
  }
  SaveGoal = mapArgument(
    columns.withGoalDefaults<columns.GoalKeys & columns.GoalInput>,
    this.request("POST SaveGoal", { ...goalKeys, ...sentGoal }),
  );
  RemoveGoal = this.request("DELETE RemoveGoal", goalKeys);
  ChangeGoalManager = this.request("PUT ChangeGoalManager", { ...goalKeys, nNewMgrUid });
  CloseGoal = this.request("PUT CloseGoal", goalKeys);
  ReOpenGoal = this.request("PUT ReOpenGoal", goalKeys);

  RefreshGoal(tree: CConfig): void {
    const names = tree.GetAllSubkeys(false);
    this.m_tblEmpGoal = Object.fromEntries(names.map((id) => [id, new CEmpGoal(id, tree.ObtainSubkey(id))]));
  }

  // ---- projects ----

  RetriveProject = this.project.loadWith((take) =>
    this.request("POST RetriveProject", { ...planKeys, ...rightsOption }, (response, { nSchdID }) =>
      take(nSchdID, response),
    ),
  );
  CreateProject = mapArgument(
    columns.withProjectDefaults<columns.GoalKeys & columns.ProjectInput>,
    this.project.updateWith(
      (update) =>
        this.request("POST CreateProject", { ...goalKeys, ...sentProject }, (response) =>
          update((project) => setIdAndNumber(project, response)),
        ),
      this.project.get,
    ),
  );
  SaveProject = mapArgument(
    columns.withProjectDefaults<columns.PlanKeys & columns.ProjectInput>,
    this.request("PUT SaveProject", { ...planKeys, ...sentProject }),
  );
  ChangeProject = this.request("PUT ChangeProject", {
    ...planKeys,
    iProject: nested("Project", { stBegin: day("Begin"), stSchdEnd: day("SchdEnd") }),
  });
  ChangeProjectManager = this.request("PUT ChangeProjectManager", { ...planKeys, nNewMgrUid });
  CloseProject = mapArgument(
    columns.withResultDefaults,
    this.request("PUT CloseProject", { ...planKeys, ...columns.sentResult }),
  );
  RateProject = this.request("PUT RateProject", { ...planKeys, nQuality: dword("Quality") });
  ReOpenProject = this.request("PUT ReOpenProject", planKeys);

  // ---- routines ----

  RetriveRoutine = this.routine.loadWith((take) =>
    this.request("POST RetriveRoutine", { ...planKeys, ...rightsOption }, (response, { nSchdID }) =>
      take(nSchdID, response),
    ),
  );
  CreateRoutine = mapArgument(
    columns.withRoutineDefaults<columns.GoalKeys & columns.RoutineInput>,
    this.routine.updateWith(
      (update) =>
        this.request("POST CreateRoutine", { ...goalKeys, ...sentRoutine }, (response) =>
          update((routine) => setIdAndNumber(routine, response)),
        ),
      this.routine.get,
    ),
  );
  SaveRoutine = mapArgument(
    columns.withRoutineDefaults<columns.PlanKeys & columns.RoutineInput>,
    this.request("PUT SaveRoutine", { ...planKeys, ...sentRoutine }),
  );
  AddDetailRecord = this.request("POST AddDetailRecord", {
    ...planKeys,
    nDelta: double("Record\\Delta"),
    stDesc: text("Record\\Desc"),
    stOccurrenceDay: day("Record\\Occurrence Day"),
  });
  EvaluateRoutine = this.request("POST EvaluateRoutine", {
    ...planKeys,
    nScoreOrQuantity: double("ScoreOrQuantity"),
    stPrdEnd: qword("PrdEnd"),
  });
  CloseRoutine = this.request("POST CloseRoutine", planKeys);
  ReOpenRoutine = this.request("POST ReOpenRoutine", planKeys);
  ResetRoutineOverwriteMode = this.request("POST ResetRoutineOverwriteMode", {
    ...planKeys,
    bOverwrite: bool("Overwrite"),
  });

  // ---- plans of either kind ----

  RemoveSchedule = this.request("DELETE RemoveSchedule", planKeys);
  /** Calls the callback with (bOk, type, stErrId, stErrMsg). */
  GetScheduleType = valueAsSecondArgument(
    1,
    this.request("POST GetScheduleType", planKeys, (response) => response.ReadDWord("", "Type")),
  );

  // ---- requests that don't change the current records ----

  private readonly fetchGoal = this.request("POST RetriveGoal", { ...goalKeys, ...rightsOption }, (tree) => tree);
  private readonly fetchProject = this.request("POST RetriveProject", { ...planKeys, ...rightsOption }, (tree) => tree);
  private readonly fetchRoutine = this.request("POST RetriveRoutine", { ...planKeys, ...rightsOption }, (tree) => tree);

  SynGetGoalById = (stWorkFlowId: string, nGoalID: number) =>
    recordOrNull(
      this.fetchGoal({ stWorkFlowId, nGoalID, bWithPermInfo: false }),
      (tree) => new CEmpGoal(nGoalID, tree),
    );
  SynGetProjectById = (stWorkFlowId: string, nSchdID: number) =>
    recordOrNull(
      this.fetchProject({ stWorkFlowId, nSchdID, bWithPermInfo: false }),
      (tree) => new CProject(nSchdID, tree),
    );
  SynGetRoutineById = (stWorkFlowId: string, nSchdID: number) =>
    recordOrNull(this.fetchRoutine({ stWorkFlowId, nSchdID }), (tree) => new CRoutine(nSchdID, tree));

  /**
   * Returns the open projects and routines of several goals, projects first. Sets `bHaveProject` if there is a project.
   * Goals that can't be loaded are skipped.
   */
  async GetOnGoingPlanByGoalIds(query?: { stEmpCheckID: string; gnGoalIds?: number[]; bHaveProject?: boolean }) {
    const goals: CConfig[] = [];
    for (const nGoalID of query?.gnGoalIds ?? []) {
      const result = await this.fetchGoal({ stWorkFlowId: query!.stEmpCheckID, nGoalID, bWithPermInfo: false });
      if (result.bOk) goals.push(result.value);
    }
    const projects = goals.flatMap(openProjects);
    if (projects.length > 0) query!.bHaveProject = true;
    return [...projects, ...goals.flatMap(openRoutines)];
  }

  // ---- texts ----

  TranslateGoalState = planStateTitle;
  TranslateProjectState = planStateTitle;
  TranslateRoutineState = planStateTitle;
  TranslatePendingState = pendingStateTitle;
  TranslateWeight = weightTitle;
  GetWeightList = weightChoices;
  GetFocusedOnList = focusChoices;
}
