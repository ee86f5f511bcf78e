/** An open form of a request: reads, checks and exports the fields that its type declares, and runs the rules. */
import { shallowReactive } from "vue";
import { ShowError } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import { schemeOf } from "../model/request-scheme.ts";
import { type ApprovalStepRow, formatApprover } from "../model/workflow.ts";
import { type AdditionalFieldsSection, makeFieldsAddedByScheme } from "./additional-fields.ts";
import { additionalSectionName } from "./base-wft.ts";
import type {
  DataLoadTask,
  Field,
  FieldContext,
  FieldEvent,
  Form,
  FormContext,
  RequestType,
  Rows,
  SectionRules,
  Sections,
} from "./field.ts";
import { asFormField, type FormField } from "./form-field.ts";
import {
  collectFormInput,
  type FieldsBySection,
  type FormInput,
  inputToRestoreByRequest,
  restoreFormInput,
} from "./form-input.ts";
import { isRows } from "./getters.ts";
import { type AnyFormModel, type FieldGroup, hasSameValues, lacksSavedTexts, makeFieldGroups } from "./read-form.ts";
import { type RequestPicker, rememberLinks } from "./request-picker.ts";
import { cellsOfRow, firstMissingCellOf } from "./rows.ts";
import { type DataLoadFunction, RunCancelled, RunningRules } from "./running-rules.ts";

const failedOperationTextKey = "Unable to accomplish the specified operation";

const isPrecursorPicker = ({ name }: RequestPicker): boolean => name.endsWith("_Precursor");
/** Precursors are linked after other requests. Among them, those that are linked at each save come first. */
const linkingOrderOf = (picker: RequestPicker): number =>
  isPrecursorPicker(picker) ? (picker.link === "always" ? 1 : 2) : 0;

/** Gives the form all members of its context. */
const FormContextBase = class {
  constructor(context: FormContext) {
    Object.assign(this, context);
  }
} as new (
  context: FormContext,
) => { -readonly [K in keyof FormContext]: FormContext[K] };

export class LiveForm extends FormContextBase implements Form {
  private readonly approvalStep: ApprovalStepRow | undefined;
  readonly requestType: RequestType;
  /** The user has changed something. */
  isTouched: boolean;
  /** The fields of this form and of the request's forms before it. */
  fields: Form["fields"];
  private readonly formModel: AnyFormModel;
  private sectionNames: string[] = [];
  additionalFields: AdditionalFieldsSection | null = null;
  private readonly runningRules = new RunningRules();
  readonly on = this.runningRules.on;
  readonly task: (run: DataLoadFunction) => DataLoadTask = this.runningRules.makeDataLoadTask;
  private buildPromise: Promise<void> = Promise.resolve();
  state: "loading" | "ready" | "failed" = "loading"; // how far the form has loaded
  /** Until then, empty fields don't show "<None>". */
  isLoadingInitialValues = false;
  fieldGroups: readonly FieldGroup[] = [];
  focused: Field | undefined; // the first invalid field of the last check, which got the focus
  private fieldsMarkedInvalid: readonly FormField<unknown>[] = [];

  constructor(type: RequestType, model: AnyFormModel, context: Omit<FormContext, "scheme">, step?: ApprovalStepRow) {
    super({ ...context, scheme: schemeOf(context) });
    this.requestType = type;
    this.formModel = model;
    this.approvalStep = step;
    this.fields = model.fields;
    this.isTouched = this.editable && inputToRestoreByRequest.has(this.request);
    // biome-ignore lint/correctness/noConstructorReturn: changes must be seen by the views
    return shallowReactive(this);
  }

  /** For an approval step: the name of the approver. */
  get title(): string {
    const [, approver = 0, absent = 0] = this.approvalStep ?? [];
    return this.approvalStep
      ? formatApprover(approver || this.models.getLoggedInUserMgr().GetLoginUserId(), absent)
      : "";
  }

  /** For an approval step: whether it was approved or rejected, if that is certain. */
  get stepState(): number | null {
    return this.approvalStep ? this.request.stateOfStep(this.approvalStep) : null;
  }

  get tree(): CConfig {
    return this.trees[this.trees.length - 1]!;
  }

  /** Loads the data of the type, creates the fields, and starts the rules. `previous` is the request's form before this one. */
  buildFields(isBlank: boolean, previous?: LiveForm): Promise<void> {
    this.retryBuild = () => {
      // retry the previous form first: if both have a section, its fields must be those of this form
      if (previous?.state === "failed") previous.retryBuild();
      this.state = "loading";
      void this.buildFields(isBlank, previous);
    };
    this.buildPromise = this.loadAndMakeFields(isBlank, previous);
    this.isLoadingInitialValues = true;
    void this.runningRules.waitForRunningRules(this.buildPromise).then(() => {
      this.isLoadingInitialValues = false;
    });
    return this.buildPromise;
  }

  /** Builds the form again after its data could not be loaded. */
  retryBuild = (): void => {};

  private async loadAndMakeFields(isBlank: boolean, previous: LiveForm | undefined): Promise<void> {
    try {
      const awaitResponse = this.runningRules.makeCancellableAwait();
      // also for read-only forms, because approvers decide by the names and texts that these show
      const coreModelsToLoad = this.models.isMissing ? this.models : undefined;
      for (const requiredTablesMgr of [coreModelsToLoad, ...(this.requestType.tables?.(this) ?? [])])
        if (requiredTablesMgr)
          await awaitResponse(requiredTablesMgr.ensureLoaded(), "Unable to accomplish the specified operation");
      if (this.requestType.load) await this.requestType.load(this, awaitResponse);
      if (previous?.state === "loading") await previous.buildPromise;
      if (this.runningRules.isClosed) return;
      this.readTree(isBlank);
      const isDraft = !isBlank && this.editable && this.level === 0;
      const mayBeUnsaved = isDraft && lacksSavedTexts(this.formModel, this.sectionNames, this.tree);
      const isUnsaved = mayBeUnsaved && (await this.hasOnlySchemeColumns());
      if (this.runningRules.isClosed) return;
      if (isUnsaved) this.readTree(true);
      this.showFields(isBlank || isUnsaved);
      if (this.editable) this.startRules(this.requestType.rules);
      this.startRules(this.requestType.shownRules);
      this.state = "ready";
    } catch (error) {
      this.state = "failed";
      if (!(error instanceof RunCancelled)) rethrowLater(error);
    }
  }

  private startRules(declared: RequestType["rules"]): void {
    const rules: SectionRules<Sections> = typeof declared === "function" ? declared(this) : (declared ?? {});
    for (const sectionName of this.sectionNames)
      if (Object.hasOwn(rules, sectionName)) this.runningRules.trackPromise(rules[sectionName]?.(this));
  }

  private makeFieldContext(isBlank: boolean): Pick<FieldContext, "isBlank" | "notify"> {
    return { isBlank, notify: (field, event) => this.onFieldEvent(field, event) };
  }

  private readTree(isBlank: boolean): void {
    this.sectionNames = this.formModel.Import(this.tree, this, this.makeFieldContext(isBlank));
    this.fields = { ...this.formModel.fields };
  }

  private showFields(isBlank: boolean): void {
    const fieldGroups = makeFieldGroups(this.formModel, this.sectionNames, this);
    this.additionalFields = makeFieldsAddedByScheme(this, this.formModel, this.tree, this.makeFieldContext(isBlank));
    if (this.additionalFields)
      fieldGroups.push({ title: lpk(additionalSectionName), fields: this.additionalFields.fields });
    this.fieldGroups = fieldGroups;
    if (this.editable && !isBlank) rememberLinks(this.requestPickers, this.request);
    const unsavedInput = inputToRestoreByRequest.get(this.request);
    // the user may have changed the scheme since: then the input belongs to another form
    if (this.editable && unsavedInput && this.sectionNames.some((name) => name in unsavedInput))
      this.restoreInput(unsavedInput);
  }

  /** True if the user hasn't saved the request yet: uploading a file already creates it on the server. */
  private async hasOnlySchemeColumns(): Promise<boolean> {
    const columns = await this.models.GetWFSMgr().loadFormColumns(this.request.nScheme);
    return !columns.bOk || this.sectionNames.every((name) => hasSameValues(this.tree, columns.value, name));
  }

  private onFieldEvent(field: Field | Rows, event: FieldEvent): void {
    if (event === "input") {
      this.isTouched = true;
      this.clearRuleErrorOfFocusedField();
    }
    this.runningRules.onFieldEvent(field, event);
  }

  private get allFields(): (Field | Rows)[] {
    return this.fieldGroups.flatMap((group) => group.fields);
  }

  /** All fields, with the cells of the filled or complete rows. */
  private listFieldsAndCells(rows: "filled" | "complete"): FormField<unknown>[] {
    return this.allFields.flatMap((field) => (isRows(field) ? field[rows].flatMap(cellsOfRow) : [asFormField(field)]));
  }

  findField(name: string): Field | Rows | undefined {
    return this.allFields.find((field) => field.name === name);
  }

  /**
   * Waits until the form is built and its rules have ended. Returns false if something could not be loaded, because the form
   * then differs from what the user saw when they tapped the button. The error was shown.
   */
  private async waitUntilReady(): Promise<boolean> {
    const haveRulesSucceeded = await this.runningRules.waitForRunningRules(this.buildPromise);
    if (this.state === "failed") ShowError(lpk("Error"), lpk(failedOperationTextKey));
    return this.state === "ready" && haveRulesSucceeded;
  }

  /** To be called before a draft is saved. Marks texts that aren't valid numbers, and returns false, because they would get lost. */
  async isReadyToSave(): Promise<boolean> {
    if (!(await this.waitUntilReady())) return false;
    const invalidFields = this.listFieldsAndCells("filled").filter(
      (field) => field.invalidText !== null && !field.hidden,
    );
    if (invalidFields.length > 0) this.markFieldsInvalid(invalidFields);
    return invalidFields.length === 0;
  }

  /** To be called before the form is submitted. Also loads data again that the form needs and could not load before. */
  async isReadyToSubmit(): Promise<boolean> {
    return (await this.waitUntilReady()) && (await this.runningRules.retryFailedTasks()) && this.waitUntilReady();
  }

  /** Marks all invalid values. Returns true if there are none. */
  check(): boolean {
    this.clearRuleErrorOfFocusedField();
    const allInvalidFields = this.listFieldsAndCells("filled").filter(({ isInvalid }) => isInvalid);
    const invalidEditableFields = allInvalidFields.filter((field) => !field.readOnly);
    // a computed value is usually missing because other fields are missing: then mark only those
    const invalidComputedFields = allInvalidFields.filter(
      (field) => field.readOnly && (!field.isMissing || invalidEditableFields.length === 0),
    );
    const markedInvalidFields = [...invalidEditableFields, ...invalidComputedFields];
    this.markFieldsInvalid(markedInvalidFields);
    if (markedInvalidFields[0]) this.runningRules.onFieldEvent(markedInvalidFields[0], "invalid");
    return markedInvalidFields.length === 0;
  }

  /** Shows the errors of only these fields, and moves the focus to the first one. */
  private markFieldsInvalid(fields: readonly FormField<unknown>[]): void {
    for (const field of this.fieldsMarkedInvalid) field.isMarkedInvalid = false;
    // show the field's error, not why a rule has cleared the field before
    for (const field of fields) Object.assign(field, { isMarkedInvalid: true, reasonForClearing: "" });
    this.fieldsMarkedInvalid = fields;
    const [first] = fields;
    this.focused = first;
    if (first) first.wantsFocus = true;
  }

  markInvalid(field: Field): void {
    this.clearRuleErrorOfFocusedField();
    asFormField(field).hasRuleError = true;
    this.markFieldsInvalid([asFormField(field)]);
  }
  private clearRuleErrorOfFocusedField(): void {
    if (this.focused) asFormField(this.focused).hasRuleError = false;
  }

  /** The first missing cell of each incomplete row. */
  get firstMissingCells(): Field[] {
    return this.allFields.filter(isRows).flatMap((rows) => rows.incomplete.map((row) => firstMissingCellOf(row)!));
  }
  /** Marks all missing cells of the incomplete rows. */
  markMissingCells(): void {
    const incompleteRows = this.allFields.filter(isRows).flatMap(({ incomplete }) => incomplete);
    this.markFieldsInvalid(incompleteRows.flatMap(cellsOfRow).filter(({ isMissing }) => isMissing));
  }

  /** The current values of all fields, to restore them after a reload. */
  get input(): FormInput | null {
    return this.state === "ready"
      ? collectFormInput(this.editedSections)
      : (inputToRestoreByRequest.get(this.request) ?? null);
  }
  private get editedSections(): FieldsBySection {
    const additionalFieldsByName = this.additionalFields?.fields.map((field) => [field.name, field]) ?? [];
    const sectionNamesAndFields = this.sectionNames.map((name) => [name, this.fields[name]!]);
    return {
      ...Object.fromEntries(sectionNamesAndFields),
      [additionalSectionName]: Object.fromEntries(additionalFieldsByName),
    };
  }

  /** Restores the input from before a reload. The form then counts as saved, so that rules don't fill in initial values. */
  private restoreInput(input: FormInput): void {
    inputToRestoreByRequest.delete(this.request);
    restoreFormInput(this.editedSections, input);
    this.isNew = false;
    this.trees = [...this.trees.slice(0, -1), this.makeFormTree()];
  }

  /** The tree to save. Incomplete rows and their part of the totals are left out, but stay on the screen. */
  toTree(): CConfig {
    if (!this.editable || this.state !== "ready") return new CConfig();
    const restoreFunctions = this.allFields.map((field) =>
      (isRows(field) ? field : asFormField(field)).makeRestoreFunction(),
    );
    for (const rows of this.allFields.filter(isRows)) rows.notifyWithoutIncompleteRows();
    const tree = this.makeFormTree();
    for (const restoreField of restoreFunctions) restoreField();
    return tree;
  }
  private makeFormTree(): CConfig {
    const tree = new CConfig();
    this.additionalFields?.write(tree);
    for (const name of this.sectionNames) this.formModel.exportSection(name, tree);
    return tree;
  }

  /** The fields that refer to other requests, in the order in which these are linked. Includes cells of rows. */
  get requestPickers(): RequestPicker[] {
    const fieldsAndCells: Field[] = this.listFieldsAndCells("complete");
    const pickers = fieldsAndCells.filter((field) => field.control === "request") as RequestPicker[];
    return pickers.sort((a, b) => linkingOrderOf(a) - linkingOrderOf(b));
  }
  get precursorPicker(): RequestPicker | undefined {
    return this.requestPickers.find(isPrecursorPicker);
  }

  close(): void {
    this.runningRules.close();
  }
}
