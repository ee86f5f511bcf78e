import { models } from "../app/models.ts";
import { type Columns, dword, type Id, or, qword, type RecordClass, type Row, rows } from "../core/record.ts";
import { type Args, type Operation, Service } from "./service.ts";
import type { Page } from "./setting-table.ts";

/** Records that the server hands out page by page. */
export abstract class PagedService<R extends Row, F extends Row> extends Service {
  abstract row: RecordClass<R>;
  abstract record: RecordClass<F>;
  /** The last answer. */
  protected page: R[] = [];
  private own: F | undefined;

  protected list<const C extends Columns>(
    filters: C,
    call = "POST RetriveList",
  ): Operation<[query?: Args<C> & Page], R[]> {
    const page = { nOffset: or(dword("Offset"), 0), nLimit: dword("Limit") };
    const ask = this.request(call, { ...page, ...(filters as typeof page) }, (answer) => {
      this.page = rows("", this.row).read(answer, "") as R[];
      return this.page;
    }) as unknown as Operation<[object], R[]>;
    return (query, ...rest) => {
      const nLimit = query?.nLimit ?? models().GetBrowserMgr().GetDefaultItemsPerPage();
      return ask({ ...query, nLimit }, ...rest);
    };
  }

  protected current(bNew = false): F | undefined {
    if (bNew) this.own = new this.record();
    return this.own;
  }

  GetById: Operation<[id: Id], F> = this.request("POST Get", qword("ID"), (answer, id) => {
    this.own = new this.record(id, answer);
    return this.own;
  }) as Operation<[Id], F>;
}
