/** Hooks of business modules, by the type of request, to-do or message. */
import type { CConfig } from "../core/config.ts";
import { runSafely } from "../core/rethrow.ts";
import type { CWorkflowCtl } from "../workflow/controllers.ts";
import type { LiveForm } from "../workflow/forms/live-form.ts";
import type { makeFormBuilder } from "../workflow/forms/register-workflow.ts";
import type { FormSubmission } from "../workflow/model/workflow-mgr.ts";
import type { CWorkFlowPanel } from "../workflow/panel/workflow-panel.ts";
import { showDesktopVersionNeeded } from "./boxes.ts";
import { pageUi } from "./page-ui.ts";

export interface RequestTypeEntry {
  stName: string;
  nId: number;
  bCanRevoke: boolean;
  stCategory: string;
}

/** Runs before an action. The action continues when the hook calls `proceed`, perhaps later. */
type ConfirmHook = (this: CWorkFlowPanel, proceed: () => void) => unknown;
/** `form` is the form that is sent. Its view may already be closed, or show another request. */
type EventHook<V = undefined> = (this: CWorkFlowPanel, value: V, form?: LiveForm) => unknown;

/** Hooks of a request's actions. A hook that runs before an action can stop it by returning exactly false. */
export interface RequestActionHooks {
  OnSave: ConfirmHook;
  OnSubmit: ConfirmHook;
  OnApprove: ConfirmHook;
  OnSaveApprove: ConfirmHook;
  BeforeSubmit: EventHook<FormSubmission>;
  OnBeforeApprove: EventHook<{ cfgFormData: CConfig; bIsApprove: boolean }>;
  OnAfterSubmit: EventHook;
  OnAfterApproved: EventHook<{ bIsApprove: boolean }>;
  OnFinished: (this: CWorkflowCtl, value: { bIsApprove: boolean }, form?: LiveForm) => unknown;
}

/** Completes a new request that was created from an earlier one. */
type FollowUpRequestHook = (
  this: CWorkFlowPanel,
  from: { nSchemeType: number; nModelWfeId: string; cfgModelForm: CConfig },
) => unknown;
/** Completes the new form `cfgForm` according to the scheme's options, `cfgCust`. */
type ApplicantFormHook = (argument: { cfgForm: CConfig; cfgCust: CConfig }) => unknown;
type ApproveFormHook = (argument: { cfgForm: CConfig; cfgScheme: CConfig; nUseNextStep: number }) => unknown;
type IdHook = (id: string) => unknown;

export interface ExtInfoTranslator {
  stCategory: string;
  bAlignRight?: boolean;
  fnTransCb(request: { nWftId: number; stExtInfo: string; stWfeId: string }): { stColTitle: string; stDesc: string };
}

/** Id of the built-in form, which is used for all request types without their own form. */
export const defaultFormId = 4294967295;

/** One hook per key: a later registration replaces the earlier one. */
export class HookTable<K, F extends (this: never, ...args: never) => unknown> {
  private readonly hooksByKey = new Map<K, F | null>();
  add = (key: K, hook?: F | null): void => {
    this.hooksByKey.set(key, hook ?? null);
  };
  /** Like `add`, but keeps the earlier hook if `hook` isn't given. */
  addIfGiven = (key: K, hook?: F | null): void => {
    if (hook) this.add(key, hook);
  };
  get = (key: K): F | null => this.hooksByKey.get(key) ?? null;
  has = (key: K): boolean => this.hooksByKey.has(key);
  run = (scope: ThisParameterType<F>, key: K, ...args: Parameters<F>): unknown => {
    const hook = this.get(key);
    return hook && Reflect.apply(hook, scope, args);
  };
}

export class CBModeWindowMgrCtl {
  // ---- request types ----
  private readonly requestTypes = new Map<number, RequestTypeEntry>();
  private readonly formBuilders = new HookTable<number, ReturnType<typeof makeFormBuilder>>();
  private readonly actionHooks = new Map<number, Partial<RequestActionHooks>>();
  private readonly followUpRequestHooks = new HookTable<number, FollowUpRequestHook>();
  private readonly applicantFormHooks = new HookTable<number, ApplicantFormHook>();
  private readonly approvalFormHooks = new HookTable<number, ApproveFormHook>();
  private readonly summaryFormatters = new Map<string, ExtInfoTranslator>();
  /** Categories by type. Also has types that aren't registered yet, because the forms of modules load later. */
  private readonly categoryByType = new Map<number, string>();
  private readonly typesUsersCannotCreate: number[] = [];

  addRequestType(entry: RequestTypeEntry): void {
    this.requestTypes.set(entry.nId, entry);
    this.categoryByType.set(entry.nId, entry.stCategory);
  }

  listRequestTypes({ bSecondEleForDisplay = false } = {}): [unknown, unknown, boolean, string][] {
    const entries = [...this.requestTypes.values()].sort((a, b) => a.nId - b.nId);
    return entries.map(({ stName, nId, bCanRevoke, stCategory }) =>
      bSecondEleForDisplay ? [nId, stName, bCanRevoke, stCategory] : [stName, nId, bCanRevoke, stCategory],
    );
  }

  GetWftEntityById(requestType: number): RequestTypeEntry | null {
    return this.requestTypes.get(requestType) ?? null;
  }

  addFormBuilder = this.formBuilders.add;
  /** True also for types that have no form for phones: see `hasPhoneForm`. */
  isRequestTypeRegistered = this.formBuilders.has;
  hasPhoneForm = (requestType: number): boolean => this.formBuilders.get(requestType) !== null;
  runFormBuilder = this.formBuilders.run;

  addActionHook<E extends keyof RequestActionHooks>(requestType: number, name: E, hook: RequestActionHooks[E]): void {
    this.actionHooks.set(requestType, { ...this.actionHooks.get(requestType), [name]: hook });
  }

  getActionHook<E extends keyof RequestActionHooks>(
    requestType: number,
    name: E,
  ): RequestActionHooks[E] | null | undefined {
    const hooks = this.actionHooks.get(requestType);
    return hooks ? hooks[name] : null;
  }

  addFollowUpRequestHook = this.followUpRequestHooks.add;
  /** Completes a request that was created from an earlier one. */
  runFollowUpRequestHook = this.followUpRequestHooks.run;

  addApplicantFormHook = this.applicantFormHooks.addIfGiven;
  runApplicantFormHook = (requestType: number, argument: Parameters<ApplicantFormHook>[0]): unknown =>
    this.applicantFormHooks.run(null, requestType, argument);
  addApproveFormHook = this.approvalFormHooks.addIfGiven;
  runApproveFormHook = (requestType: number, argument: Parameters<ApproveFormHook>[0]): unknown =>
    this.approvalFormHooks.run(null, requestType, argument);

  addSummaryFormatter(formatter: ExtInfoTranslator, requestTypes: readonly number[] = []): void {
    this.summaryFormatters.set(formatter.stCategory, formatter);
    for (const requestType of requestTypes) this.categoryByType.set(requestType, formatter.stCategory);
  }
  AddWftExtInfoTransObj(formatter: ExtInfoTranslator): void {
    this.addSummaryFormatter(formatter);
  }
  /** Returns the formatter for the summaries of a category of requests. */
  GetWftExtInfoTransObj(category: string): ExtInfoTranslator | null {
    return this.summaryFormatters.get(category) ?? null;
  }
  summaryFormatterOf(requestType: number): ExtInfoTranslator | null {
    return this.GetWftExtInfoTransObj(this.categoryByType.get(requestType) ?? "");
  }

  forbidCreatingRequestsOfType = (requestType: number): unknown => this.typesUsersCannotCreate.push(requestType);
  getRequestTypesUsersCannotCreate = (): number[] => this.typesUsersCannotCreate;

  // ---- to-dos and messages ----
  private readonly todoEditorHooks = new HookTable<number, IdHook>();
  private readonly todoTextHooks = new HookTable<number, IdHook>();
  private readonly todoTitleByType: Record<number, string> = {};
  private readonly messageTextHooks = new HookTable<string, IdHook>(); // they return the text of a message

  addTodoEditor(type: number, editor: IdHook, title = ""): void {
    this.todoEditorHooks.add(type, editor);
    this.todoTitleByType[type] = title;
  }
  openTodoEditor = (type: number, id: string): unknown => {
    pageUi.hideInfoTip();
    // a to-do may belong to a module that isn't installed
    return this.todoEditorHooks.has(type) ? this.todoEditorHooks.run(undefined, type, id) : showDesktopVersionNeeded();
  };
  getTodoTitlesByType = (): Record<number, string> => this.todoTitleByType;
  addTodoTextHook = this.todoTextHooks.add;
  todoTextOf = (type: number, id: string): string =>
    String(runSafely(() => this.todoTextHooks.run(undefined, type, id)) ?? "");
  /** Returns the function that makes the texts of a type of to-dos, not true or false. */
  IsTodoTypeExist = this.todoTextHooks.get;

  addMessageTextHook = this.messageTextHooks.add;
  messageTextOf = (type: string, id: string): string => String(this.messageTextHooks.run(undefined, type, id) ?? "");
  /** Returns the function that makes the texts of a type of messages, not true or false. */
  IsIMsgTypeExist = this.messageTextHooks.get;
}

export const moduleHooks = new CBModeWindowMgrCtl();
