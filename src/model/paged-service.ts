import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { type Columns, dword, type Id, qword, type RecordClass, type Row, rows, withDefault } from "../core/record.ts";
import { IsEmpty } from "../core/text.ts";
import { addPagingTo, type Conditions, conditions, type Paging } from "./conditions.ts";
import { CurrentRecord } from "./current-record.ts";
import {
  idWithRights,
  type Operation,
  type RecordToLoad,
  type RequestValues,
  type Result,
  Service,
} from "./service.ts";
import { makeNoneAndAnyChoices, type NamedRow, type PageRange, type SpecialChoice } from "./table-rows.ts";

const isNoneId = (id: Id | null | undefined): boolean => !id || id === "0";
const rowOrNullOf = <R>(result: Result<R>): R | null => (result.bOk ? result.value : null);

type RowsCallback<R, A> = (rows: R[], query: A) => void;

const pageRangeColumns = { nOffset: withDefault(dword("Offset"), 0), nLimit: dword("Limit") };
const recordIdColumn = idWithRights(qword("ID"));

interface WithId {
  id?: Id;
  nId?: Id;
  stId?: string;
}
const nameOfIdMember = (row: object): keyof WithId =>
  (["stId", "nId", "id"] as const).find((name) => name in row) ?? "nId";

/** A manager for records that the server returns page by page. Their 64-bit ids are kept as text. */
export abstract class PagedService<R extends Row, F extends Row> extends Service {
  abstract rowClass: RecordClass<R>;
  abstract recordClass: RecordClass<F>;
  /** Rows of the latest response. */
  page: R[] = [];
  readonly currentRecord = new CurrentRecord<F>(() => this.recordClass);

  /** Rows that aren't on the page and were loaded by id. */
  private readonly separatelyLoadedRows = new Map<string, Promise<R | null>>();

  readonly setPage = (newRows: R[]): void => {
    this.page = newRows;
    this.separatelyLoadedRows.clear();
  };

  rowsOf(response: CConfig): R[] {
    return rows("", this.rowClass).read(response, "") as R[];
  }

  /**
   * Loads a page. If the query has no offset or limit, the defaults are written into it.
   * @param take gets the rows; by default they become the current page
   */
  defineListRequest<const C extends Columns>(
    filters: C,
    {
      call = "POST RetriveList",
      take = this.setPage,
    }: { call?: string; take?: RowsCallback<R, RequestValues<C> & PageRange> } = {},
  ): Operation<[query?: RequestValues<C> & PageRange], R[]> {
    const requestPage = this.defineRequest(
      call,
      { ...pageRangeColumns, ...(filters as typeof pageRangeColumns) },
      (response, query) => {
        const newRows = this.rowsOf(response);
        take(newRows, query as unknown as RequestValues<C> & PageRange);
        return newRows;
      },
    ) as unknown as Operation<[object], R[]>;
    return (givenQuery, ...rest) => {
      const pageQuery = givenQuery ?? ({} as RequestValues<C> & PageRange);
      if (IsEmpty(pageQuery.nOffset)) pageQuery.nOffset = 0;
      if (IsEmpty(pageQuery.nLimit)) pageQuery.nLimit = models().getUserSettingsMgr().GetDefaultItemsPerPage();
      return requestPage(pageQuery, ...rest);
    };
  }

  /** Runs an advanced query. By default its result becomes the current page. */
  query(onRows: RowsCallback<R, Conditions> = this.setPage): Operation<[asked: Conditions, paging?: Paging], R[]> {
    const requestMatchingRows = this.defineRequest("POST Query", conditions(""), (response, query) => {
      const newRows = this.rowsOf(response);
      onRows(newRows, query);
      return newRows;
    });
    return (query, paging, ...rest) => {
      addPagingTo(paging ?? {}, query);
      return requestMatchingRows(query, ...rest);
    };
  }

  // ---- rows of the page ----

  idOf(row: R | F): string {
    return String((row as Row & WithId)[nameOfIdMember(row)] ?? 0);
  }

  find = (id: Id): R | null => this.page.find((row) => this.idOf(row) === String(id)) ?? null;

  /** Copies the current record into its row. A new record is added at the top. */
  updateListRow = (): void => {
    const record = this.getCurrent();
    if (!record) return;
    let row = this.find(this.idOf(record));
    if (!row) {
      row = new this.rowClass(this.idOf(record));
      this.page.unshift(row);
    }
    row.AssignFrom(record);
  };

  removeListRow = (id: Id): void => {
    this.page = this.page.filter((row) => this.idOf(row) !== String(id));
  };

  /** Returns "<None>" for id 0 and "<Invalid>" if the record isn't on the page. */
  nameOf(id: Id, name: (row: R) => string): string {
    if (isNoneId(id)) return lpk("<None>");
    const row = this.find(id);
    return row ? name(row) : lpk("<Invalid>");
  }

  choices(name: (row: R) => string, ...last: SpecialChoice[]): NamedRow<Id>[] {
    const rows = this.page.map((row): NamedRow<Id> => [this.idOf(row), name(row), ""]);
    return [...rows, ...makeNoneAndAnyChoices(...last)];
  }

  /**
   * Returns a row of the page, or loads it. Returns null if there is no such record. Results are kept until the page
   * changes.
   */
  lookUp(id: Id): Promise<R | null> {
    const key = String(id);
    const row = this.find(id);
    if (row || isNoneId(id)) return Promise.resolve(row);
    const rowPromise =
      this.separatelyLoadedRows.get(key) ??
      this.requestRow(key, null, null, { bShowLoadMask: false }).then(rowOrNullOf<R>);
    this.separatelyLoadedRows.set(key, rowPromise);
    return rowPromise;
  }
  /** Like `nameOf`, but loads records that aren't on the page. */
  async lookUpName(id: Id, name: (row: R) => string): Promise<string> {
    if (isNoneId(id)) return lpk("<None>");
    const row = await this.lookUp(id);
    return row ? name(row) : lpk("<Invalid>");
  }
  private readonly requestRow = this.defineRequest(
    "POST Get",
    qword("ID"),
    (response, id) => new this.rowClass(id, response),
  );

  // ---- single records ----

  getCurrent = (bNew = false): F | undefined => this.currentRecord.get(bNew);

  /** Loads a record and the rights on it into the current record, which several screens share. See also `read`. */
  GetById: Operation<[id: Id], F> = this.currentRecord.loadWith((readResponse) =>
    this.defineRequest("POST Get", recordIdColumn, (response, id) => readResponse(id, response)),
  );

  /** Loads a record and the rights on it into a new object. The current record doesn't change. */
  readonly read = this.defineRequest("POST Get", recordIdColumn, (response, id) => new this.recordClass(id, response));

  remove = this.defineRequest("DELETE Remove", qword("ID"));

  /** Loads the record `{ nId }` into the member `target` of the same object. The current record doesn't change. */
  loadSeparately<const M extends string, const I extends string = "nId">(
    target: M,
    id = "nId" as I,
  ): Operation<[RecordToLoad<M, F, I>], F> {
    return this.defineLoadIntoMember(() => new this.recordClass(), {
      call: "POST Get",
      idColumn: recordIdColumn,
      id,
      target,
    });
  }

  /** Sends a request with the current record's id. With `part`, the record itself is sent in that subkey. */
  defineCurrentRecordRequest(call: string, part?: string): Operation<[]> {
    const makeRecordRequestBody = (): CConfig => {
      const [record, tree] = [this.getCurrent()!, new CConfig()];
      if (call !== "POST Create") tree.WriteQWord("", "ID", this.idOf(record));
      if (part !== undefined) record.Export(tree.GainSubkey(part));
      return tree;
    };
    return this.currentRecord.updateWith((update) =>
      this.defineRequest(call, makeRecordRequestBody, (response) => {
        if (!response.IsValueExist("", "ID")) return;
        update((record) => Object.assign(record, { [nameOfIdMember(record)]: response.ReadQWord("", "ID") }));
      }),
    );
  }

  /** Crops the portrait of the current record. `idName` is the name under which the record's id is sent. */
  definePortraitCropRequest(idName: string) {
    const cropColumns = {
      nId: qword(idName),
      nX: dword("Opt.\\Crop\\x"),
      nY: dword("Opt.\\Crop\\y"),
      nWidth: dword("Opt.\\Crop\\width"),
      nHeight: dword("Opt.\\Crop\\height"),
    };
    return this.currentRecord.updateWith((update) =>
      this.defineRequest("PUT EditPortrait", cropColumns, (response) =>
        update((record) => Object.assign(record, { stPortrait: response.ReadQWord("", "ID") })),
      ),
    );
  }
}
