import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { NOT_VALID_Number, ReadTime } from "../core/date-time.ts";
import {
  type Column,
  dword,
  type FullRecord,
  sentIfGiven,
  type Id,
  type ListRow,
  sentIfNonZero,
  withDefault,
  qword,
  type RecordClass,
  rows,
} from "../core/record.ts";
import { type Conditions, conditions } from "./conditions.ts";
import { CurrentRecord } from "./current-record.ts";
import { RowTable } from "./row-table.ts";
import { idWithRights, type Look, type Operation } from "./service.ts";
import { nameInTime, type Page } from "./table-rows.ts";

/** What the views of a past time ask and get. */
export interface Past extends Page {
  nId?: Id;
  stToPoint?: string;
  stTime?: string;
  nBefore?: string;
  ggmixResults?: unknown[][];
  stDiffBrief?: string;
}

const id = dword("ID") as Column<Id>;
const oneRecord = idWithRights(id);
/** Without a time it is the record as it is now. */
const atPoint = { nId: sentIfGiven(id), stToPoint: sentIfNonZero(qword("To Point")) };
const atPointOrNow = { nId: sentIfGiven(id), stToPoint: withDefault(qword("To Point"), "0") };
const revisionPage = {
  nId: sentIfGiven(id),
  nOffset: withDefault(dword("Offset"), 0),
  // nobody asks for a page without rows
  nLimit: {
    ...sentIfGiven(dword("Limit")),
    write: (tree: CConfig, limit?: number) => tree.WriteDWord("", "Limit", limit || 30),
  },
  nBefore: sentIfNonZero(qword("Before")),
};

/** Who made a revision. */
export const TransRevOperator = (nOperator: number): string => models().GetUserMgr().GetUserNameById(nOperator);

/** A revisioned table of settings: its rows are at hand, its records come on request. */
export abstract class SettingTable<R extends ListRow, F extends FullRecord> extends RowTable<R, F> {
  abstract record: RecordClass<F>;

  private readonly own = new CurrentRecord<F>(() => this.record);
  private options = new CConfig();
  private hasOptions = false;

  GetAdvOptInfo(): CConfig {
    return this.options;
  }

  IsLoadAdvOpt(): boolean {
    return this.hasOptions;
  }

  /** From an answer of its own, or from this table's part of an answer for several. */
  RefreshAdvOpt(tree: CConfig): void {
    this.options = tree;
    this.hasOptions = true;
  }

  /** The current record's name, for a window's title. */
  GetCurSelWinTitle(): string {
    const record = this.current();
    return nameInTime(this.name(record), record.bIsDeprecated);
  }

  RetriveList: Operation<[]> = this.request("GET RetriveList", undefined, (answer) => this.refill(answer));
  RecalAllSp: Operation<[]> = this.request("PUT RecalcAllSearchingPhrases");
  GetAdvOpt: Operation<[]> = this.request("GET GetAdvOpt", undefined, (answer) => this.RefreshAdvOpt(answer));
  SetAdvOpt: Operation<[]> = this.request("PUT SetAdvOpt", () => this.options);

  protected current(bNew = false): F {
    return this.own.get(bNew) ?? this.own.get(true)!;
  }

  /** The table shows what the current record holds. */
  protected file(): void {
    const record = this.current();
    const row = this.GetEntityById(record.nId) ?? new this.row();
    row.AssignFrom(record);
    this.put(row);
  }

  /** Fills the current record, under every screen that holds it. For one screen alone there is `read`. */
  protected load: Operation<[Id], F> = this.own.loads((take) =>
    this.request("POST Get", oneRecord, (answer, id) => take(id, answer)),
  );
  /** A record of the caller's own, with the rights on it: no later answer changes it, and the current one stays. */
  readonly read = this.request("POST Get", oneRecord, (answer, id) => new this.record(id, answer));

  /** Loads into the field `out` of what is asked: `{ nId }`. The current record stays. */
  protected aside<const M extends string>(out: M): Operation<[Look<M, F>], F> {
    return this.look(() => new this.record(), { call: "POST Get", sends: oneRecord, id: "nId", out });
  }

  private readonly body = (): CConfig => this.current().Export();
  /** The record gets its id, whichever is current by then. */
  protected add: Operation<[]> = this.own.tells((tell) =>
    this.request("POST Add", this.body, (answer) =>
      tell((record) => {
        record.nId = answer.ReadDWord("", "ID");
      }),
    ),
  );
  protected save: Operation<[]> = this.request("POST Reset", this.body);
  protected remove: Operation<[Id]> = this.request("DELETE Remove", id);

  /** The options that a new record begins with, from a file in the module's folder. */
  protected defaults(module: string, file: string): Operation<[]> {
    const path = `/DRes/Plugin/${encodeURIComponent(module)}/fend/config/default_cust_opt/${file}.ini`;
    return this.own.tells((tell) =>
      this.request(`GET ${path}`, undefined, (answer) =>
        tell((record) => {
          record.cfgCust = answer;
        }),
      ),
    );
  }

  // ---- queries: what the last one found can be taken once ----

  private found: R[] = [];
  protected keepFound(answer: CConfig): R[] {
    this.found = (rows("", this.row).read(answer, "") as R[]).sort((a, b) => a.nId - b.nId);
    return this.found;
  }
  protected query: Operation<[Conditions]> = this.request(
    "POST Query",
    conditions(""),
    (answer) => void this.keepFound(answer),
  );
  private readonly askQueryAt = this.request(
    "POST QueryRev",
    { list: conditions("Query"), stToPoint: withDefault(qword("To Point"), "0") },
    (answer) => void this.keepFound(answer),
  );
  protected queryAt: Operation<[asked: Conditions, stToPoint?: string]> = (list, stToPoint, ...rest) =>
    this.askQueryAt({ list, stToPoint }, ...rest);

  protected takeFound(bIncDeprecated = false): R[] {
    const found = this.found.filter((row) => bIncDeprecated || !row.bIsDeprecated);
    this.found = [];
    return found;
  }

  // ---- past times ----

  protected listAt: Operation<[Past]> = this.request(
    "POST RetriveListRev",
    { stToPoint: sentIfGiven(qword("To Point")) },
    (answer) => this.refillPast(answer),
  );

  // What a past view shows is emptied when it asks: a failed answer must not leave another revision's values there.

  protected loadAt: Operation<[Past], F> = (past, ...rest) => {
    const { nId = 0, stToPoint = "" } = past;
    const atThatTime = (record: F): F => Object.assign(record, { bRevision: true, stCurToPoint: stToPoint });
    const record = this.own.choose(this.current());
    record.Import(nId, new CConfig());
    atThatTime(record);
    const ask = this.own.loads((take) =>
      this.request("POST GetRev", atPoint, (answer) => atThatTime(take(nId, answer))),
    );
    return ask(past, ...rest);
  };

  protected revisions: Operation<[Past]> = (past, ...rest) => {
    past.ggmixResults = [];
    return this.askRevisions(past, ...rest);
  };
  private readonly askRevisions = this.request("POST GetRevLst", revisionPage, (answer, past) => {
    (past as Past).ggmixResults = answer.GetAllSubkeys(false).map((name) => {
      const time = answer.ReadQWord(name, "Timestamp", NOT_VALID_Number);
      const operator = answer.ReadDWord(name, "Operator");
      return [name, time, operator, answer.ReadQWord(name, "WfID"), ReadTime(time), TransRevOperator(operator)];
    });
  }) as Operation<[Past]>;

  protected diffBrief: Operation<[Past]> = (past, ...rest) => {
    past.stDiffBrief = "";
    return this.askDiffBrief(past, ...rest);
  };
  private readonly askDiffBrief = this.request(
    "POST GetDiffBrief",
    { nId: sentIfGiven(id), stTime: sentIfGiven(qword("Revision")) },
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
    const ask = this.request(`POST ${call}`, atPointOrNow, (answer) => answer);
    const answer = await ask(at, null, null, { bShowLoadMask: false });
    if (!answer.bOk) return lpk("<Invalid>");
    return nameInTime(name(answer.value), answer.value.ReadQWord("", "Deprecated") !== "0");
  }
}
