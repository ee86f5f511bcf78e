import { shallowReactive } from "vue";
import { joinList, lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { removeColon } from "../../ui/label.ts";
import type {
  Choice,
  Choices,
  Field,
  FieldContext,
  FieldEvent,
  FieldOptions,
  FieldType,
  Label,
  Rows,
  StyledText,
} from "./field.ts";
import type { FieldInput } from "./form-input.ts";
import { isEmptyValue, StoredValue } from "./stored-value.ts";
import { formatNumber, parseNumber } from "./typed-number.ts";

/** How a type of value is shown, and how it is read from and written to config trees. */
export interface ValueCodec<V> {
  /** The control that FieldControl.vue shows. */
  control: string;
  /** `tree` is the subkey that has the value. Returns the empty value if it is missing. */
  read(tree: CConfig, name: string): V;
  write(tree: CConfig, name: string, value: V): void;
  /** Returns "" if the value can be saved, else the language pack's key of the error. */
  errorOf?(value: NonNullable<V>): string;
  /** The text of a value that isn't among the choices. */
  show?(value: NonNullable<V>, field: FormField<V>): StyledText;
  /** The value of the choice "<None>". */
  none?: V;
  /** Parses the saved text of a value, which third-party code may set. Returns undefined for any other text. */
  parse?(text: string): V | undefined;
  /** For values with several parts: functions that return each part for third-party code. The first part has the name "". */
  parts?: Readonly<Record<string, (value: V) => unknown>>;
}

export const toLabelText = (label: Label): string =>
  typeof label === "string" ? lpk(label) : lpk(label[0], null, label[1]) + (label[2] ? lpk(label[2]) : "");
const toPlainText = (text: StyledText): string =>
  typeof text === "string" ? text : text.map((part) => (typeof part === "string" ? part : part.text)).join("");

const joinLines = (text: string): string => text.split("\n").filter(Boolean).join(" ");

export class FormField<V> implements Field<V> {
  readonly name: string;
  readonly label: string;
  readonly control: string; // the control's name, such as "text" or "day"
  readonly present: boolean; // false if the form lacks this field
  readonly options: FieldOptions<V>;
  required: boolean;
  hidden: boolean;
  unit = 1; // the shown number is the value divided by this: 60 shows minutes as hours
  decimals: number | undefined;
  /** Checks the value. Returns true, false or an error text. */
  valid: () => boolean | string = () => true;
  derivedFrom: readonly string[] = []; // labels of the fields from which the value is computed
  /** A rule has marked this field with `markInvalid`. Reset when the user changes something. */
  hasRuleError = false;
  /** A check of the form has found this value invalid, so the error shows beside the field. */
  isMarkedInvalid = false;
  /** Asks the field's control to take the focus. The control then sets this to false. */
  wantsFocus = false;
  /** The value hasn't been set since the form was read. */
  isUnchangedSinceLoading = true;
  /** Typed text that isn't a valid number. It stays in the text field, and the form can't be saved. */
  invalidText: string | null = null;
  reasonForClearing = "";
  /** The value of "<None>", if the field offers that choice. */
  readonly noneValue: V | undefined;
  private readonly context: FieldContext;
  private isReadOnly: boolean;
  private currentValue: V;
  /** A text that was set for the current value, in place of the usual one. */
  private assignedText: string | null = null;
  private choicesOrFunction: Choices<V> | (() => Choices<V>) | null;
  private readonly isUnlistedValueEmpty: boolean;
  private readonly codec: ValueCodec<V>;
  /** Formats a value that isn't among the choices. */
  show?: (value: NonNullable<V>) => StyledText;

  constructor(
    codec: ValueCodec<V>,
    label: Label,
    options: FieldOptions<V>,
    context: FieldContext,
    stored: StoredValue<V>,
  ) {
    const { section, key, form } = context;
    this.codec = codec;
    this.name = options.name ?? `${section}_${stored.nameInSection ?? key}`;
    this.label = toLabelText(label);
    this.present = stored.isPresent;
    this.options = options;
    this.context = context;
    this.isReadOnly = options.readOnly === true;
    this.required = options.required === true;
    this.hidden = options.hidden ?? false;
    this.noneValue = options.none ? codec.none : undefined;
    this.isUnlistedValueEmpty = options.unlistedIsEmpty === true && !(context.readOnly && options.show);
    this.choicesOrFunction = options.choices ? () => options.choices!(form) : null;
    if (options.show) this.show = (value) => options.show!(value, form);
    this.currentValue = stored.read(codec);
    // controls for one line would join the lines when the user edits the text
    const hasSeveralLines = /[\r\n]/.test(String(this.currentValue).trim());
    this.control = hasSeveralLines && ["text", "line"].includes(codec.control) ? "area" : codec.control;
    // biome-ignore lint/correctness/noConstructorReturn: changes must be seen by the views
    return shallowReactive(this) as FormField<V>;
  }

  /** Tells the form and its rules what the user has done. */
  emit(event: FieldEvent): void {
    this.context.notify(this, event);
  }

  /** Rules can't make a field of a read-only form editable. */
  get readOnly(): boolean {
    return this.context.readOnly || this.isReadOnly;
  }
  set readOnly(isReadOnly: boolean) {
    this.isReadOnly = isReadOnly;
  }

  get value(): V {
    return this.currentValue;
  }
  set value(value: V) {
    this.currentValue = value;
    this.assignedText = null;
    this.isUnchangedSinceLoading = false;
    this.invalidText = null;
    this.reasonForClearing = "";
  }

  get styledText(): StyledText {
    return this.assignedText ?? this.defaultText;
  }
  private get defaultText(): StyledText {
    const { value } = this;
    if (this.isUnanswered) return "";
    if (value === this.noneValue) return lpk("<None>");
    const choice = this.choices.find((one) => one.value === value);
    const formatValue = this.show ?? ((given: NonNullable<V>) => this.codec.show?.(given, this) ?? String(given));
    return choice?.text ?? formatValue(value as NonNullable<V>);
  }
  get text(): string {
    return toPlainText(this.styledText);
  }
  set text(text: string) {
    const value = this.codec.parse?.(String(text));
    if (value === undefined) this.assignedText = text;
    else this.value = value;
  }

  get choices(): readonly Choice[] {
    return typeof this.choicesOrFunction === "function" ? this.choicesOrFunction() : (this.choicesOrFunction ?? []);
  }
  set choices(list: Choices<V> | (() => Choices<V>)) {
    this.choicesOrFunction = list;
  }

  /** Fields for people, departments and other records offer all records, unless they have choices of their own. */
  get hasOwnChoices(): boolean {
    return this.choicesOrFunction !== null;
  }

  input(value: V, text?: string): void {
    this.value = value;
    if (text !== undefined) this.text = text;
    this.emit("input");
  }

  /** The content of the text field. */
  get typedText(): string {
    return (
      this.invalidText ?? this.assignedText ?? (this.control === "number" ? formatNumber(this.value, this) : this.text)
    );
  }
  /** Called by the text field at each change. */
  typeText(text: string): void {
    const value = this.parseTypedText(text) as V | undefined;
    const isValid = value !== undefined && (isEmptyValue(value) || this.canStore(value));
    this.value = isValid ? value : (null as V);
    if (!isValid) this.invalidText = text;
    this.emit("input");
  }

  private parseTypedText(text: string): unknown {
    if (this.control === "number") return parseNumber(text, this);
    return this.control === "line" ? joinLines(text) : text;
  }

  collectInput(): FieldInput {
    const { value, assignedText, invalidText, hidden, options } = this;
    return { value, text: options.savedText ? this.text : assignedText, unread: invalidText, hidden };
  }
  /** Doesn't set an unchanged value, so that `isUnchangedSinceLoading` stays true. */
  restoreInput({ value, text, unread, hidden }: FieldInput): void {
    if (JSON.stringify(value) !== JSON.stringify(this.value)) this.value = value as V;
    if (text !== null && text !== this.text) this.assignedText = text;
    this.invalidText = unread;
    this.hidden = hidden;
  }

  /** Returns a function that restores the current state. */
  makeRestoreFunction(): () => void {
    const stateToRestore = { ...this };
    return () => void Object.assign(this, stateToRestore);
  }

  /** The value as it is after saving and loading, for example null for an id of 0. */
  toStoredValue(value: V): V {
    const tree = new CConfig();
    this.codec.write(tree, "Value", value);
    const storedValue = this.codec.read(tree, "Value");
    return isEmptyValue(storedValue) && this.noneValue !== undefined ? this.noneValue : storedValue;
  }

  get partNames(): readonly string[] {
    return Object.keys(this.codec.parts ?? {});
  }

  /** The value for third-party code, as it would be saved: for example 0 for an unanswered number. */
  readValueForThirdParty(part: string): unknown {
    const { value, codec } = this;
    if (part === "text") return this.text;
    const readPartOfValue = codec.parts?.[part === "value" ? "" : part];
    if (readPartOfValue) return readPartOfValue(value);
    if (typeof value === "number") return value;
    const tree = new CConfig();
    codec.write(tree, "Value", value);
    return tree.ReadRawValue("", "Value");
  }

  /** The value of an unanswered field. */
  get emptyValue(): V {
    return this.codec.read(new CConfig(), "");
  }
  get deletedName(): string {
    const isChosenRecordDeleted = !this.isUnanswered && ["", lpk("<Invalid>")].includes(toPlainText(this.defaultText));
    return isChosenRecordDeleted ? this.assignedText || removeColon(this.label) : "";
  }
  get isUnanswered(): boolean {
    const { value } = this;
    return isEmptyValue(value) || (this.isUnlistedValueEmpty && !this.choices.some((one) => one.value === value));
  }
  get isVisible(): boolean {
    return this.present && !this.hidden;
  }
  get isMissing(): boolean {
    return this.isVisible && (this.invalidText !== null || (this.required && this.isUnanswered));
  }
  get isInvalid(): boolean {
    return this.error !== "";
  }
  get error(): string {
    const errorText = this.isVisible ? this.ownError : "";
    const sourceLabels = joinList(this.derivedFrom);
    return errorText && sourceLabels
      ? lpk("mob.{PROBLEM}. It follows from: {FIELDS}", { PROBLEM: errorText, FIELDS: sourceLabels })
      : errorText;
  }
  private get ownError(): string {
    if (this.invalidText !== null) return lpk(this.errorKeyOfTypedText(this.invalidText));
    if (this.isMissing) return lpk("mob.Still missing");
    const valueErrorKey = this.isUnanswered ? "" : this.errorKeyOfValue(this.value);
    if (valueErrorKey) return lpk(valueErrorKey);
    const validationResult = !this.hasRuleError && this.valid();
    return typeof validationResult === "string" ? validationResult : validationResult ? "" : lpk("mob.Not possible");
  }
  /** Returns the error about a text that isn't a valid number, as a key of the language pack. */
  private errorKeyOfTypedText(text: string): string {
    const value = parseNumber(text, this);
    const mustBeWholeNumber = this.decimals === 0 && this.unit === 1;
    return (
      (value && this.errorKeyOfValue(value as V)) || (mustBeWholeNumber ? "mob.Not a whole number" : "mob.Not a number")
    );
  }
  private errorKeyOfValue(value: V): string {
    return this.codec.errorOf?.(value as NonNullable<V>) ?? "";
  }
  canStore(value: V): boolean {
    return this.errorKeyOfValue(value) === "";
  }
}

/** All fields are instances of FormField. Declarations and rules use only the interface `Field`. */
export const asFormField = (field: Field | Rows): FormField<unknown> => field as FormField<unknown>;

/** Creates a field type from a codec and the options of a field. */
export function makeFieldType<V>(
  codec: ValueCodec<V>,
  label: Label,
  options: FieldOptions<V> = {},
): FieldType<Field<V>> {
  return {
    create(context) {
      const storedValue = new StoredValue(options, context);
      const field = new FormField(codec, label, options, context, storedValue);
      const { savedText, isOnlyText } = storedValue;
      const choice = isOnlyText && codec.control === "choice" && field.choices.find(({ text }) => text === savedText);
      if (choice) field.value = choice.value as V;
      else if (savedText) field.text = savedText;
      return field;
    },
    write: (live, section, context) => new StoredValue(options, context).write(codec, live as FormField<V>, section),
  };
}
