/** Goals and plans of employees' evaluations, on the practice server. */
import { CConfig } from "#records";
import { type Area, type Call, Refusal } from "../../../server/area.ts";
import { values } from "../../../server/trees.ts";
import {
  HREMPCHECK_OPERATE_TYPE,
  HREMPCHECKSTATUS,
  HREMPGOALSSTATUS,
  HREMPPLANTYPE,
  overallStateOf,
} from "../codes.ts";
import { goalAnswer, plansOf } from "./goal-answers.ts";
import { evaluate, periodEnds, planResponse } from "./plans.ts";
import { addRights, hasRole, nextKey, now, type Role, requireRole } from "./processes.ts";

export const employeeRight = "#hr.pe.emp.";
const { PREPARING, ONGOING, CLOSED } = HREMPGOALSSTATUS;
const logTypes = HREMPCHECK_OPERATE_TYPE;

interface Operation {
  /** Phases in which the operation is allowed. */
  when: readonly ("planning" | "ongoing")[];
  who: readonly Role[];
  log?: number;
  /** `target` is the goal or plan that the call names. */
  run(process: CConfig, target: CConfig, body: CConfig): unknown;
}

const planning = { when: ["planning"], who: ["employee", "manager"] } as const;
const anytime = { when: ["planning", "ongoing"], who: ["employee", "manager"] } as const;
const byManager = { when: ["ongoing"], who: ["manager"] } as const;
const byBoth = { when: ["ongoing"], who: ["employee", "manager"] } as const;

const setState = (name: string, state: number) => (_: CConfig, target: CConfig) => target.WriteDWord("", name, state);
const copySection = (section: string) => (_: CConfig, target: CConfig, body: CConfig) => {
  const sent = body.ObtainSubkeyIfExist(section);
  for (const list of sent.GetAllSubkeys(false)) target.RemoveSubkey(list);
  target.Import("", sent);
};
/** Removes the old quantities first, because clients send none if the plan has none any more. */
const copyPlan = (section: string) => (process: CConfig, plan: CConfig, body: CConfig) => {
  plan.RemoveSubkey("Ration");
  copySection(section)(process, plan, body);
};
const copyDWord =
  (name: string, sentName = name) =>
  (_: CConfig, target: CConfig, body: CConfig) =>
    target.WriteDWord("", name, body.ReadDWord("", sentName));

const isOngoing = (process: CConfig) => overallStateOf(process.ReadDWord("", "State")) === HREMPCHECKSTATUS.nONGOING;

function createGoal(process: CConfig, _: CConfig, body: CConfig): CConfig {
  const id = nextKey(process, "Goals");
  const goal = process.GainSubkey(`Goals\\${id}`);
  goal.Import("", body.ObtainSubkeyIfExist("Goal"));
  if (goal.ReadString("", "Number") === "") goal.WriteString("", "Number", `G${id}`);
  goal.WriteDWord("", "State", PREPARING);
  return values({ ID: id, Number: goal.ReadString("", "Number") });
}

const createPlan = (type: "Project" | "Routine") => (process: CConfig, _: CConfig, body: CConfig) => {
  const id = nextKey(process, "Plans");
  const plan = process.GainSubkey(`Plans\\${id}`);
  plan.Import("", body.ObtainSubkeyIfExist(type));
  const goal = body.ReadDWord("", "GoalID");
  const number = plan.ReadString("", "Number") || `${process.ReadString(`Goals\\${goal}`, "Number")}.${id}`;
  plan.WriteString("", "Number", number);
  plan.WriteDWord("", "_Goal", goal);
  plan.WriteDWord("", "_Type", type === "Project" ? HREMPPLANTYPE.PROJECT : HREMPPLANTYPE.ROUTINE);
  plan.WriteDWord("", "_State", isOngoing(process) ? ONGOING : PREPARING);
  plan.WriteQWord("", "_CreateTime", now());
  return values({ ID: id, Number: number });
};

function removeGoal(process: CConfig, _: CConfig, body: CConfig): void {
  const goal = String(body.ReadDWord("", "GoalID"));
  for (const [plan] of plansOf(process, goal)) process.RemoveSubkey(`Plans\\${plan}`);
  process.RemoveSubkey(`Goals\\${goal}`);
}

function evaluateRoutine(_: CConfig, plan: CConfig, body: CConfig): void {
  const end = body.ReadQWord("", "PrdEnd");
  if (!periodEnds(plan).includes(end)) throw new Refusal("err.pe.out_of_turn", end);
  const scores = plan.ObtainSubkeyIfExist("Scores");
  const isScored = scores.GetAllSubkeys(false).some((name) => scores.ReadQWord(name, "PrdEnd Day") === end);
  if (isScored && !plan.ReadBool("", "_OverwriteMode")) throw new Refusal("err.pe.out_of_turn", end);
  evaluate(plan, end, body.ReadDouble("", "ScoreOrQuantity"));
}

const onGoals: Record<string, Operation> = {
  "POST SaveGoal": { ...planning, run: copySection("Goal") },
  "DELETE RemoveGoal": { ...planning, run: removeGoal },
  "PUT ChangeGoalManager": { ...byManager, log: logTypes.nCHANGE_GOAL_MGR, run: copyDWord("Manager", "NewMgrUid") },
  "PUT CloseGoal": { ...byManager, log: logTypes.nCLOSE_GOAL, run: setState("State", CLOSED) },
  "PUT ReOpenGoal": { ...byManager, log: logTypes.nREOPEN_GOAL, run: setState("State", ONGOING) },
  "POST CreateProject": { ...anytime, log: logTypes.nCREATE_PROJ, run: createPlan("Project") },
  "POST CreateRoutine": { ...anytime, log: logTypes.nCREATE_ROUT, run: createPlan("Routine") },
};

const onPlans: Record<string, Operation> = {
  "PUT SaveProject": { ...planning, run: copyPlan("Project") },
  "PUT SaveRoutine": { ...planning, run: copyPlan("Routine") },
  "PUT ChangeProject": { ...byManager, log: logTypes.nCHANGE_PROJ, run: copySection("Project") },
  "PUT ChangeProjectManager": { ...byManager, log: logTypes.nCHANGE_PROJ_MGR, run: copyDWord("PM", "NewMgrUid") },
  "PUT CloseProject": {
    ...byBoth,
    log: logTypes.nCLOSE_PROJ,
    run(process, plan, body) {
      copySection("Project")(process, plan, body);
      plan.WriteDWord("", "_State", CLOSED);
    },
  },
  "PUT ReOpenProject": { ...byManager, log: logTypes.nREOPEN_PROJ, run: setState("_State", ONGOING) },
  "PUT RateProject": { ...byManager, run: copyDWord("_Rating", "Quality") },
  "POST CloseRoutine": { ...byManager, log: logTypes.nCLOSE_ROUT, run: setState("_State", CLOSED) },
  "POST ReOpenRoutine": { ...byManager, log: logTypes.nREOPEN_ROUT, run: setState("_State", ONGOING) },
  "POST ResetRoutineOverwriteMode": {
    ...byManager,
    run: (_, plan, body) => plan.WriteBool("", "_OverwriteMode", body.ReadBool("", "Overwrite")),
  },
  "POST EvaluateRoutine": { ...byManager, run: evaluateRoutine },
  "POST AddDetailRecord": {
    ...byBoth,
    run(_, plan, body) {
      const record = plan.GainSubkey(`DRec\\${nextKey(plan, "DRec")}`);
      record.Import("", body.ObtainSubkeyIfExist("Record"));
      record.WriteQWord("", "_Post Time", now());
    },
  },
  "DELETE RemoveSchedule": {
    ...planning,
    run: (process, _, body) => process.RemoveSubkey(`Plans\\${body.ReadDWord("", "SchdID")}`),
  },
};

function requestedGoal(process: CConfig, body: CConfig): CConfig {
  const path = `Goals\\${body.ReadDWord("", "GoalID")}`;
  if (!process.IsSubkeyExist(path)) throw new Refusal("err.pe.emp.goal_not_exist", "", 404);
  return process.ObtainSubkey(path);
}

function requestedPlan(process: CConfig, body: CConfig): CConfig {
  const path = `Plans\\${body.ReadDWord("", "SchdID")}`;
  if (!process.IsSubkeyExist(path)) throw new Refusal("err.websvo.no_record", "", 404);
  return process.ObtainSubkey(path);
}

function requireAllowedPhase(process: CConfig, { when }: Operation): void {
  const isPlanning = process.ReadDWord("", "State") === HREMPCHECKSTATUS.nPLANING;
  const now = isPlanning ? "planning" : isOngoing(process) ? "ongoing" : undefined;
  if (!now || !when.includes(now)) throw new Refusal("err.pe.out_of_turn", String(process.ReadDWord("", "State")));
}

interface EvaluationStore {
  read(call: Call): CConfig;
  /** Nothing changes when `edit` throws. */
  edit(call: Call, edit: (process: CConfig) => void): void;
  log(process: CConfig, call: Call, type: number): void;
}

export function goalCalls(path: string, evaluations: EvaluationStore): Area {
  const goalParts = ["goal.basic.", "goal.schd."];
  const withRights = (call: Call, process: CConfig, response: CConfig) => {
    const isInCharge = (["employee", "manager"] as const).some((role) =>
      hasRole(process, call.user, role, employeeRight),
    );
    addRights(call, response, isInCharge, employeeRight, goalParts);
    return response;
  };
  const handlers = (operations: Record<string, Operation>, find: (process: CConfig, body: CConfig) => CConfig): Area =>
    Object.fromEntries(
      Object.entries(operations).map(([name, operation]) => [
        name.replace(" ", ` ${path}/`),
        (call: Call) => {
          let response: CConfig | undefined;
          evaluations.edit(call, (process) => {
            requireRole(process, call, operation.who, employeeRight);
            requireAllowedPhase(process, operation);
            const result = operation.run(process, find(process, call.body), call.body);
            if (result instanceof CConfig) response = result;
            if (operation.log !== undefined && isOngoing(process)) evaluations.log(process, call, operation.log);
          });
          return response;
        },
      ]),
    );
  const plan = (call: Call) => {
    const process = evaluations.read(call);
    return withRights(call, process, planResponse(requestedPlan(process, call.body)));
  };
  return {
    ...handlers({ "POST CreateGoal": { ...planning, run: createGoal } }, (process) => process),
    ...handlers(onGoals, requestedGoal),
    ...handlers(onPlans, requestedPlan),
    [`POST ${path}/RetriveGoal`]: (call) => {
      const process = evaluations.read(call);
      requestedGoal(process, call.body);
      return withRights(call, process, goalAnswer(process, String(call.body.ReadDWord("", "GoalID"))));
    },
    [`POST ${path}/RetriveProject`]: plan,
    [`POST ${path}/RetriveRoutine`]: plan,
    [`POST ${path}/GetScheduleType`]: (call) =>
      values({ Type: requestedPlan(evaluations.read(call), call.body).ReadDWord("", "_Type") }),
  };
}
