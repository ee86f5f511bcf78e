/** Lines as other code has them, whatever people have typed since: each by the names of its cells. */
import type { CConfig } from "../../core/config.ts";
import type { ExposedRows, FieldContext, FieldTypes } from "./field.ts";
import type { FormField } from "./form-field.ts";
import { memberName } from "./getters.ts";

interface Declared {
  columns: FieldTypes;
  known: ExposedRows;
  /** The subkey that holds them. */
  at?: string;
  /** The cell that is the line's name. */
  key?: PropertyKey;
}

/** In the order of their numbers: a tree lists "100" before "000". */
export const rowNames = (stored: CConfig): string[] =>
  stored.GetAllSubkeys(false).sort((a, b) => Number(a) - Number(b) || 0);

export function exposedRows({ columns, known, at = "", key }: Declared, place: FieldContext, section: CConfig) {
  const stored = section.ObtainSubkeyIfExist(at);
  return rowNames(stored).map((name) => {
    const line = stored.ObtainSubkey(name);
    const whole = { ...place, tree: line, isBlank: false, isCell: true, hasAll: true, readOnly: true };
    const cells = Object.entries(columns).flatMap(([cell, kind]) => {
      const field = kind.create({ ...whole, key: cell }) as unknown as FormField<unknown>;
      if (cell === key || field.options.saved === false) return [];
      return [[memberName(cell, field), field.exposedValue(field.control === "day" ? "text" : "value")]];
    });
    return { [known.id]: name, ...Object.fromEntries(cells), ...known.also?.(line) };
  });
}
