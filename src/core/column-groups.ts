/** Columns that consist of other columns: a subkey with several values, and lists with one subkey per row. */
import type { Column, Columns, ConfigCodec, RecordClass, ValuesOf } from "./columns.ts";
import type { CConfig } from "./config.ts";
import type { Row } from "./record.ts";

export type ValuesByMemberName = Record<string, unknown>;

function columnEntriesOf(columns: Columns): [member: string, column: Column<unknown>][] {
  return Object.entries(columns) as [string, Column<unknown>][];
}

export function readColumns<C extends Columns>(columns: C, tree: CConfig, name = ""): ValuesOf<C> {
  const valuesByMember = (Array.isArray(columns) ? [] : {}) as ValuesByMemberName;
  for (const [member, column] of columnEntriesOf(columns)) valuesByMember[member] = column.read(tree, name);
  return valuesByMember as ValuesOf<C>;
}

export function writeColumns(columns: Columns, tree: CConfig, values: object, isServer = false): CConfig {
  for (const [member, column] of columnEntriesOf(columns)) {
    if (column.sent || isServer) column.write(tree, (values as ValuesByMemberName)[member], isServer);
  }
  return tree;
}

function makeSubkeyColumn<const C extends Columns>(
  path: string,
  columns: C,
  clearsFirst: boolean,
): Column<ValuesOf<C>> {
  return {
    sent: !path.startsWith("_"),
    has: (tree) => tree.IsSubkeyExist(path),
    read: (tree, name) => readColumns(columns, tree.getSubkeyOrEmpty(path), name),
    write(tree, values, isServer) {
      if (values === undefined) return;
      const subkey = tree.GainSubkey(path);
      if (clearsFirst) subkey.Clear();
      writeColumns(columns, subkey, values as object, isServer);
    },
  };
}

/** Defines a column with several values from a subkey. Writing keeps the subkey's other values. */
export const nested = <const C extends Columns>(path: string, columns: C): Column<ValuesOf<C>> =>
  makeSubkeyColumn(path, columns, false);

/** Defines a column with several values from a subkey. Writing clears the subkey first. */
export const section = <const C extends Columns>(path: string, columns: C): Column<ValuesOf<C>> =>
  makeSubkeyColumn(path, columns, true);

/** Row of a record class. It has its own method for writing. */
interface WritableRow {
  write(tree: CConfig, isServer?: boolean): CConfig;
  readonly subkeyName?: string;
}
const isWritableRow = (row: unknown): row is WritableRow => typeof (row as Partial<WritableRow>).write === "function";

const isRecordClass = (row: Columns | RecordClass<Row>): row is RecordClass<Row> => typeof row === "function";

/** Sorts names that are numbers by their value, without limit of size. Other names follow in their original order. */
function sortNumerically(names: string[]): string[] {
  const significantDigitsOf = (name: string) => (/^\d+$/.test(name) ? name.replace(/^0+(?=\d)/, "") : null);
  return names.sort((first, second) => {
    const [a, b] = [significantDigitsOf(first), significantDigitsOf(second)];
    if (a === null || b === null) return Number(a === null) - Number(b === null);
    return a.length - b.length || Number(a > b) - Number(a < b);
  });
}

/**
 * A column with all values of the subkey `path`, and their names. If `digits` is set, the positions in the list are
 * sent as names, with this number of digits: "00", "01"…
 */
export const values = <T>(
  path: string,
  codec: ConfigCodec<T>,
  digits?: number,
): Column<[name: string, value: T][]> => ({
  sent: !path.startsWith("_"),
  has: (tree) => tree.IsSubkeyExist(path),
  read(tree) {
    const subkey = tree.getSubkeyOrEmpty(path);
    const valueNames = subkey.listValueNames(false).map(({ stValue }) => stValue);
    return (digits === undefined ? valueNames : sortNumerically(valueNames)).map((name) => [
      name,
      codec.readAt(subkey, "", name),
    ]);
  },
  write(tree, list) {
    if (!list) return;
    const subkey = tree.GainSubkey(path);
    subkey.ClearValues();
    list.forEach(([name, value], index) => {
      codec.writeAt(subkey, "", digits === undefined ? name : String(index).padStart(digits, "0"), value);
    });
  },
});

/**
 * A column with a list. The key `path` has a subkey for each row. `keys` defines the subkeys' names:
 * - not set: the row's `key()` member
 * - a number: the position in the list, with this number of digits: "00", "01"…
 * - "index": the position in the list. Positions without a subkey stay empty.
 */
export function rows<const C extends Columns | RecordClass<Row>>(
  path: string,
  row: C,
  keys?: number | "index",
): Column<ValuesOf<C>[]> {
  const readRow = (tree: CConfig, name: string): unknown =>
    isRecordClass(row) ? new row(name, tree) : readColumns(row, tree, name);
  const keyMemberName = isRecordClass(row)
    ? undefined
    : columnEntriesOf(row).find(([, column]) => "isKey" in column)?.[0];
  const subkeyNameOf = (item: unknown, index: number): string => {
    if (typeof keys === "number") return String(index).padStart(keys, "0");
    if (isWritableRow(item) && item.subkeyName !== undefined) return item.subkeyName;
    return (keyMemberName !== undefined && String((item as ValuesByMemberName)[keyMemberName] ?? "")) || String(index);
  };
  return {
    sent: !path.startsWith("_"),
    has: (tree) => tree.IsSubkeyExist(path),
    read(tree) {
      const subkey = tree.getSubkeyOrEmpty(path);
      const rowList: unknown[] = [];
      for (const name of sortNumerically(subkey.listSubkeyNames(false))) {
        const newRow = readRow(subkey.ObtainSubkey(name), name);
        if (keys !== "index") rowList.push(newRow);
        else if (/^\d+$/.test(name)) rowList[Number(name)] = newRow;
      }
      return rowList as ValuesOf<C>[];
    },
    write(tree, list, isServer) {
      if (list === undefined) return;
      tree.RemoveSubkey(path);
      const subkey = tree.GainSubkey(path);
      subkey.ClearSubkeys();
      list.forEach((item, index) => {
        const rowSubkey = subkey.GainSubkey(subkeyNameOf(item, index));
        if (isWritableRow(item)) item.write(rowSubkey, isServer);
        else writeColumns(row as Columns, rowSubkey, item as object, isServer);
      });
    },
  };
}
