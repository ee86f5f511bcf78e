/** Moves a request through its approval steps, and adds and removes the to-dos for it. */
import { CConfig } from "../src/core/config.ts";
import { requestTodoColumn } from "../src/workflow/model/records.ts";
import { findApprover } from "./approval-path.ts";
import type { Push } from "./area.ts";
import type { Company } from "./company.ts";
import { type Request, State } from "./request.ts";
import { type Todo, todosOf } from "./todos.ts";

export const Cause = { waitsForApproval: 1, rejected: 2, waitsForSubmit: 3, revoked: 4 } as const;
const requestTodo = 1;

export class RequestPath {
  /** Ids of people who may decide in place of an approver, by the approver's id. */
  readonly trustees = new Map<number, number>();
  /** Time in ms that is subtracted from the current time while sample requests of the past are created. */
  clockOffset = 0;
  private readonly company: Company;

  constructor(company: Company) {
    this.company = company;
  }

  now(): number {
    return Date.now() - this.clockOffset;
  }

  enterStep(request: Request, step: number, push: Push): void {
    const { scheme, applicant, target } = request;
    request.step = step;
    const next = scheme.steps[step];
    if (!next) {
      this.finish(request, State.approved, push);
      return;
    }
    request.approver =
      next.path === "S,"
        ? (scheme.approver?.(request, step) ?? 0)
        : findApprover(this.company, next.path, applicant.id, target);
    request.trustee = this.trustees.get(request.approver) ?? 0;
    for (const id of [request.approver, request.trustee]) {
      if (id !== 0) this.addTodo(request, id, Cause.waitsForApproval, push);
    }
  }

  finish(request: Request, state: number, push: Push): void {
    Object.assign(request, { state, approver: 0, trustee: 0 });
    if (state === State.approved) request.effective = this.now();
    const { approved, rejected } = request.scheme;
    (state === State.approved ? approved : rejected)?.call(request.scheme, request, push);
  }

  addTodo({ id, scheme, applicant }: Request, owner: number, nCause: number, push: Push): void {
    const tree = new CConfig();
    requestTodoColumn.write(tree, { nCause, nScheme: scheme.id, stRequest: id }, true);
    const content = tree.ObtainSubkey("Content");
    const todo = { owner, type: requestTodo, target: applicant.id, time: this.now(), content };
    todosOf(this.company).add(todo, push);
  }

  /** Removes the to-dos for a request: all of them, or those of one owner. */
  removeTodos({ id }: Request, push: Push, owner?: number): void {
    const isForRequest = ({ type, content }: Todo) => type === requestTodo && content.ReadQWord("", "WfID") === id;
    const isObsolete = (todo: Todo) => isForRequest(todo) && (owner === undefined || todo.owner === owner);
    todosOf(this.company).remove(isObsolete, push);
  }
}
