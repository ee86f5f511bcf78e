import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { type Columns, dword, type Id, withDefault, qword, type RecordClass, type Row, rows } from "../core/record.ts";
import { IsEmpty } from "../core/text.ts";
import { type Conditions, conditions, limitTo, type Paging } from "./conditions.ts";
import { CurrentRecord } from "./current-record.ts";
import { type Answer, type Args, idWithRights, type Look, type Operation, Service } from "./service.ts";
import { type LastChoice, lastChoices, type NamedRow, type Page } from "./table-rows.ts";

const isNone = (id: Id | null | undefined): boolean => !id || id === "0";
const rowOrNull = <R>(answer: Answer<R>): R | null => (answer.bOk ? answer.value : null);

type Take<R, A> = (rows: R[], asked: A) => void;

const pageColumns = { nOffset: withDefault(dword("Offset"), 0), nLimit: dword("Limit") };
const oneRecord = idWithRights(qword("ID"));

interface Identified {
  nId?: Id;
  stId?: string;
}
const idMember = (row: object): keyof Identified => ("stId" in row ? "stId" : "nId");

/** Records that the server hands out page by page. Their ids have 64 bits and are text. */
export abstract class PagedService<R extends Row, F extends Row> extends Service {
  abstract row: RecordClass<R>;
  abstract record: RecordClass<F>;
  /** The last answer, in its order. */
  protected page: R[] = [];
  protected readonly own = new CurrentRecord<F>(() => this.record);

  /** Rows that were looked up beside the page. */
  private readonly known = new Map<string, Promise<R | null>>();

  protected readonly keep = (found: R[]): void => {
    this.page = found;
    this.known.clear();
  };

  protected rowsOf(answer: CConfig): R[] {
    return rows("", this.row).read(answer, "") as R[];
  }

  /** What the caller left out of the page comes into its query. `take` is for rows that don't become the page. */
  protected list<const C extends Columns>(
    filters: C,
    { call = "POST RetriveList", take = this.keep }: { call?: string; take?: Take<R, Args<C> & Page> } = {},
  ): Operation<[query?: Args<C> & Page], R[]> {
    const ask = this.request(call, { ...pageColumns, ...(filters as typeof pageColumns) }, (answer, query) => {
      const found = this.rowsOf(answer);
      take(found, query as unknown as Args<C> & Page);
      return found;
    }) as unknown as Operation<[object], R[]>;
    return (given, ...rest) => {
      const query = given ?? ({} as Args<C> & Page);
      if (IsEmpty(query.nOffset)) query.nOffset = 0;
      if (IsEmpty(query.nLimit)) query.nLimit = models().GetBrowserMgr().GetDefaultItemsPerPage();
      return ask(query, ...rest);
    };
  }

  /** The advanced query: what it finds becomes the page. */
  protected query(take: Take<R, Conditions> = this.keep): Operation<[asked: Conditions, paging?: Paging], R[]> {
    const ask = this.request("POST Query", conditions(""), (answer, asked) => {
      const found = this.rowsOf(answer);
      take(found, asked);
      return found;
    });
    return (asked, paging, ...rest) => {
      limitTo(paging ?? {}, asked);
      return ask(asked, ...rest);
    };
  }

  // ---- rows of the page ----

  protected idOf(row: R | F): string {
    return String((row as Row & Identified)[idMember(row)] ?? 0);
  }

  protected find(id: Id): R | null {
    return this.page.find((row) => this.idOf(row) === String(id)) ?? null;
  }

  /** The page shows what the current record holds; one that is new to it comes first. */
  protected file(): void {
    const record = this.current();
    if (!record) return;
    let row = this.find(this.idOf(record));
    if (!row) {
      row = new this.row(this.idOf(record));
      this.page.unshift(row);
    }
    row.AssignFrom(record);
  }

  protected drop(id: Id): void {
    this.page = this.page.filter((row) => this.idOf(row) !== String(id));
  }

  /** "<None>" for 0, "<Invalid>" for a record that isn't on the page. */
  protected nameOf(id: Id, name: (row: R) => string): string {
    if (isNone(id)) return lpk("<None>");
    const row = this.find(id);
    return row ? name(row) : lpk("<Invalid>");
  }

  protected choices(name: (row: R) => string, ...last: LastChoice[]): NamedRow<Id>[] {
    const rows = this.page.map((row): NamedRow<Id> => [this.idOf(row), name(row), ""]);
    return [...rows, ...lastChoices(...last)];
  }

  /** A row that isn't on the page is asked for, once until the next page; null when nobody knows it. */
  protected lookUp(id: Id): Promise<R | null> {
    const key = String(id);
    const row = this.find(id);
    if (row || isNone(id)) return Promise.resolve(row);
    const asked = this.known.get(key) ?? this.askRow(key, null, null, { bShowLoadMask: false }).then(rowOrNull<R>);
    this.known.set(key, asked);
    return asked;
  }
  /** As `nameOf`, also for a record that isn't on the page. */
  protected async lookUpName(id: Id, name: (row: R) => string): Promise<string> {
    if (isNone(id)) return lpk("<None>");
    const row = await this.lookUp(id);
    return row ? name(row) : lpk("<Invalid>");
  }
  private readonly askRow = this.request("POST Get", qword("ID"), (answer, id) => new this.row(id, answer));

  // ---- single records ----

  protected current(bNew = false): F | undefined {
    return this.own.get(bNew);
  }

  /**
   * With the rights on it. It fills the current record, under every screen that holds it, unless a newer choice already
   * did. For one screen alone there is `read`.
   */
  GetById: Operation<[id: Id], F> = this.own.loads((take) =>
    this.request("POST Get", oneRecord, (answer, id) => take(id, answer)),
  );

  /** A record of the caller's own, with the rights on it: no later answer changes it, and the current one stays. */
  readonly read = this.request("POST Get", oneRecord, (answer, id) => new this.record(id, answer));

  protected remove = this.request("DELETE Remove", qword("ID"));

  /** Loads into the field `out` of what is asked: `{ nId }`. The current record stays. */
  protected aside<const M extends string, const I extends string = "nId">(
    out: M,
    id = "nId" as I,
  ): Operation<[Look<M, F, I>], F> {
    return this.look(() => new this.record(), { call: "POST Get", sends: oneRecord, id, out });
  }

  /** Asks for something with the current record's id, and sends the record in the subkey `part` when it is given. */
  protected forCurrent(call: string, part?: string): Operation<[]> {
    const body = (): CConfig => {
      const [record, tree] = [this.current()!, new CConfig()];
      if (call !== "POST Create") tree.WriteQWord("", "ID", this.idOf(record));
      if (part !== undefined) record.Export(tree.GainSubkey(part));
      return tree;
    };
    return this.own.tells((tell) =>
      this.request(call, body, (answer) => {
        if (!answer.IsValueExist("", "ID")) return;
        // a new record gets its id
        tell((record) => Object.assign(record, { [idMember(record)]: answer.ReadQWord("", "ID") }));
      }),
    );
  }

  /** Cuts the portrait of the current record anew; the answer names the new one. `id` is how the request says whose it is. */
  protected editPortrait(id: string) {
    const cut = {
      nId: qword(id),
      nX: dword("Opt.\\Crop\\x"),
      nY: dword("Opt.\\Crop\\y"),
      nWidth: dword("Opt.\\Crop\\width"),
      nHeight: dword("Opt.\\Crop\\height"),
    };
    return this.own.tells((tell) =>
      this.request("PUT EditPortrait", cut, (answer) =>
        tell((record) => Object.assign(record, { stPortrait: answer.ReadQWord("", "ID") })),
      ),
    );
  }
}
