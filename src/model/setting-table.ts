import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { formatStoredTime, unsetTime } from "../core/date-time.ts";
import {
  type Column,
  dword,
  type FullRecord,
  type Id,
  type ListRow,
  qword,
  type RecordClass,
  rows,
  sentIfGiven,
  sentIfNonZero,
  withDefault,
} from "../core/record.ts";
import { type Conditions, conditions } from "./conditions.ts";
import { CurrentRecord } from "./current-record.ts";
import { RowTable } from "./row-table.ts";
import { idWithRights, type Operation, type RecordToLoad } from "./service.ts";
import { markFormer, type PageRange } from "./table-rows.ts";

/** Query of the views that show earlier revisions. Results are written into the same object. */
export interface RevisionQuery extends PageRange {
  nId?: Id;
  stToPoint?: string;
  stTime?: string;
  nBefore?: string;
  ggmixResults?: unknown[][];
  stDiffBrief?: string;
}

const idColumn = dword("ID") as Column<Id>;
const recordIdColumn = idWithRights(idColumn);
/** `stToPoint` is a past time. Without it, the server returns the current record. */
const pastRecordQueryColumns = { nId: sentIfGiven(idColumn), stToPoint: sentIfNonZero(qword("To Point")) };
const pastNameQueryColumns = { nId: sentIfGiven(idColumn), stToPoint: withDefault(qword("To Point"), "0") };
const revisionPageColumns = {
  nId: sentIfGiven(idColumn),
  nOffset: withDefault(dword("Offset"), 0),
  // 0 means "not set": 30 rows are requested
  nLimit: {
    ...sentIfGiven(dword("Limit")),
    write: (tree: CConfig, limit?: number) => tree.WriteDWord("", "Limit", limit || 30),
  },
  nBefore: sentIfNonZero(qword("Before")),
};

export const revisionAuthorNameOf = (authorId: number): string => models().GetUserMgr().GetUserNameById(authorId);

/** Base class for tables of settings with revisions. All rows are loaded at once, full records on request. */
export abstract class SettingTable<R extends ListRow, F extends FullRecord> extends RowTable<R, F> {
  abstract recordClass: RecordClass<F>;

  private readonly currentRecord = new CurrentRecord<F>(() => this.recordClass);
  private advancedOptions = new CConfig();
  private hasLoadedAdvancedOptions = false;

  GetAdvOptInfo(): CConfig {
    return this.advancedOptions;
  }

  IsLoadAdvOpt(): boolean {
    return this.hasLoadedAdvancedOptions;
  }

  /** Stores the options that a response contains. */
  RefreshAdvOpt(tree: CConfig): void {
    this.advancedOptions = tree;
    this.hasLoadedAdvancedOptions = true;
  }

  titleOfCurrentRecord(): string {
    const record = this.getCurrent();
    return markFormer(this.name(record), record.bIsDeprecated);
  }

  RetriveList: Operation<[]> = this.defineRequest("GET RetriveList", undefined, (response) => this.refill(response));
  /** Makes the server calculate the search phrases of all rows again. */
  RecalAllSp: Operation<[]> = this.defineRequest("PUT RecalcAllSearchingPhrases");
  loadAdvancedOptions: Operation<[]> = this.defineRequest("GET GetAdvOpt", undefined, (response) =>
    this.RefreshAdvOpt(response),
  );
  /** Saves the options on the server. */
  SetAdvOpt: Operation<[]> = this.defineRequest("PUT SetAdvOpt", () => this.advancedOptions);

  /** Returns the record that is being shown or edited. With `bNew`, or if there is none, it is a new record. */
  getCurrent = (bNew = false): F => this.currentRecord.get(bNew) ?? this.currentRecord.get(true)!;

  /** Copies the current record into its row. */
  updateListRow = (): void => {
    const record = this.getCurrent();
    const row = this.GetEntityById(record.nId) ?? new this.rowClass();
    row.AssignFrom(record);
    this.put(row);
  };

  /** Loads a record into the current record, which several screens share. See also `read`. */
  load: Operation<[Id], F> = this.currentRecord.loadWith((readResponse) =>
    this.defineRequest("POST Get", recordIdColumn, (response, id) => readResponse(id, response)),
  );
  /** Loads a record and the rights on it into a new object. The current record doesn't change. */
  readonly read = this.defineRequest("POST Get", recordIdColumn, (response, id) => new this.recordClass(id, response));

  /** Loads the record `{ nId }` into the member `target` of the same object. The current record doesn't change. */
  loadSeparately<const M extends string>(target: M): Operation<[RecordToLoad<M, F>], F> {
    return this.defineLoadIntoMember(() => new this.recordClass(), {
      call: "POST Get",
      idColumn: recordIdColumn,
      id: "nId",
      target,
    });
  }

  private readonly writeCurrentRecordAsTree = (): CConfig => this.getCurrent().Export();
  /** Writes the new id into the record that was sent, even if another record has become the current one. */
  add: Operation<[]> = this.currentRecord.updateWith((update) =>
    this.defineRequest("POST Add", this.writeCurrentRecordAsTree, (response) =>
      update((record) => {
        record.nId = response.ReadDWord("", "ID");
      }),
    ),
  );
  save: Operation<[]> = this.defineRequest("POST Reset", this.writeCurrentRecordAsTree);
  remove: Operation<[Id]> = this.defineRequest("DELETE Remove", idColumn);

  /** Loads the default options of new records from a file in the module's folder. */
  loadDefaultOptions(module: string, file: string): Operation<[]> {
    const path = `/DRes/Plugin/${encodeURIComponent(module)}/fend/config/default_cust_opt/${file}.ini`;
    return this.currentRecord.updateWith((update) =>
      this.defineRequest(`GET ${path}`, undefined, (response) =>
        update((record) => {
          record.cfgCust = response;
        }),
      ),
    );
  }

  // ---- queries: `takeFoundRows` returns the latest result and removes it ----

  private foundRows: R[] = [];
  keepFound(response: CConfig): R[] {
    this.foundRows = (rows("", this.rowClass).read(response, "") as R[]).sort((a, b) => a.nId - b.nId);
    return this.foundRows;
  }
  query: Operation<[Conditions]> = this.defineRequest(
    "POST Query",
    conditions(""),
    (response) => void this.keepFound(response),
  );
  private readonly requestPastRows = this.defineRequest(
    "POST QueryRev",
    { list: conditions("Query"), stToPoint: withDefault(qword("To Point"), "0") },
    (response) => void this.keepFound(response),
  );
  queryRowsAtTime: Operation<[asked: Conditions, stToPoint?: string]> = (list, stToPoint, ...rest) =>
    this.requestPastRows({ list, stToPoint }, ...rest);

  takeFoundRows(bIncDeprecated = false): R[] {
    const foundRows = this.foundRows.filter((row) => bIncDeprecated || !row.bIsDeprecated);
    this.foundRows = [];
    return foundRows;
  }

  // ---- revisions: earlier versions of a record ----

  loadListAtTime: Operation<[RevisionQuery]> = this.defineRequest(
    "POST RetriveListRev",
    { stToPoint: sentIfGiven(qword("To Point")) },
    (response) => this.refillPastList(response),
  );

  // Results are cleared before each request, so that a failure doesn't leave the values of another revision.

  loadRevision: Operation<[RevisionQuery], F> = (query, ...rest) => {
    const { nId = 0, stToPoint = "" } = query;
    const markAsEarlierVersion = (record: F): F => Object.assign(record, { bRevision: true, stCurToPoint: stToPoint });
    const pastRecord = this.currentRecord.replace(this.getCurrent());
    pastRecord.Import(nId, new CConfig());
    markAsEarlierVersion(pastRecord);
    const requestPastRecord = this.currentRecord.loadWith((readResponse) =>
      this.defineRequest("POST GetRev", pastRecordQueryColumns, (response) =>
        markAsEarlierVersion(readResponse(nId, response)),
      ),
    );
    return requestPastRecord(query, ...rest);
  };

  listRevisions: Operation<[RevisionQuery]> = (query, ...rest) => {
    query.ggmixResults = [];
    return this.requestRevisions(query, ...rest);
  };
  private readonly requestRevisions = this.defineRequest("POST GetRevLst", revisionPageColumns, (response, query) => {
    (query as RevisionQuery).ggmixResults = response.listSubkeyNames(false).map((name) => {
      const changeTime = response.ReadQWord(name, "Timestamp", unsetTime);
      const operatorId = response.ReadDWord(name, "Operator");
      return [
        name,
        changeTime,
        operatorId,
        response.ReadQWord(name, "WfID"),
        formatStoredTime(changeTime),
        revisionAuthorNameOf(operatorId),
      ];
    });
  }) as Operation<[RevisionQuery]>;

  loadChangeSummary: Operation<[RevisionQuery]> = (query, ...rest) => {
    query.stDiffBrief = "";
    return this.requestChangeSummary(query, ...rest);
  };
  private readonly requestChangeSummary = this.defineRequest(
    "POST GetDiffBrief",
    { nId: sentIfGiven(idColumn), stTime: sentIfGiven(qword("Revision")) },
    (response, query) => {
      (query as RevisionQuery).stDiffBrief = response.ReadString("", "Brief");
    },
  ) as Operation<[RevisionQuery]>;

  /** Returns the name that a record had at a past time. */
  loadNameAtTime = (query: RevisionQuery): Promise<string> => this.requestNameAtTime(query);

  protected async requestNameAtTime(
    query: RevisionQuery,
    name: (response: CConfig) => string = (response) => response.ReadString("", "Name"),
    call = "GetMinInfoRev",
  ): Promise<string> {
    const requestPastValues = this.defineRequest(`POST ${call}`, pastNameQueryColumns, (response) => response);
    const pastValuesResult = await requestPastValues(query, null, null, { bShowLoadMask: false });
    if (!pastValuesResult.bOk) return lpk("<Invalid>");
    return markFormer(name(pastValuesResult.value), pastValuesResult.value.ReadQWord("", "Deprecated") !== "0");
  }
}

addAliases(SettingTable, {
  GetCurSelWinTitle: "titleOfCurrentRecord",
  GetAdvOpt: "loadAdvancedOptions",
});
