/** Requests on their way: filed under a scheme, decided step by step. Business modules add schemes of their own. */
import { CConfig } from "../src/core/config.ts";
import { ReadDate } from "../src/core/date-time.ts";
import { writeColumns } from "../src/core/record.ts";
import { requestColumns, workflowTodo } from "../src/workflow/model/records.ts";
import { approverOf } from "./approval-path.ts";
import { Refusal } from "./area.ts";
import type { Company, Person } from "./company.ts";
import { type Push, quietly, Todos } from "./todos.ts";
import { Thread } from "./uploads.ts";

export const State = { preparing: 1, submitted: 2, approved: 3, rejected: 4, revoked: 5 } as const;
const Cause = { waitsForApproval: 1, rejected: 2, waitsForSubmit: 3, revoked: 4 } as const;
const requestTodo = 1;

export interface Step {
  /** Who decides: "M,1", "D,12"; with "S," the scheme's `approver` says it. */
  path: string;
  args?: CConfig;
  /** What the step's form asks, one subkey a section. */
  fields?: CConfig;
  comments?: string;
}

export interface Scheme {
  id: number;
  name: string;
  /** The type whose form and rules the client has. */
  type: number;
  /** What the request form asks, one subkey a section. */
  columns: CConfig;
  steps: Step[];
  /** "CUST". */
  options?: CConfig;
  extension?: boolean;
  mayApply?(person: Person): boolean;
  /** Whom the request is about; the applicant when not given. */
  target?(form: CConfig): number;
  extInfo?(request: Request): string;
  approver?(request: Request, step: number): number;
  supplements?(request: Request): CConfig;
  /** Throws a `Refusal` when the request cannot be submitted like this. */
  check?(request: Request): void;
  /** What the page learns after a submit. */
  submitted?(request: Request): CConfig;
  finished?(request: Request, isApproved: boolean): void;
}

interface Decision {
  id: string;
  time: number;
  approver: number;
  delegation: number;
  path: string;
  comments: string;
  form: CConfig;
}

export interface Request {
  id: string;
  token: string;
  scheme: Scheme;
  applicant: Person;
  target: number;
  state: number;
  form: CConfig;
  remarks: string;
  changed: number;
  submitted: number;
  effective: number;
  /** The step that waits. */
  step: number;
  approver: number;
  trustee: number;
  decisions: Decision[];
  /** Decisions that approvers have only saved. */
  drafts: Map<number, { comments: string; form: CConfig }>;
  referencedBy: string;
  files: [id: string, name: string, type: string][];
  thread: Thread;
}

/** Who acts, and how others learn of it. */
export interface Acting {
  user: Person;
  push: Push;
}

export interface ListQuery {
  nExportFor: number;
  nWfType?: number;
  nWfScheme?: number;
  nState?: number;
  nRefBy?: number;
  nTarget?: number;
  stWfTypes?: string;
}

const stepName = (step: number): string => String(step).padStart(2, "0");
const micros = (time: number): string => String(time * 1000);

/** A stored form keeps the scheme's columns: a value or list that the page did not send begins as it does in a new one. */
function fillForm(columns: CConfig, sent: CConfig): CConfig {
  const form = columns.Export();
  const extra = form.ObtainSubkeyIfExist("Additional Fields");
  // choices and formulas are no values
  extra.EnumValue((_, name) => {
    const type = extra.GetValueType("", name);
    if (type === CConfig.TYPE_STRING_SET || type === CConfig.TYPE_STRING_EXP) extra.WriteString("", name, "");
  });
  for (const section of sent.GetAllSubkeys(false)) {
    const [own, given] = [form.GainSubkey(section), sent.ObtainSubkey(section)];
    for (const rows of given.GetAllSubkeys(false)) {
      if (given.ObtainSubkey(rows).IsEmpty()) given.RemoveSubkey(rows);
      else own.RemoveSubkey(rows);
    }
    own.Import("", given);
  }
  return form;
}

export class Requests {
  readonly schemes: Scheme[] = [];
  readonly todos: Todos;
  /** Who acts for whom. */
  readonly trustees = new Map<number, number>();
  private readonly all = new Map<string, Request>();
  private readonly company: Company;
  /** While the company's past is made, the clock stands some days back. */
  private earlier = 0;

  constructor(company: Company) {
    this.company = company;
    this.todos = new Todos(company);
  }

  private now(): number {
    return Date.now() - this.earlier;
  }

  addScheme(scheme: Omit<Scheme, "id">): Scheme {
    const added = { ...scheme, id: this.schemes.length + 1 };
    this.schemes.push(added);
    return added;
  }

  scheme(id: number): Scheme {
    const scheme = this.schemes.find((one) => one.id === id);
    if (!scheme) throw new Refusal("err.wfs.not_exist", String(id), 404);
    return scheme;
  }

  /** A request that the user may see. */
  find(id: string, user: Person): Request {
    const request = this.all.get(id);
    if (!request || !this.sees(user, request)) throw new Refusal("err.wfe.not_exist", id, 404);
    return request;
  }

  // ---- what the applicant does ----

  create({ user }: Acting, schemeId: number, templateId = "", token = ""): Request {
    const scheme = this.scheme(schemeId);
    if (scheme.mayApply && !scheme.mayApply(user)) throw new Refusal("err.wfe.may_not_apply", scheme.name, 403);
    // another scheme chosen meanwhile is another request
    const isSame = (one: Request) => one.token === token && one.applicant === user && one.scheme === scheme;
    const before = token === "" ? undefined : [...this.all.values()].find(isSame);
    if (before) return before;
    const template = templateId === "" ? undefined : this.find(templateId, user);
    if (template && (template.applicant !== user || template.scheme !== scheme)) {
      throw new Refusal("err.wfe.not_applicant", "", 403);
    }
    const request: Request = {
      id: this.company.nextId(),
      token,
      scheme,
      applicant: user,
      target: user.id,
      state: State.preparing,
      form: template ? template.form.Export() : fillForm(scheme.columns, new CConfig()),
      remarks: template?.remarks ?? "",
      changed: this.now(),
      submitted: 0,
      effective: 0,
      step: 0,
      approver: 0,
      trustee: 0,
      decisions: [],
      drafts: new Map(),
      referencedBy: "0",
      files: [],
      thread: new Thread(),
    };
    this.all.set(request.id, request);
    return request;
  }

  save({ user }: Acting, id: string, sent: CConfig): Request {
    const request = this.ownDraft(id, user);
    request.remarks = sent.ReadString("", "Remarks");
    request.form = fillForm(request.scheme.columns, sent.Export());
    request.target = request.scheme.target?.(request.form) || user.id;
    request.changed = this.now();
    return request;
  }

  submit(acting: Acting, id: string, sent: CConfig): CConfig | undefined {
    const request = this.save(acting, id, sent);
    request.scheme.check?.(request);
    request.submitted = this.now();
    request.state = State.submitted;
    this.forget(request, acting.push);
    this.reach(request, 0, acting.push);
    return request.scheme.submitted?.(request);
  }

  remove({ user, push }: Acting, id: string): void {
    const request = this.ownDraft(id, user);
    this.all.delete(request.id);
    this.forget(request, push);
    for (const other of this.all.values()) if (other.referencedBy === request.id) other.referencedBy = "0";
  }

  /** A request follows another one; no second one may. */
  cite({ user, push }: Acting, citedId: string, id: string): void {
    const [cited, request] = [this.find(citedId, user), this.ownDraft(id, user)];
    if (cited === request || !["0", request.id].includes(cited.referencedBy)) {
      throw new Refusal("err.wfe.already_cited", citedId, 409);
    }
    cited.referencedBy = request.id;
    this.forget(cited, push);
  }

  /** The applicant's own request while nobody else has it. */
  ownDraft(id: string, user: Person): Request {
    const request = this.find(id, user);
    if (request.applicant !== user) throw new Refusal("err.wfe.not_applicant", "", 403);
    if (request.state !== State.preparing) throw new Refusal("err.wfe.already_submitted", "", 409);
    return request;
  }

  // ---- what approvers do ----

  decide(
    acting: Acting,
    id: string,
    decision: { result: number; step?: number; comments: string; form: CConfig },
  ): void {
    const { user, push } = acting;
    const { result, step, comments, form } = decision;
    const request = this.waitingFor(user, id, step);
    if (result !== 0 && result !== 1) throw new Refusal("err.wfe.invalid_result", String(result), 400);
    if (result === 1 && comments.trim() === "") throw new Refusal("err.wfe.no_comments", "", 400);
    const { path } = request.scheme.steps[request.step]!;
    const delegation = request.approver === user.id ? 0 : request.approver;
    const made = { id: this.company.nextId(), time: this.now(), approver: user.id, delegation };
    request.decisions.push({ ...made, path, comments, form: form.Export() });
    request.drafts.clear();
    request.changed = this.now();
    this.forget(request, push);
    if (result === 0) {
      this.reach(request, request.step + 1, push);
    } else {
      this.finish(request, State.rejected);
      this.remind(request, request.applicant.id, Cause.rejected, push);
    }
  }

  saveDecision({ user }: Acting, id: string, decision: { step?: number; comments: string; form: CConfig }): void {
    const { comments, form, step } = decision;
    this.waitingFor(user, id, step).drafts.set(user.id, { comments, form: form.Export() });
  }

  private waitingFor(user: Person, id: string, step?: number): Request {
    const request = this.find(id, user);
    const hasMovedOn = request.state !== State.submitted || (step !== undefined && step !== request.step);
    if (hasMovedOn) throw new Refusal("err.wfe.already_decided", "", 409);
    if (!this.mayDecide(user, request)) throw new Refusal("err.wfe.not_approver", "", 403);
    return request;
  }

  // ---- the way through the steps ----

  private reach(request: Request, step: number, push: Push): void {
    const { scheme, applicant, target } = request;
    request.step = step;
    const next = scheme.steps[step];
    if (!next) {
      this.finish(request, State.approved);
      return;
    }
    request.approver =
      next.path === "S,"
        ? (scheme.approver?.(request, step) ?? 0)
        : approverOf(this.company, next.path, applicant.id, target);
    request.trustee = this.trustees.get(request.approver) ?? 0;
    for (const id of [request.approver, request.trustee]) {
      if (id !== 0) this.remind(request, id, Cause.waitsForApproval, push);
    }
  }

  private finish(request: Request, state: number): void {
    Object.assign(request, { state, approver: 0, trustee: 0 });
    if (state === State.approved) request.effective = this.now();
    request.scheme.finished?.(request, state === State.approved);
  }

  private remind({ id, scheme, applicant }: Request, owner: number, nCause: number, push: Push): void {
    const tree = new CConfig();
    workflowTodo.write(tree, { nCause, nScheme: scheme.id, stRequest: id }, true);
    this.todos.add(
      { owner, type: requestTodo, target: applicant.id, time: this.now(), content: tree.ObtainSubkey("Content") },
      push,
    );
  }

  /** Nobody has to do anything about the request any more. */
  private forget({ id }: Request, push: Push, owner?: number): void {
    const isMeant = ({ type, content }: { type: number; content: CConfig }) =>
      type === requestTodo && content.ReadQWord("", "WfID") === id;
    this.todos.remove((todo) => isMeant(todo) && (owner === undefined || todo.owner === owner), push);
  }

  // ---- who sees what ----

  approverOf({ approver }: Request): Person | undefined {
    return this.company.people.get(approver);
  }

  mayDecide(user: Person, request: Request): boolean {
    return request.state === State.submitted && [request.approver, request.trustee].includes(user.id);
  }

  private sees(user: Person, request: Request): boolean {
    if (request.applicant === user) return true;
    if (request.state === State.preparing) return false;
    const { target, decisions, approver, trustee, applicant } = request;
    const involved = [target, approver, trustee, ...decisions.map((one) => one.approver)];
    if (involved.includes(user.id) || this.company.managerOf(applicant) === user.id) return true;
    const rights = user.account?.rights ?? {};
    return ["#", "#user.hr."].some((right) => (rights[right] ?? 0) !== 0);
  }

  /** The last change first. */
  list(user: Person, query: ListQuery): Request[] {
    const { nExportFor, nWfType, nWfScheme, nState, nRefBy, nTarget, stWfTypes } = query;
    const kinds = (stWfTypes ?? "").split(",").flatMap((kind) => {
      const [type, state] = kind.split("/");
      return type ? [{ type: Number(type), state: Number(state ?? 0) }] : [];
    });
    const isListed = (request: Request): boolean => {
      const { applicant, target, decisions } = request;
      if (nExportFor === 0) return applicant === user;
      if (nExportFor === 1) return this.mayDecide(user, request);
      if (nExportFor === 2) return decisions.some(({ approver }) => approver === user.id);
      if (!this.sees(user, request)) return false;
      return nExportFor === 4 ? target === user.id : !nTarget || target === nTarget;
    };
    const isWanted = ({ scheme, state, target, referencedBy }: Request): boolean =>
      (!nWfType || scheme.type === nWfType) &&
      (!nWfScheme || scheme.id === nWfScheme) &&
      (!nState || [1, 2].includes(nExportFor) || state === nState) &&
      (nRefBy !== 0 || referencedBy === "0") &&
      (!nTarget || target === nTarget) &&
      (kinds.length === 0 || kinds.some((kind) => kind.type === scheme.type && [0, state].includes(kind.state)));
    return [...this.all.values()]
      .filter((request) => isWanted(request) && isListed(request))
      .sort((a, b) => b.changed - a.changed || (a.id < b.id ? 1 : -1));
  }

  // ---- on the wire ----

  schemeInfo({ options, steps, columns }: Scheme): CConfig {
    const tree = new CConfig();
    tree.Replace("CUST", options ?? new CConfig());
    tree.Replace("Additional Fields", columns.ObtainSubkeyIfExist("Additional Fields"));
    steps.forEach(({ path, args, fields, comments }, index) => {
      const name = stepName(index);
      tree.WriteString(`Approver Path\\${name}`, "Def.", path);
      tree.Replace(`Approver Path\\${name}\\Args`, args ?? new CConfig());
      if (fields) tree.Replace(`Step Fields\\${name}`, fields);
      if (comments) tree.WriteString("Default Comments", name, comments);
    });
    return tree;
  }

  write(request: Request, user: Person): CConfig {
    const { scheme, decisions, drafts, thread, state } = request;
    const draft = drafts.get(user.id);
    const cfgDiz = new CConfig();
    thread.write(cfgDiz, user);
    const values = {
      stId: request.id,
      stTime: micros(request.changed),
      stReferencedBy: request.referencedBy,
      stEffectiveDay: request.effective === 0 ? "" : ReadDate(micros(request.effective)),
      nApplicant: request.applicant.id,
      nNextApprover: request.approver,
      nNextTruestee: request.trustee,
      nTargetUID: request.target,
      nScheme: scheme.id,
      nSchemeType: scheme.type,
      nState: state,
      nNextStep: request.step,
      stRemarks: request.remarks,
      stExtInfo: scheme.extInfo?.(request) ?? "",
      stDraftComments: draft?.comments ?? "",
      bCanManage: this.mayDecide(user, request),
      bCanRead: state !== State.preparing,
      bDizEnabled: state !== State.preparing,
      cfgScheme: this.schemeInfo(scheme),
      cfgForm: request.form,
      cfgDraftForm: draft?.form ?? new CConfig(),
      cfgSupplements: scheme.supplements?.(request) ?? new CConfig(),
      gApprovals: decisions.map(({ id, time, approver, delegation, path, comments, form }) => ({
        stId: id,
        stTime: micros(time),
        nApprover: approver,
        nDelegation: delegation,
        stCause: path,
        stComments: comments,
        cfgForm: form,
      })),
      gAttachments: request.files,
      cfgDiz,
    };
    return writeColumns(requestColumns, new CConfig(), values, true);
  }

  /** The user has seen the request on the screen: news about it are no longer news. */
  seen({ user, push }: Acting, request: Request): void {
    if (request.applicant === user && !this.mayDecide(user, request)) this.forget(request, push, user.id);
  }

  // ---- what is there from the beginning ----

  /** Files a request some days ago and takes it to a state, by the same way that people go. */
  seed(o: {
    scheme: Scheme;
    applicant: number;
    state: number;
    days: number;
    form?: CConfig;
    comments?: string;
  }): Request {
    const acting = { user: this.company.people.get(o.applicant)!, push: quietly };
    this.earlier = o.days * 86_400_000;
    const request = this.create(acting, o.scheme.id);
    const form = o.form ?? new CConfig();
    if (o.state === State.preparing) this.save(acting, request.id, form);
    else this.submit(acting, request.id, form);
    while (o.state > State.submitted && request.state === State.submitted && request.approver !== 0) {
      const user = this.company.people.get(request.approver)!;
      const result = o.state === State.rejected ? 1 : 0;
      const comments = o.comments ?? (result === 1 ? "请补充说明" : "同意");
      this.decide({ user, push: quietly }, request.id, { result, comments, form: new CConfig() });
    }
    if (o.state === State.revoked) {
      request.state = State.revoked;
      this.remind(request, o.applicant, Cause.revoked, quietly);
    }
    this.earlier = 0;
    return request;
  }
}

const books = new WeakMap<Company, Requests>();

/** The company's requests; whoever asks first opens the book. */
export function requestsOf(company: Company): Requests {
  const book = books.get(company) ?? new Requests(company);
  books.set(company, book);
  return book;
}
