import { models } from "../app/models.ts";
import type { CConfig } from "../core/config.ts";
import { type Columns, dword, type Id, or, qword, type RecordClass, type Row, rows } from "../core/record.ts";
import { type Conditions, conditions, limitTo, type Paging } from "./conditions.ts";
import { type Args, idWithRights, type Look, type Operation, Service } from "./service.ts";
import type { Page } from "./setting-table.ts";

type Take<R, A> = (rows: R[], asked: A) => void;

const pageColumns = { nOffset: or(dword("Offset"), 0), nLimit: dword("Limit") };
const oneRecord = idWithRights(qword("ID"));

/** Records that the server hands out page by page. Their ids have 64 bits and are text. */
export abstract class PagedService<R extends Row, F extends Row> extends Service {
  abstract row: RecordClass<R>;
  abstract record: RecordClass<F>;
  /** The last answer, in its order. */
  protected page: R[] = [];
  private own: F | undefined;
  private asked = 0;
  private taken = 0;

  private readonly keep = (found: R[]): void => {
    this.page = found;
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
    return (query = {} as Args<C> & Page, ...rest) => {
      query.nOffset ??= 0;
      query.nLimit ??= models().GetBrowserMgr().GetDefaultItemsPerPage();
      return ask(query, ...rest);
    };
  }

  /** The advanced query: what it finds becomes the page. */
  protected query(take: Take<R, Conditions> = this.keep): Operation<[asked: Conditions, paging?: Paging], R[]> {
    const ask = this.request("POST Query", conditions(""), (answer, asked) => {
      const found = this.rowsOf(answer);
      take(found, asked);
      return found;
    }) as Operation<[Conditions], R[]>;
    return (asked, paging = {}, ...rest) => {
      limitTo(paging, asked);
      return ask(asked, ...rest);
    };
  }

  // ---- rows of the page ----

  protected idOf(row: R | F): string {
    const { nId, stId } = row as { nId?: Id; stId?: string };
    return String(nId ?? stId ?? 0);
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

  // ---- single records ----

  protected current(bNew = false): F | undefined {
    if (bNew) {
      this.own = new this.record();
      this.taken = this.asked + 1;
    }
    return this.own;
  }

  /** With the rights on it. It becomes the current one, unless a newer choice already did. */
  GetById: Operation<[id: Id], F> = (id, ...rest) => {
    this.own ??= new this.record();
    this.asked += 1;
    const turn = this.asked;
    const ask = this.request("POST Get", oneRecord, (answer) => {
      const record = new this.record(id, answer);
      if (turn >= this.taken) {
        this.taken = turn;
        this.own = record;
      }
      return record;
    }) as Operation<[Id], F>;
    return ask(id, ...rest);
  };

  /** Loads into the field `out` of what is asked: `{ nId }`. The current record stays. */
  protected aside<const M extends string, const I extends string = "nId">(
    out: M,
    id = "nId" as I,
  ): Operation<[Look<M, F, I>], F> {
    return this.look(() => new this.record(), { call: "POST Get", sends: oneRecord, id, out });
  }
}
