/** All requests and their schemes. Business modules add their own schemes. */
import { CConfig } from "../src/core/config.ts";
import { type Push, Refusal } from "./area.ts";
import type { Company, Person } from "./company.ts";
import { DiscussionThread } from "./discussions.ts";
import { memoizeByOwner } from "./memoize-by-owner.ts";
import { type Acting, type Request, State } from "./request.ts";
import { Cause, RequestPath } from "./request-path.ts";
import { filterRequests, type ListQuery, mayDecide, mayRead, writeRequest } from "./request-record.ts";
import { say } from "./say.ts";
import { fillForm, type GivenDecision, makeScheme, type Scheme, type SchemeDeclaration } from "./schemes.ts";
import { noPush, type Todos, todosOf } from "./todos.ts";
import { sameTree, type ValueTree, values } from "./trees.ts";

export { type Acting, type Request, State };

export class Requests {
  readonly schemes: Scheme[] = [];
  private readonly all = new Map<string, Request>();
  /** Applicants of removed requests, by the request's id: a client that repeats the removal must get no error. */
  private readonly removed = new Map<string, Person>();
  private readonly company: Company;
  private readonly path: RequestPath;

  constructor(company: Company) {
    this.company = company;
    this.path = new RequestPath(company);
  }

  /** Ids of people who may decide in place of an approver, by the approver's id. */
  get trustees(): Map<number, number> {
    return this.path.trustees;
  }

  get todos(): Todos {
    return todosOf(this.company);
  }

  addScheme(declared: SchemeDeclaration): Scheme {
    const added = makeScheme(this.schemes.length + 1, declared);
    this.schemes.push(added);
    return added;
  }

  scheme(id: number): Scheme {
    const scheme = this.schemes.find((one) => one.id === id);
    if (!scheme) throw new Refusal("err.wfs.not_exist", String(id), 404);
    return scheme;
  }

  /** Throws if there is no such request, or if the user may not read it. */
  find(id: string, user: Person): Request {
    const request = this.all.get(id);
    if (!request || !mayRead(this.company, user, request)) throw new Refusal("err.wfe.not_exist", id, 404);
    return request;
  }

  mayRead(user: Person, request: Request): boolean {
    return this.all.get(request.id) === request && mayRead(this.company, user, request);
  }

  list(user: Person, query: ListQuery): Request[] {
    return filterRequests(this.company, this.all.values(), user, query);
  }

  write(request: Request, user: Person): CConfig {
    return writeRequest(request, user);
  }

  approverOf({ approver }: Request): Person | undefined {
    return this.company.people.get(approver);
  }

  // ---- the applicant's actions ----

  create({ user }: Acting, schemeId: number, templateId = "", token = ""): Request {
    const scheme = this.scheme(schemeId);
    if (scheme.mayApply && !scheme.mayApply(user)) throw new Refusal("err.wfe.may_not_apply", scheme.name, 403);
    // compare the schemes, too: if the user chooses another one, the page sends the same token for a new request
    const isSame = (one: Request) => one.token === token && one.applicant === user && one.scheme === scheme;
    const existing = token === "" ? undefined : [...this.all.values()].find(isSame);
    if (existing) return existing;
    const template = templateId === "" ? undefined : this.find(templateId, user);
    if (template && (template.applicant !== user || template.scheme !== scheme)) {
      throw new Refusal("err.wfe.not_applicant", "", 403);
    }
    const form = template ? template.form.Export() : fillForm(scheme.columns, new CConfig());
    return this.begin(user, scheme, { token, form, remarks: template?.remarks });
  }

  /** Creates a request on behalf of a user, and adds a to-do to submit it. `target` is the employee whom it concerns. */
  createFor(userId: number, scheme: Scheme, form: ValueTree | CConfig, push: Push, target = userId): Request {
    const filled = fillForm(scheme.columns, values(form, scheme.columns));
    const request = this.begin(this.company.people.get(userId)!, scheme, { form: filled, target });
    this.path.addTodo(request, userId, Cause.waitsForSubmit, push);
    return request;
  }

  private begin(applicant: Person, scheme: Scheme, given: Partial<Request>): Request {
    const request: Request = {
      id: this.company.nextId(),
      token: "",
      scheme,
      applicant,
      target: given.target ?? applicant.id,
      state: State.preparing,
      form: given.form ?? new CConfig(),
      remarks: given.remarks ?? "",
      changed: this.path.now(),
      submitted: 0,
      effective: 0,
      step: 0,
      approver: 0,
      trustee: 0,
      decisions: [],
      drafts: new Map(),
      referencedBy: "0",
      files: [],
      thread: new DiscussionThread((user) => this.mayRead(user, request)),
    };
    if (given.token) request.token = given.token;
    this.all.set(request.id, request);
    return request;
  }

  save({ user }: Acting, id: string, sent: CConfig): Request {
    const request = this.ownDraft(id, user);
    const { scheme } = request;
    request.remarks = sent.ReadString("", "Remarks");
    request.form = sent.Export();
    request.form.RemoveValue("", "Remarks");
    if (scheme.target) request.target = scheme.target(request.form) || user.id;
    request.changed = this.path.now();
    return request;
  }

  submit(acting: Acting, id: string, sent: CConfig): CConfig | undefined {
    const before = this.find(id, acting.user);
    const { submission } = before;
    if (submission && before.applicant === acting.user && sameTree(submission.sent, sent)) return submission.answer;
    const request = this.save(acting, id, sent);
    request.scheme.check?.(request);
    request.submitted = this.path.now();
    request.state = State.submitted;
    this.path.removeTodos(request, acting.push);
    this.path.enterStep(request, 0, acting.push);
    const response = request.scheme.submitted?.(request, acting.push);
    request.submission = { sent: sent.Export(), answer: response };
    return response;
  }

  remove({ user, push }: Acting, id: string): void {
    if (this.removed.get(id) === user) return;
    const request = this.ownDraft(id, user);
    this.all.delete(request.id);
    this.removed.set(id, user);
    this.path.removeTodos(request, push);
    for (const other of this.all.values()) if (other.referencedBy === request.id) other.referencedBy = "0";
  }

  /** Links a request to its precursor. A precursor has one successor, unless that one was rejected or revoked. */
  linkPrecursor({ user, push }: Acting, precursorId: string, id: string): void {
    const precursor = this.find(precursorId, user);
    // the client repeats the call if the response got lost
    if (precursor.referencedBy === id && this.find(id, user).applicant === user) return;
    const request = this.ownDraft(id, user);
    const successor = this.all.get(precursor.referencedBy);
    const hasFailed =
      successor?.applicant === user && [State.rejected, State.revoked].some((one) => one === successor.state);
    if (precursor === request || (successor && !hasFailed)) {
      throw new Refusal("err.wfe.already_cited", precursorId, 409);
    }
    precursor.referencedBy = request.id;
    this.path.removeTodos(precursor, push);
  }

  /** Returns the user's own request if it isn't submitted yet, otherwise throws. */
  ownDraft(id: string, user: Person): Request {
    const request = this.find(id, user);
    if (request.applicant !== user) throw new Refusal("err.wfe.not_applicant", "", 403);
    if (request.state !== State.preparing) throw new Refusal("err.wfe.already_submitted", "", 409);
    return request;
  }

  // ---- the approvers' actions ----

  decide(acting: Acting, id: string, decision: GivenDecision): void {
    const { user, push } = acting;
    const { result, comments, form } = decision;
    if (this.hasDecided(user, id, decision)) return;
    const request = this.waitingFor(user, id, decision.step);
    if (result !== 0 && result !== 1) throw new Refusal("err.wfe.invalid_result", String(result), 400);
    if (result === 1 && comments.trim() === "") throw new Refusal("err.wfe.no_comments", "", 400);
    request.scheme.checkDecision?.(request, decision);
    const { step } = request;
    const { path } = request.scheme.steps[step]!;
    const delegation = request.approver === user.id ? 0 : request.approver;
    const made = { id: this.company.nextId(), time: this.path.now(), approver: user.id, delegation };
    request.decisions.push({ ...made, result, step, path, comments, form: form.Export() });
    request.drafts.clear();
    request.changed = this.path.now();
    this.path.removeTodos(request, push);
    if (result === 0) {
      this.path.enterStep(request, step + 1, push);
    } else {
      this.path.finish(request, State.rejected, push);
      this.path.addTodo(request, request.applicant.id, Cause.rejected, push);
    }
  }

  /** True if the client repeats a decision, because the response got lost. */
  private hasDecided(user: Person, id: string, { result, step, comments, form }: GivenDecision): boolean {
    return this.find(id, user).decisions.some(
      (made) =>
        made.approver === user.id &&
        made.step === step &&
        made.result === result &&
        made.comments === comments &&
        sameTree(made.form, form),
    );
  }

  saveDecision({ user }: Acting, id: string, { step, comments, form }: Omit<GivenDecision, "result">): void {
    this.waitingFor(user, id, step).drafts.set(user.id, { comments, form: form.Export() });
  }

  private waitingFor(user: Person, id: string, step?: number): Request {
    const request = this.find(id, user);
    const hasMovedOn = request.state !== State.submitted || (step !== undefined && step !== request.step);
    if (hasMovedOn) throw new Refusal("err.wfe.already_decided", "", 409);
    if (!mayDecide(user, request)) throw new Refusal("err.wfe.not_approver", "", 403);
    return request;
  }

  /** Removes the user's to-dos that only announce a change of the request. */
  markSeen({ user, push }: Acting, request: Request): void {
    const waits = mayDecide(user, request) || request.state === State.preparing;
    if (request.applicant === user && !waits) this.path.removeTodos(request, push, user.id);
  }

  // ---- sample data ----

  /** Creates a request that is `days` old, and submits and decides it until it has the given state. */
  seed(o: { scheme: Scheme; applicant: number; state: number; days: number; form?: ValueTree | CConfig }): Request {
    const acting = { user: this.company.people.get(o.applicant)!, push: noPush };
    this.path.clockOffset = o.days * 86_400_000;
    const request = this.create(acting, o.scheme.id);
    const form = fillForm(o.scheme.columns, values(o.form ?? {}, o.scheme.columns));
    if (o.state === State.preparing) this.save(acting, request.id, form);
    else this.submit(acting, request.id, form);
    while (o.state > State.submitted && request.state === State.submitted && request.approver !== 0) {
      const user = this.company.people.get(request.approver)!;
      const result = o.state === State.rejected ? 1 : 0;
      const comments = result === 1 ? say("请补充说明|Please add more details") : say("同意|Approved");
      const { step } = request;
      this.decide({ user, push: noPush }, request.id, { result, step, comments, form: new CConfig() });
    }
    if (o.state === State.revoked) {
      request.state = State.revoked;
      this.path.addTodo(request, o.applicant, Cause.revoked, noPush);
    }
    this.path.clockOffset = 0;
    return request;
  }
}

export const requestsOf = memoizeByOwner((company: Company) => new Requests(company));
