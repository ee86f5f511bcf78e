/** Moves a request through its approval steps, and adds and removes the to-dos for it. */
import { CConfig } from "../src/core/config.ts";
import { requestTodoContentColumn } from "../src/workflow/model/records.ts";
import { findApproverId } from "./approval-path.ts";
import type { Company } from "./company.ts";
import { RequestState, type StoredRequest } from "./request.ts";
import type { Push } from "./routes.ts";
import { type Todo, todoStoreOf } from "./todos.ts";

export const TodoCause = { waitsForApproval: 1, rejected: 2, waitsForSubmit: 3, revoked: 4 } as const;
const requestTodoType = 1;

export class ApprovalProcess {
  /** Ids of people who may decide in place of an approver, by the approver's id. */
  readonly trusteeIdByApprover = new Map<number, number>();
  /** Time in ms that is subtracted from the current time while sample requests of the past are created. */
  sampleRequestAgeMs = 0;
  private readonly company: Company;

  constructor(company: Company) {
    this.company = company;
  }

  now(): number {
    return Date.now() - this.sampleRequestAgeMs;
  }

  enterStep(request: StoredRequest, step: number, push: Push): void {
    const { scheme, applicant, targetId } = request;
    request.step = step;
    const enteredStep = scheme.steps[step];
    if (!enteredStep) {
      this.finishRequest(request, RequestState.approved, push);
      return;
    }
    request.approverId =
      enteredStep.approverCode === "S,"
        ? (scheme.approverIdOf?.(request, step) ?? 0)
        : findApproverId(this.company, enteredStep.approverCode, applicant.id, targetId);
    request.trusteeId = this.trusteeIdByApprover.get(request.approverId) ?? 0;
    for (const id of [request.approverId, request.trusteeId]) {
      if (id !== 0) this.addTodo(request, id, TodoCause.waitsForApproval, push);
    }
  }

  sendBackToApplicant(request: StoredRequest, push: Push): void {
    Object.assign(request, { state: RequestState.preparing, step: 0, approverId: 0, trusteeId: 0 });
    this.addTodo(request, request.applicant.id, TodoCause.waitsForSubmit, push);
  }

  finishRequest(request: StoredRequest, state: number, push: Push): void {
    Object.assign(request, { state, approverId: 0, trusteeId: 0 });
    if (state === RequestState.approved) request.effectiveAtMs = this.now();
    const { onApproved, onRejected } = request.scheme;
    (state === RequestState.approved ? onApproved : onRejected)?.call(request.scheme, request, push);
  }

  addTodo({ id, scheme, applicant }: StoredRequest, ownerId: number, nCause: number, push: Push): void {
    const tree = new CConfig();
    requestTodoContentColumn.write(tree, { nCause, nScheme: scheme.id, stRequest: id }, true);
    const content = tree.ObtainSubkey("Content");
    const todo = { ownerId, type: requestTodoType, targetId: applicant.id, time: this.now(), content };
    todoStoreOf(this.company).add(todo, push);
  }

  /** Removes the to-dos for a request: all of them, or those of one owner. */
  removeTodos({ id }: StoredRequest, push: Push, owner?: number): void {
    const isForRequest = ({ type, content }: Todo) => type === requestTodoType && content.ReadQWord("", "WfID") === id;
    const isObsolete = (todo: Todo) => isForRequest(todo) && (owner === undefined || todo.ownerId === owner);
    todoStoreOf(this.company).remove(isObsolete, push);
  }
}
