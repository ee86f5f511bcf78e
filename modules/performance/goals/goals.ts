import { type Result, type Callback, CurrentRecord } from "#client";
import { bool, type CConfig, day, double, dword, nested, qword, text } from "#records";
import { ordered, valueSecond } from "../operations.ts";
import { focuses, pendingState, planState, weight, weights } from "../texts.ts";
import * as body from "./bodies.ts";
import { openProjects, openRoutines } from "./open-plans.ts";
import { PendingPlans } from "./pending-plans.ts";
import { CEmpGoal, CProject, CRoutine } from "./records.ts";

const { goalAt, planAt, goalPart, projectPart, routinePart, withRights } = body;
const nNewMgrUid = dword("NewMgrUid");

/** The server gives a new plan its id and its number. */
function name(plan: CProject | CRoutine, answer: CConfig): void {
  Object.assign(plan, { nId: answer.ReadDWord("", "ID"), stNumber: answer.ReadString("", "Number") });
}

/** A record beside the current one; null when it did not come. */
async function beside<T>(asked: Promise<Result<CConfig>>, make: (tree: CConfig) => T): Promise<T | null> {
  const answer = await asked;
  return answer.bOk ? make(answer.value) : null;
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
      { stEmpCheckID: qword("ID"), nGoalID: dword("GoalID"), ...withRights },
      (answer, { nGoalID }) => take(nGoalID, answer),
    ),
  );
  private readonly addGoal = ordered(
    body.wholeGoal<{ stWorkFlowId: string } & body.GivenGoal>,
    this.goal.updateWith(
      (tell) =>
        this.request("POST CreateGoal", { ...body.process, ...goalPart }, (answer) =>
          tell((goal) => {
            goal.nId = answer.ReadDWord("", "ID");
          }),
        ),
      this.goal.get,
    ),
  );
  /** The current goal, if there is one, and `iOut` get the new one's id. */
  CreateGoal(
    asked: { stWorkFlowId: string } & body.GivenGoal,
    fnCb?: Callback | null,
    scope?: unknown,
    iOut?: { nId?: number },
  ) {
    return this.addGoal(asked, (bOk: boolean, stErrId: string, stErrMsg: string, answer: CConfig) => {
      if (bOk && iOut) iOut.nId = answer.ReadDWord("", "ID");
      fnCb?.apply(scope ?? this, [bOk, stErrId, stErrMsg] as never[]);
    });
  }
  SaveGoal = ordered(
    body.wholeGoal<body.AtGoal & body.GivenGoal>,
    this.request("POST SaveGoal", { ...goalAt, ...goalPart }),
  );
  RemoveGoal = this.request("DELETE RemoveGoal", goalAt);
  ChangeGoalManager = this.request("PUT ChangeGoalManager", { ...goalAt, nNewMgrUid });
  CloseGoal = this.request("PUT CloseGoal", goalAt);
  ReOpenGoal = this.request("PUT ReOpenGoal", goalAt);

  RefreshGoal(tree: CConfig): void {
    const names = tree.GetAllSubkeys(false);
    this.m_tblEmpGoal = Object.fromEntries(names.map((id) => [id, new CEmpGoal(id, tree.ObtainSubkey(id))]));
  }

  // ---- projects ----

  RetriveProject = this.project.loadWith((take) =>
    this.request("POST RetriveProject", { ...planAt, ...withRights }, (answer, { nSchdID }) => take(nSchdID, answer)),
  );
  CreateProject = ordered(
    body.wholeProject<body.AtGoal & body.GivenProject>,
    this.project.updateWith(
      (tell) =>
        this.request("POST CreateProject", { ...goalAt, ...projectPart }, (answer) =>
          tell((project) => name(project, answer)),
        ),
      this.project.get,
    ),
  );
  SaveProject = ordered(
    body.wholeProject<body.AtPlan & body.GivenProject>,
    this.request("PUT SaveProject", { ...planAt, ...projectPart }),
  );
  ChangeProject = this.request("PUT ChangeProject", {
    ...planAt,
    iProject: nested("Project", { stBegin: day("Begin"), stSchdEnd: day("SchdEnd") }),
  });
  ChangeProjectManager = this.request("PUT ChangeProjectManager", { ...planAt, nNewMgrUid });
  CloseProject = ordered(body.wholeEnd, this.request("PUT CloseProject", { ...planAt, ...body.projectEnd }));
  RateProject = this.request("PUT RateProject", { ...planAt, nQuality: dword("Quality") });
  ReOpenProject = this.request("PUT ReOpenProject", planAt);

  // ---- routines ----

  RetriveRoutine = this.routine.loadWith((take) =>
    this.request("POST RetriveRoutine", { ...planAt, ...withRights }, (answer, { nSchdID }) => take(nSchdID, answer)),
  );
  CreateRoutine = ordered(
    body.wholeRoutine<body.AtGoal & body.GivenRoutine>,
    this.routine.updateWith(
      (tell) =>
        this.request("POST CreateRoutine", { ...goalAt, ...routinePart }, (answer) =>
          tell((routine) => name(routine, answer)),
        ),
      this.routine.get,
    ),
  );
  SaveRoutine = ordered(
    body.wholeRoutine<body.AtPlan & body.GivenRoutine>,
    this.request("PUT SaveRoutine", { ...planAt, ...routinePart }),
  );
  AddDetailRecord = this.request("POST AddDetailRecord", {
    ...planAt,
    nDelta: double("Record\\Delta"),
    stDesc: text("Record\\Desc"),
    stOccurrenceDay: day("Record\\Occurrence Day"),
  });
  EvaluateRoutine = this.request("POST EvaluateRoutine", {
    ...planAt,
    nScoreOrQuantity: double("ScoreOrQuantity"),
    stPrdEnd: qword("PrdEnd"),
  });
  CloseRoutine = this.request("POST CloseRoutine", planAt);
  ReOpenRoutine = this.request("POST ReOpenRoutine", planAt);
  ResetRoutineOverwriteMode = this.request("POST ResetRoutineOverwriteMode", {
    ...planAt,
    bOverwrite: bool("Overwrite"),
  });

  // ---- plans of either kind ----

  RemoveSchedule = this.request("DELETE RemoveSchedule", planAt);
  /** The callback gets bOk, the type, stErrId, stErrMsg. */
  GetScheduleType = valueSecond(
    1,
    this.request("POST GetScheduleType", planAt, (answer) => answer.ReadDWord("", "Type")),
  );

  // ---- look-ups that leave the current records alone ----

  private readonly seeGoal = this.request("POST RetriveGoal", { ...goalAt, ...withRights }, (tree) => tree);
  private readonly seeProject = this.request("POST RetriveProject", { ...planAt, ...withRights }, (tree) => tree);
  private readonly seeRoutine = this.request("POST RetriveRoutine", { ...planAt, ...withRights }, (tree) => tree);

  SynGetGoalById = (stWorkFlowId: string, nGoalID: number) =>
    beside(this.seeGoal({ stWorkFlowId, nGoalID, bWithPermInfo: false }), (tree) => new CEmpGoal(nGoalID, tree));
  SynGetProjectById = (stWorkFlowId: string, nSchdID: number) =>
    beside(this.seeProject({ stWorkFlowId, nSchdID, bWithPermInfo: false }), (tree) => new CProject(nSchdID, tree));
  SynGetRoutineById = (stWorkFlowId: string, nSchdID: number) =>
    beside(this.seeRoutine({ stWorkFlowId, nSchdID }), (tree) => new CRoutine(nSchdID, tree));

  /** Projects first, then routines; `bHaveProject` becomes true when there is one. Goals that can't be read add none. */
  async GetOnGoingPlanByGoalIds(asked?: { stEmpCheckID: string; gnGoalIds?: number[]; bHaveProject?: boolean }) {
    const goals: CConfig[] = [];
    for (const nGoalID of asked?.gnGoalIds ?? []) {
      const answer = await this.seeGoal({ stWorkFlowId: asked!.stEmpCheckID, nGoalID, bWithPermInfo: false });
      if (answer.bOk) goals.push(answer.value);
    }
    const projects = goals.flatMap(openProjects);
    if (projects.length > 0) asked!.bHaveProject = true;
    return [...projects, ...goals.flatMap(openRoutines)];
  }

  // ---- texts ----

  TranslateGoalState = planState;
  TranslateProjectState = planState;
  TranslateRoutineState = planState;
  TranslatePendingState = pendingState;
  TranslateWeight = weight;
  GetWeightList = weights;
  GetFocusedOnList = focuses;
}
