/** Lines as other code has them, whatever people have typed since: each by the names of its cells. */
import type { CConfig } from "../../core/config.ts";
import type { Kinds, KnownLines, Place } from "./field.ts";
import type { FormField } from "./form-field.ts";
import { memberName } from "./getters.ts";

interface Declared {
  columns: Kinds;
  known: KnownLines;
  /** The subkey that holds them. */
  at?: string;
  /** The cell that is the line's name. */
  key?: PropertyKey;
}

/** In the order of their numbers: a tree lists "100" before "000". */
export const lineNames = (stored: CConfig): string[] =>
  stored.GetAllSubkeys(false).sort((a, b) => Number(a) - Number(b) || 0);

export function knownLines({ columns, known, at = "", key }: Declared, place: Place, section: CConfig) {
  const stored = section.ObtainSubkeyIfExist(at);
  return lineNames(stored).map((name) => {
    const line = stored.ObtainSubkey(name);
    const whole = { ...place, tree: line, isBlank: false, isCell: true, hasAll: true, readOnly: true };
    const cells = Object.entries(columns).flatMap(([cell, kind]) => {
      const field = kind.create({ ...whole, key: cell }) as unknown as FormField<unknown>;
      if (cell === key || field.declared.saved === false) return [];
      return [[memberName(cell, field), field.known(field.control === "day" ? "text" : "value")]];
    });
    return { [known.id]: name, ...Object.fromEntries(cells), ...known.also?.(line) };
  });
}
