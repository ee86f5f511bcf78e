/** Employees' evaluations on the practice server. */
import { BIT_MANAGE, type CConfig } from "#records";
import { type Area, type Call, idIn, Refusal, requirePermission } from "../../../server/area.ts";
import type { Company, Person } from "../../../server/company.ts";
import type { PracticeList } from "../../../server/practice-list.ts";
import { todosOf } from "../../../server/todos.ts";
import { values } from "../../../server/trees.ts";
import { HREMPCHECK_OPERATE_TYPE, HREMPCHECKSTATUS, phaseOf } from "../codes.ts";
import { CPartEmployeCheck } from "../evaluations/records.ts";
import { goalAnswer, goalIds } from "./goal-answers.ts";
import { employeeRight, goalCalls } from "./goals.ts";
import { countGrades, distribute, query } from "./grades.ts";
import { pendingPlans } from "./pending.ts";
import { decisions, nextActors, rejectedCause, reports, type Step, stateToday } from "./phases.ts";
import { addRights, hasRole, nextKey, now, type Process, processList, requireRole, requireState } from "./processes.ts";
import { employeeState, type Settings } from "./tables.ts";

const path = "/KVB/DAPI/HR/PE/SVO/Emp";
const todoType = 66066;
const clerk = 3;
const states = HREMPCHECKSTATUS;
const logTypes = HREMPCHECK_OPERATE_TYPE;
const people = ["employee", "manager", "second", "clerk"] as const;

interface StateChange {
  to: number;
  log: number;
  isRejected?: boolean;
  comments?: string;
}

export class EmployeeEvaluations {
  options = values({ "Final Score Adjust Limit": 5, "Default Ration Routine": true, "Warning Level": 0 });
  private readonly company: Company;
  private readonly settings: () => Settings;
  private readonly list: PracticeList<Process>;

  constructor(company: Company, settings: () => Settings) {
    this.company = company;
    this.settings = settings;
    this.list = processList(company, {
      path,
      row: CPartEmployeCheck,
      right: employeeRight,
      mayRead: ({ tree }, user) => people.some((role) => hasRole(tree, user, role, employeeRight)),
      query,
    });
  }

  begin(employee: Person): string {
    const manager = this.company.people.get(this.company.managerOf(employee));
    const { period } = this.settings();
    const isKnown = ({ tree }: Process) => tree.ReadDWord("", "Employee") === employee.id;
    if (this.list.all().some(([, process]) => isKnown(process) && process.period === period)) {
      throw new Refusal("err.websvo.duplicated", employee.name);
    }
    const tree = values({
      Employee: employee.id,
      Department: employee.department,
      "1rd Manager": manager?.id ?? 0,
      "2rd Manager": manager ? this.company.managerOf(manager) : 0,
      State: states.nPLANING,
      "Last Hand Op. State": states.nPLANING,
      Period: period,
    });
    return this.list.add({ tree });
  }

  /** Some states end on a certain day, so they are updated before each call. */
  private updateStates(): void {
    for (const [id, { state, period }] of this.list.all()) {
      const calendar = this.settings().periodOf(period);
      const today = calendar ? stateToday(state, employeeState(calendar)) : state;
      if (today !== state) this.list.change(id, ({ tree }) => tree.WriteDWord("", "State", today));
    }
  }

  read(call: Call): CConfig {
    return this.list.get(idIn(call), call.user).tree;
  }

  edit(call: Call, edit: (process: CConfig) => void): void {
    this.read(call);
    this.list.change(idIn(call), ({ tree }) => edit(tree));
  }

  log(process: CConfig, call: Call, type: number, comments = ""): void {
    const entry = process.GainSubkey(`Operations\\${nextKey(process, "Operations")}`);
    entry.Import("", values({ Type: type, Operator: call.user.id, Timestamp: BigInt(now()), Comments: comments }));
    process.WriteDWord("", "Last Hand Op. State", process.ReadDWord("", "State"));
  }

  private move(process: CConfig, call: Call, { to, log, isRejected, comments }: StateChange): void {
    this.log(process, call, log, comments);
    process.WriteDWord("", "State", to);
    if (to === states.nPLAN_SUBMITTED) process.WriteQWord("", "SubmitTime", now());
    this.updateTodo(process, call, isRejected);
  }

  private updateTodo(process: CConfig, { body, push }: Call, isRejected = false): void {
    const id = idIn({ body });
    const todos = todosOf(this.company);
    todos.remove(({ type, content }) => type === todoType && content.ReadQWord("", "ProcID") === id, push);
    const next = nextActors[process.ReadDWord("", "State")];
    if (!next) return;
    const [who, cause] = next;
    const owner = { employee: "Employee", manager: "1rd Manager", second: "2rd Manager", clerk: "" }[who];
    todos.add(
      {
        owner: owner ? process.ReadDWord("", owner) : clerk,
        type: todoType,
        target: process.ReadDWord("", "Employee"),
        content: { "Caused By": isRejected ? rejectedCause : cause, ProcID: BigInt(id) },
      },
      push,
    );
  }

  private runStep(call: Call, step: Step, isFinal: boolean): void {
    const isRejected = isFinal && call.body.ReadDWord("", "Result") !== 0;
    this.edit(call, (process) => {
      requireState(process, [step.at]);
      requireRole(process, call, [step.who], employeeRight);
      if (!isRejected) step.write?.(process, call.body);
      if (!isFinal) return;
      if (!isRejected) step.check?.(process, this.options);
      const end = isRejected ? step.rejected : step.approved;
      if (end) this.move(process, call, { ...end, isRejected, comments: call.body.ReadString("", "Comments") });
    });
  }

  private steps(): Area {
    const area: Area = {};
    for (const [name, step] of Object.entries(decisions)) {
      area[`PUT ${path}/${name}`] = (call) => this.runStep(call, step, true);
    }
    for (const [name, step] of Object.entries(reports)) {
      area[`PUT ${path}/Save${name}`] = (call) => this.runStep(call, step, false);
      area[`PUT ${path}/Submit${name}`] = (call) => this.runStep(call, step, true);
    }
    return area;
  }

  private find(call: Call): CConfig {
    const { body } = call;
    if (!body.IsSubkeyExist("UIDPRD")) return this.read(call);
    const [user, period] = [body.ReadDWord("UIDPRD", "UID"), body.ReadDWord("UIDPRD", "PRD")];
    const found = this.list.all().find(([, process]) => {
      return process.tree.ReadDWord("", "Employee") === user && process.period === period;
    });
    return this.list.get(found?.[0] ?? "0", call.user).tree;
  }

  private answer(call: Call): CConfig {
    const process = this.find(call);
    const response = process.Export();
    response.RemoveSubkey("Plans");
    for (const id of goalIds(process)) response.Replace(`Goals\\${id}`, goalAnswer(process, id));
    const isInCharge = hasRole(process, call.user, "employee", "") || hasRole(process, call.user, "manager", "");
    addRights(call, response, isInCharge, employeeRight, ["basic.", "score.", "goal."]);
    return response;
  }

  private byClerk(call: Call, change: (process: CConfig) => void): void {
    this.edit(call, (process) => {
      requireRole(process, call, ["clerk"], employeeRight);
      change(process);
    });
  }

  get area(): Area {
    const own: Area = {
      ...this.list.area,
      ...this.steps(),
      ...goalCalls(path, this),
      [`POST ${path}/Get`]: (call) => this.answer(call),
      [`POST ${path}/Create`]: (call) => {
        const employee = this.company.people.get(call.body.ReadDWord("", "EmpUID"));
        if (!employee) throw new Refusal("err.websvo.invalid_user", "", 404);
        if (this.company.managerOf(employee) !== call.user.id) requirePermission(call, employeeRight, BIT_MANAGE);
        const id = this.begin(employee);
        call.body.WriteQWord("", "ID", id);
        this.updateTodo(this.list.get(id).tree, call);
        return values({ ID: BigInt(id) });
      },
      [`PUT ${path}/BackToState`]: (call) =>
        this.byClerk(call, (process) => {
          const to = call.body.ReadDWord("", "State");
          const isBack = phaseOf(to) > 0 && phaseOf(to) < phaseOf(process.ReadDWord("", "State"));
          if (!isBack) throw new Refusal("err.pe.out_of_turn", String(to));
          this.move(process, call, { to, log: logTypes.nCHANGE_STATE, comments: call.body.ReadString("", "Comments") });
        }),
      [`PUT ${path}/CloseProcess`]: (call) =>
        this.byClerk(call, (process) => {
          if (process.ReadDWord("", "State") === states.nCLOSED) throw new Refusal("err.pe.out_of_turn");
          const comments = call.body.ReadString("", "Comments");
          this.move(process, call, { to: states.nCLOSED, log: logTypes.nCLOSE_PROC, comments });
        }),
      [`PUT ${path}/SetGoalUplink`]: (call) =>
        this.edit(call, (process) => {
          requireRole(process, call, ["employee", "manager"], employeeRight);
          const goal = call.body.ReadDWord("", "GoalID");
          if (!goalIds(process).includes(String(goal))) throw new Refusal("err.pe.emp.goal_not_exist", "", 404);
          process.Replace(`Goals\\${goal}\\Uplink`, call.body.ObtainSubkeyIfExist("Uplink"));
        }),
      [`POST ${path}/UpdatePersonalDevPlan`]: (call) =>
        this.edit(call, (process) => {
          requireRole(process, call, ["employee", "manager"], employeeRight);
          process.Replace("Personal Development", call.body.ObtainSubkeyIfExist("DevPlan"));
        }),
      [`POST ${path}/RetriveScheduleList`]: (call) => pendingPlans(this.list.all(), call),
      [`POST ${path}/GradeAutoDistribution`]: (call) => {
        requirePermission(call, employeeRight, BIT_MANAGE);
        const closed = this.list.all().filter(([, { state }]) => state === states.nCLOSED);
        for (const [id, grade] of distribute(closed, call.body)) {
          this.list.change(id, ({ tree }) => tree.WriteDWord("", "Final Grade", grade));
        }
      },
      [`POST ${path}/SalaryGradeStatistics`]: (call) => {
        requirePermission(call, employeeRight, BIT_MANAGE);
        return countGrades(this.list.all());
      },
      [`GET ${path}/GetAdvOpt`]: () => this.options,
      [`PUT ${path}/SetAdvOpt`]: (call) => {
        requirePermission(call, employeeRight, BIT_MANAGE);
        this.options = call.body;
      },
    };
    const withCurrentStates = ([name, handler]: [string, Area[string]]): [string, Area[string]] => [
      name,
      (call) => {
        this.updateStates();
        return handler(call);
      },
    ];
    return Object.fromEntries(Object.entries(own).map(withCurrentStates));
  }
}
