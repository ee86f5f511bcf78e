/** Employees' evaluations on the practice server. */
import { BIT_MANAGE, type CConfig } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import type { PracticeList } from "../../../server/practice-list.ts";
import { type ApiCall, idIn, Refusal, type Routes, requirePermission } from "../../../server/routes.ts";
import { todoStoreOf } from "../../../server/todos.ts";
import { makeTree } from "../../../server/trees.ts";
import { evaluationStates, logEntryTypes, phaseOf } from "../codes.ts";
import { CPartEmployeCheck } from "../evaluations/records.ts";
import { goalIdsOf, makeGoalResponse } from "./goal-responses.ts";
import { employeeEvaluationRight, makeGoalRoutes } from "./goals.ts";
import { countGrades, distributeGrades, evaluationQueryFields } from "./grades.ts";
import { listPendingPlans } from "./pending.ts";
import {
  type EvaluationStep,
  evaluationStepsNotSavableAsDraft,
  evaluationStepsSavableAsDraft,
  findCurrentState,
  nextRoleAndCauseByState,
  type StateTransition,
  todoCauseAfterRejection,
} from "./phases.ts";
import {
  addRightsToResponse,
  findNextKey,
  getTimestamp,
  hasRole,
  makeEvaluationList,
  requireRole,
  requireState,
  type StoredEvaluation,
} from "./stored-evaluations.ts";
import { type EvaluationSettingTables, evaluationStateOfPeriod } from "./tables.ts";

const apiPath = "/KVB/DAPI/HR/PE/SVO/Emp";
const todoType = 66066;
/**
 * To-dos for the clerk role go to this person, because an evaluation's tree has no column that
 * names a clerk.
 */
const clerkId = 3;
const readerRoles = ["employee", "manager", "second", "clerk"] as const;

/**
 * A transition from the step tables, plus what one call adds to it. isRejected changes the cause
 * of the next to-do, and comments end up in the log entry.
 */
interface StateChange extends StateTransition {
  isRejected?: boolean;
  comments?: string;
}

/**
 * Keeps the employees' evaluations and takes them through their states. Routes end in
 * editEvaluation, which checks that the caller may read the evaluation and then changes its tree.
 * State changes requested by a call go through changeState, so that log, state and to-dos stay in
 * step.
 */
export class EmployeeEvaluations {
  evaluationOptions = makeTree({ "Final Score Adjust Limit": 5, "Default Ration Routine": true, "Warning Level": 0 });
  private readonly company: Company;
  /**
   * A function rather than the settings themselves, so the settings are asked for anew at each
   * use.
   */
  private readonly getSettings: () => EvaluationSettingTables;
  private readonly evaluations: PracticeList<StoredEvaluation>;

  constructor(company: Company, getSettings: () => EvaluationSettingTables) {
    this.company = company;
    this.getSettings = getSettings;
    this.evaluations = makeEvaluationList(company, {
      path: apiPath,
      row: CPartEmployeCheck,
      right: employeeEvaluationRight,
      // One matching role is enough to read an evaluation. Someone who is neither the employee,
      // one of the two managers nor a clerk is turned down.
      mayRead: ({ tree }, user) => readerRoles.some((role) => hasRole(tree, user, role, employeeEvaluationRight)),
      query: evaluationQueryFields,
    });
  }

  /**
   * Refuses a second evaluation of the same employee in the current period; one from another
   * period doesn't matter. It creates no to-do, so the Create route calls updateTodo afterwards.
   * An employee whose manager isn't found gets 0 for both managers.
   */
  beginEvaluation(employee: Person): string {
    const manager = this.company.people.get(this.company.managerIdOf(employee));
    const { period } = this.getSettings();
    const isOfEmployee = ({ tree }: StoredEvaluation) => tree.ReadDWord("", "Employee") === employee.id;
    if (this.evaluations.entries().some(([, evaluation]) => isOfEmployee(evaluation) && evaluation.period === period)) {
      throw new Refusal("err.websvo.duplicated", employee.name);
    }
    const evaluationTree = makeTree({
      Employee: employee.id,
      Department: employee.departmentId,
      "1rd Manager": manager?.id ?? 0,
      "2rd Manager": manager ? this.company.managerIdOf(manager) : 0,
      State: evaluationStates.nPLANING,
      "Last Hand Op. State": evaluationStates.nPLANING,
      Period: period,
    });
    return this.evaluations.add({ tree: evaluationTree });
  }

  /** Some states end on a certain day, so they are updated before each call. */
  private updateStates(): void {
    for (const [id, { state, period }] of this.evaluations.entries()) {
      const periodSettings = this.getSettings().periodOf(period);
      // An evaluation whose period has no settings keeps its state. Otherwise the state of the
      // period may move it on.
      const newState = periodSettings ? findCurrentState(state, evaluationStateOfPeriod(periodSettings)) : state;
      // Written directly and not through changeState, because no person made this change: there is
      // no operator to log. Evaluations whose state is the same are left untouched.
      if (newState !== state) this.evaluations.change(id, ({ tree }) => tree.WriteDWord("", "State", newState));
    }
  }

  readEvaluation(call: ApiCall): CConfig {
    return this.evaluations.get(idIn(call), call.user).tree;
  }

  editEvaluation(call: ApiCall, edit: (evaluation: CConfig) => void): void {
    // Called for its check, not its result: reading passes the caller to the list, whereas the
    // change below passes just the ID. Without this line a person with no right to read could
    // reach the edit.
    this.readEvaluation(call);
    this.evaluations.change(idIn(call), ({ tree }) => edit(tree));
  }

  /**
   * Appends an entry under the next free key and notes the state in which a person last acted. It
   * reads the State as it is at that moment, so the order in changeState matters.
   */
  addLogEntry(evaluation: CConfig, call: ApiCall, type: number, comments = ""): void {
    const logEntry = evaluation.GainSubkey(`Operations\\${findNextKey(evaluation, "Operations")}`);
    logEntry.Import(
      "",
      makeTree({ Type: type, Operator: call.user.id, Timestamp: BigInt(getTimestamp()), Comments: comments }),
    );
    evaluation.WriteDWord("", "Last Hand Op. State", evaluation.ReadDWord("", "State"));
  }

  /**
   * The order counts. The log entry comes first, so "Last Hand Op. State" keeps the state being
   * left. Then the new state is written, because updateTodo reads it to find who acts next. If
   * state 2 follows state 1, the log step records 1 and the to-do is chosen for 2.
   */
  private changeState(
    evaluation: CConfig,
    call: ApiCall,
    { newState, logEntryType, isRejected, comments }: StateChange,
  ): void {
    this.addLogEntry(evaluation, call, logEntryType, comments);
    evaluation.WriteDWord("", "State", newState);
    if (newState === evaluationStates.nPLAN_SUBMITTED) evaluation.WriteQWord("", "SubmitTime", getTimestamp());
    this.updateTodo(evaluation, call, isRejected);
  }

  /**
   * Removes the evaluation's existing to-dos before adding the next, so people who are done don't
   * keep theirs. A state without an entry in nextRoleAndCauseByState gets no new one. The ID comes
   * from the call's body, so the body must hold it, even for a new evaluation.
   */
  private updateTodo(evaluation: CConfig, { body, push }: ApiCall, isRejected = false): void {
    const evaluationId = idIn({ body });
    const todoStore = todoStoreOf(this.company);
    todoStore.remove(
      ({ type, content }) => type === todoType && content.ReadQWord("", "ProcID") === evaluationId,
      push,
    );
    const nextRoleAndCause = nextRoleAndCauseByState[evaluation.ReadDWord("", "State")];
    if (!nextRoleAndCause) return;
    const [role, cause] = nextRoleAndCause;
    // The clerk's empty column name selects clerkId below; the other roles name the column of the
    // tree that holds the owner's ID.
    const ownerColumn = { employee: "Employee", manager: "1rd Manager", second: "2rd Manager", clerk: "" }[role];
    todoStore.add(
      {
        ownerId: ownerColumn ? evaluation.ReadDWord("", ownerColumn) : clerkId,
        type: todoType,
        targetId: evaluation.ReadDWord("", "Employee"),
        content: { "Caused By": isRejected ? todoCauseAfterRejection : cause, ProcID: BigInt(evaluationId) },
      },
      push,
    );
  }

  /**
   * Runs a step as a draft or as a final submission. A draft writes the sent data and stops, so
   * state, log and to-dos stay the same. A final call with Result 0 writes, checks and takes the
   * approved transition; with Result 1 it skips both and takes the rejected one.
   */
  private runStep(call: ApiCall, step: EvaluationStep, isFinal: boolean): void {
    const isRejected = isFinal && call.body.ReadDWord("", "Result") !== 0;
    this.editEvaluation(call, (evaluation) => {
      requireState(evaluation, [step.state]);
      requireRole(evaluation, call, [step.role], employeeEvaluationRight);
      // Writing comes before the check, because the check looks at the evaluation with the new
      // data in it. If it throws, the edit is dropped along with that data.
      if (!isRejected) step.write?.(evaluation, call.body);
      if (!isFinal) return;
      if (!isRejected) step.check?.(evaluation, this.evaluationOptions);
      const transition = isRejected ? step.rejected : step.approved;
      if (transition)
        this.changeState(evaluation, call, {
          ...transition,
          isRejected,
          comments: call.body.ReadString("", "Comments"),
        });
    });
  }

  /**
   * Turns the step tables into routes. A step that can't be a draft gets one route with its own
   * name. A step called X in the other table gets two: SaveX for the draft and SubmitX for the
   * final call.
   */
  private makeStepRoutes(): Routes {
    const stepRoutes: Routes = {};
    for (const [name, step] of Object.entries(evaluationStepsNotSavableAsDraft)) {
      stepRoutes[`PUT ${apiPath}/${name}`] = (call) => this.runStep(call, step, true);
    }
    for (const [name, step] of Object.entries(evaluationStepsSavableAsDraft)) {
      stepRoutes[`PUT ${apiPath}/Save${name}`] = (call) => this.runStep(call, step, false);
      stepRoutes[`PUT ${apiPath}/Submit${name}`] = (call) => this.runStep(call, step, true);
    }
    return stepRoutes;
  }

  /**
   * Clients name an evaluation by its ID or, under UIDPRD, by employee and period. If no
   * evaluation matches the pair, ID "0" is looked up, which leaves the answer to the list's own
   * get.
   */
  private findEvaluation(call: ApiCall): CConfig {
    const { body } = call;
    if (!body.IsSubkeyExist("UIDPRD")) return this.readEvaluation(call);
    const [user, period] = [body.ReadDWord("UIDPRD", "UID"), body.ReadDWord("UIDPRD", "PRD")];
    const matchingEntry = this.evaluations.entries().find(([, evaluation]) => {
      return evaluation.tree.ReadDWord("", "Employee") === user && evaluation.period === period;
    });
    return this.evaluations.get(matchingEntry?.[0] ?? "0", call.user).tree;
  }

  private makeEvaluationResponse(call: ApiCall): CConfig {
    const evaluation = this.findEvaluation(call);
    const response = evaluation.copySubtree();
    response.RemoveSubkey("Plans");
    // The goals are built from the stored evaluation and not from the response, because the
    // response has just lost its plans and the goals' scores are calculated from them.
    for (const id of goalIdsOf(evaluation)) response.Replace(`Goals\\${id}`, makeGoalResponse(evaluation, id));
    const isInCharge = hasRole(evaluation, call.user, "employee", "") || hasRole(evaluation, call.user, "manager", "");
    addRightsToResponse(call, response, isInCharge, employeeEvaluationRight, ["basic.", "score.", "goal."]);
    return response;
  }

  /**
   * Adds the clerk check to a normal edit. It runs inside the edit, before the change, so a
   * refusal comes before anything is written.
   */
  private editEvaluationAsClerk(call: ApiCall, change: (evaluation: CConfig) => void): void {
    this.editEvaluation(call, (evaluation) => {
      requireRole(evaluation, call, ["clerk"], employeeEvaluationRight);
      change(evaluation);
    });
  }

  get routes(): Routes {
    const evaluationRoutes: Routes = {
      ...this.evaluations.routes,
      ...this.makeStepRoutes(),
      ...makeGoalRoutes(apiPath, this),
      [`POST ${apiPath}/Get`]: (call) => this.makeEvaluationResponse(call),
      [`POST ${apiPath}/Create`]: (call) => {
        const employee = this.company.people.get(call.body.ReadDWord("", "EmpUID"));
        if (!employee) throw new Refusal("err.websvo.invalid_user", "", 404);
        // The employee's direct manager may create the evaluation without further rights; other
        // callers need the manage permission.
        if (this.company.managerIdOf(employee) !== call.user.id)
          requirePermission(call, employeeEvaluationRight, BIT_MANAGE);
        const evaluationId = this.beginEvaluation(employee);
        // updateTodo takes the evaluation's ID from the body, and a request to create has none
        // yet.
        call.body.WriteQWord("", "ID", evaluationId);
        this.updateTodo(this.evaluations.get(evaluationId).tree, call);
        return makeTree({ ID: BigInt(evaluationId) });
      },
      [`PUT ${apiPath}/BackToState`]: (call) =>
        this.editEvaluationAsClerk(call, (evaluation) => {
          const newState = call.body.ReadDWord("", "State");
          // A clerk can only go back. From a state in phase 3, states of phases 1 and 2 are
          // accepted, while phase 3 itself and a state with phase 0 are refused.
          const isEarlierPhase =
            phaseOf(newState) > 0 && phaseOf(newState) < phaseOf(evaluation.ReadDWord("", "State"));
          if (!isEarlierPhase) throw new Refusal("err.pe.out_of_turn", String(newState));
          this.changeState(evaluation, call, {
            newState,
            logEntryType: logEntryTypes.nCHANGE_STATE,
            comments: call.body.ReadString("", "Comments"),
          });
        }),
      [`PUT ${apiPath}/CloseProcess`]: (call) =>
        this.editEvaluationAsClerk(call, (evaluation) => {
          if (evaluation.ReadDWord("", "State") === evaluationStates.nCLOSED) throw new Refusal("err.pe.out_of_turn");
          const comments = call.body.ReadString("", "Comments");
          this.changeState(evaluation, call, {
            newState: evaluationStates.nCLOSED,
            logEntryType: logEntryTypes.nCLOSE_PROC,
            comments,
          });
        }),
      [`PUT ${apiPath}/SetGoalUplink`]: (call) =>
        this.editEvaluation(call, (evaluation) => {
          requireRole(evaluation, call, ["employee", "manager"], employeeEvaluationRight);
          const goalId = call.body.ReadDWord("", "GoalID");
          // The check comes first because Replace is given a path within the goal, and an unknown
          // number must not lead to an entry for a goal that doesn't exist.
          if (!goalIdsOf(evaluation).includes(String(goalId))) throw new Refusal("err.pe.emp.goal_not_exist", "", 404);
          evaluation.Replace(`Goals\\${goalId}\\Uplink`, call.body.getSubkeyOrEmpty("Uplink"));
        }),
      [`POST ${apiPath}/UpdatePersonalDevPlan`]: (call) =>
        this.editEvaluation(call, (evaluation) => {
          requireRole(evaluation, call, ["employee", "manager"], employeeEvaluationRight);
          evaluation.Replace("Personal Development", call.body.getSubkeyOrEmpty("DevPlan"));
        }),
      [`POST ${apiPath}/RetriveScheduleList`]: (call) => listPendingPlans(this.evaluations.entries(), call),
      [`POST ${apiPath}/GradeAutoDistribution`]: (call) => {
        requirePermission(call, employeeEvaluationRight, BIT_MANAGE);
        const closedEvaluations = this.evaluations
          .entries()
          .filter(([, { state }]) => state === evaluationStates.nCLOSED);
        // Grades are spread over closed evaluations only, so those still in progress neither
        // receive one nor are passed to the calculation.
        for (const [id, grade] of distributeGrades(closedEvaluations, call.body)) {
          this.evaluations.change(id, ({ tree }) => tree.WriteDWord("", "Final Grade", grade));
        }
      },
      [`POST ${apiPath}/SalaryGradeStatistics`]: (call) => {
        requirePermission(call, employeeEvaluationRight, BIT_MANAGE);
        return countGrades(this.evaluations.entries());
      },
      [`GET ${apiPath}/GetAdvOpt`]: () => this.evaluationOptions,
      [`PUT ${apiPath}/SetAdvOpt`]: (call) => {
        requirePermission(call, employeeEvaluationRight, BIT_MANAGE);
        // The sent tree replaces the options as a whole and isn't merged, so a client has to send
        // the ones it wants to keep too.
        this.evaluationOptions = call.body;
      },
    };
    // Wraps the finished handlers, including those of the list, the steps and the goals, so they
    // see states that are up to date for the day of the call.
    const wrapWithStateUpdate = ([name, handler]: [string, Routes[string]]): [string, Routes[string]] => [
      name,
      (call) => {
        this.updateStates();
        return handler(call);
      },
    ];
    return Object.fromEntries(Object.entries(evaluationRoutes).map(wrapWithStateUpdate));
  }
}
