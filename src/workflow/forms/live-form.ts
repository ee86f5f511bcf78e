/** One form of a request while it is open: reads, shows, checks and exports what its type declares. */
import { shallowReactive } from "vue";
import { ShowError } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import { schemeOf } from "../model/request-scheme.ts";
import { type ApprovalStepRow, actorName } from "../model/workflow.ts";
import { type AdditionalFields, makeAdditionalFields } from "./additional-fields.ts";
import { additionalSection } from "./base-wft.ts";
import type { Field, FieldEvent, Form, FormContext, Rows, Rules, Sections, Workflow } from "./field.ts";
import { asFormField, type FormField } from "./form-field.ts";
import { type FormInput, type NamedFields, restoredInput, restoreForm, saveForm } from "./form-input.ts";
import { isRows } from "./getters.ts";
import { type AnyModel, type FieldGroup, groupsOf, readForm } from "./read-form.ts";
import type { RequestPicker } from "./request-picker.ts";
import { cellsOf, missingCellOf } from "./rows.ts";
import { RunCancelled, RunningRules } from "./running-rules.ts";

const failed = "Unable to accomplish the specified operation";

const isPrecursor = ({ name }: RequestPicker): boolean => name.endsWith("_Precursor");
/** The request's own precursor is linked last, after one that each save links. */
const turnOf = (picker: RequestPicker): number => (isPrecursor(picker) ? (picker.link === "always" ? 1 : 2) : 0);

type AnyRules = Workflow["rules"];

/** A form has all that it is made with. */
const FormContextBase = class {
  constructor(setting: FormContext) {
    Object.assign(this, setting);
  }
} as new (
  setting: FormContext,
) => { -readonly [K in keyof FormContext]: FormContext[K] };

export class LiveForm extends FormContextBase implements Form {
  private readonly step: ApprovalStepRow | undefined;
  readonly type: Workflow;
  /** The user has changed something. */
  isTouched: boolean;
  /** Its own sections, and those of the forms before it. */
  fields: Form["fields"];
  private readonly model: AnyModel;
  private sections: string[] = [];
  private additional: AdditionalFields | null = null;
  private readonly rules = new RunningRules();
  readonly on = this.rules.on;
  readonly task = this.rules.task;
  private built: Promise<void> = Promise.resolve();
  state: Form["state"] = "loading";
  /** Its first rules still ask for what follows from its reader: nothing is said to be missing yet. */
  isFilling = false;
  groups: readonly FieldGroup[] = [];
  /** The field to which the last refusal moved the focus. */
  focused: Field | undefined;
  private marked: readonly FormField<unknown>[] = [];

  constructor(type: Workflow, model: AnyModel, setting: Omit<FormContext, "scheme">, step?: ApprovalStepRow) {
    super({ ...setting, scheme: schemeOf(setting) });
    this.type = type;
    this.model = model;
    this.step = step;
    this.fields = model.fields;
    this.isTouched = this.editable && restoredInput.has(this.request);
    // biome-ignore lint/correctness/noConstructorReturn: changes must be seen by the views
    return shallowReactive(this);
  }

  /** Who has taken the step. */
  get title(): string {
    const [, approver = 0, absent = 0] = this.step ?? [];
    return this.step ? actorName(approver || this.models.GetAppMgr().GetLoginUserId(), absent) : "";
  }
  /** The finished step that ended the request. */
  get isRejection(): boolean {
    const { request } = this;
    const isOver = request.SelectStateIsRejected() || request.SelectStateIsRevoke();
    return isOver && this.level === request.iApr.gApprovals.length;
  }

  get tree(): CConfig {
    return this.trees[this.trees.length - 1]!;
  }

  /** Loads what the type needs while the forms before it are built, then makes the fields and starts the rules. */
  build(isBlank: boolean, before?: LiveForm): Promise<void> {
    this.retry = () => {
      // fields that both have are the later form's
      if (before?.state === "failed") before.retry();
      this.state = "loading";
      void this.build(isBlank, before);
    };
    this.built = this.make(isBlank, before);
    this.isFilling = true;
    void this.rules.whenDone(this.built).then(() => {
      this.isFilling = false;
    });
    return this.built;
  }

  /** For a form whose data did not come. */
  retry = (): void => {};

  private async make(isBlank: boolean, before: LiveForm | undefined): Promise<void> {
    try {
      const ask = this.rules.createAsk();
      // who reads decides by them, too
      const core = this.models.isMissing ? this.models : undefined;
      for (const module of [core, ...(this.type.tables?.(this) ?? [])])
        if (module) await ask(module.ensureLoaded(), "Unable to accomplish the specified operation");
      if (this.type.load) await this.type.load(this, ask);
      if (before?.state === "loading") await before.built;
      if (this.rules.isClosed) return;
      this.makeFields(isBlank);
      if (this.editable) this.startRules(this.type.rules);
      this.startRules(this.type.shownRules);
      this.state = "ready";
    } catch (error) {
      this.state = "failed";
      if (!(error instanceof RunCancelled)) rethrowLater(error);
    }
  }

  private startRules(declared: AnyRules): void {
    const rules: Rules<Sections> = typeof declared === "function" ? declared(this) : (declared ?? {});
    for (const section of this.sections) if (Object.hasOwn(rules, section)) this.rules.track(rules[section]?.(this));
  }

  private makeFields(isBlank: boolean): void {
    const notify = (field: Field | Rows, event: FieldEvent) => this.onFieldEvent(field, event);
    const { sections, isUnsaved } = readForm(this.model, this, { isBlank, notify });
    this.sections = sections;
    this.fields = { ...this.model.fields };
    const groups = groupsOf(this.model, this.sections, this);
    this.additional = makeAdditionalFields(this, this.model, this.tree, { isBlank: isUnsaved, notify });
    if (this.additional) groups.push({ title: lpk(additionalSection), fields: this.additional.fields });
    this.groups = groups;
    const unsavedInput = restoredInput.get(this.request);
    // another type's form leaves it for its own
    if (this.editable && unsavedInput && this.sections.some((name) => name in unsavedInput))
      this.bringBack(unsavedInput);
  }

  private onFieldEvent(field: Field | Rows, event: FieldEvent): void {
    if (event === "input") {
      this.isTouched = true;
      this.clearRuleError();
    }
    this.rules.onFieldEvent(field, event);
  }

  private get allFields(): (Field | Rows)[] {
    return this.groups.flatMap((group) => group.fields);
  }

  /** All fields, with those of the lines that count. */
  private withCellsOf(lines: "filled" | "complete"): FormField<unknown>[] {
    return this.allFields.flatMap((field) => (isRows(field) ? field[lines].flatMap(cellsOf) : [asFormField(field)]));
  }

  find(name: string): Field | Rows | undefined {
    return this.allFields.find((field) => field.name === name);
  }

  /**
   * Waits until the form is built and its rules have ended. False if something could not be loaded, which the user has
   * been told: the form differs from what they saw when they tapped the button.
   */
  private async isReady(): Promise<boolean> {
    const isAsSeen = await this.rules.whenDone(this.built);
    if (this.state === "failed") ShowError(lpk("Error"), lpk(failed));
    return this.state === "ready" && isAsSeen;
  }

  /** Before a draft is saved: text that isn't a valid number would get lost, so it is marked, and the result is false. */
  async isReadyToSave(): Promise<boolean> {
    if (!(await this.isReady())) return false;
    const unread = this.withCellsOf("filled").filter((field) => field.invalidText !== null && !field.hidden);
    if (unread.length > 0) this.mark(unread);
    return unread.length === 0;
  }

  /** Before the form is submitted: also loads again what the form needs and could not load before. */
  async isReadyToSubmit(): Promise<boolean> {
    return (await this.isReady()) && (await this.rules.retryFailed()) && this.isReady();
  }

  check(): boolean {
    this.clearRuleError();
    const all = this.withCellsOf("filled").filter(({ isInvalid }) => isInvalid);
    // a computed value that is missing mostly follows from fields that the user can change: show it only if it is alone
    const own = all.filter((field) => !field.readOnly);
    const wrong = own.length > 0 ? [...own, ...all.filter((field) => field.readOnly && !field.isMissing)] : all;
    this.mark(wrong);
    if (wrong[0]) this.rules.onFieldEvent(wrong[0], "invalid");
    return !wrong[0];
  }

  /** Shows the errors of these fields alone, and moves the focus to the first one. */
  private mark(fields: readonly FormField<unknown>[]): void {
    for (const field of this.marked) field.isMarked = false;
    for (const field of fields) field.isMarked = true;
    this.marked = fields;
    const [first] = fields;
    this.focused = first;
    if (first) first.wantsFocus = true;
  }

  markInvalid(field: Field): void {
    this.clearRuleError();
    asFormField(field).hasRuleError = true;
    this.mark([asFormField(field)]);
  }
  private clearRuleError(): void {
    if (this.focused) asFormField(this.focused).hasRuleError = false;
  }

  /** The first missing value of each line that would not be stored. */
  get missingCells(): Field[] {
    return this.allFields.filter(isRows).flatMap((rows) => rows.incomplete.map((row) => missingCellOf(row)!));
  }
  /** Marks every missing value in the rows that would not be stored. */
  markMissingCells(): void {
    const rows = this.allFields.filter(isRows).flatMap(({ incomplete: withGaps }) => withGaps);
    this.mark(rows.flatMap(cellsOf).filter(({ isMissing }) => isMissing));
  }

  /** What people may still be typing, and all that has come with it. */
  get input(): FormInput | null {
    return this.state === "ready" ? saveForm(this.named) : (restoredInput.get(this.request) ?? null);
  }
  private get named(): NamedFields {
    const additional = this.additional?.fields.map((field) => [field.name, field]) ?? [];
    const sections = this.sections.map((name) => [name, this.fields[name]!]);
    return { ...Object.fromEntries(sections), [additionalSection]: Object.fromEntries(additional) };
  }

  /** Its rules find what was typed before the page ended as if it had been stored. */
  private bringBack(input: FormInput): void {
    restoredInput.delete(this.request);
    restoreForm(this.named, input);
    this.isNew = false;
    this.trees = [...this.trees.slice(0, -1), this.write()];
  }

  /** Lines with gaps are not sent, nor do they count in the totals that are. Here all stays as people see it. */
  export(): CConfig {
    if (!this.editable || this.state !== "ready") return new CConfig();
    const before = this.allFields.map((field) => (isRows(field) ? field : asFormField(field)).takeSnapshot());
    for (const rows of this.allFields.filter(isRows)) rows.excludeIncomplete();
    const tree = this.write();
    for (const giveBack of before) giveBack();
    return tree;
  }
  private write(): CConfig {
    const tree = new CConfig();
    this.additional?.write(tree);
    for (const name of this.sections) this.model.exportSection(name, tree);
    return tree;
  }

  /** The requests that this form cites, in its lines too. */
  get pickers(): RequestPicker[] {
    const fields: Field[] = this.withCellsOf("complete");
    const pickers = fields.filter((field) => field.control === "request") as RequestPicker[];
    return pickers.sort((a, b) => turnOf(a) - turnOf(b));
  }
  get precursor(): RequestPicker | undefined {
    return this.pickers.find(isPrecursor);
  }

  close(): void {
    this.rules.close();
  }
}
