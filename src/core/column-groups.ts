/** Columns that consist of other columns: a subkey with several values, and lists with one subkey per row. */
import type { Column, Columns, Fields, RecordClass, ValueKind } from "./columns.ts";
import type { CConfig } from "./config.ts";
import type { Row } from "./record.ts";

export type Bag = Record<string, unknown>;

function membersOf(columns: Columns): [member: string, column: Column<unknown>][] {
  return Object.entries(columns) as [string, Column<unknown>][];
}

export function readColumns<C extends Columns>(columns: C, tree: CConfig, name = ""): Fields<C> {
  const values = (Array.isArray(columns) ? [] : {}) as Bag;
  for (const [member, column] of membersOf(columns)) values[member] = column.read(tree, name);
  return values as Fields<C>;
}

export function writeColumns(columns: Columns, tree: CConfig, values: object, server = false): CConfig {
  for (const [member, column] of membersOf(columns)) {
    if (column.sent || server) column.write(tree, (values as Bag)[member], server);
  }
  return tree;
}

type Part = <const C extends Columns>(path: string, columns: C) => Column<Fields<C>>;

const part =
  (clearsFirst: boolean): Part =>
  (path, columns) => ({
    sent: !path.startsWith("_"),
    has: (tree) => tree.IsSubkeyExist(path),
    read: (tree, name) => readColumns(columns, tree.ObtainSubkeyIfExist(path), name),
    write(tree, values, server) {
      if (values === undefined) return;
      const below = tree.GainSubkey(path);
      if (clearsFirst) below.Clear();
      writeColumns(columns, below, values as object, server);
    },
  });

/** Values in a subkey. Writing keeps the subkey's other values. */
export const nested: Part = part(false);
/** Values in a subkey. Writing clears the subkey first. */
export const section: Part = part(true);

/** A row that is a record object: it writes itself and may name its subkey. */
interface Written {
  write(tree: CConfig, server?: boolean): CConfig;
  readonly subkeyName?: string;
}
const isRecord = (row: unknown): row is Written => typeof (row as Partial<Written>).write === "function";

const isRecordClass = (row: Columns | RecordClass<Row>): row is RecordClass<Row> => typeof row === "function";

/** Sorts numeric names by value, also 64-bit ones; other names follow in their order. */
function numbered(names: string[]): string[] {
  const digitsOf = (name: string) => (/^\d+$/.test(name) ? name.replace(/^0+(?=\d)/, "") : null);
  return names.sort((one, other) => {
    const [a, b] = [digitsOf(one), digitsOf(other)];
    if (a === null || b === null) return Number(a === null) - Number(b === null);
    return a.length - b.length || Number(a > b) - Number(a < b);
  });
}

/**
 * All values of a subkey with their names. With `digits`, they are sent under their list positions instead, padded to so
 * many digits.
 */
export const values = <T>(path: string, kind: ValueKind<T>, digits?: number): Column<[name: string, value: T][]> => ({
  sent: !path.startsWith("_"),
  has: (tree) => tree.IsSubkeyExist(path),
  read(tree) {
    const below = tree.ObtainSubkeyIfExist(path);
    const names = below.GetAllValues(false).map(({ stValue }) => stValue);
    return (digits === undefined ? names : numbered(names)).map((name) => [name, kind.readAt(below, "", name)]);
  },
  write(tree, list) {
    if (!list) return;
    const below = tree.GainSubkey(path);
    below.ClearValues();
    list.forEach(([name, value], index) => {
      kind.writeAt(below, "", digits === undefined ? name : String(index).padStart(digits, "0"), value);
    });
  },
});

/**
 * A list with one subkey per row. `keys` defines the subkeys' names:
 * - not set: the row's `key()` member
 * - a number: the position in the list, padded to so many digits
 * - "index": each row is placed at the position that its key names; gaps stay empty
 */
export function rows<const C extends Columns | RecordClass<Row>>(
  path: string,
  row: C,
  keys?: number | "index",
): Column<Fields<C>[]> {
  const readRow = (tree: CConfig, name: string): unknown =>
    isRecordClass(row) ? new row(name, tree) : readColumns(row, tree, name);
  const keyMember = isRecordClass(row) ? undefined : membersOf(row).find(([, column]) => "isKey" in column)?.[0];
  const nameOf = (given: unknown, index: number): string => {
    if (typeof keys === "number") return String(index).padStart(keys, "0");
    if (isRecord(given) && given.subkeyName !== undefined) return given.subkeyName;
    return (keyMember !== undefined && String((given as Bag)[keyMember] ?? "")) || String(index);
  };
  return {
    sent: !path.startsWith("_"),
    has: (tree) => tree.IsSubkeyExist(path),
    read(tree) {
      const below = tree.ObtainSubkeyIfExist(path);
      const list: unknown[] = [];
      for (const name of numbered(below.GetAllSubkeys(false))) {
        const read = readRow(below.ObtainSubkey(name), name);
        if (keys !== "index") list.push(read);
        else if (/^\d+$/.test(name)) list[Number(name)] = read;
      }
      return list as Fields<C>[];
    },
    write(tree, list, server) {
      if (list === undefined) return;
      tree.RemoveSubkey(path);
      const below = tree.GainSubkey(path);
      below.ClearSubkeys();
      list.forEach((given, index) => {
        const subkey = below.GainSubkey(nameOf(given, index));
        if (isRecord(given)) given.write(subkey, server);
        else writeColumns(row as Columns, subkey, given as object, server);
      });
    },
  };
}
