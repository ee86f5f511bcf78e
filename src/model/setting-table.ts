import { lpk } from "../app/lpk.ts";
import { CConfig } from "../core/config.ts";
import { NOT_VALID_Number, ReadTime } from "../core/date-time.ts";
import {
  type Column,
  dword,
  type FullRecord,
  given,
  type Id,
  type ListRow,
  or,
  qword,
  type RecordClass,
} from "../core/record.ts";
import { type Operation, Service } from "./service.ts";

export interface Page {
  nOffset?: number;
  nLimit?: number;
}
/** What the views of a past time ask and get. */
export interface Past extends Page {
  nId?: Id;
  stToPoint?: string;
  stTime?: string;
  nBefore?: string;
  ggmixResults?: unknown[][];
  stDiffBrief?: string;
}

const atPoint = { nId: given(dword("ID")), stToPoint: given(qword("To Point")) };
const revisionPage = {
  nId: given(dword("ID")),
  nOffset: or(dword("Offset"), 0),
  nLimit: or(dword("Limit"), 30),
  nBefore: given(qword("Before")),
};

/** Rows by id; they are made when somebody first looks one up, since most tables are large and few are read. */
class LazyTable<R extends ListRow> {
  private content = new CConfig();
  private rows: Map<number, R> | null = null;
  private readonly make: () => RecordClass<R>;

  constructor(make: () => RecordClass<R>) {
    this.make = make;
  }

  refill(content: CConfig): void {
    this.content = content;
    this.rows = null;
  }

  get all(): Map<number, R> {
    if (!this.rows) {
      this.rows = new Map();
      const row = this.make();
      for (const name of this.content.GetAllSubkeys(false)) {
        this.rows.set(Number(name), new row(name, this.content.ObtainSubkey(name)));
      }
    }
    return this.rows;
  }
}

/** A revisioned table of settings: its names and choices are looked up at once, its records on request. */
export abstract class SettingTable<R extends ListRow, F extends FullRecord> extends Service {
  abstract row: RecordClass<R>;
  abstract record: RecordClass<F>;

  private readonly table = new LazyTable<R>(() => this.row);
  private readonly pastTable = new LazyTable<R>(() => this.row);
  private own: F | undefined;
  private options = new CConfig();

  name(row: R): string {
    return (row as R & { stName?: string }).stName ?? "";
  }

  GetNameById(id: Id): string {
    return this.nameOf(id);
  }

  GetEntityById(id: Id): R | null {
    return this.table.all.get(Number(id)) ?? null;
  }

  GetAdvOptInfo(): CConfig {
    return this.options;
  }

  RetriveList: Operation<[]> = this.request("GET RetriveList", undefined, (answer) => this.refill(answer));
  RecalAllSp: Operation<[]> = this.request("PUT RecalcAllSearchingPhrases");
  GetAdvOpt: Operation<[]> = this.request("GET GetAdvOpt", undefined, (answer) => {
    this.options = answer;
  });
  SetAdvOpt: Operation<[]> = this.request("PUT SetAdvOpt", () => this.options);

  /** From the answer of a list, or of a batch that holds this table's list; without content: from its rows alone. */
  protected refill(tree: CConfig, bWithContent = true): void {
    this.table.refill(bWithContent ? tree.ObtainSubkeyIfExist("Content") : tree);
    if (tree.IsSubkeyExist("AdvOpt")) this.options = tree.ObtainSubkey("AdvOpt");
  }

  protected all(bRev = false): R[] {
    return [...(bRev ? this.pastTable : this.table).all.values()];
  }

  protected live(): R[] {
    return this.all().filter((row) => !row.bIsDeprecated);
  }

  protected choices(last?: "<None>" | "<Any>"): [id: number, name: string, phrase: string][] {
    const rows = this.live().map((row): [number, string, string] => [row.nId, this.name(row), row._stSp]);
    return last ? [...rows, [0, lpk(last), ""]] : rows;
  }

  protected nameOf(id: Id, name: (row: R) => string = (row) => this.name(row), none = "<None>"): string {
    if (!Number(id)) return lpk(none);
    const row = this.GetEntityById(id);
    if (!row) return lpk("<Invalid>");
    return row.bIsDeprecated ? lpk("[Former] {NAME}", { NAME: name(row) }) : name(row);
  }

  protected current(bNew = false): F {
    if (bNew || !this.own) this.own = new this.record();
    return this.own;
  }

  /** The table shows what the current record holds. */
  protected file(): void {
    const record = this.current();
    const row = this.GetEntityById(record.nId) ?? new this.row();
    row.AssignFrom(record);
    this.table.all.set(record.nId, row);
  }

  protected drop(id: Id): void {
    this.table.all.delete(Number(id));
  }

  protected load: Operation<[Id], F> = this.request("POST Get", asked(true), (answer, id) => {
    this.own = new this.record(id, answer);
    return this.own;
  });
  protected add: Operation<[]> = this.request(
    "POST Add",
    () => this.current().Export(),
    (answer) => {
      this.current().nId = answer.ReadDWord("", "ID");
    },
  );
  protected save: Operation<[]> = this.request("POST Reset", () => this.current().Export());
  protected remove: Operation<[Id]> = this.request("DELETE Remove", asked(false));

  /** The options that a new record begins with, from a file in the module's folder. */
  protected defaults(module: string, file: string): Operation<[]> {
    const path = `/DRes/Plugin/${encodeURIComponent(module)}/fend/config/default_cust_opt/${file}.ini`;
    return this.request(`GET ${path}`, undefined, (answer) => {
      this.current().cfgCust = answer;
    });
  }

  protected listAt: Operation<[Past]> = this.request("POST RetriveListRev", atPoint, (answer) =>
    this.pastTable.refill(answer.ObtainSubkeyIfExist("Content")),
  ) as Operation<[Past]>;

  protected loadAt: Operation<[Past], F> = this.request("POST GetRev", atPoint, (answer, past) => {
    this.own = new this.record(past.nId, answer);
    this.own.bRevision = true;
    this.own.stCurToPoint = past.stToPoint ?? "";
    return this.own;
  }) as Operation<[Past], F>;

  protected revisions: Operation<[Past]> = this.request("POST GetRevLst", revisionPage, (answer, past) => {
    (past as Past).ggmixResults = answer.GetAllSubkeys(false).map((name) => {
      const time = answer.ReadQWord(name, "Timestamp", NOT_VALID_Number);
      const operator = answer.ReadDWord(name, "Operator");
      return [name, time, operator, answer.ReadQWord(name, "WfID"), ReadTime(time), String(operator)];
    });
  }) as Operation<[Past]>;

  protected diffBrief: Operation<[Past]> = this.request(
    "POST GetDiffBrief",
    { nId: given(dword("ID")), stToPoint: given(qword("Revision")) },
    (answer, past) => {
      (past as Past).stDiffBrief = answer.ReadString("", "Brief");
    },
  ) as Operation<[Past]>;

  /** A record's name at a past time. */
  protected async nameAt(
    at: Past,
    name: (answer: CConfig) => string = (answer) => answer.ReadString("", "Name"),
    call = "GetMinInfoRev",
  ): Promise<string> {
    const ask = this.request(`POST ${call}`, atPoint, (answer) => answer) as Operation<[Past], CConfig>;
    const answer = await ask(at, null, null, { bShowLoadMask: false });
    if (!answer.bOk) return lpk("<Invalid>");
    const retired = answer.value.ReadQWord("", "Deprecated") !== "0";
    return retired ? lpk("[Former] {NAME}", { NAME: name(answer.value) }) : name(answer.value);
  }
}

/** An id alone, with the wish for the rights on the record. */
function asked(withRights: boolean): Column<Id> {
  return {
    sent: true,
    has: () => true,
    read: (tree) => tree.ReadDWord("", "ID"),
    write(tree, id) {
      tree.WriteDWord("", "ID", Number(id));
      if (withRights) tree.WriteBool("", "WithPermInfo", true);
    },
  };
}
