/** What a request form is made of. Its fields know no page: views show them, rules and tests work on them alone. */

import type { CConfig } from "../../core/config.ts";
import type { StyledText } from "../../ui/styled-text.ts";
import type { Rows } from "./list-types.ts";
import type { FormContext } from "./workflow-type.ts";

export type * from "./list-types.ts";
export type * from "./workflow-type.ts";
export type { StyledText };

/** A key of the language pack; [key, index] is one title of a key that stands for a list, perhaps with a ":" behind it. */
export type Label = string | readonly [key: string, index: number, end?: ":"];

export interface Choice<V = unknown> {
  value: V;
  text: string;
  /** Another spelling by which it is found. */
  phrase?: string;
  /** A line between other choices, which can't be chosen. */
  isLine?: boolean;
}
export type Choices<V> = readonly Choice<NonNullable<V>>[];

export interface Field<V = unknown> {
  /** By which the page knows it: "Leave Info_Employee". */
  readonly name: string;
  readonly label: string;
  readonly control: string;
  /** false: not on this form; using it does no harm. */
  readonly present: boolean;
  /** null and "" are empty; 0, false and "0" are not. */
  value: V;
  /** What people see of the value, and what `savedText` saves. One that is set holds until the value changes. */
  text: string;
  get choices(): readonly Choice[];
  /** A function may read other fields. */
  set choices(list: Choices<V> | (() => Choices<V>));
  readOnly: boolean;
  required: boolean;
  hidden: boolean;
  /** Of a number: 60 shows minutes as hours; the value is a whole number then. */
  unit: number;
  /** Of a number in units of 1: digits behind the point. */
  decimals: number | undefined;
  /** Its own check: false or a text that says why refuses the value. The page asks it as well, so it changes nothing. */
  valid: () => boolean | string;
  /** Why the form isn't sent with it, as people read it; "" when nothing is wrong. */
  readonly error: string;
  /** Who or what has been removed since it was chosen: by its name, if the request still has one. "" when nothing has. */
  readonly deletedName: string;
  /** Of a value that nobody types: the labels of what people change to get another one. */
  derivedFrom: readonly string[];
  /** The text of a value that is not among the choices; a rule's function may read other fields. */
  show?(value: NonNullable<V>): StyledText;
  /** The user's change: for controls and tests. */
  input(value: V, text?: string): void;
}

/** A declared value of a form, from which each form makes a field or a list of lines of its own. */
export interface FieldType<L> {
  create(place: FieldContext): L;
  /** Into the section of the tree that is saved. */
  write(live: L, section: CConfig, place: FieldContext): void;
}

/** Where a field stands and what it is read from. */
export interface FieldContext {
  section: string;
  key: string;
  /** The section's subtree; null when the form lacks the section. */
  tree: CConfig | null;
  at: FormContext;
  /** The tree holds the columns that a scheme names, not yet what somebody has stored. */
  isBlank: boolean;
  /** The field is there, whatever columns the scheme names. */
  hasAll?: boolean;
  /** A cell of a list's line. */
  isCell?: boolean;
  readOnly: boolean;
  /** Tells the form what the user did. */
  notify(field: Field | Rows, event: FieldEvent): void;
}

/** "refused": the form was not sent because of this field. "same": what was chosen already has been chosen again. */
export type FieldEvent = "input" | "same" | "focus" | "blur" | "key" | "invalid";

export type FieldTypes = Record<string, FieldType<Field | Rows>>;
export type FieldsOf<F> = { readonly [K in keyof F]: F[K] extends FieldType<infer L> ? L : never };
export type Values<F> = { [K in keyof F]: F[K] extends FieldType<Field<infer V>> ? V : never };
/** One section of a request: its values, in the order in which they show. */
export interface FieldSet<F extends FieldTypes = FieldTypes> {
  title: Label;
  fields: F;
  /** The keys in their order. */
  order: readonly string[];
  /** It is read, and goes back as it came, but never shows. */
  isKept?: boolean;
  /** What else the section holds beside its fields goes back, too. */
  keepsOthers?: boolean;
  /** Where its values stand, if not in the form's subkey of its name; null: this form lacks it. */
  from?(at: FormContext): CConfig | null;
  /** Nothing of it is sent. */
  isShownOnly?: boolean;
}
/** By subkey path. */
export type Sections = Record<string, FieldSet>;

export interface Options<V> {
  required?: boolean;
  readOnly?: boolean;
  hidden?: boolean;
  /** While neither the request nor the scheme's column holds a value. */
  start?: (at: FormContext) => V;
  choices?: (at: FormContext) => Choices<V>;
  /** The text of a value that is not among the choices. */
  show?: (value: NonNullable<V>, at: FormContext) => StyledText;
  /** A value that is not among the choices is no answer, and shows nothing; who only reads it sees what `show` says. */
  unlistedIsEmpty?: boolean;
  /** "<None>" is offered, and is an answer, 0; a question that is still open is empty. */
  none?: boolean;

  /** Names that older requests have in place of the key; they are read, never written. */
  legacyNames?: string | readonly string[];
  /** The field comes and goes with this other value of the section, not with its own. */
  with?: string;
  /** The scheme may leave the column out, and then nothing is written. All other values are written always. */
  optionalColumn?: boolean;
  /**
   * Its text is saved beside it, for those who can't look it up: under "!Key", or a name that is given. Names behind that
   * are read from older requests; with "" in front nothing is saved, and only they are read.
   */
  savedText?: boolean | string | readonly [now: string, ...older: string[]];
  /** false: only on the screen. */
  saved?: boolean;

  /** Title of a smaller group within the section. */
  group?: Label;
  /** Stands in the box while it is empty: what will happen then. */
  hint?: Label;
  /** By which the page knows it, if not "Section_Key". */
  name?: string;
  /** By which other code knows it in the section's record, if not by its key: "CheckInDate" for "stCheckInDateTxt". */
  member?: string;
}
