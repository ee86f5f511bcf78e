/**
 * A column defines how one member of a record is read from and written to a config tree. Records, list rows, requests,
 * responses and the practice server all use lists of columns. Values are written in the order of the list.
 */
import { readBool, readDWord, readNumber, readQWord, readText, readTexts } from "./any-type.ts";
import { CConfig } from "./config.ts";
import {
  dateTimeToMicroseconds,
  dayToMicroseconds,
  formatStoredDay,
  formatStoredTime,
  TimeFormat,
  unsetTime,
} from "./date-time.ts";

export interface Column<T> {
  /** False if the client only reads the value. */
  readonly sent: boolean;
  has(tree: CConfig): boolean;
  /** @param key name of the subkey that contains the record: often its id */
  read(tree: CConfig, key: string): T;
  write(tree: CConfig, value: T, isServer?: boolean): void;
}

type AnyColumn = Column<never> | Column<unknown>;
/** An array for rows whose members are numbered instead of named. */
export type Columns = { readonly [member: string]: AnyColumn } | readonly AnyColumn[];

export type ValuesOf<C> =
  C extends RecordClass<infer T> ? T : { -readonly [K in keyof C]: C[K] extends Column<infer T> ? T : never };

export type Id = number | string;
export type RecordClass<T> = new (id?: Id, tree?: CConfig) => T;

// ---- single values ----

/** Reads and writes one type of value. Also reads values that are stored in another type. `name` may contain backslashes. */
export interface ConfigCodec<T> {
  readAt(tree: CConfig, path: string, name: string, defaultValue?: T): T;
  writeAt(tree: CConfig, path: string, name: string, value: T): void;
}
/** Makes a column for one value. `valuePath` is its name, or path and name: "Place\\Site". */
export type ColumnFactory<T> = ((valuePath: string, defaultValue?: T) => Column<T>) & ConfigCodec<T>;

function splitPath(valuePath: string): [path: string, name: string] {
  const separatorIndex = valuePath.lastIndexOf("\\");
  return separatorIndex < 0
    ? ["", valuePath]
    : [valuePath.slice(0, separatorIndex), valuePath.slice(separatorIndex + 1)];
}

function defineColumnFactory<T>(
  readAt: ConfigCodec<T>["readAt"],
  writeAt: ConfigCodec<T>["writeAt"],
  neverSent = false,
): ColumnFactory<T> {
  const makeColumn = (valuePath: string, defaultValue?: T): Column<T> => {
    const [path, name] = splitPath(valuePath);
    const isSentToServer = !neverSent && !name.startsWith("_");
    return {
      sent: isSentToServer,
      has: (tree) => tree.IsValueExist(path, name),
      read: (tree) => readAt(tree, path, name, defaultValue),
      write(tree, value, isServer) {
        if (value !== undefined && (isSentToServer || isServer)) writeAt(tree, path, name, value);
      },
    };
  };
  return Object.assign(makeColumn, { readAt, writeAt });
}

/** Defines a column whose value is a text. */
export const text: ColumnFactory<string> = defineColumnFactory(
  (tree, path, name, defaultValue) => readText(tree, path, name) ?? defaultValue ?? "",
  (tree, path, name, value) => tree.WriteString(path, name, value),
);
/** Defines a column whose value is a 64-bit number, kept as text. */
export const qword: ColumnFactory<string> = defineColumnFactory(
  (tree, path, name, defaultValue) => readQWord(tree, path, name) ?? (defaultValue || "0"),
  (tree, path, name, value) => tree.WriteQWord(path, name, value),
);
export const dword: ColumnFactory<number> = defineColumnFactory(
  (tree, path, name, defaultValue) => readDWord(tree, path, name) ?? defaultValue ?? 0,
  (tree, path, name, value) => tree.WriteDWord(path, name, value),
);
/** Defines a column whose value is a number that may be negative. */
export const signed: ColumnFactory<number> = defineColumnFactory(
  (tree, path, name, defaultValue) => CConfig.DWordToSigned(readDWord(tree, path, name) ?? defaultValue ?? 0),
  (tree, path, name, value) => tree.WriteDWord(path, name, value),
);
/** Defines a column whose value is a number that may have decimals. */
export const double: ColumnFactory<number> = defineColumnFactory(
  (tree, path, name, defaultValue) => readNumber(tree, path, name) ?? defaultValue ?? 0,
  (tree, path, name, value) => tree.WriteDouble(path, name, value),
);
export const bool: ColumnFactory<boolean> = defineColumnFactory(
  (tree, path, name, defaultValue) => readBool(tree, path, name) ?? defaultValue ?? false,
  (tree, path, name, value) => tree.WriteBool(path, name, value),
);
/** Defines a column whose value is a list of texts. */
export const texts: ColumnFactory<string[]> = defineColumnFactory(
  (tree, path, name, defaultValue) => readTexts(tree, path, name) ?? defaultValue ?? [],
  (tree, path, name, value) => tree.WriteVStr(path, name, value),
);

/** Some clients have stored the shown text, such as "2024-03-05". */
const formatTimeOrText = (stored: string | undefined, format: (microseconds?: string) => string): string =>
  stored !== undefined && /^\d{4}-/.test(stored) ? stored : format(stored);

/** Defines a column whose value is a day: "yyyy-mm-dd", stored as UTC midnight. "" means that it isn't set. */
export const day: ColumnFactory<string> = defineColumnFactory(
  (tree, path, name, defaultValue) =>
    formatTimeOrText(readQWord(tree, path, name), formatStoredDay) || (defaultValue ?? ""),
  (tree, path, name, value) => {
    const microseconds = dayToMicroseconds(value);
    tree.WriteQWord(path, name, Number.isNaN(microseconds) ? unsetTime : microseconds);
  },
);

function writeLocalTime(tree: CConfig, path: string, name: string, value: string): void {
  const microseconds = dateTimeToMicroseconds(value);
  tree.WriteQWord(path, name, Number.isNaN(microseconds) ? unsetTime : microseconds);
}
/**
 * Defines a column whose value is a time that only the server sets, shown in local time. The server stores 0 for "not
 * set".
 */
export const time: ColumnFactory<string> = defineColumnFactory(
  (tree, path, name, defaultValue) =>
    formatTimeOrText(readQWord(tree, path, name)?.replace(/^0$/, ""), formatStoredTime) || (defaultValue ?? ""),
  writeLocalTime,
  true,
);
/** Defines a column whose value is a time that users set: local time as "yyyy-mm-dd hh:mm". */
export const localTime: ColumnFactory<string> = defineColumnFactory(
  (tree, path, name, defaultValue) =>
    formatTimeOrText(readQWord(tree, path, name), (stored) => formatStoredTime(stored, TimeFormat.YMDHM)) ||
    (defaultValue ?? ""),
  writeLocalTime,
);

/** Defines a column whose value is the name of the subkey that contains the record. */
export const key = (): Column<string> & { readonly isKey: true } => ({
  ...computed((_, name) => name),
  isKey: true,
});

export const ownId = (): Column<string> => ({
  // a column for the record's id, or the requested id if the response has none. New records are sent without an id
  sent: true,
  has: () => true,
  read: (tree, name) => tree.ReadQWord("", "ID", name || "0"),
  write(tree, id) {
    if (id && id !== "0") tree.WriteQWord("", "ID", id);
  },
});

export const exists = (path: string, isSent = false): Column<boolean> => ({
  // a column whose value is true if the subkey exists. With `isSent`, writing true creates it
  sent: isSent,
  has: () => true,
  read: (tree) => tree.IsSubkeyExist(path),
  write(tree, isThere) {
    if (isThere) tree.GainSubkey(path);
  },
});

export const computed = <T>(read: (tree: CConfig, name: string) => T): Column<T> => ({
  // a column whose value is calculated from the tree, and never sent
  sent: false,
  has: () => true,
  read,
  write() {},
});

export const subtree = (path: string): Column<CConfig> => ({
  sent: !path.startsWith("_"),
  has: (tree) => tree.IsSubkeyExist(path),
  read: (tree) => tree.getSubkeyOrEmpty(path),
  write(tree, value, isServer) {
    if (value && (isServer || !path.startsWith("_"))) tree.Replace(path, value);
  },
});

// ---- functions that return a modified column ----

export const mapColumn = <W, T>(column: Column<W>, show: (value: W) => T, send: (value: T) => W): Column<T> => ({
  ...column,
  read: (tree, name) => show(column.read(tree, name)),
  write(tree, value, isServer) {
    if (value !== undefined) column.write(tree, send(value), isServer);
  },
});

/** Returns a column that is read but never sent. */
export const receiveOnly = <T>(column: Column<T>): Column<T> => ({ ...column, sent: false });

/** Returns a column whose value is sent only if `isSent` returns a truthy result for it. */
export const sentIf = <T>(column: Column<T>, isSent: (value: T) => unknown): Column<T> => ({
  ...column,
  write(tree, value, isServer) {
    if (value !== undefined && isSent(value)) column.write(tree, value, isServer);
  },
});

function makeOptional<T>(column: Column<T>, isSent: (value: unknown) => boolean): Column<T | undefined> {
  return {
    ...column,
    read: (tree, name) => (column.has(tree) ? column.read(tree, name) : undefined),
    write(tree, value, isServer) {
      // third-party code uses null for "not set"
      if (value !== undefined && value !== null && isSent(value)) column.write(tree, value, isServer);
    },
  };
}

/** The value is sent unless it is undefined or null; 0 and "" are sent. */
export const sentIfGiven = <T>(column: Column<T>): Column<T | undefined> => makeOptional(column, () => true);

/** The value is sent unless it is 0, "0" or empty. */
export const sentIfNonZero = <T>(column: Column<T>): Column<T | undefined> =>
  makeOptional(column, (value) => value !== 0 && value !== "0" && value !== "");

/** The value is sent unless it is an empty text. */
export const sentIfNotEmpty = <T>(column: Column<T>): Column<T | undefined> =>
  makeOptional(column, (value) => value !== "");

/** The value is always sent; `defaultValue` replaces a missing one. */
export const withDefault = <T>(column: Column<T>, defaultValue: T): Column<T | undefined> => ({
  ...column,
  read: (tree, name) => (column.has(tree) ? column.read(tree, name) : defaultValue),
  write: (tree, value, isServer) => column.write(tree, value ?? defaultValue, isServer),
});
