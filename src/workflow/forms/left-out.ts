/** What people have typed and no draft can hold. It is kept beside the draft, for when the form is open again. */
import type { BegunLine, Field, Rows } from "./field.ts";
import { asFormField, type FormField } from "./form-field.ts";
import { isRows } from "./getters.ts";
import { cellsOf } from "./rows.ts";

export interface LeftOut {
  /** Begun lines, by their lists. */
  lines: Record<string, readonly BegunLine[]>;
  /** What nobody can read as a number, by the names of the boxes. */
  unread: Record<string, string>;
}

type Fields = readonly (Field | Rows)[];
type Box = [name: string, field: FormField<unknown>];

/** Those that stand there again when the form does; in a list that it makes itself the lines have numbers. */
function boxesOf(fields: Fields): Box[] {
  return fields.flatMap((field): Box[] => {
    if (!isRows(field)) return [[field.name, asFormField(field)]];
    if (field.grows) return [];
    return field.items.flatMap((row, line) => cellsOf(row).map((cell): Box => [`${cell.name} ${line}`, cell]));
  });
}

export function leftOutOf(fields: Fields): LeftOut {
  const lines = fields.filter(isRows).map((rows) => [rows.name, rows.leftOut]);
  const unread = boxesOf(fields).flatMap(([name, field]) => (field.unread === null ? [] : [[name, field.unread]]));
  return { lines: Object.fromEntries(lines), unread: Object.fromEntries(unread) };
}

export function bringBack(fields: Fields, { lines, unread }: LeftOut): void {
  for (const rows of fields.filter(isRows)) rows.bringBack(lines[rows.name] ?? []);
  for (const [name, field] of boxesOf(fields)) if (unread[name] !== undefined) field.type(unread[name]);
}
