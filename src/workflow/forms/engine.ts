/** Builds a type's forms from its declaration: reads, shows, checks, cites and exports. */
import { shallowReactive } from "vue";
import { showException, showFailure } from "../../app/boxes.ts";
import { GetAddFlag } from "../../app/context.ts";
import type { Hook } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { post } from "../../app/messages.ts";
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import type { ApprovalStepRow } from "../model/workflow.ts";
import { type AdditionalFields, makeAdditionalFields } from "./additional-fields.ts";
import type { Ask, Field, FieldEvent, Form, Rows, Sections, Setting, Workflow } from "./field.ts";
import { labelText } from "./form-field.ts";
import { additionalSection, asFormField, isRows, type OpenModel } from "./form-model.ts";
import type { ShownForm, WftFormPanel } from "./form-panel.ts";
import { citeRequests, type RequestPicker } from "./request-picker.ts";

/**
 * `formBuilder` reads these to set up each form: `nGenerateStatus` takes part in deciding whether
 * the request is new, and `cfgCust` reaches the form as its `options`.
 */
export interface GenerateArgs {
  nWft?: number;
  /** 0 request form, 1 approval forms. */
  nGenerateStatus: number;
  /**
   * Also decides whether the form supplies values for saving: a form that isn't editable exports
   * an empty tree, and its tasks return without running.
   */
  bEditable: boolean;
  cfgCust: CConfig;
}

/** Ends a run quietly: its answer failed, came late, or nobody waits for it any more. */
class Ended extends Error {}

/**
 * Fields of one section that share a title. Two sections with the same title still give two
 * groups, because titles are collected per section.
 */
export interface FieldGroup {
  title: string;
  fields: (Field | Rows)[];
}

type AnyModel = OpenModel<Sections>;

/**
 * One form in a panel: the request form or one approval step. `build` must run once after
 * construction; it moves `state` from "loading" to "ready" or "failed", and until then there are
 * no groups, so `find`, `check` and `pickers` see no fields. The model is shared with the panel's
 * other forms, while sections, groups and listeners belong to this form.
 */
export class LiveForm implements Form, ShownForm {
  readonly isNew: boolean;
  readonly editable: boolean;
  readonly level: number;
  readonly trees: readonly CConfig[];
  readonly options: CConfig;
  readonly request: Setting["request"];
  readonly models: Setting["models"];
  readonly title: string;
  readonly type: Workflow;
  private readonly model: AnyModel;
  /**
   * The section names that `Import` returned for this form's own tree. `export` writes these
   * sections, not everything the shared model holds.
   */
  private sections: string[] = [];
  private additional: AdditionalFields | null = null;
  private readonly listeners: { fields: readonly unknown[]; when: FieldEvent; run: () => unknown }[] = [];
  private isClosed = false;
  /**
   * The latest computation of the additional fields. It starts out resolved, so `settled` succeeds
   * at once if nothing was ever computed.
   */
  private computing: Promise<void> = Promise.resolve();
  /**
   * Shallow: replacing one of these properties updates the page, but pushing into the `groups`
   * array would not. So `makeFields` builds a local array and assigns it at the end.
   */
  private readonly shown = shallowReactive({
    state: "loading" as Form["state"],
    focused: undefined as Field | undefined,
    groups: [] as FieldGroup[],
  });
  /** The form as the others see it: fields of all sections, the newest of each. */
  readonly fields: Form["fields"];

  constructor(type: Workflow, model: AnyModel, setting: Setting, title: string) {
    this.type = type;
    this.model = model;
    this.title = title;
    this.fields = model.fields;
    const { isNew, editable, level, trees, options, request } = setting;
    Object.assign(this, { isNew, editable, level, trees, options, request, models: setting.models });
    // for the compiler: all of them are in the setting
    this.isNew = isNew;
    this.editable = editable;
    this.level = level;
    this.trees = trees;
    this.options = options;
    this.request = request;
    this.models = setting.models;
  }

  get state(): Form["state"] {
    return this.shown.state;
  }
  get focused(): Field | undefined {
    return this.shown.focused;
  }
  set focused(field: Field | undefined) {
    this.shown.focused = field;
  }
  get groups(): readonly FieldGroup[] {
    return this.shown.groups;
  }
  /**
   * The form's own tree is the last one; the trees before it belong to earlier forms. `trees` must
   * therefore hold at least one entry.
   */
  get tree(): CConfig {
    return this.trees[this.trees.length - 1]!;
  }

  /** Loads what the type needs first, then makes the fields and starts the rules. */
  async build(isBlank: boolean): Promise<void> {
    try {
      if (this.type.load)
        await this.type.load(
          this,
          this.askFor(() => !this.isClosed),
        );
      // The form may have been closed while `load` was waiting. It then stays in "loading" and
      // gets no fields.
      if (this.isClosed) return;
      this.makeFields(isBlank);
      // Rules need the imported fields, so they come after `makeFields`. "ready" comes last: if a
      // rule throws, the state becomes "failed" and `export` gives an empty tree.
      this.type.rules?.(this);
      this.shown.state = "ready";
    } catch (error) {
      this.shown.state = "failed";
      if (!(error instanceof Ended)) rethrowLater(error);
    }
  }

  private makeFields(isBlank: boolean): void {
    const notify = (field: unknown, event: FieldEvent) => this.hear(field, event);
    this.sections = this.model.Import(this.tree, this, { isBlank, notify });
    const all = this.model.sectionsAt(this);
    const groups: FieldGroup[] = [];
    for (const name of this.sections) {
      const section = all[name]!;
      const fields = this.model.fieldsIn(name).filter((field) => field.present);
      // A Map keeps the order in which titles first appear. Fields with the titles A, B, A give
      // two groups: A with the first and third field, then B with the second.
      const titles = new Map<string, (Field | Rows)[]>();
      for (const field of fields) {
        const title = labelText(asFormField(field).group ?? section.title);
        titles.set(title, [...(titles.get(title) ?? []), field]);
      }
      for (const [title, members] of titles) groups.push({ title, fields: members });
    }
    this.additional = makeAdditionalFields(this, this.model, this.tree, notify);
    if (this.additional) groups.push({ title: lpk(additionalSection), fields: this.additional.fields });
    this.shown.groups = groups;
  }

  /**
   * Receives each event that the model or the additional fields report. The computation is started
   * before the listeners but not awaited, so a listener can't count on computed values being there
   * yet.
   */
  private hear(field: unknown, event: FieldEvent): void {
    if (event === "input" && this.additional) {
      // Keeps the original promise, not the one that `catch` returns below. A failure thus raises
      // no unhandled rejection now, yet `settled` still finds it later.
      this.computing = this.additional.compute(field);
      // who saves the form hears of it
      this.computing.catch(() => {});
    }
    for (const { fields, when, run } of this.listeners) {
      if (when === event && fields.includes(field)) run();
    }
  }

  // rules take these two out of the form, so they keep it

  on = (fields: readonly (Field | Rows)[], run: () => unknown, when: FieldEvent = "input"): void => {
    // Fields are matched by identity, so pass the field objects of this form's model, not copies.
    // Listeners stay for the life of the form and run in the order of registration.
    this.listeners.push({ fields, when, run });
  };

  /**
   * Makes the `ask` function for one run. It returns the value of a good answer and otherwise
   * throws `Ended`, so the code after an `await ask(...)` can rely on its value.
   */
  private askFor(isWanted: () => boolean): Ask {
    return async (answer, errorKey, onFailure) => {
      const result = await answer;
      // Checked before the result is looked at: a late answer that also failed shows no message
      // and doesn't call `onFailure`.
      if (!isWanted()) throw new Ended();
      if (result.bOk) return result.value;
      onFailure?.();
      if (errorKey) showFailure(errorKey, result);
      throw new Ended();
    };
  }

  /**
   * Wraps a rule's asynchronous work so that the newest call wins. If the user picks one record
   * and then another, the runs have the numbers 1 and 2; when the answer for run 1 arrives, 1 is
   * not `newest`, and the run ends at its `ask`. Each `task` has its own counter, so different
   * tasks don't end each other. Steps that don't go through `ask` are not stopped.
   */
  task = (run: (ask: Ask) => unknown): (() => Promise<void>) => {
    let newest = 0;
    return async () => {
      if (!this.editable || this.isClosed) return;
      newest += 1;
      const own = newest;
      try {
        await run(this.askFor(() => own === newest && !this.isClosed));
      } catch (error) {
        if (!(error instanceof Ended)) throw error;
      }
    };
  };

  private get allFields(): (Field | Rows)[] {
    return this.shown.groups.flatMap((group) => group.fields);
  }

  find(name: string): Field | Rows | undefined {
    return this.allFields.find((field) => field.name === name);
  }

  /** Computed fields have their values; false when they could not be computed. */
  async settled(): Promise<boolean> {
    try {
      // If the last computation failed, it is tried once more, this time without a changed field.
      // A second failure shows the message and returns false.
      await this.computing.catch(() => this.additional?.compute());
      return true;
    } catch (error) {
      showException("Unable to accomplish the specified operation", error);
      return false;
    }
  }

  /**
   * Checks the cells of the shown fields and moves the focus to the first wrong one, or clears the
   * focus if none is wrong.
   */
  check(): boolean {
    const cells = this.allFields.flatMap((field) => {
      if (!isRows(field)) return [field];
      // the empty row at the end of a growing list is none of the user's
      const touched = field.items.filter((row) => Object.values(row).some((cell) => !asFormField(cell).isAsRead));
      // A row can be both complete and touched; the Set keeps its cells from being checked twice.
      return [...new Set([...field.complete, ...touched])].flatMap((row) => Object.values(row) as Field[]);
    });
    const wrong = cells.find((field) => {
      // Tested again here because the groups were made during `build`, and a field may have been
      // switched off or hidden since.
      if (!field.present || field.hidden) return false;
      // A `valid` that returns undefined counts as passed; the comparison is with `false` itself.
      return asFormField(field).isWrong || field.valid() === false;
    });
    this.focused = wrong;
    // Counts up even if the same field is wrong again. Assigning the same field to `focused` is no
    // change for Vue, so this is what differs the second time.
    if (wrong) asFormField(wrong).calls += 1;
    return !wrong;
  }

  export(): CConfig {
    const tree = new CConfig();
    if (!this.editable || this.state !== "ready") return tree;
    this.additional?.write(tree);
    for (const name of this.sections) this.model.exportSection(name, tree);
    return tree;
  }

  /** The requests that this form cites; the precursor is linked last. */
  get pickers(): RequestPicker[] {
    const pickers = this.allFields.filter((field) => field.control === "request") as unknown as RequestPicker[];
    const isPrecursor = (picker: RequestPicker) => Number(picker.name.endsWith("_Precursor"));
    // Gives 0 or 1, so names ending in "_Precursor" move to the end and the others keep their
    // order. The renewal callback below relies on this when it takes the last picker.
    return pickers.sort((a, b) => isPrecursor(a) - isPrecursor(b));
  }

  close(): void {
    this.isClosed = true;
  }
}

const stepTitle = ([, approver, delegation]: ApprovalStepRow): string => {
  const nameOf = (id: number) => models().GetUserMgr().GetUserNameById(id);
  // An approver of 0 stands for the logged-in user.
  const name = nameOf(approver || models().GetAppMgr().GetLoginUserId());
  return delegation === 0 ? name : `${name} (${lpk("As a delegation of:")}${nameOf(delegation)})`;
};

/** What the panel calls for a type: with a tree, or with a row for each approval step. */
export function formBuilder(type: Workflow) {
  return (form: CConfig | ApprovalStepRow[], args: GenerateArgs, owner: WftFormPanel<LiveForm>): void => {
    // Later calls for the same panel reuse its model, so forms of further approval steps join the
    // fields of the earlier ones.
    const model = (owner.GetWftModelEntity() ?? new type.model()) as AnyModel;
    owner.SetWftModelEntity(model);
    const request = models().GetWorkFlowMgr().GetCurWf();
    const isNew = args.nGenerateStatus === 0 && (request.stId === "" || GetAddFlag("bAddWorkFlow") === true);
    const steps = Array.isArray(form) ? form : null;
    const trees = steps ? steps.map((step) => step[6]) : [form as CConfig];
    // Taken before the loop pushes new forms; reading it later would count the new trees twice.
    const before = owner.forms.map((one) => one.tree);
    const first = steps ? [request.GetRequestFormInfo(), ...before] : [];
    // Each form sees the request's tree, the trees of earlier steps and its own tree last. With
    // two forms in the panel and two new steps, the first gets level 3 and four trees, the second
    // level 4 and five trees. `level` is thus the index of the form's own tree.
    trees.forEach((tree, index) => {
      const setting: Setting = {
        isNew,
        editable: args.bEditable,
        level: steps ? before.length + index + 1 : 0,
        trees: [...first, ...trees.slice(0, index), tree],
        options: args.cfgCust,
        request,
        models: models(),
      };
      const title = steps && !args.bEditable ? stepTitle(steps[index]!) : "";
      const live = new LiveForm(type, model, setting, title);
      owner.forms.push(live);
      // An approval form that is being edited starts blank unless the request has an approval
      // draft.
      const isBlank = isNew || (steps !== null && args.bEditable && !request.HasApproveDraft());
      if (args.bEditable) owner.SetGetFormValueCb(() => live.export());
      // Not awaited, so the forms of several steps build side by side. A type without `load` makes
      // its fields before the loop goes on; with `load`, the order depends on the answers.
      void live.build(isBlank).then(() => {
        if (args.bEditable) owner.gFieldNames = entriesOf(live);
      });
    });
  };
}

const entriesOf = (form: LiveForm) =>
  form.groups
    .flatMap((group) => group.fields)
    .filter((field) => !isRows(field))
    .map((field) => {
      // The part before the first underscore is the section, the rest is the value's name:
      // "Main_Start_Date" gives "Main" and "Start_Date".
      const [stSubKey = "", ...rest] = field.name.split("_");
      const stName = rest.join("_");
      const isStored = form.tree.IsValueExist(stSubKey, stName);
      const nType = isStored ? form.tree.GetValueType(stSubKey, stName) : CConfig.TYPE_STRING;
      return { stName, nType, stRealName: field.name, stSubKey };
    });

interface PanelOfForms {
  pnlRequestInfoForm: WftFormPanel<LiveForm>;
  pnlApproveInfoForm: WftFormPanel<LiveForm>;
}
const lastForm = (panel: WftFormPanel<LiveForm>): LiveForm | undefined => panel.forms.at(-1);

/**
 * Returns its argument unchanged; it exists so that TypeScript infers the sections `S` from the
 * declaration.
 */
export function defineWorkflow<S extends Sections>(type: Workflow<S>): Workflow<S> {
  return type;
}

/** Hangs a type into the shell, as every business module does it. */
export function registerWorkflow(type: Workflow): void {
  const { id: nWft, title, category: stCategory = "", revocable: bCanRevoke = false, events = {} } = type;
  const on = (stEventName: string, callback: Hook) =>
    post({ type: "WorkFlow/AddWftEvent", callback, options: { nWft, stEventName } });
  post({ type: "WFS/AddWft", iOption: { stName: lpk(title), nId: nWft, bCanRevoke, stCategory } });
  post({ type: "WFS/AddWftFormDef", callback: formBuilder(type), options: { bInnerExt: true, nWft } });
  // A `function`, not an arrow, because the shell passes the panels as `this`. `goOn` is called
  // only if `citeRequests` succeeds, so otherwise the save or submit isn't continued from here.
  const cite = async function (this: PanelOfForms, goOn: () => void): Promise<void> {
    const requestId = models().GetWorkFlowMgr().GetCurWf().stId;
    if (await citeRequests(lastForm(this.pnlRequestInfoForm)?.pickers ?? [], requestId)) goOn();
  };
  on("OnSave", cite);
  on("OnSubmit", cite);
  const { BeforeSubmit, OnAfterSubmit, OnBeforeApprove, OnAfterApproved, OnFinished } = events;
  const requestForm = (panel: PanelOfForms) => lastForm(panel.pnlRequestInfoForm) as never;
  // Falls back to the request form if the approval panel has no form.
  const approveForm = (panel: PanelOfForms) => (lastForm(panel.pnlApproveInfoForm) ?? requestForm(panel)) as never;
  if (BeforeSubmit)
    on("BeforeSubmit", function (this: PanelOfForms) {
      return BeforeSubmit(requestForm(this), true);
    });
  // the end of a request is only known when its view has closed
  let sent = null as never;
  // Registered for `OnFinished` alone too, because this handler remembers the form in `sent`,
  // which `OnFinished` gets later.
  if (OnAfterSubmit || OnFinished) {
    on("OnAfterSubmit", function (this: PanelOfForms) {
      sent = requestForm(this);
      return OnAfterSubmit?.(sent, true);
    });
  }
  if (OnBeforeApprove) {
    on("OnBeforeApprove", function (this: PanelOfForms, { bIsApprove }) {
      return OnBeforeApprove(approveForm(this), bIsApprove);
    });
  }
  if (OnAfterApproved || OnFinished) {
    on("OnAfterApproved", function (this: PanelOfForms, { bIsApprove }) {
      sent = approveForm(this);
      return OnAfterApproved?.(sent, bIsApprove);
    });
  }
  if (OnFinished) on("OnFinished", ({ bIsApprove }) => OnFinished(sent, bIsApprove));
  if (type.renew === false) return;
  post({
    type: "WorkFlow/WftCreateFromModel",
    options: { nWft },
    callback(this: PanelOfForms, from: { nModelWfeId: string; cfgModelForm: CConfig }) {
      const form = lastForm(this.pnlRequestInfoForm);
      if (!form) return;
      // A type's own `renew` replaces the default, which presets the last picker with the id of
      // the request that served as the model.
      if (type.renew) type.renew(form as never, from);
      else form.pickers.at(-1)?.preset(from.nModelWfeId);
    },
  });
}
