/** What stands in a form, as plain JSON: it outlives the page, and is in its place again when the form is. */
import type { Field, Rows } from "./field.ts";

/** As it was typed, also what nobody can read as a number. */
export interface FieldInput {
  value: unknown;
  /** One that doesn't follow from the value. */
  text: string | null;
  unread: string | null;
  hidden: boolean;
  /** Of a cited request: the next save links it; nobody can choose another one. */
  isDue?: boolean;
  isFixed?: boolean;
  renewed?: string;
}
/** Begun lines, too. */
export interface LineInput {
  /** What it is called in the stored form. */
  name?: string | undefined;
  /** What it held before anybody typed. */
  begun?: unknown[] | undefined;
  cells: SectionInput;
}
export type SectionInput = Record<string, FieldInput | LineInput[]>;
export type FormInput = Record<string, SectionInput>;

export type NamedFields = Record<string, Record<string, Field | Rows>>;
interface Keeping {
  saveInput(): FieldInput | LineInput[];
  restoreInput(input: FieldInput | LineInput[]): void;
}

const mapped = <V, W>(all: Readonly<Record<string, V>>, run: (one: V) => W): Record<string, W> =>
  Object.fromEntries(Object.entries(all).map(([name, one]) => [name, run(one)]));

export const saveFields = (fields: object): SectionInput =>
  mapped(fields as Record<string, Keeping>, (field) => field.saveInput());

export function restoreFields(fields: object, input: SectionInput): void {
  // another version of the scheme may lack some
  for (const [name, field] of Object.entries(fields as Record<string, Keeping>))
    if (Object.hasOwn(input, name)) field.restoreInput(input[name]!);
}

export const saveForm = (form: NamedFields): FormInput => mapped(form, saveFields);
export function restoreForm(form: NamedFields, input: FormInput): void {
  for (const [section, fields] of Object.entries(form)) restoreFields(fields, input[section] ?? {});
}

/** By their requests: it waits for the form that is on its way. */
export const restoredInput = new WeakMap<object, FormInput>();
