/** What a request form is made of. Fields are objects without a page: views show them, rules and tests work on them. */

import type { Models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { Answer } from "../../model/service.ts";
import type { CWorkFlow } from "../model/workflow.ts";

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

/** Pages through a server list. */
export interface Picker<Q> extends Field<string> {
  readonly query: Q;
  /** Drops choice and list, starts on page one. */
  reload(change: Partial<Q>): void;
  /** Read-only, and cited by the next save. */
  preset(id: string): void;
  /** More choices, for the control. */
  loadMore(): Promise<void>;
  readonly hasMore: boolean;
}

export interface Rows<C extends Fields = Fields> {
  readonly name: string;
  readonly label: string;
  readonly control: "rows";
  readonly present: boolean;
  readonly readOnly: boolean;
  /** While editable, a growing list ends with an empty row. */
  readonly items: readonly Live<C>[];
  /** Stored or typed into, nothing missing: exported. */
  readonly complete: readonly Live<C>[];
  /** For every row, now and later. */
  each(run: (row: Live<C>) => void): void;
  set(rows: readonly Partial<Values<C>>[]): void;
  /** Counts as emptying its cells. */
  remove(row: Live<C>): void;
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

export type Setting = Readonly<{
  isNew: boolean;
  editable: boolean;
  /** 0 request form, 1… approval steps. */
  level: number;
  /** This request's forms so far, this one last. */
  trees: readonly CConfig[];
  /** "CUST" of the scheme. */
  options: CConfig;
  request: CWorkFlow;
  models: Models;
}>;

/** The value of a good answer. Ends the run when it failed or is late, or the form is gone. */
export type Ask = <T>(answer: Promise<Answer<T>>, errorKey?: string, onFailure?: () => void) => Promise<T>;

export interface FormModel<S extends Sections> {
  readonly sections: S | ((at?: Setting) => S);
  readonly fields: { readonly [N in keyof S]: Live<S[N]["fields"]> };
  /** The sections that it has. */
  Import(form: CConfig, at?: Setting): string[];
}

export interface Form<S extends Sections = Sections> extends Setting {
  readonly fields: FormModel<S>["fields"];
  readonly state: "loading" | "ready" | "failed";
  /** The view follows it. */
  focused: Field | undefined;
  on(fields: readonly (Field | Rows)[], run: () => unknown, when?: FieldEvent): void;
  /** A new run ends the one before. */
  task(run: (ask: Ask) => unknown): () => Promise<void>;
  check(): boolean;
  export(): CConfig;
  close(): void;
}

export interface Workflow<S extends Sections = Sections> {
  id: number;
  title: string;
  category?: string;
  revocable?: boolean;
  model: new (form?: CConfig) => FormModel<S>;
  /** Before the form is built. */
  load?: (at: Setting, ask: Ask) => unknown;
  /** Once a form; on a read-only one no task starts. */
  rules?: (form: Form<S>) => void;
  /** Default: cites it. */
  renew?: false | ((form: Form<S>, from: { nModelWfeId: string; cfgModelForm: CConfig }) => void);
  /** Exactly false stops. */
  events?: {
    [E in "BeforeSubmit" | "OnAfterSubmit" | "OnBeforeApprove" | "OnAfterApproved" | "OnFinished"]?: (
      form: Form<S>,
      approve: boolean,
    ) => unknown;
  };
}

/** Which requests a picker offers. */
export interface PrecursorQuery {
  /** 0 my own, 4 those for me, 3 those for `nTarget`. */
  nExportFor?: number;
  nState?: number;
  nRefBy?: number;
  nWfType?: number;
  nTarget?: number;
  stWfTypes?: string;
  nOffset?: number;
  nLimit?: number;
  ggmixResults?: unknown[][];
}
