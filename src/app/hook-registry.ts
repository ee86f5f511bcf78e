/** Hooks of business modules, by the type of request, to-do or message. */
import type { CConfig } from "../core/config.ts";
import type { CWorkflowCtl } from "../workflow/controllers.ts";
import type { LiveForm } from "../workflow/forms/live-form.ts";
import type { makeFormBuilder } from "../workflow/forms/register-workflow.ts";
import type { FormSubmission } from "../workflow/model/workflow-mgr.ts";
import type { CWorkFlowPanel } from "../workflow/panel/workflow-panel.ts";
import { ShowToPcProcess } from "./boxes.ts";
import { screens } from "./screens.ts";

export interface WftTypeEntry {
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
export interface RequestEvents {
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
type SuccessorHook = (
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
export const defaultWft = 4294967295;

/** One hook per key: a later registration replaces the earlier one. */
export class Hooks<K, F extends (this: never, ...args: never) => unknown> {
  private readonly table = new Map<K, F | null>();
  add = (key: K, hook?: F | null): void => {
    this.table.set(key, hook ?? null);
  };
  /** Like `add`, but keeps the earlier hook if `hook` isn't given. */
  addIfGiven = (key: K, hook?: F | null): void => {
    if (hook) this.add(key, hook);
  };
  get = (key: K): F | null => this.table.get(key) ?? null;
  has = (key: K): boolean => this.table.has(key);
  run = (scope: ThisParameterType<F>, key: K, ...args: Parameters<F>): unknown => {
    const hook = this.get(key);
    return hook && Reflect.apply(hook, scope, args);
  };
}

export class CBModeWindowMgrCtl {
  // ---- request types ----
  private readonly types = new Map<number, WftTypeEntry>();
  private readonly builders = new Hooks<number, ReturnType<typeof makeFormBuilder>>();
  private readonly events = new Map<number, Partial<RequestEvents>>();
  private readonly successorHooks = new Hooks<number, SuccessorHook>();
  private readonly applicantForms = new Hooks<number, ApplicantFormHook>();
  private readonly approveForms = new Hooks<number, ApproveFormHook>();
  private readonly translators = new Map<string, ExtInfoTranslator>();
  /** Categories by type. Also has types that aren't registered yet, because the forms of modules load later. */
  private readonly categories = new Map<number, string>();
  private readonly neverCreated: number[] = [];

  AddWfsType(entry: WftTypeEntry): void {
    this.types.set(entry.nId, entry);
    this.categories.set(entry.nId, entry.stCategory);
  }

  GetWft({ bSecondEleForDisplay = false } = {}): [unknown, unknown, boolean, string][] {
    const entries = [...this.types.values()].sort((a, b) => a.nId - b.nId);
    return entries.map(({ stName, nId, bCanRevoke, stCategory }) =>
      bSecondEleForDisplay ? [nId, stName, bCanRevoke, stCategory] : [stName, nId, bCanRevoke, stCategory],
    );
  }

  GetWftEntityById(type: number): WftTypeEntry | null {
    return this.types.get(type) ?? null;
  }

  AddWfsTypeRenderFormCallback = this.builders.add;
  /** True also for types that have no form for phones: see `IsSupportWft`. */
  IsWftExist = this.builders.has;
  IsSupportWft = (type: number): boolean => this.builders.get(type) !== null;
  GetFormFieldByWfsType = this.builders.run;

  AddWftEventCb<E extends keyof RequestEvents>(type: number, name: E, hook: RequestEvents[E]): void {
    this.events.set(type, { ...this.events.get(type), [name]: hook });
  }

  GetEventCb<E extends keyof RequestEvents>(type: number, name: E): RequestEvents[E] | null | undefined {
    const hooks = this.events.get(type);
    return hooks ? hooks[name] : null;
  }

  AddEditWfeFromModelCallback = this.successorHooks.add;
  DoEditWfeFromModelCallback = this.successorHooks.run;

  AddEditWfeGetApplicantFormCallBack = this.applicantForms.addIfGiven;
  DoEditWfeGetApplicantFormCallback = (type: number, argument: Parameters<ApplicantFormHook>[0]): unknown =>
    this.applicantForms.run(null, type, argument);
  AddEditWfeGetApproveFormCallBack = this.approveForms.addIfGiven;
  DoEditWfeGetApproveFormCallback = (type: number, argument: Parameters<ApproveFormHook>[0]): unknown =>
    this.approveForms.run(null, type, argument);

  AddWftExtInfoTransObj(translator: ExtInfoTranslator, types: readonly number[] = []): void {
    this.translators.set(translator.stCategory, translator);
    for (const type of types) this.categories.set(type, translator.stCategory);
  }
  GetWftExtInfoTransObj(category: string): ExtInfoTranslator | null {
    return this.translators.get(category) ?? null;
  }
  translatorOf(type: number): ExtInfoTranslator | undefined {
    return this.translators.get(this.categories.get(type) ?? "");
  }

  AddCanNotCreateWft = (type: number): unknown => this.neverCreated.push(type);
  GetCanNotCreateWft = (): number[] => this.neverCreated;

  // ---- to-dos and messages ----
  private readonly todoEditors = new Hooks<number, IdHook>();
  private readonly todoTexts = new Hooks<number, IdHook>();
  private readonly todoTitles: Record<number, string> = {};
  private readonly messageTexts = new Hooks<string, IdHook>();

  AddTodoTypeForShowEditor(type: number, editor: IdHook, title = ""): void {
    this.todoEditors.add(type, editor);
    this.todoTitles[type] = title;
  }
  ShowEditorByTodoType = (type: number, id: string): unknown => {
    screens.hideInfoTip();
    // a to-do may belong to a module that isn't installed
    return this.todoEditors.has(type) ? this.todoEditors.run(undefined, type, id) : ShowToPcProcess();
  };
  GetAllTodoTaskType = (): Record<number, string> => this.todoTitles;
  AddTodoTypeForRetrieveCauseBy = this.todoTexts.add;
  GetCauseByWithTodoTaskTypeCallback = (type: number, id: string): string =>
    String(this.todoTexts.run(undefined, type, id) ?? "");
  IsTodoTypeExist = this.todoTexts.get;

  AddIMsgTypeForRetrieveCauseBy = this.messageTexts.add;
  GetCauseByWithIMsgTypeCallback = (type: string, id: string): string =>
    String(this.messageTexts.run(undefined, type, id) ?? "");
  IsIMsgTypeExist = this.messageTexts.get;
}

export const hooks = new CBModeWindowMgrCtl();
