/** Goals and plans of employees' evaluations, on the practice server. */
import { CConfig } from "#records";
import { type ApiCall, Refusal, type Routes } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { evaluationStates, goalStates, logEntryTypes, overallStateOf, planTypes } from "../codes.ts";
import { makeGoalResponse, plansOf } from "./goal-responses.ts";
import { listPeriodEnds, makePlanResponse, storePeriodScore } from "./plans.ts";
import {
  addRightsToResponse,
  type EvaluationRole,
  findNextKey,
  getTimestamp,
  hasRole,
  requireRole,
} from "./stored-evaluations.ts";

export const employeeEvaluationRight = "#hr.pe.emp.";
const { PREPARING, ONGOING, CLOSED } = goalStates;

/**
 * One entry describes a request that changes a goal or plan. makeOperationRoutes checks the roles
 * and phases, finds the target and then calls applyChange, so the change itself needs no such
 * checks.
 */
interface GoalOperation {
  /** Phases in which the operation is allowed. */
  phases: readonly ("planning" | "ongoing")[];
  roles: readonly EvaluationRole[];
  /**
   * The entry is logged only while the evaluation is ongoing. Operations without a type, such as
   * RateProject, are not logged.
   */
  logEntryType?: number;
  /** `target` is the goal or plan that the call names. */
  applyChange(evaluation: CConfig, target: CConfig, body: CConfig): unknown;
}

const planningPhaseRules = { phases: ["planning"], roles: ["employee", "manager"] } as const;
const planningAndOngoingPhaseRules = { phases: ["planning", "ongoing"], roles: ["employee", "manager"] } as const;
const managerOnlyRules = { phases: ["ongoing"], roles: ["manager"] } as const;
const ongoingPhaseRules = { phases: ["ongoing"], roles: ["employee", "manager"] } as const;

/**
 * The name is a parameter because goals keep their state in "State" and plans in "_State".
 */
const makeStateSetter = (name: string, state: number) => (_: CConfig, target: CConfig) =>
  target.WriteDWord("", name, state);
/**
 * Subkeys that the client sends replace the stored ones whole, and those it doesn't send stay. If
 * A and B are sent, the old A and B go before the import, while a stored C remains.
 */
const makeSectionCopier = (section: string) => (_: CConfig, target: CConfig, body: CConfig) => {
  const sentSection = body.getSubkeyOrEmpty(section);
  for (const subkeyName of sentSection.listSubkeyNames(false)) target.RemoveSubkey(subkeyName);
  target.Import("", sentSection);
};
/** Removes the old quantities first, because clients send none if the plan has none any more. */
const makePlanCopier = (section: string) => (evaluation: CConfig, plan: CConfig, body: CConfig) => {
  // This must come before the copy; afterwards it would remove the quantities just received.
  plan.RemoveSubkey("Ration");
  makeSectionCopier(section)(evaluation, plan, body);
};
/**
 * The sent name can differ from the stored one: ChangeGoalManager reads NewMgrUid and writes
 * Manager.
 */
const makeNumberCopier =
  (name: string, sentName = name) =>
  (_: CConfig, target: CConfig, body: CConfig) =>
    target.WriteDWord("", name, body.ReadDWord("", sentName));

/**
 * Compares the overall state, so the detailed states that belong to the ongoing phase count too.
 */
const isOngoing = (evaluation: CConfig) =>
  overallStateOf(evaluation.ReadDWord("", "State")) === evaluationStates.nONGOING;

/**
 * The target is unused, as the goal doesn't exist yet. A goal sent without a number gets one from
 * its key, so key 3 gives "G3". The state is written after the import, so a state sent by the
 * client has no effect.
 */
function createGoal(evaluation: CConfig, _: CConfig, body: CConfig): CConfig {
  const goalId = findNextKey(evaluation, "Goals");
  const goal = evaluation.GainSubkey(`Goals\\${goalId}`);
  goal.Import("", body.getSubkeyOrEmpty("Goal"));
  if (goal.ReadString("", "Number") === "") goal.WriteString("", "Number", `G${goalId}`);
  goal.WriteDWord("", "State", PREPARING);
  return makeTree({ ID: goalId, Number: goal.ReadString("", "Number") });
}

/**
 * Plans are stored beside the goals, so "_Goal" is their one link to the goal. The fields starting
 * with an underscore are written after the import and so replace values of the same name that a
 * client sends.
 */
const makePlanCreator = (type: "Project" | "Routine") => (evaluation: CConfig, _: CConfig, body: CConfig) => {
  const planId = findNextKey(evaluation, "Plans");
  const plan = evaluation.GainSubkey(`Plans\\${planId}`);
  plan.Import("", body.getSubkeyOrEmpty(type));
  const goalId = body.ReadDWord("", "GoalID");
  // A sent number wins. Otherwise the goal's number and the plan's key form it: goal "G3" and key
  // 7 give "G3.7".
  const planNumber =
    plan.ReadString("", "Number") || `${evaluation.ReadString(`Goals\\${goalId}`, "Number")}.${planId}`;
  plan.WriteString("", "Number", planNumber);
  plan.WriteDWord("", "_Goal", goalId);
  plan.WriteDWord("", "_Type", type === "Project" ? planTypes.PROJECT : planTypes.ROUTINE);
  // A plan added while the evaluation is ongoing starts at once; one added during planning waits
  // in preparation.
  plan.WriteDWord("", "_State", isOngoing(evaluation) ? ONGOING : PREPARING);
  plan.WriteQWord("", "_CreateTime", getTimestamp());
  return makeTree({ ID: planId, Number: planNumber });
};

function removeGoal(evaluation: CConfig, _: CConfig, body: CConfig): void {
  const goalId = String(body.ReadDWord("", "GoalID"));
  // Removing the goal alone would leave its plans behind, since they are not inside it and would
  // point to a goal that is gone.
  for (const [planId] of plansOf(evaluation, goalId)) evaluation.RemoveSubkey(`Plans\\${planId}`);
  evaluation.RemoveSubkey(`Goals\\${goalId}`);
}

/**
 * Stores the final project data and closes the project in one edit. The state comes last, so the
 * imported section can't undo it.
 */
function closeProject(evaluation: CConfig, project: CConfig, body: CConfig): void {
  makeSectionCopier("Project")(evaluation, project, body);
  project.WriteDWord("", "_State", CLOSED);
}

/**
 * Scores one period of a routine. The period's end must be one that listPeriodEnds returns for
 * this plan, and a period with a score is refused unless overwriting is switched on through
 * ResetRoutineOverwriteMode.
 */
function evaluateRoutine(_: CConfig, plan: CConfig, body: CConfig): void {
  const periodEnd = body.ReadQWord("", "PrdEnd");
  if (!listPeriodEnds(plan).includes(periodEnd)) throw new Refusal("err.pe.out_of_turn", periodEnd);
  const scoresTree = plan.getSubkeyOrEmpty("Scores");
  const isScored = scoresTree
    .listSubkeyNames(false)
    .some((name) => scoresTree.ReadQWord(name, "PrdEnd Day") === periodEnd);
  if (isScored && !plan.ReadBool("", "_OverwriteMode")) throw new Refusal("err.pe.out_of_turn", periodEnd);
  storePeriodScore(plan, periodEnd, body.ReadDouble("", "ScoreOrQuantity"));
}

function addRoutineTaskProgressEntry(_: CConfig, plan: CConfig, body: CConfig): void {
  const progressEntry = plan.GainSubkey(`DRec\\${findNextKey(plan, "DRec")}`);
  progressEntry.Import("", body.getSubkeyOrEmpty("Record"));
  // Written after the import, so the entry carries the server's time even if the client sends one.
  progressEntry.WriteQWord("", "_Post Time", getTimestamp());
}

/**
 * The target of these is the goal in GoalID. That holds for CreateProject and CreateRoutine too,
 * so a plan can't be created for a goal that doesn't exist.
 */
const goalOperations: Record<string, GoalOperation> = {
  "POST SaveGoal": { ...planningPhaseRules, applyChange: makeSectionCopier("Goal") },
  "DELETE RemoveGoal": { ...planningPhaseRules, applyChange: removeGoal },
  "PUT ChangeGoalManager": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nCHANGE_GOAL_MGR,
    applyChange: makeNumberCopier("Manager", "NewMgrUid"),
  },
  "PUT CloseGoal": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nCLOSE_GOAL,
    applyChange: makeStateSetter("State", CLOSED),
  },
  "PUT ReOpenGoal": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nREOPEN_GOAL,
    applyChange: makeStateSetter("State", ONGOING),
  },
  "POST CreateProject": {
    ...planningAndOngoingPhaseRules,
    logEntryType: logEntryTypes.nCREATE_PROJ,
    applyChange: makePlanCreator("Project"),
  },
  "POST CreateRoutine": {
    ...planningAndOngoingPhaseRules,
    logEntryType: logEntryTypes.nCREATE_ROUT,
    applyChange: makePlanCreator("Routine"),
  },
};

/**
 * The target of these is the plan in SchdID, whether it is a project or a routine. The data of a
 * plan may be saved freely during planning by employee or manager, but later changes to a project
 * are the manager's and are logged.
 */
const planOperations: Record<string, GoalOperation> = {
  "PUT SaveProject": { ...planningPhaseRules, applyChange: makePlanCopier("Project") },
  "PUT SaveRoutine": { ...planningPhaseRules, applyChange: makePlanCopier("Routine") },
  "PUT ChangeProject": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nCHANGE_PROJ,
    applyChange: makeSectionCopier("Project"),
  },
  "PUT ChangeProjectManager": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nCHANGE_PROJ_MGR,
    applyChange: makeNumberCopier("PM", "NewMgrUid"),
  },
  "PUT CloseProject": {
    ...ongoingPhaseRules,
    logEntryType: logEntryTypes.nCLOSE_PROJ,
    applyChange: closeProject,
  },
  "PUT ReOpenProject": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nREOPEN_PROJ,
    applyChange: makeStateSetter("_State", ONGOING),
  },
  "PUT RateProject": { ...managerOnlyRules, applyChange: makeNumberCopier("_Rating", "Quality") },
  "POST CloseRoutine": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nCLOSE_ROUT,
    applyChange: makeStateSetter("_State", CLOSED),
  },
  "POST ReOpenRoutine": {
    ...managerOnlyRules,
    logEntryType: logEntryTypes.nREOPEN_ROUT,
    applyChange: makeStateSetter("_State", ONGOING),
  },
  "POST ResetRoutineOverwriteMode": {
    ...managerOnlyRules,
    applyChange: (_, plan, body) => plan.WriteBool("", "_OverwriteMode", body.ReadBool("", "Overwrite")),
  },
  "POST EvaluateRoutine": { ...managerOnlyRules, applyChange: evaluateRoutine },
  "POST AddDetailRecord": { ...ongoingPhaseRules, applyChange: addRoutineTaskProgressEntry },
  "DELETE RemoveSchedule": {
    ...planningPhaseRules,
    // The plan is removed through the evaluation, since a plan's own tree can't take itself out of
    // its parent. By then the lookup has refused unknown IDs.
    applyChange: (evaluation, _, body) => evaluation.RemoveSubkey(`Plans\\${body.ReadDWord("", "SchdID")}`),
  },
};

/**
 * Checks before obtaining the subkey, so an unknown ID gives a 404 and not an empty goal.
 */
function findRequestedGoal(evaluation: CConfig, body: CConfig): CConfig {
  const goalPath = `Goals\\${body.ReadDWord("", "GoalID")}`;
  if (!evaluation.IsSubkeyExist(goalPath)) throw new Refusal("err.pe.emp.goal_not_exist", "", 404);
  return evaluation.ObtainSubkey(goalPath);
}

function findRequestedPlan(evaluation: CConfig, body: CConfig): CConfig {
  const planPath = `Plans\\${body.ReadDWord("", "SchdID")}`;
  if (!evaluation.IsSubkeyExist(planPath)) throw new Refusal("err.websvo.no_record", "", 404);
  return evaluation.ObtainSubkey(planPath);
}

/**
 * Planning means exactly nPLANING, whereas ongoing covers a group of states. In other states there
 * is no current phase, so the operation is refused whatever its phases are.
 */
function requireAllowedPhase(evaluation: CConfig, { phases }: GoalOperation): void {
  const isPlanning = evaluation.ReadDWord("", "State") === evaluationStates.nPLANING;
  const currentPhase = isPlanning ? "planning" : isOngoing(evaluation) ? "ongoing" : undefined;
  if (!currentPhase || !phases.includes(currentPhase))
    throw new Refusal("err.pe.out_of_turn", String(evaluation.ReadDWord("", "State")));
}

/**
 * The part of the evaluations' owner that the goal routes need; EmployeeEvaluations passes itself.
 */
interface EvaluationStore {
  readEvaluation(call: ApiCall): CConfig;
  /** Nothing changes when `edit` throws. */
  editEvaluation(call: ApiCall, edit: (evaluation: CConfig) => void): void;
  addLogEntry(evaluation: CConfig, call: ApiCall, type: number): void;
}

export function makeGoalRoutes(path: string, evaluations: EvaluationStore): Routes {
  const goalRights = ["goal.basic.", "goal.schd."];
  // The employee and the manager count as in charge here; the second manager and the clerk don't
  // through those roles alone.
  const addGoalRights = (call: ApiCall, evaluation: CConfig, response: CConfig) => {
    const isInCharge = (["employee", "manager"] as const).some((role) =>
      hasRole(evaluation, call.user, role, employeeEvaluationRight),
    );
    addRightsToResponse(call, response, isInCharge, employeeEvaluationRight, goalRights);
    return response;
  };
  // Builds one handler for each table entry. For the path "/X" the name "POST SaveGoal" becomes
  // "POST /X/SaveGoal". The find function decides what the operation's target is.
  const makeOperationRoutes = (
    operations: Record<string, GoalOperation>,
    find: (evaluation: CConfig, body: CConfig) => CConfig,
  ): Routes =>
    Object.fromEntries(
      Object.entries(operations).map(([name, operation]) => [
        name.replace(" ", ` ${path}/`),
        (call: ApiCall) => {
          let response: CConfig | undefined;
          evaluations.editEvaluation(call, (evaluation) => {
            // Role and phase are checked before the target is looked up, so a caller without the
            // role is refused before learning whether the goal or plan exists.
            requireRole(evaluation, call, operation.roles, employeeEvaluationRight);
            requireAllowedPhase(evaluation, operation);
            const changeResult = operation.applyChange(evaluation, find(evaluation, call.body), call.body);
            // Some operations return whatever their last write returns. Only a tree, as the
            // creating operations make, is meant as an answer.
            if (changeResult instanceof CConfig) response = changeResult;
            // Creating a project during planning leaves no log entry, though the operation has a
            // type; the same request in the ongoing phase does.
            if (operation.logEntryType !== undefined && isOngoing(evaluation))
              evaluations.addLogEntry(evaluation, call, operation.logEntryType);
          });
          return response;
        },
      ]),
    );
  // Serves projects and routines alike, because the plan is found by its ID and makePlanResponse
  // gets the whole plan.
  const respondWithPlan = (call: ApiCall) => {
    const evaluation = evaluations.readEvaluation(call);
    return addGoalRights(call, evaluation, makePlanResponse(findRequestedPlan(evaluation, call.body)));
  };
  // CreateGoal stands apart from the other goal operations because there is no goal to find yet;
  // the evaluation itself takes the target's place.
  return {
    ...makeOperationRoutes(
      { "POST CreateGoal": { ...planningPhaseRules, applyChange: createGoal } },
      (evaluation) => evaluation,
    ),
    ...makeOperationRoutes(goalOperations, findRequestedGoal),
    ...makeOperationRoutes(planOperations, findRequestedPlan),
    [`POST ${path}/RetriveGoal`]: (call) => {
      const evaluation = evaluations.readEvaluation(call);
      // Called only for its refusal of an unknown goal; makeGoalResponse then finds the goal by
      // its ID again.
      findRequestedGoal(evaluation, call.body);
      return addGoalRights(call, evaluation, makeGoalResponse(evaluation, String(call.body.ReadDWord("", "GoalID"))));
    },
    [`POST ${path}/RetriveProject`]: respondWithPlan,
    [`POST ${path}/RetriveRoutine`]: respondWithPlan,
    // Lets a client that knows just a plan's ID learn whether it is a project or a routine.
    // Reading the evaluation first applies the same check of the caller as the other requests.
    [`POST ${path}/GetScheduleType`]: (call) =>
      makeTree({ Type: findRequestedPlan(evaluations.readEvaluation(call), call.body).ReadDWord("", "_Type") }),
  };
}
