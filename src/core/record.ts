/**
 * A column says once how one value travels between a config tree and a member. Records, list rows, what a request
 * sends and brings back, and the practice server's answers are lists of columns, in the order of the wire.
 */
import { CConfig } from "./config.ts";
import { GetUTCSecond, GetUTCSecondByDateTime, NOT_VALID_Number, ReadDate, ReadTime, TimeFormat } from "./date-time.ts";

export interface Column<T> {
  /** false: read, never sent. */
  readonly sent: boolean;
  has(tree: CConfig): boolean;
  /** `key` is the name of the record's subkey. */
  read(tree: CConfig, key: string): T;
  write(tree: CConfig, value: T, server?: boolean): void;
}

type AnyColumn = Column<never> | Column<unknown>;
/** A list where the cells are numbered. */
export type Columns = { readonly [member: string]: AnyColumn } | readonly AnyColumn[];

export type Fields<C> =
  C extends RecordClass<infer T> ? T : { -readonly [K in keyof C]: C[K] extends Column<infer T> ? T : never };

export type Id = number | string;
export type RecordClass<T> = new (id?: Id, tree?: CConfig) => T;

// ---- single values ----

/** How one type of value stands in a tree, whatever its name holds. */
interface Kind<T> {
  readAt(tree: CConfig, path: string, name: string, none?: T): T;
  writeAt(tree: CConfig, path: string, name: string, value: T): void;
}
export type Value<T> = ((wire: string, none?: T) => Column<T>) & Kind<T>;

function split(wire: string): [path: string, name: string] {
  const end = wire.lastIndexOf("\\");
  return end < 0 ? ["", wire] : [wire.slice(0, end), wire.slice(end + 1)];
}

function value<T>(readAt: Kind<T>["readAt"], writeAt: Kind<T>["writeAt"], neverSent = false): Value<T> {
  const column = (wire: string, none?: T): Column<T> => {
    const [path, name] = split(wire);
    const sent = !neverSent && !name.startsWith("_");
    return {
      sent,
      has: (tree) => tree.IsValueExist(path, name),
      read: (tree) => readAt(tree, path, name, none),
      write(tree, given, server) {
        if (given !== undefined && (sent || server)) writeAt(tree, path, name, given);
      },
    };
  };
  return Object.assign(column, { readAt, writeAt });
}

export const text: Value<string> = value(
  (tree, path, name, none) => tree.ReadString(path, name, none),
  (tree, path, name, given) => tree.WriteString(path, name, given),
);
export const qword: Value<string> = value(
  (tree, path, name, none) => tree.ReadQWord(path, name, none),
  (tree, path, name, given) => tree.WriteQWord(path, name, given),
);
export const dword: Value<number> = value(
  (tree, path, name, none) => tree.ReadDWord(path, name, none),
  (tree, path, name, given) => tree.WriteDWord(path, name, given),
);
export const signed: Value<number> = value(
  (tree, path, name, none) => CConfig.DWordToSigned(tree.ReadDWord(path, name, none)),
  (tree, path, name, given) => tree.WriteDWord(path, name, given),
);
export const double: Value<number> = value(
  (tree, path, name, none) => tree.ReadDouble(path, name, none),
  (tree, path, name, given) => tree.WriteDouble(path, name, given),
);
export const bool: Value<boolean> = value(
  (tree, path, name, none) => tree.ReadBool(path, name, none),
  (tree, path, name, given) => tree.WriteBool(path, name, given),
);
export const texts: Value<string[]> = value(
  (tree, path, name, none) => tree.ReadVStr(path, name, none),
  (tree, path, name, given) => tree.WriteVStr(path, name, given),
);

const timeOf = (tree: CConfig, path: string, name: string): string => tree.ReadQWord(path, name, NOT_VALID_Number);

/** A UTC day, "yyyy-mm-dd"; "" for none. */
export const day: Value<string> = value(
  (tree, path, name, none) => ReadDate(timeOf(tree, path, name)) || (none ?? ""),
  (tree, path, name, given) => {
    const time = GetUTCSecond(given);
    tree.WriteQWord(path, name, Number.isNaN(time) ? NOT_VALID_Number : time);
  },
);

function writeTime(tree: CConfig, path: string, name: string, given: string): void {
  const time = GetUTCSecondByDateTime(given);
  tree.WriteQWord(path, name, Number.isNaN(time) ? NOT_VALID_Number : time);
}
/** An instant as local text; the server sets it. */
export const time: Value<string> = value(
  (tree, path, name, none) => ReadTime(timeOf(tree, path, name)) || (none ?? ""),
  writeTime,
  true,
);
/** An instant that people set: local text, "yyyy-mm-dd hh:mm". */
export const localTime: Value<string> = value(
  (tree, path, name, none) => ReadTime(timeOf(tree, path, name), TimeFormat.YMDHM) || (none ?? ""),
  writeTime,
);

/** The name of the record's own subkey. */
export const key = (): Column<string> & { readonly isKey: true } => ({
  isKey: true,
  sent: false,
  has: () => true,
  read: (_, name) => name,
  write() {},
});

/** A record's id: that of its answer, else the one that was asked for. A new record is sent without. */
export const ownId = (): Column<string> => ({
  sent: true,
  has: () => true,
  read: (tree, name) => tree.ReadQWord("", "ID", name || "0"),
  write(tree, id) {
    if (id && id !== "0") tree.WriteQWord("", "ID", id);
  },
});

/** Whether the subkey is there. With `isSent`, true makes it. */
export const exists = (path: string, isSent = false): Column<boolean> => ({
  sent: isSent,
  has: () => true,
  read: (tree) => tree.IsSubkeyExist(path),
  write(tree, isThere) {
    if (isThere) tree.GainSubkey(path);
  },
});

/** What a record shows of its tree. */
export const computed = <T>(read: (tree: CConfig, name: string) => T): Column<T> => ({
  sent: false,
  has: () => true,
  read,
  write() {},
});

export const subtree = (path: string): Column<CConfig> => ({
  sent: !path.startsWith("_"),
  has: (tree) => tree.IsSubkeyExist(path),
  read: (tree) => tree.ObtainSubkeyIfExist(path),
  write(tree, given, server) {
    if (given && (server || !path.startsWith("_"))) tree.Replace(path, given);
  },
});

// ---- columns made of columns ----

type Bag = Record<string, unknown>;

function membersOf(columns: Columns): [member: string, column: Column<unknown>][] {
  return Object.entries(columns) as [string, Column<unknown>][];
}

/** The members' values, read from one tree. */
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
  (anew: boolean): Part =>
  (path, columns) => ({
    sent: !path.startsWith("_"),
    has: (tree) => tree.IsSubkeyExist(path),
    read: (tree, name) => readColumns(columns, tree.ObtainSubkeyIfExist(path), name),
    write(tree, values, server) {
      if (values === undefined) return;
      const below = tree.GainSubkey(path);
      if (anew) below.Clear();
      writeColumns(columns, below, values as object, server);
    },
  });

/** Values in a subkey that keeps what it has besides. */
export const nested: Part = part(false);
/** Values in a subkey that is written anew. */
export const section: Part = part(true);

const isRecordClass = (row: Columns | RecordClass<Row>): row is RecordClass<Row> => typeof row === "function";

/** Names by their number; others follow as they stand. */
function numbered(names: string[]): string[] {
  const order = (name: string) => (/^\d+$/.test(name) ? Number(name) : Number.POSITIVE_INFINITY);
  return names.sort((a, b) => (order(a) === order(b) ? 0 : order(a) - order(b)));
}

/** All values of a subkey with their names, as they are stored; with `digits` they are sent under their places' numbers. */
export const values = <T>(path: string, kind: Kind<T>, digits?: number): Column<[name: string, value: T][]> => ({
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
 * One row a subkey. Rows are sent under their `key()`, or renumbered with so many digits;
 * with "index" a row's place is the number of its key, and gaps stay.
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
    if (given instanceof ListRow) return String(given.nId);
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
        if (given instanceof Row) given.write(subkey, server);
        else writeColumns(row as Columns, subkey, given as object, server);
      });
    },
  };
}

// ---- columns that change another ----

export const as = <W, T>(column: Column<W>, show: (value: W) => T, send: (value: T) => W): Column<T> => ({
  sent: column.sent,
  has: column.has,
  read: (tree, name) => show(column.read(tree, name)),
  write(tree, given, server) {
    if (given !== undefined) column.write(tree, send(given), server);
  },
});

/** The column depends on its neighbours. */
export const by = <T>(choose: (tree: CConfig) => Column<T>): Column<T> => ({
  sent: true,
  has: (tree) => choose(tree).has(tree),
  read: (tree, name) => choose(tree).read(tree, name),
  write: (tree, given, server) => choose(tree).write(tree, given, server),
});

/** Never sent. */
export const shown = <T>(column: Column<T>): Column<T> => ({ ...column, sent: false });

function optional(isSent: (value: unknown) => boolean) {
  return <T>(column: Column<T>): Column<T | undefined> => ({
    sent: column.sent,
    has: column.has,
    read: (tree, name) => (column.has(tree) ? column.read(tree, name) : undefined),
    write(tree, given, server) {
      if (given !== undefined && isSent(given)) column.write(tree, given, server);
    },
  });
}

/** Sent when given, 0 too. */
export const given = optional(() => true);
/** Sent when it is not 0. */
export const nonZero = optional((value) => value !== 0 && value !== "0" && value !== "");

/** Always sent: `none` when it is not given. */
export const or = <T>(column: Column<T>, none: T): Column<T | undefined> => ({
  sent: column.sent,
  has: column.has,
  read: (tree, name) => (column.has(tree) ? column.read(tree, name) : none),
  write: (tree, value, server) => column.write(tree, value ?? none, server),
});

// ---- records ----

/**
 * A record takes methods and getters, never fields: those are set after the reading and would wipe it.
 */
export class Row {
  declare cfgPermInfo: CConfig;

  constructor(id: Id = 0, tree?: CConfig) {
    this.Import(id, tree ?? new CConfig());
  }

  Import(id: Id, tree: CConfig): void {
    Object.assign(this, readColumns(this.columns, tree, String(id)));
    this.cfgPermInfo = tree.ObtainSubkeyIfExist("_PermInfo");
  }

  Export(tree = new CConfig()): CConfig {
    return this.write(tree);
  }

  /** With `server`, all that the record holds: what a server answers. */
  write(tree: CConfig, server = false): CConfig {
    return writeColumns(this.columns, tree, this, server);
  }

  /** After a save: a list's row shows what its full record holds. What the record doesn't have stays. */
  AssignFrom(full: Row): void {
    for (const member of Object.keys(this.columns)) {
      if (member in full) (this as unknown as Bag)[member] = (full as unknown as Bag)[member];
    }
  }

  protected get columns(): Columns {
    return {};
  }

  protected may(right: string, bits: number): boolean {
    return (this.cfgPermInfo.ReadDWord("", right) & bits) !== 0;
  }
}

const timestamps = {
  _stSp: text("_SP"),
  stTimestamp: qword("Timestamp", String(NOT_VALID_Number)),
  stCreated: qword("Created", String(NOT_VALID_Number)),
  stDeprecated: qword("Deprecated", String(NOT_VALID_Number)),
};
const displayTime = (value: string): string => (value === "0" ? "" : ReadTime(value));

/** What all rows of setting tables have. */
export class ListRow extends Row {
  declare nId: number;
  declare _stSp: string;
  declare stTimestamp: string;
  declare stCreated: string;
  declare stDeprecated: string;

  constructor(id: Id = 0, tree?: CConfig) {
    super(id, tree);
    if (!tree) this.stDeprecated = "0";
  }

  override Import(id: Id, tree: CConfig): void {
    // a table's own columns win: some call the search phrase "SP"
    Object.assign(this, readColumns(timestamps, tree));
    super.Import(id, tree);
    this.nId = Number(id);
  }

  override write(tree: CConfig, server = false): CConfig {
    super.write(tree, server);
    return server ? writeColumns(timestamps, tree, this, true) : tree;
  }

  /** The server's words for finding the record in a picker. */
  get stSp(): string {
    return this._stSp;
  }
  get bIsDeprecated(): boolean {
    return this.stDeprecated !== "0";
  }
  get nStatus(): 0 | 1 {
    return this.bIsDeprecated ? 0 : 1;
  }
  get stTimestampDisValue(): string {
    return displayTime(this.stTimestamp);
  }
  get stCreatedDisValue(): string {
    return displayTime(this.stCreated);
  }
  get stDeprecatedDisValue(): string {
    return displayTime(this.stDeprecated);
  }

  override AssignFrom(full: ListRow): void {
    super.AssignFrom(full);
    const { nId, _stSp, stCreated, stDeprecated } = full;
    Object.assign(this, { nId, _stSp, stCreated, stDeprecated, stTimestamp: `${Math.floor(Date.now() / 1000)}000000` });
  }
}

export class FullRecord extends ListRow {
  declare cfgCust: CConfig;
  /** The record as it was at a past time. */
  declare bRevision: boolean;
  declare stCurToPoint: string;
  get stCurToPointDisValue(): string {
    return displayTime(this.stCurToPoint);
  }

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.cfgCust = tree.ObtainSubkeyIfExist("CUST");
    this.bRevision = false;
    this.stCurToPoint = "";
  }

  override write(tree: CConfig, server = false): CConfig {
    if (this.nId !== 0) tree.WriteDWord("", "ID", this.nId);
    super.write(tree, server);
    tree.Replace("CUST", this.cfgCust);
    tree.WriteQWord("", "Deprecated", this.stDeprecated);
    return tree;
  }
}

type Made<B> = <const C extends Columns>(columns: C) => RecordClass<Fields<C> & B>;

function make<B extends Row>(base: RecordClass<B>): Made<B> {
  return (columns) => {
    const Base = base as unknown as typeof Row;
    class Made extends Base {
      protected override get columns(): Columns {
        return columns;
      }
    }
    return Made as never;
  };
}

export const record: Made<Row> = make(Row);
export const listRow: Made<ListRow> = make(ListRow);
export const fullRecord: Made<FullRecord> = make(FullRecord);

type RightTests = Record<string, readonly [right: string, bits: number]>;

/** Tests of the rights on a record, as a table: `{ BasicCanRead: ["#hr.visit.basic.", BITS_READ] }`. */
export function withRights<A extends unknown[], T extends object, const R extends RightTests>(
  base: new (...args: A) => T,
  tests: R,
): new (
  ...args: A
) => T & Record<keyof R, () => boolean> {
  class Made extends (base as unknown as typeof Row) {}
  for (const [name, [right, bits]] of Object.entries(tests)) {
    Object.defineProperty(Made.prototype, name, {
      value(this: Made) {
        return this.may(right, bits);
      },
    });
  }
  return Made as never;
}

/** A record as a server sends it. */
export function serve<T extends Row>(row: RecordClass<T>, values: Partial<T>, tree = new CConfig()): CConfig {
  return Object.assign(new row(), values).write(tree, true);
}
