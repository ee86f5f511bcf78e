import type { Callback } from "#client";
import { bool, type CConfig, day, double, dword, type Fields, given, nested, or, qword, text } from "#records";
import { ordered, valueSecond } from "../operations.ts";
import { focuses, pendingState, planState, weight, weights } from "../texts.ts";
import { completion, detailRecord, goalBody, projectBody, routineBody } from "./columns.ts";
import { Current } from "./current.ts";
import { openProjects, openRoutines } from "./open-plans.ts";
import { PendingPlans } from "./pending-plans.ts";
import type { Identity } from "./plans.ts";
import { CEmpGoal, CProject, CRoutine } from "./records.ts";

const process = { stWorkFlowId: qword("ID") };
const goalAt = { ...process, nGoalID: dword("GoalID") };
const planAt = { ...process, nSchdID: dword("SchdID") };
const bWithPermInfo = or(bool("WithPermInfo"), true);
const nNewMgrUid = dword("NewMgrUid");

const goalPart = { iBasicInfo: nested("Goal", goalBody) };
const projectPart = { iProject: nested("Project", projectBody) };
const routinePart = { iRoutine: nested("Routine", routineBody) };
const projectEnd = {
  iProject: nested("Project", {
    stActualEnd: day("ActualEnd"),
    nQuantity: given(double("Quantity")),
    nPercentage: given(completion),
    nQuality: given(dword("Quality")),
    stPerformance: text("Performance"),
  }),
};

interface GivenProject {
  iProject: Partial<CProject>;
  gCoworkers?: readonly Identity[];
}
interface GivenRoutine {
  iRoutine: Partial<CRoutine>;
  gReviewers?: readonly Identity[];
}

// what people leave open is sent all the same, as nothing

const withGoal = <A extends { iBasicInfo: Partial<CEmpGoal> }>(asked: A) => ({
  ...asked,
  iBasicInfo: { ...new CEmpGoal(), ...asked.iBasicInfo },
});
const withProject = <A extends GivenProject>(asked: A) => ({
  ...asked,
  iProject: { ...new CProject(), ...asked.iProject, gCoworkers: asked.gCoworkers! },
});
const withRoutine = <A extends GivenRoutine>(asked: A) => ({
  ...asked,
  iRoutine: { ...new CRoutine(), ...asked.iRoutine, gReviewersApplicant: asked.gReviewers! },
});

interface AtGoal {
  stWorkFlowId: string;
  nGoalID: number;
}
interface AtPlan {
  stWorkFlowId: string;
  nSchdID: number;
}
interface ProjectEnd {
  stActualEnd: string;
  stPerformance: string;
  bRation?: boolean;
  nQuantity?: number;
  nPercentage?: number;
  nQuality?: number;
}

/** A project that is scored by quantity ends with one; any other with how much is done, and how well. */
const ending = ({ iProject, ...at }: AtPlan & { iProject: ProjectEnd }) => {
  const { bRation, nQuantity = 0, nPercentage = 0, nQuality = 0, stActualEnd, stPerformance } = iProject;
  const result = bRation
    ? { nQuantity, nPercentage: undefined, nQuality: undefined }
    : { nQuantity: undefined, nPercentage, nQuality };
  return { ...at, iProject: { stActualEnd, stPerformance, ...result } };
};

/** The server gives a new plan its id and its number. */
function name(plan: CProject | CRoutine | undefined, answer: CConfig): void {
  if (plan) Object.assign(plan, { nId: answer.ReadDWord("", "ID"), stNumber: answer.ReadString("", "Number") });
}

/** The goals of employees, with the projects and routines that lead to them. */
export class CEmpGoalMgr extends PendingPlans {
  private readonly goal = new Current(CEmpGoal);
  private readonly project = new Current(CProject);
  private readonly routine = new Current(CRoutine);
  private goals: Record<string, CEmpGoal> = {};

  GetCurGoal = this.goal.get;
  GetCurProject = this.project.get;
  GetCurRoutine = this.routine.get;

  // ---- goals ----

  RetriveGoal = this.goal.loads<{ stEmpCheckID: string; nGoalID: number }>(
    (take) =>
      this.request("POST RetriveGoal", { stEmpCheckID: qword("ID"), nGoalID: dword("GoalID"), bWithPermInfo }, take),
    ({ nGoalID }) => nGoalID,
  );
  private readonly addGoal = ordered(
    withGoal<{ stWorkFlowId: string; iBasicInfo: Partial<CEmpGoal> }>,
    this.request("POST CreateGoal", { ...process, ...goalPart }, (answer) => answer.ReadDWord("", "ID")),
  );
  /** `iOut` gets the new goal's id, and so does the current goal. */
  async CreateGoal(
    asked: Parameters<typeof this.addGoal>[0],
    fnCb?: Callback | null,
    scope?: unknown,
    iOut?: { nId?: number },
  ) {
    const outs = [iOut, this.goal.record];
    const told = (bOk: boolean, stErrId: string, stErrMsg: string, answer: CConfig) => {
      for (const out of bOk ? outs : []) if (out) out.nId = answer.ReadDWord("", "ID");
      fnCb?.apply(scope ?? this, [bOk, stErrId, stErrMsg] as never[]);
    };
    return this.addGoal(asked, told);
  }
  SaveGoal = ordered(
    withGoal<AtGoal & { iBasicInfo: Partial<CEmpGoal> }>,
    this.request("POST SaveGoal", { ...goalAt, ...goalPart }),
  );
  RemoveGoal = this.request("DELETE RemoveGoal", goalAt);
  ChangeGoalManager = this.request("PUT ChangeGoalManager", { ...goalAt, nNewMgrUid });
  CloseGoal = this.request("PUT CloseGoal", goalAt);
  ReOpenGoal = this.request("PUT ReOpenGoal", goalAt);

  RefreshGoal(tree: CConfig): void {
    const names = tree.GetAllSubkeys(false);
    this.goals = Object.fromEntries(names.map((name) => [name, new CEmpGoal(name, tree.ObtainSubkey(name))]));
  }
  get m_tblEmpGoal() {
    return this.goals;
  }

  // ---- projects ----

  RetriveProject = this.project.loads<AtPlan>(
    (take) => this.request("POST RetriveProject", { ...planAt, bWithPermInfo }, take),
    ({ nSchdID }) => nSchdID,
  );
  CreateProject = ordered(
    withProject<AtGoal & GivenProject>,
    this.request("POST CreateProject", { ...goalAt, ...projectPart }, (answer) => name(this.project.record, answer)),
  );
  SaveProject = ordered(
    withProject<AtPlan & GivenProject>,
    this.request("PUT SaveProject", { ...planAt, ...projectPart }),
  );
  ChangeProject = this.request("PUT ChangeProject", {
    ...planAt,
    iProject: nested("Project", { stBegin: day("Begin"), stSchdEnd: day("SchdEnd") }),
  });
  ChangeProjectManager = this.request("PUT ChangeProjectManager", { ...planAt, nNewMgrUid });
  CloseProject = ordered(ending, this.request("PUT CloseProject", { ...planAt, ...projectEnd }));
  RateProject = this.request("PUT RateProject", { ...planAt, nQuality: dword("Quality") });
  ReOpenProject = this.request("PUT ReOpenProject", planAt);

  // ---- routines ----

  RetriveRoutine = this.routine.loads<AtPlan>(
    (take) => this.request("POST RetriveRoutine", { ...planAt, bWithPermInfo }, take),
    ({ nSchdID }) => nSchdID,
  );
  CreateRoutine = ordered(
    withRoutine<AtGoal & GivenRoutine>,
    this.request("POST CreateRoutine", { ...goalAt, ...routinePart }, (answer) => name(this.routine.record, answer)),
  );
  SaveRoutine = ordered(
    withRoutine<AtPlan & GivenRoutine>,
    this.request("PUT SaveRoutine", { ...planAt, ...routinePart }),
  );
  private readonly addDetail = this.request("POST AddDetailRecord", {
    ...planAt,
    iRecord: nested("Record", detailRecord),
  });
  AddDetailRecord = ordered(
    ({ stWorkFlowId, nSchdID, ...iRecord }: AtPlan & Fields<typeof detailRecord>) => ({
      stWorkFlowId,
      nSchdID,
      iRecord,
    }),
    this.addDetail,
  );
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
  GetScheduleType = valueSecond(
    1,
    this.request("POST GetScheduleType", planAt, (answer) => answer.ReadDWord("", "Type")),
  );

  // ---- look-ups that leave the current records alone ----

  private readonly lookAtGoal = this.request("POST RetriveGoal", { ...goalAt, bWithPermInfo }, (answer) => answer);
  private readonly lookAtProject = this.request(
    "POST RetriveProject",
    { ...planAt, bWithPermInfo },
    (answer) => answer,
  );
  private readonly lookAtRoutine = this.request(
    "POST RetriveRoutine",
    { ...planAt, bWithPermInfo },
    (answer) => answer,
  );

  async SynGetGoalById(stWorkFlowId: string, nGoalID: number): Promise<CEmpGoal | null> {
    const answer = await this.lookAtGoal({ stWorkFlowId, nGoalID, bWithPermInfo: false });
    return answer.bOk ? new CEmpGoal(nGoalID, answer.value) : null;
  }
  async SynGetProjectById(stWorkFlowId: string, nSchdID: number): Promise<CProject | null> {
    const answer = await this.lookAtProject({ stWorkFlowId, nSchdID, bWithPermInfo: false });
    return answer.bOk ? new CProject(nSchdID, answer.value) : null;
  }
  async SynGetRoutineById(stWorkFlowId: string, nSchdID: number): Promise<CRoutine | null> {
    const answer = await this.lookAtRoutine({ stWorkFlowId, nSchdID });
    return answer.bOk ? new CRoutine(nSchdID, answer.value) : null;
  }

  /** Projects first, then routines; `bHaveProject` becomes true when there is one. Goals that can't be read add none. */
  async GetOnGoingPlanByGoalIds(asked?: { stEmpCheckID: string; gnGoalIds?: number[]; bHaveProject?: boolean }) {
    const goals: CConfig[] = [];
    for (const nGoalID of asked?.gnGoalIds ?? []) {
      const answer = await this.lookAtGoal({ stWorkFlowId: asked!.stEmpCheckID, nGoalID, bWithPermInfo: false });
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
