/** The fields of request forms. They don't depend on views, so rules and tests use them without a page. */

import type { CConfig } from "../../core/config.ts";
import type { StyledText } from "../../ui/styled-text.ts";
import type { Rows } from "./list-types.ts";
import type { FormContext } from "./workflow-type.ts";

export type * from "./list-types.ts";
export type * from "./workflow-type.ts";
export type { StyledText };

/** A key of the language pack. If the key has a list of titles: [key, index], or [key, index, ":"] to add a colon. */
export type Label = string | readonly [key: string, index: number, end?: ":"];

export interface Choice<V = unknown> {
  value: V;
  text: string;
  /** Another spelling for the search. */
  phrase?: string;
  /** A separator, which can't be chosen. */
  isSeparator?: boolean;
}
export type Choices<V> = readonly Choice<NonNullable<V>>[];

export interface Field<V = unknown> {
  /** The name in the page and for third-party code: "Leave Info_Employee". */
  readonly name: string;
  readonly label: string;
  readonly control: string;
  /** False if the form doesn't have the field. Rules can still read and set it. */
  readonly present: boolean;
  /** null and "" are empty; 0, false and "0" aren't. */
  value: V;
  /** The value as users see it, and as the option `savedText` saves it. A text that is set stays until the value changes. */
  text: string;
  get choices(): readonly Choice[];
  /** A function may read other fields: the choices then change with them. */
  set choices(list: Choices<V> | (() => Choices<V>));
  readOnly: boolean;
  required: boolean;
  hidden: boolean;
  /** For numbers: the field shows the value divided by `unit`. With 60 it shows minutes as hours, and saves whole minutes. */
  unit: number;
  /** For numbers with unit 1: digits after the decimal point. */
  decimals: number | undefined;
  /** The field's own check. Returns true, false, or the error text. Views also call it, so it must have no side effects. */
  valid: () => boolean | string;
  /** The error text of an invalid value, or "". */
  readonly error: string;
  /** A rule that clears the value can set this text. It shows until the field gets another value or is marked as invalid. */
  reasonForClearing: string;
  /** The name of the chosen record if it was deleted since, else "". If the name is unknown: the field's label. */
  readonly deletedName: string;
  /** For computed values: the labels of the fields from which the value is computed. */
  derivedFrom: readonly string[];
  /** The text of a value that isn't among the choices. Reactive: it may read other fields. */
  show?(value: NonNullable<V>): StyledText;
  /** Changes the value and notifies the rules, as if the user had entered it. Setting `value` doesn't notify them. */
  input(value: V, text?: string): void;
}

/** Creates fields or row lists. Forms declare their values by field types. */
export interface FieldType<L> {
  create(context: FieldContext): L;
  /** Writes the field's value into the section that is saved. */
  write(field: L, section: CConfig, context: FieldContext): void;
}

/** The position of a field in its form, and the data from which it is created. */
export interface FieldContext {
  section: string;
  key: string;
  /** The section's subtree, or null if the form doesn't have the section. */
  tree: CConfig | null;
  form: FormContext;
  /** The tree has only the scheme's columns, no saved values. */
  isBlank: boolean;
  /** The field is present even if the scheme doesn't have its column. */
  ignoresColumns?: boolean;
  /** The field is a cell of a row. */
  isCell?: boolean;
  readOnly: boolean;
  /** Reports to the form what the user has done. */
  notify(field: Field | Rows, event: FieldEvent): void;
}

/** "same": the user has chosen the current value again. "invalid": the form wasn't sent because of this field. */
export type FieldEvent = "input" | "same" | "focus" | "blur" | "key" | "invalid";

export type FieldTypes = Record<string, FieldType<Field | Rows>>;
export type FieldsOf<F> = { readonly [K in keyof F]: F[K] extends FieldType<infer L extends Field | Rows> ? L : never };
export type Values<F> = { [K in keyof F]: F[K] extends FieldType<Field<infer V>> ? V : never };
/** A section of a request. */
export interface FieldSet<F extends FieldTypes = FieldTypes> {
  title: Label;
  fields: F;
  /** The keys in the order in which the fields show. */
  order: readonly string[];
  /** The section never shows, and is saved unchanged. */
  isHidden?: boolean;
  /** Values of the section that have no field are saved unchanged. */
  keepsOthers?: boolean;
  /** Returns the section's values if they aren't in the form's subkey of that name; null if the form has no such section. */
  from?(form: FormContext): CConfig | null;
  /** The section only shows; it isn't saved. */
  isNeverSent?: boolean;
}
/** The sections by the paths of their subkeys. */
export type Sections = Record<string, FieldSet>;

export interface FieldOptions<V> {
  required?: boolean;
  readOnly?: boolean;
  hidden?: boolean;
  /** The initial value, if neither the request nor the scheme's column has one. */
  start?: (form: FormContext) => V;
  choices?: (form: FormContext) => Choices<V>;
  /** The text of a value that isn't among the choices. */
  show?: (value: NonNullable<V>, form: FormContext) => StyledText;
  /** A value that isn't among the choices counts as empty. In read-only forms `show` gives its text. */
  unlistedIsEmpty?: boolean;
  /** Offers "<None>" as a choice, which is saved as 0. Without a choice the field is unanswered. */
  none?: boolean;

  /** Names of the value in requests of earlier versions. They are read, but not written. */
  legacyNames?: string | readonly string[];
  /** The name of another value: the field is present if the section has that value. */
  with?: string;
  /** The value isn't saved if the scheme lacks the column. Without this option it is always saved. */
  optionalColumn?: boolean;
  /**
   * Also saves the field's text, for readers who can't look up the value: as "!Key", or under the given name. Further names
   * are only read, from requests of earlier versions. If the first name is "", the text is saved only if the value is unknown.
   */
  savedText?: boolean | string | readonly [name: string, ...legacyNames: string[]];
  /** False if the value isn't saved. */
  saved?: boolean;

  /** The title of a group within the section. */
  group?: Label;
  /** Placeholder that says what happens if the field stays empty. */
  hint?: Label;
  /** Overrides the name "Section_Key". */
  name?: string;
  /** The name in the getters for third-party code, if not the key: "CheckInDate" for "stCheckInDateTxt". */
  member?: string;
}
