/** What a request form is made of. Fields are objects without a page: views show them, rules and tests work on them. */

import type { CConfig } from "../../core/config.ts";
import type { Rows } from "./list-types.ts";
import type { Setting } from "./workflow-type.ts";

export type * from "./list-types.ts";
export type * from "./workflow-type.ts";

export interface Choice<V = unknown> {
  value: V;
  text: string;
}
export type Choices<V> = readonly Choice<NonNullable<V>>[];

export interface Field<V = unknown> {
  /** "Leave Info_Employee"; a key that begins with "_" stands alone. */
  readonly name: string;
  readonly label: string;
  readonly control: string;
  /** false: not on this form; using it does no harm. */
  readonly present: boolean;
  /** null and "" are empty; 0, false and "0" are not. */
  value: V;
  /** As shown and as saved in the display copy; follows the value. */
  text: string;
  get choices(): readonly Choice[];
  /** A function may read other fields. */
  set choices(list: Choices<V> | (() => Choices<V>));
  readOnly: boolean;
  required: boolean;
  hidden: boolean;
  /** Of a number: 60 shows minutes as hours. */
  unit: number;
  /** Its own check. */
  valid: () => boolean;
  /** The user's change: for controls and tests. */
  input(value: V, text?: string): void;
}

/** Reads, writes and checks a field L. */
export interface Kind<L> {
  create(place: Place): L;
  /** Into the section of a new tree. */
  write(live: L, section: CConfig, place: Place): void;
}

/** Where a field stands and what it is read from. */
export interface Place {
  section: string;
  key: string;
  /** The section's subtree; null when the form lacks the section. */
  tree: CConfig | null;
  at: Setting;
  /** Columns that a scheme defines, not values that somebody stored. */
  isBlank: boolean;
  readOnly: boolean;
  /** Tells the form what the user did. */
  notify(field: Field | Rows, event: FieldEvent): void;
}

export type FieldEvent = "input" | "focus" | "blur" | "key";

export type Fields = Record<string, Kind<Field | Rows>>;
export type Live<F> = { readonly [K in keyof F]: F[K] extends Kind<infer L> ? L : never };
export type Values<F> = { [K in keyof F]: F[K] extends Kind<Field<infer V>> ? V : never };
export interface Section<F extends Fields = Fields> {
  title: string;
  fields: F;
}
/** By subkey path. */
export type Sections = Record<string, Section>;
export type Names = string | readonly [now: string, older: string];

export interface Options<V> {
  /** "column": when its label or the form's column says so. */
  required?: boolean | "column";
  readOnly?: boolean;
  hidden?: boolean;
  unit?: number;
  /** Its name on the wire, when that is not the key. */
  saved?: Names;
  /** Display copy; true: "!Key", older "~Section_KeySaveRawValue". */
  copy?: true | Names;
  /** And in rows shown, only when the form has the column; default: always. */
  written?: "column";
  /** On the form when the section has this other value. */
  with?: string;
  /** While nothing is stored. */
  start?: (at: Setting) => V;
  choices?: (at: Setting) => Choices<V>;
  /** Title of a smaller field set. */
  group?: string;
  /** Component name, when it is not section_key. */
  name?: string;
}
