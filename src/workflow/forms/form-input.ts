/** The unsaved input of a form as plain JSON. Phones in use have it stored, so the names of its fields must stay. */
import type { Field, Rows } from "./field.ts";

export interface FieldInput {
  value: unknown;
  /** The shown text, if it doesn't follow from the value. */
  text: string | null;
  /** Typed text that isn't a valid number. */
  unread: string | null;
  hidden: boolean;
  /** For fields that refer to another request: the next save links the two requests. */
  isDue?: boolean;
  /** For fields that refer to another request: the user can't choose a different one. */
  isFixed?: boolean;
  /** The rejected request that this one replaces. */
  renewed?: string;
}
/** A row of a list. */
export interface RowInput {
  /** The name of the row in the saved form. */
  name?: string | undefined;
  /** The values of the row before the user entered anything. */
  begun?: unknown[] | undefined;
  cells: SectionInput;
}
export type SectionInput = Record<string, FieldInput | RowInput[]>;
export type FormInput = Record<string, SectionInput>;

export type FieldsBySection = Record<string, Record<string, Field | Rows>>;
interface FieldOrRowsWithInput {
  collectInput(): FieldInput | RowInput[];
  restoreInput(input: FieldInput | RowInput[]): void;
}

const mapValues = <V, W>(all: Readonly<Record<string, V>>, run: (one: V) => W): Record<string, W> =>
  Object.fromEntries(Object.entries(all).map(([name, one]) => [name, run(one)]));

export const collectFieldInputs = (fields: object): SectionInput =>
  mapValues(fields as Record<string, FieldOrRowsWithInput>, (field) => field.collectInput());

export function restoreFieldInputs(fields: object, input: SectionInput): void {
  // the scheme may have changed since, and lack some fields
  for (const [name, field] of Object.entries(fields as Record<string, FieldOrRowsWithInput>))
    if (Object.hasOwn(input, name)) field.restoreInput(input[name]!);
}

export const collectFormInput = (form: FieldsBySection): FormInput => mapValues(form, collectFieldInputs);
export function restoreFormInput(form: FieldsBySection, input: FormInput): void {
  for (const [section, fields] of Object.entries(form)) restoreFieldInputs(fields, input[section] ?? {});
}

/** Input from before a reload, by request, until the request's form is built. */
export const inputToRestoreByRequest = new WeakMap<object, FormInput>();
