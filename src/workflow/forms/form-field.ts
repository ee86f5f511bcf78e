import { shallowReactive } from "vue";
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { withoutColon } from "../../ui/label.ts";
import type {
  Choice,
  Choices,
  Field,
  FieldContext,
  FieldEvent,
  FieldType,
  Label,
  Options,
  Rows,
  StyledText,
} from "./field.ts";
import type { FieldInput } from "./form-input.ts";
import { isEmptyValue, StoredValue } from "./stored-value.ts";
import { readTypedNumber, typedNumber } from "./typed-number.ts";

/** How a kind of value looks, and how it travels. */
export interface ValueCodec<V> {
  /** What FieldControl shows for it. */
  control: string;
  /** From the subkey that holds it; a missing value reads as "nothing yet". */
  read(tree: CConfig, name: string): V;
  write(tree: CConfig, name: string, value: V): void;
  /** Why a value can't travel as it is: a key of the language pack, or "". */
  errorOf?(value: NonNullable<V>): string;
  /** The text of a value that no choice has. */
  show?(value: NonNullable<V>, field: FormField<V>): StyledText;
  /** What "<None>" stands for, when it is an answer. */
  none?: V;
  /** For values that travel as a text: other code may give that text. Undefined for any other. */
  parse?(text: string): V | undefined;
  /** A value that holds several: what other code has of each, "" for the first. */
  parts?: Readonly<Record<string, (value: V) => unknown>>;
}

export const labelText = (label: Label): string =>
  typeof label === "string" ? lpk(label) : lpk(label[0], null, label[1]) + (label[2] ? lpk(label[2]) : "");
const plainText = (words: StyledText): string =>
  typeof words === "string" ? words : words.map((one) => (typeof one === "string" ? one : one.text)).join("");

export class FormField<V> implements Field<V> {
  readonly name: string;
  readonly label: string;
  readonly control: string;
  readonly present: boolean;
  readonly options: Options<V>;
  required: boolean;
  hidden: boolean;
  unit = 1;
  /** Of a number in units of 1: digits behind the point. */
  decimals: number | undefined;
  valid: () => boolean | string = () => true;
  derivedFrom: readonly string[] = [];
  /** Who looks at the whole form refuses it because of this one, and is asked again by the next submit. */
  hasRuleError = false;
  /** The form was refused with an invalid value here, so the error shows beside the field. */
  isMarked = false;
  /** The field's control takes the focus as soon as it can, and resets this. */
  wantsFocus = false;
  /** Nothing has changed it since it was read. */
  isUnchanged = true;
  /** What people typed and nobody can read as a value: it stays in the box, and the form stays with it. */
  invalidText: string | null = null;
  /** The value of "<None>", where that is an answer. */
  readonly none: V | undefined;
  private readonly place: FieldContext;
  private isReadOnly: boolean;
  private currentValue: V;
  private ownText: string | null = null;
  private list: Choices<V> | (() => Choices<V>) | null;
  private readonly isListed: boolean;
  private readonly codec: ValueCodec<V>;
  show?: (value: NonNullable<V>) => StyledText;

  constructor(codec: ValueCodec<V>, label: Label, o: Options<V>, place: FieldContext, stored: StoredValue<V>) {
    const { section, key, at } = place;
    this.codec = codec;
    this.control = codec.control;
    this.name = o.name ?? `${section}_${stored.storedName ?? key}`;
    this.label = labelText(label);
    this.present = stored.isPresent;
    this.options = o;
    this.place = place;
    this.isReadOnly = o.readOnly === true;
    this.required = o.required === true;
    this.hidden = o.hidden ?? false;
    this.none = o.none ? codec.none : undefined;
    this.isListed = o.unlistedIsEmpty === true && !(place.readOnly && o.show);
    this.list = o.choices ? () => o.choices!(at) : null;
    if (o.show) this.show = (value) => o.show!(value, at);
    this.currentValue = stored.read(codec);
    // biome-ignore lint/correctness/noConstructorReturn: changes must be seen by the views
    return shallowReactive(this) as FormField<V>;
  }

  private tell(event: FieldEvent): void {
    this.place.notify(this as unknown as Field, event);
  }

  /** On a form that is only read nothing opens a field. */
  get readOnly(): boolean {
    return this.place.readOnly || this.isReadOnly;
  }
  set readOnly(isReadOnly: boolean) {
    this.isReadOnly = isReadOnly;
  }

  get value(): V {
    return this.currentValue;
  }
  set value(value: V) {
    this.currentValue = value;
    this.ownText = null;
    this.isUnchanged = false;
    this.invalidText = null;
  }

  get words(): StyledText {
    return this.ownText ?? this.knownWords;
  }
  private get knownWords(): StyledText {
    const { value } = this;
    if (this.isUnanswered) return "";
    if (value === this.none) return lpk("<None>");
    const choice = this.choices.find((one) => one.value === value);
    const show = this.show ?? ((given: NonNullable<V>) => this.codec.show?.(given, this) ?? String(given));
    return choice?.text ?? show(value as NonNullable<V>);
  }
  get text(): string {
    return plainText(this.words);
  }
  set text(text: string) {
    const value = this.codec.parse?.(String(text));
    if (value === undefined) this.ownText = text;
    else this.value = value;
  }

  get choices(): readonly Choice[] {
    return typeof this.list === "function" ? this.list() : (this.list ?? []);
  }
  set choices(list: Choices<V> | (() => Choices<V>)) {
    this.list = list;
  }

  /** Without a list of its own, a field for the company's records offers all of them. */
  get hasOwnChoices(): boolean {
    return this.list !== null;
  }

  input(value: V, text?: string): void {
    this.value = value;
    if (text !== undefined) this.text = text;
    this.tell("input");
  }

  /** As the box shows it. */
  get typed(): string {
    return this.invalidText ?? (this.control === "number" ? typedNumber(this.value, this) : this.text);
  }
  /** From a box in which people type. */
  type(text: string): void {
    const value = (this.control === "number" ? readTypedNumber(text, this) : text) as V | undefined;
    const isRead = value !== undefined && (isEmptyValue(value) || this.accepts(value));
    this.value = isRead ? value : (null as V);
    if (!isRead) this.invalidText = text;
    this.tell("input");
  }

  saveInput(): FieldInput {
    const { value, ownText, invalidText, hidden, options } = this;
    return { value, text: options.savedText ? this.text : ownText, unread: invalidText, hidden };
  }
  /** What is as it was read stays that. */
  restoreInput({ value, text, unread, hidden }: FieldInput): void {
    if (JSON.stringify(value) !== JSON.stringify(this.value)) this.value = value as V;
    if (text !== null && text !== this.text) this.ownText = text;
    this.invalidText = unread;
    this.hidden = hidden;
  }

  /** Gives back all that it is now, whatever rules do to it meanwhile. */
  takeSnapshot(): () => void {
    const now = { ...this };
    return () => void Object.assign(this, now);
  }

  /** For controls: the cursor came or went, or a key was pressed. */
  emit(event: Exclude<FieldEvent, "input">): void {
    this.tell(event);
  }

  /** What a request that holds this value would show: an id of 0 is none. */
  asStored(value: V): V {
    const tree = new CConfig();
    this.codec.write(tree, "Value", value);
    const read = this.codec.read(tree, "Value");
    return isEmptyValue(read) && this.none !== undefined ? this.none : read;
  }

  get partNames(): readonly string[] {
    return Object.keys(this.codec.parts ?? {});
  }

  /** For other code, which knows no open questions: an open number is 0, and a day is the time as which it travels. */
  exposedValue(part: string): unknown {
    const { value, codec } = this;
    if (part === "text") return this.text;
    const own = codec.parts?.[part === "value" ? "" : part];
    if (own) return own(value);
    if (typeof value === "number") return value;
    const tree = new CConfig();
    codec.write(tree, "Value", value);
    return tree.ReadRawValue("", "Value");
  }

  /** The value of a question that nobody has answered. */
  get emptyValue(): V {
    return this.codec.read(new CConfig(), "");
  }
  get deletedName(): string {
    const isGone = !this.isUnanswered && ["", lpk("<Invalid>")].includes(plainText(this.knownWords));
    return isGone ? this.ownText || withoutColon(this.label) : "";
  }
  get isUnanswered(): boolean {
    const { value } = this;
    return isEmptyValue(value) || (this.isListed && !this.choices.some((one) => one.value === value));
  }
  /** People see it. */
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
    const PROBLEM = this.isVisible ? this.ownProblem : "";
    const FIELDS = this.derivedFrom.join(", ");
    return PROBLEM && FIELDS ? lpk("mob.{PROBLEM}. It follows from: {FIELDS}", { PROBLEM, FIELDS }) : PROBLEM;
  }
  private get ownProblem(): string {
    if (this.invalidText !== null) return lpk(this.textError(this.invalidText));
    if (this.isMissing) return lpk("mob.Still missing");
    const refusal = this.isUnanswered ? "" : this.codecError(this.value);
    if (refusal) return lpk(refusal);
    const isValid = !this.hasRuleError && this.valid();
    return typeof isValid === "string" ? isValid : isValid ? "" : lpk("mob.Not possible");
  }
  /** Why nobody can read it as a number that travels. */
  private textError(text: string): string {
    const value = readTypedNumber(text, this);
    const isWhole = this.decimals === 0 && this.unit === 1;
    return (value && this.codecError(value as V)) || (isWhole ? "mob.Not a whole number" : "mob.Not a number");
  }
  private codecError(value: V): string {
    return this.codec.errorOf?.(value as NonNullable<V>) ?? "";
  }
  accepts(value: V): boolean {
    return this.codecError(value) === "";
  }
}

/** Every field is one; declarations and rules only know what `Field` says. */
export const asFormField = (field: Field | Rows): FormField<unknown> => field as unknown as FormField<unknown>;

/** A kind of field: made of how its value travels, and of what one field wants of its own. */
export function fieldType<V>(codec: ValueCodec<V>, label: Label, o: Options<V> = {}): FieldType<Field<V>> {
  return {
    create(place) {
      const stored = new StoredValue(o, place);
      const field = new FormField(codec, label, o, place, stored);
      if (stored.text) field.text = stored.text;
      return field;
    },
    write: (live, section, place) => new StoredValue(o, place).write(codec, live as FormField<V>, section),
  };
}
