/** All requests and their schemes. Business modules add their own schemes. */
import { CConfig } from "../src/core/config.ts";
import type { Company, Person } from "./company.ts";
import { DiscussionThread } from "./discussions.ts";
import { localize } from "./localize.ts";
import { memoizeByOwner } from "./memoize-by-owner.ts";
import { type CallContext, RequestState, type StoredRequest } from "./request.ts";
import { ApprovalProcess, TodoCause } from "./request-path.ts";
import { filterRequests, mayDecide, mayReadRequest, type RequestListQuery } from "./request-record.ts";
import { type Push, Refusal } from "./routes.ts";
import { fillForm, makeScheme, type NewDecision, type Scheme, type SchemeDeclaration } from "./schemes.ts";
import { skipPush, type TodoStore, todoStoreOf } from "./todos.ts";
import { isSameTree, makeTree, type ValueTree } from "./trees.ts";

/**
 * Lets other modules import these together with the store.
 */
export { type CallContext, RequestState, type StoredRequest };

/** The result of a decision that sends the request back; see `NewDecision.result`. */
const sentBackResult = 2;

/**
 * Keeps the requests of one company in memory and changes them in place, so a request that a
 * method returns is the stored object and not a copy. The public actions first check the user and
 * the state, and then leave steps, to-dos and times to `ApprovalProcess`. Several of them
 * recognize a repeated call and succeed without acting again.
 */
export class RequestStore {
  readonly schemes: Scheme[] = [];
  private readonly requestById = new Map<string, StoredRequest>();
  /** Applicants of removed requests, by the request's id: a client that repeats the removal must get no error. */
  private readonly applicantByRemovedRequestId = new Map<string, Person>();
  private readonly company: Company;
  private readonly approvalProcess: ApprovalProcess;

  constructor(company: Company) {
    this.company = company;
    this.approvalProcess = new ApprovalProcess(company);
  }

  /** Ids of people who may decide in place of an approver, by the approver's id. */
  get trusteeIdByApprover(): Map<number, number> {
    return this.approvalProcess.trusteeIdByApprover;
  }

  get todoStore(): TodoStore {
    return todoStoreOf(this.company);
  }

  addScheme(declaration: SchemeDeclaration): Scheme {
    // Ids count from 1 in the order of adding. They stay unique only as long as no scheme is taken
    // out of the list.
    const newScheme = makeScheme(this.schemes.length + 1, declaration);
    this.schemes.push(newScheme);
    return newScheme;
  }

  findScheme(id: number): Scheme {
    const scheme = this.schemes.find((one) => one.id === id);
    if (!scheme) throw new Refusal("err.wfs.not_exist", String(id), 404);
    return scheme;
  }

  /** Throws if there is no such request, or if the user may not read it. */
  findRequest(id: string, user: Person): StoredRequest {
    const request = this.requestById.get(id);
    // A request that the user may not read gives the same error as one that doesn't exist, so the
    // answer doesn't reveal it.
    if (!request || !mayReadRequest(this.company, user, request)) throw new Refusal("err.wfe.not_exist", id, 404);
    return request;
  }

  mayRead(user: Person, request: StoredRequest): boolean {
    // The first comparison fails once a request is removed, so even its applicant can't read the
    // discussion of a request object that is still held somewhere.
    return this.requestById.get(request.id) === request && mayReadRequest(this.company, user, request);
  }

  listRequests(user: Person, query: RequestListQuery): StoredRequest[] {
    return filterRequests(this.company, this.requestById.values(), user, query);
  }

  /**
   * Gives undefined if the id belongs to nobody. Drafts and finished requests have the approver id
   * 0.
   */
  approverOf({ approverId }: StoredRequest): Person | undefined {
    return this.company.people.get(approverId);
  }

  // ---- the applicant's actions ----

  createRequest({ user }: CallContext, schemeId: number, templateId = "", clientToken = ""): StoredRequest {
    const scheme = this.findScheme(schemeId);
    if (scheme.mayApply && !scheme.mayApply(user)) throw new Refusal("err.wfe.may_not_apply", scheme.name, 403);
    // compare the schemes, too: if the user chooses another one, the page sends the same token for a new request
    const isRepeatedCall = (one: StoredRequest) =>
      one.clientToken === clientToken && one.applicant === user && one.scheme === scheme;
    // An empty token means that the client sent none. Requests without a token store "" as well,
    // so without this test two separate calls would be taken for one.
    const existingRequest = clientToken === "" ? undefined : [...this.requestById.values()].find(isRepeatedCall);
    if (existingRequest) return existingRequest;
    const templateRequest = templateId === "" ? undefined : this.findRequest(templateId, user);
    // Being allowed to read the template isn't enough: an approver can read a request but may not
    // copy it. The scheme must match, because the copied form has the columns of that scheme.
    if (templateRequest && (templateRequest.applicant !== user || templateRequest.scheme !== scheme)) {
      throw new Refusal("err.wfe.not_applicant", "", 403);
    }
    // The copy keeps later edits away from the template. Form and remarks are taken over, but not
    // its files, decisions or target.
    const form = templateRequest ? templateRequest.form.copySubtree() : fillForm(scheme.columns, new CConfig());
    return this.addDraft(user, scheme, { clientToken, form, remarks: templateRequest?.remarks });
  }

  /** Creates a request on behalf of a user, and adds a to-do to submit it. `targetId` is the employee whom it concerns. */
  createRequestFor(
    userId: number,
    scheme: Scheme,
    form: ValueTree | CConfig,
    push: Push,
    targetId = userId,
  ): StoredRequest {
    const filledForm = fillForm(scheme.columns, makeTree(form, scheme.columns));
    // The user must exist in the company; this isn't checked here.
    const request = this.addDraft(this.company.people.get(userId)!, scheme, { form: filledForm, targetId });
    this.approvalProcess.addTodo(request, userId, TodoCause.waitsForSubmit, push);
    return request;
  }

  /**
   * Only `clientToken`, `targetId`, `form` and `remarks` are taken from the initial values; others
   * are ignored.
   */
  private addDraft(applicant: Person, scheme: Scheme, initialValues: Partial<StoredRequest>): StoredRequest {
    // The discussion thread gets a function that refers to this very object. It may run only after
    // the object is complete, and it allows nobody to read until the request is in the map.
    const request: StoredRequest = {
      id: this.company.createId(),
      clientToken: "",
      scheme,
      applicant,
      targetId: initialValues.targetId ?? applicant.id,
      state: RequestState.preparing,
      form: initialValues.form ?? new CConfig(),
      remarks: initialValues.remarks ?? "",
      changedAtMs: this.approvalProcess.now(),
      submittedAtMs: 0,
      effectiveAtMs: 0,
      step: 0,
      approverId: 0,
      trusteeId: 0,
      decisions: [],
      draftDecisions: new Map(),
      successorId: "0",
      files: [],
      thread: new DiscussionThread((user) => this.mayRead(user, request)),
    };
    if (initialValues.clientToken) request.clientToken = initialValues.clientToken;
    this.requestById.set(request.id, request);
    return request;
  }

  saveDraft({ user }: CallContext, id: string, sentForm: CConfig): StoredRequest {
    const request = this.findOwnDraft(id, user);
    const { scheme } = request;
    // The client sends the remarks as a value at the root of the form, but the request keeps them
    // in a field of their own.
    request.remarks = sentForm.ReadString("", "Remarks");
    // Copied before the remarks are removed, so `sentForm` stays as it was sent. `submitRequest`
    // stores it afterwards to recognize a repeated call, and without its remarks the same form
    // would no longer match.
    request.form = sentForm.copySubtree();
    request.form.RemoveValue("", "Remarks");
    // If the form yields the target 0, the request concerns the user. Without `targetIdOf` the
    // target from the creation stays.
    if (scheme.targetIdOf) request.targetId = scheme.targetIdOf(request.form) || user.id;
    request.changedAtMs = this.approvalProcess.now();
    return request;
  }

  submitRequest(context: CallContext, id: string, sentForm: CConfig): CConfig | undefined {
    const { applicant, state, submission } = this.findRequest(id, context.user);
    // Undefined before the first submission, which then counts as not the same.
    const isSameForm = submission && isSameTree(submission.form, sentForm);
    // the client repeats the call if the response got lost
    if (state !== RequestState.preparing && applicant === context.user && isSameForm) return submission.response;
    // Also throws if the request isn't a draft of the user, so a different form for a submitted
    // request is refused here.
    const request = this.saveDraft(context, id, sentForm);
    // Runs on the saved draft. If it throws, the form stays saved and the request stays a draft.
    request.scheme.checkRequest?.(request);
    request.submittedAtMs = this.approvalProcess.now();
    // Must come before `enterStep`: a scheme without steps is approved in there, and setting the
    // state afterwards would undo that.
    request.state = RequestState.submitted;
    // Removes the to-dos of all people for this request, so it has to run before `enterStep` adds
    // those for the first approver.
    this.approvalProcess.removeTodos(request, context.push);
    this.approvalProcess.enterStep(request, 0, context.push);
    const response = request.scheme.onSubmitted?.(request, context.push);
    // Overwritten by each submission, so after a request was sent back only the latest form counts
    // as a repetition.
    request.submission = { form: sentForm.copySubtree(), response };
    return response;
  }

  removeRequest({ user, push }: CallContext, id: string): void {
    // The request is gone from the map by then, so without this test the repeated call would end
    // in an error.
    if (this.applicantByRemovedRequestId.get(id) === user) return;
    const request = this.findOwnDraft(id, user);
    this.requestById.delete(request.id);
    this.applicantByRemovedRequestId.set(id, user);
    this.approvalProcess.removeTodos(request, push);
    // Frees the precursor of the removed draft. Otherwise it would keep an id that leads nowhere,
    // and lists that leave out requests with a successor would still hide it.
    for (const otherRequest of this.requestById.values())
      if (otherRequest.successorId === request.id) otherRequest.successorId = "0";
  }

  /**
   * Links a request to its precursor. A precursor has one successor, unless that one was rejected or revoked. With the id "0"
   * the precursor is released, if its successor is the user's own draft.
   */
  linkPrecursor({ user, push }: CallContext, precursorId: string, id: string): void {
    const precursor = this.findRequest(precursorId, user);
    if (id === "0") {
      // Throws unless the successor is the user's own draft. If the precursor is released already
      // there is nothing to check, so repeating the call succeeds.
      if (precursor.successorId !== "0") this.findOwnDraft(precursor.successorId, user);
      precursor.successorId = "0";
      return;
    }
    // the client repeats the call if the response got lost
    if (precursor.successorId === id && this.findRequest(id, user).applicant === user) return;
    const request = this.findOwnDraft(id, user);
    // Finds nothing for "0", which means that the precursor is free.
    const successor = this.requestById.get(precursor.successorId);
    // The old successor must also belong to the user; somebody else's rejected request keeps its
    // link.
    const mayReplaceSuccessor =
      successor?.applicant === user &&
      [RequestState.rejected, RequestState.revoked].some((one) => one === successor.state);
    // A request can't be its own precursor either.
    if (precursor === request || (successor && !mayReplaceSuccessor)) {
      throw new Refusal("err.wfe.already_cited", precursorId, 409);
    }
    precursor.successorId = request.id;
    this.approvalProcess.removeTodos(precursor, push);
  }

  /** Returns the user's own request if it isn't submitted yet, otherwise throws. */
  findOwnDraft(id: string, user: Person): StoredRequest {
    // The errors come in a fixed order: 404 if the user can't read the request, 403 if it belongs
    // to somebody else, 409 if it is no longer a draft.
    const request = this.findRequest(id, user);
    if (request.applicant !== user) throw new Refusal("err.wfe.not_applicant", "", 403);
    if (request.state !== RequestState.preparing) throw new Refusal("err.wfe.already_submitted", "", 409);
    return request;
  }

  // ---- the approvers' actions ----

  decideRequest(context: CallContext, id: string, decision: NewDecision): void {
    const { user, push } = context;
    const { result, comments } = decision;
    // Must come first. After the first call the request has left the step, so the check below
    // would refuse the repetition as already decided.
    if (this.isRepeatedDecision(user, id, decision)) return;
    const request = this.findRequestToDecide(user, id, decision.step);
    // The value 2 is refused, too: a request is sent back only through `sendBack`.
    if (result !== 0 && result !== 1) throw new Refusal("err.wfe.invalid_result", String(result), 400);
    if (result === 1 && comments.trim() === "") throw new Refusal("err.wfe.no_comments", "", 400);
    // The scheme can still refuse by throwing, because nothing has been changed up to here.
    request.scheme.checkDecision?.(request, decision);
    const { step } = request;
    // Has to run before the request moves on: it records the current step and approver, and it
    // removes all to-dos, which would include those of the next step.
    this.finishStep(request, user, decision, push);
    if (result === 0) {
      // With two steps, approving step 0 enters step 1, and approving step 1 enters step 2, which
      // doesn't exist, so the request is approved.
      this.approvalProcess.enterStep(request, step + 1, push);
    } else {
      this.approvalProcess.finishRequest(request, RequestState.rejected, push);
      this.approvalProcess.addTodo(request, request.applicant.id, TodoCause.rejected, push);
    }
  }

  /** Sends a request back to an earlier step, or to its applicant. The desktop client can do this. */
  sendBack({ user, push }: CallContext, id: string, comments: string, earlierStep?: number): void {
    // Without a step number, this acts on whichever step the request is at.
    const request = this.findRequestToDecide(user, id);
    this.finishStep(request, user, { result: sentBackResult, comments, form: new CConfig() }, push);
    // Compared with undefined because 0 is a valid step: it returns the request to the first
    // approver, not to the applicant.
    if (earlierStep === undefined) this.approvalProcess.sendBackToApplicant(request, push);
    else this.approvalProcess.enterStep(request, earlierStep, push);
  }

  /**
   * Records a decision and clears what belonged to the step, but leaves state and step to the
   * caller. The step comes from the request, since `sendBack` passes none.
   */
  private finishStep(request: StoredRequest, user: Person, { result, comments, form }: NewDecision, push: Push): void {
    const { step, approverId, scheme } = request;
    // If trustee 5 decides for approver 2, `approverId` is 5 and `replacedApproverId` is 2. If
    // approver 2 decides, they are 2 and 0.
    request.decisions.push({
      id: this.company.createId(),
      time: this.approvalProcess.now(),
      approverId: user.id,
      replacedApproverId: approverId === user.id ? 0 : approverId,
      result,
      step,
      approverCode: scheme.steps[step]!.approverCode,
      comments,
      form: form.copySubtree(),
    });
    // Drops the drafts of the approver and of the trustee, as the step is over for both.
    request.draftDecisions.clear();
    request.changedAtMs = this.approvalProcess.now();
    this.approvalProcess.removeTodos(request, push);
  }

  /** True if the client repeats a decision, because the response got lost. */
  private isRepeatedDecision(user: Person, id: string, { result, step, comments, form }: NewDecision): boolean {
    const request = this.findRequest(id, user);
    // the request may have come back to the step: then the same decision is a new one
    if (request.state === RequestState.submitted && request.step === step) return false;
    // Only the latest decision on the step counts. An older equal one may have been overtaken
    // after the request was sent back.
    const lastDecision = request.decisions.findLast((decision) => decision.step === step);
    return (
      lastDecision?.approverId === user.id &&
      lastDecision.result === result &&
      lastDecision.comments === comments &&
      isSameTree(lastDecision.form, form)
    );
  }

  saveDraftDecision({ user }: CallContext, id: string, { step, comments, form }: Omit<NewDecision, "result">): void {
    // Stored by user, so approver and trustee can each keep a draft for the same step. A later
    // call replaces the user's earlier draft.
    this.findRequestToDecide(user, id, step).draftDecisions.set(user.id, { comments, form: form.copySubtree() });
  }

  private findRequestToDecide(user: Person, id: string, step?: number): StoredRequest {
    const request = this.findRequest(id, user);
    // The step guards against an outdated page: a decision meant for step 0 is refused when the
    // request is at step 1, even if the same person may decide there.
    const isAlreadyDecided = request.state !== RequestState.submitted || (step !== undefined && step !== request.step);
    if (isAlreadyDecided) throw new Refusal("err.wfe.already_decided", "", 409);
    if (!mayDecide(user, request)) throw new Refusal("err.wfe.not_approver", "", 403);
    return request;
  }

  /** Removes the user's to-dos that only announce a change of the request. */
  removeTodosAboutRequestChanges({ user, push }: CallContext, request: StoredRequest): void {
    // While the applicant still has to submit, or has to decide on their own request, the to-do
    // asks for an action and must stay.
    const isWaitingForUser = mayDecide(user, request) || request.state === RequestState.preparing;
    // Passing the user's id keeps the to-dos of others, such as the approver's.
    if (request.applicant === user && !isWaitingForUser) this.approvalProcess.removeTodos(request, push, user.id);
  }

  // ---- sample data ----

  /** Creates a request that is `daysAgo` days old, and submits and decides it until it has the given state. */
  addSampleRequest(sample: {
    scheme: Scheme;
    applicantId: number;
    state: number;
    daysAgo: number;
    form?: ValueTree | CConfig;
  }): StoredRequest {
    const applicantContext = { user: this.company.people.get(sample.applicantId)!, push: skipPush };
    // Shifts the clock of the approval process, so the times of the request, its decisions and its
    // to-dos all lie in the past. For 2 days this subtracts 172,800,000 ms.
    this.approvalProcess.sampleRequestAgeMs = sample.daysAgo * 86_400_000;
    const request = this.createRequest(applicantContext, sample.scheme.id);
    const form = fillForm(sample.scheme.columns, makeTree(sample.form ?? {}, sample.scheme.columns));
    if (sample.state === RequestState.preparing) this.saveDraft(applicantContext, request.id, form);
    else this.submitRequest(applicantContext, request.id, form);
    // Relies on the order of the state numbers: approved, rejected and revoked are greater than
    // submitted. `decideRequest` changes this same object, so the loop sees the new state and
    // approver. It ends early if a step has no approver.
    while (
      sample.state > RequestState.submitted &&
      request.state === RequestState.submitted &&
      request.approverId !== 0
    ) {
      const approver = this.company.people.get(request.approverId)!;
      // A rejected sample is rejected at its first step. A revoked one is approved step by step
      // first, like an approved one.
      const decisionResult = sample.state === RequestState.rejected ? 1 : 0;
      const comments =
        decisionResult === 1 ? localize("请补充说明|Please add more details") : localize("同意|Approved");
      const { step } = request;
      this.decideRequest({ user: approver, push: skipPush }, request.id, {
        result: decisionResult,
        step,
        comments,
        form: new CConfig(),
      });
    }
    // Set directly, after the approvals. The to-do is added while the clock is still shifted, so
    // it gets the old time, too.
    if (sample.state === RequestState.revoked) {
      request.state = RequestState.revoked;
      this.approvalProcess.addTodo(request, sample.applicantId, TodoCause.revoked, skipPush);
    }
    // Without this, requests handled later would get times in the past as well.
    this.approvalProcess.sampleRequestAgeMs = 0;
    return request;
  }
}

export const requestStoreOf = memoizeByOwner((company: Company) => new RequestStore(company));
