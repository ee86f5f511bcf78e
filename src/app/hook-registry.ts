/** What business modules hang into the shell, by the type of request, to-do or message. */
import { makeDesktopHooks } from "./desktop-hooks.ts";
import { screens } from "./screens.ts";

export interface WftTypeEntry {
  stName: string;
  nId: number;
  bCanRevoke: boolean;
  stCategory: string;
}

// biome-ignore lint/suspicious/noExplicitAny: every hook has arguments of its own, which its poster and its caller know
export type Hook = (this: any, ...args: any[]) => any;

export interface ExtInfoTranslator {
  stCategory: string;
  bAlignRight?: boolean;
  fnTransCb(request: { nWftId: number; stExtInfo: string; stWfeId: string }): { stColTitle: string; stDesc: string };
}

/** The built-in form of request types that no module knows. */
export const defaultWft = 4294967295;

/** One hook a key; a later registration replaces the earlier one. */
class Hooks<K> {
  private readonly table = new Map<K, Hook | null>();
  add = (key: K, hook?: Hook | null): void => {
    this.table.set(key, hook ?? null);
  };
  /** Without a hook the earlier one stays. */
  addIfGiven = (key: K, hook?: Hook | null): void => {
    if (hook) this.add(key, hook);
  };
  get = (key: K): Hook | null => this.table.get(key) ?? null;
  has = (key: K): boolean => this.table.has(key);
  run = (scope: unknown, key: K, ...args: unknown[]): unknown => this.get(key)?.call(scope, ...args);
}

export class CBModeWindowMgrCtl {
  // ---- request types ----
  private readonly types = new Map<number, WftTypeEntry>();
  private readonly builders = new Hooks<number>();
  private readonly events = new Map<number, Record<string, Hook>>();
  private readonly fromModel = new Hooks<number>();
  private readonly fromModelCopy = new Hooks<number>();
  private readonly applicantForms = new Hooks<number>();
  private readonly approveForms = new Hooks<number>();
  private readonly translators = new Map<string, ExtInfoTranslator>();
  private readonly neverCreated: number[] = [];
  private readonly neverRefused: number[] = [];
  private approvedOnce = new Set<number>();
  private refusedOnce = new Set<number>();

  AddWfsType(entry: WftTypeEntry): void {
    this.types.set(entry.nId, entry);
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
  /** A type without a phone form exists, but is not supported. */
  IsWftExist = this.builders.has;
  IsSupportWft = (type: number): boolean => this.builders.get(type) !== null;
  GetFormFieldByWfsType = this.builders.run;

  AddWftEventCb(type: number, name: string, hook: Hook): void {
    this.events.set(type, { ...this.events.get(type), [name]: hook });
  }

  GetEventCb(type: number, name: string): Hook | null | undefined {
    const hooks = this.events.get(type);
    return hooks ? hooks[name] : null;
  }

  AddEditWfeFromModelCallback = this.fromModel.add;
  DoEditWfeFromModelCallback = this.fromModel.run;
  AddEditWfeFromModelOnlyCopyDataCallback = this.fromModelCopy.add;
  IsCreateFromModelOnlyCopyDataWftExist = this.fromModelCopy.has;
  DoEditWfeFromModelOnlyCopyDataCallback = this.fromModelCopy.run;

  AddEditWfeGetApplicantFormCallBack = this.applicantForms.addIfGiven;
  DoEditWfeGetApplicantFormCallback = (type: number, arg: unknown): unknown => this.applicantForms.run(null, type, arg);
  AddEditWfeGetApproveFormCallBack = this.approveForms.addIfGiven;
  DoEditWfeGetApproveFormCallback = (type: number, arg: unknown): unknown => this.approveForms.run(null, type, arg);

  AddWftExtInfoTransObj(translator: ExtInfoTranslator): void {
    this.translators.set(translator.stCategory, translator);
  }
  GetWftExtInfoTransObj(category: string): ExtInfoTranslator | null {
    return this.translators.get(category) ?? null;
  }

  AddCanNotCreateWft = (type: number): unknown => this.neverCreated.push(type);
  GetCanNotCreateWft = (): number[] => this.neverCreated;
  AddCanNotRefuseWft = (type: number): unknown => this.neverRefused.push(type);
  GetCanNotRefuseWft = (): number[] => this.neverRefused;
  AddCanNotOkOnceTimeWft = (type: number): unknown => this.approvedOnce.add(type);
  GetCanNotOkOnceTimeWft = (): Set<number> => this.approvedOnce;
  ClearCanNotOkOnceTimeWft = (): void => {
    this.approvedOnce = new Set();
  };
  AddCanNotRefuseOnceTimeWft = (type: number): unknown => this.refusedOnce.add(type);
  GetCanNotRefuseOnceTimeWft = (): Set<number> => this.refusedOnce;
  ClearCanNotRefuseOnceTimeWft = (): void => {
    this.refusedOnce = new Set();
  };

  // ---- to-dos and messages ----
  private readonly todoEditors = new Hooks<number>();
  private readonly todoTexts = new Hooks<number>();
  private readonly todoTitles: Record<number, string> = {};
  private readonly messageEditors = new Hooks<string>();
  private readonly messageTexts = new Hooks<string>();

  AddTodoTypeForShowEditor(type: number, editor: Hook, title = ""): void {
    this.todoEditors.add(type, editor);
    this.todoTitles[type] = title;
  }
  ShowEditorByTodoType = (type: number, id: string): unknown => {
    screens.hideInfoTip();
    return this.todoEditors.run(undefined, type, id);
  };
  GetAllTodoTaskType = (): Record<number, string> => this.todoTitles;
  AddTodoTypeForRetrieveCauseBy = this.todoTexts.add;
  GetCauseByWithTodoTaskTypeCallback = (type: number, id: string): string =>
    String(this.todoTexts.run(undefined, type, id) ?? "");
  IsTodoTypeExist = this.todoTexts.get;

  AddIMsgTypeForShowEditor = this.messageEditors.add;
  ShowEditorByIMsgType = (type: string, id: string): unknown => {
    screens.hideInfoTip();
    return this.messageEditors.run(undefined, type, id);
  };
  AddIMsgTypeForRetrieveCauseBy = this.messageTexts.add;
  GetCauseByWithIMsgTypeCallback = (type: string, id: string): string =>
    String(this.messageTexts.run(undefined, type, id) ?? "");
  IsIMsgTypeExist = this.messageTexts.get;
}

export type HookRegistry = CBModeWindowMgrCtl & ReturnType<typeof makeDesktopHooks>;
export const hooks: HookRegistry = Object.assign(new CBModeWindowMgrCtl(), makeDesktopHooks());
