/** The rows of a list for third-party code. They are read from the saved section, not from the form that is being edited. */
import type { CConfig } from "../../core/config.ts";
import type { FieldContext, FieldTypes, RowAccessForThirdParty } from "./field.ts";
import type { FormField } from "./form-field.ts";
import { nameForThirdPartyCode } from "./getters.ts";

interface RowListDeclaration {
  columns: FieldTypes;
  exposedAs: RowAccessForThirdParty;
  /** The subkey of the section that has the rows. */
  subkey?: string;
  /** The cell whose value is the row's name. */
  key?: PropertyKey;
}

/** The names of the rows in numerical order. Config trees sort subkeys as text, with "100" before "20". */
export const rowNamesIn = (stored: CConfig): string[] =>
  stored.listSubkeyNames(false).sort((a, b) => Number(a) - Number(b) || 0);

export function readRowsForThirdParty(
  { columns, exposedAs, subkey = "", key }: RowListDeclaration,
  context: FieldContext,
  section: CConfig,
): Record<string, unknown>[] {
  const rowsTree = section.getSubkeyOrEmpty(subkey);
  return rowNamesIn(rowsTree).map((name) => {
    const rowTree = rowsTree.ObtainSubkey(name);
    const rowContext = {
      ...context,
      tree: rowTree,
      isBlank: false,
      isCell: true,
      ignoresColumns: true,
      readOnly: true,
    };
    const cellValues = Object.entries(columns).flatMap(([cell, type]) => {
      const field = type.create({ ...rowContext, key: cell }) as FormField<unknown>;
      if (cell === key || field.options.saved === false) return [];
      return [
        [nameForThirdPartyCode(cell, field), field.readValueForThirdParty(field.control === "day" ? "text" : "value")],
      ];
    });
    return { [exposedAs.id]: name, ...Object.fromEntries(cellValues), ...exposedAs.readExtraMembers?.(rowTree) };
  });
}
