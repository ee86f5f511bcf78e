/** Base classes of records: lists of columns plus methods. */
import { readColumns, writeColumns } from "./column-groups.ts";
import { type Columns, type Id, qword, type RecordClass, text, type ValuesOf } from "./columns.ts";
import { CConfig } from "./config.ts";
import { formatStoredTime, unsetTime } from "./date-time.ts";
import { BITS_READ, BITS_WRITE } from "./permissions.ts";

export * from "./column-groups.ts";
export * from "./columns.ts";

/**
 * Base class of objects whose members are read from columns. Subclasses may add methods and getters, but no fields: a
 * field is initialised after the base class's constructor, and would overwrite the value that was read.
 */
export class RecordBase {
  declare cfgPermInfo: CConfig; // the user's rights on the record

  protected get columns(): Columns {
    return {};
  }

  protected hasRight(right: string, bits: number): boolean {
    return (this.cfgPermInfo.ReadDWord("", right) & bits) !== 0;
  }
}

export function makeRecordClass(base: unknown, columns: Columns): never {
  class RecordWithColumns extends (base as typeof RecordBase) {
    protected override get columns(): Columns {
      return columns;
    }
  }
  return RecordWithColumns as never;
}

export class Row extends RecordBase {
  constructor(id: Id = 0, tree?: CConfig) {
    super();
    this.Import(id, tree ?? new CConfig());
  }

  Import(id: Id, tree: CConfig): void {
    Object.assign(this, readColumns(this.columns, tree, String(id)));
    this.cfgPermInfo = tree.getSubkeyOrEmpty("_PermInfo");
  }

  /** Returns the record as a config tree. */
  Export(tree = new CConfig()): CConfig {
    return this.write(tree);
  }

  /** With `isServer`, also writes the columns that a client never sends: used for responses of the practice server. */
  write(tree: CConfig, isServer = false): CConfig {
    return writeColumns(this.columns, tree, this, isServer);
  }

  /** Updates a list row after its full record was saved: copies the members that both have. */
  AssignFrom(full: Row): void {
    for (const member of Object.keys(this.columns)) {
      if (member in full) Reflect.set(this, member, Reflect.get(full, member));
    }
  }
}

const listRowColumns = {
  _stSp: text("_SP"),
  stTimestamp: qword("Timestamp", String(unsetTime)),
  stCreated: qword("Created", String(unsetTime)),
  stDeprecated: qword("Deprecated", String(unsetTime)),
};
const formatTimestamp = (value: string): string => (value === "0" ? "" : formatStoredTime(value));

/** Base class for rows of setting tables. */
export class ListRow extends Row {
  declare nId: number;
  declare _stSp: string; // search phrase: keywords by which users find the record
  declare stTimestamp: string;
  declare stCreated: string;
  declare stDeprecated: string; // time from which the record is out of use, or "0"

  constructor(id: Id = 0, tree?: CConfig) {
    super(id, tree);
    if (!tree) this.stDeprecated = "0";
  }

  override Import(id: Id, tree: CConfig): void {
    // first, so that the table's own columns overwrite these: some tables store the search phrase as "SP"
    Object.assign(this, readColumns(listRowColumns, tree));
    super.Import(id, tree);
    this.nId = Number(id);
  }

  override write(tree: CConfig, isServer = false): CConfig {
    super.write(tree, isServer);
    return isServer ? writeColumns(listRowColumns, tree, this, true) : tree;
  }

  get subkeyName(): string {
    return String(this.nId);
  }
  /** Search phrase: the server's keywords for finding the record in a picker. */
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
    return formatTimestamp(this.stTimestamp);
  }
  get stCreatedDisValue(): string {
    return formatTimestamp(this.stCreated);
  }
  get stDeprecatedDisValue(): string {
    return formatTimestamp(this.stDeprecated);
  }

  override AssignFrom(full: ListRow): void {
    super.AssignFrom(full);
    const { nId, _stSp, stCreated, stDeprecated } = full;
    Object.assign(this, { nId, _stSp, stCreated, stDeprecated, stTimestamp: `${Math.floor(Date.now() / 1000)}000000` });
  }
}

export class FullRecord extends ListRow {
  declare cfgCust: CConfig; // options of the record
  declare private hadCust: boolean;
  declare bRevision: boolean; // is this an earlier revision?
  declare stCurToPoint: string; // the past time that this revision shows
  get stCurToPointDisValue(): string {
    return formatTimestamp(this.stCurToPoint);
  }

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.cfgCust = tree.getSubkeyOrEmpty("CUST");
    this.hadCust = tree.IsSubkeyExist("CUST");
    this.bRevision = false;
    this.stCurToPoint = "";
  }

  override write(tree: CConfig, isServer = false): CConfig {
    if (this.nId !== 0) tree.WriteDWord("", "ID", this.nId);
    super.write(tree, isServer);
    if (this.hadCust || !this.cfgCust.IsEmpty()) tree.Replace("CUST", this.cfgCust);
    tree.WriteQWord("", "Deprecated", this.stDeprecated);
    return tree;
  }
}

type DefineRecordClass<B> = <const C extends Columns>(columns: C) => RecordClass<ValuesOf<C> & B>;

export const defineRecord: DefineRecordClass<Row> = (columns) => makeRecordClass(Row, columns);
export const defineListRow: DefineRecordClass<ListRow> = (columns) => makeRecordClass(ListRow, columns);
/** Defines a record with all its values. The rows of lists have only some. */
export const defineFullRecord: DefineRecordClass<FullRecord> = (columns) => makeRecordClass(FullRecord, columns);

type RightsByMethod = Record<string, string | readonly [right: string, bits: number]>;
type PermissionMethodNames<R> = {
  [N in keyof R & string]: R[N] extends string ? `${N}CanRead` | `${N}CanWrite` : N;
}[keyof R & string];

/**
 * Adds methods to a record class that test the user's rights on a record. `{ Basic: "#hr.visit.basic." }` adds
 * `BasicCanRead` and `BasicCanWrite`, `{ CanClose: ["#hr.visit.", BIT_MANAGE] }` adds `CanClose`.
 */
export function withRights<A extends unknown[], T extends object, const R extends RightsByMethod>(
  recordClass: new (...args: A) => T,
  rightsByMethod: R,
): new (
  ...args: A
) => T & Record<PermissionMethodNames<R>, () => boolean> {
  class RecordWithRights extends (recordClass as unknown as typeof RecordBase) {}
  const addRightMethod = (name: string, right: string, bits: number) =>
    Object.defineProperty(RecordWithRights.prototype, name, {
      value(this: RecordWithRights) {
        return this.hasRight(right, bits);
      },
    });
  for (const [name, test] of Object.entries(rightsByMethod)) {
    if (typeof test !== "string") {
      addRightMethod(name, ...test);
      continue;
    }
    addRightMethod(`${name}CanRead`, test, BITS_READ);
    addRightMethod(`${name}CanWrite`, test, BITS_WRITE);
  }
  return RecordWithRights as never;
}

/** Returns a record as the server sends it. For the practice server and tests. */
export function makeServerTree<T extends Row>(row: RecordClass<T>, values: Partial<T>, tree = new CConfig()): CConfig {
  return Object.assign(new row(), values).write(tree, true);
}
