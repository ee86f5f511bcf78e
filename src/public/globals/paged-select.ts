/** A select field that loads its choices from the server page by page. The last choice loads the next page. */
import { showFailure } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { shareInFlight } from "../../core/shared-work.ts";
import type { PickRow } from "../../ui/multi-content-select.ts";
import { type SuggestConfig, SuggestSelectField } from "../../ui/suggest-select.ts";
import { type PagedList, type PageQuery, pageSize } from "../../workflow/forms/paged-lists.ts";

/** The value of the last choice, "More...". */
export const more = -1;

export interface PagedConfig<Q extends PageQuery> extends SuggestConfig {
  /** The field writes the offset of each page into this object. Set `nOffset` to null to load the first page again. */
  iQueryCondition?: Q;
}

export class PagedSelectField<Q extends PageQuery = PageQuery> extends SuggestSelectField {
  readonly iQueryCondition: Q;
  private readonly page: PagedList<Q>;
  private readonly onChange: ((field: SuggestSelectField) => void) | undefined;

  constructor({ iQueryCondition, fnChange, ...config }: PagedConfig<Q>, page: PagedList<Q>) {
    super(config);
    this.iQueryCondition = iQueryCondition ?? ({} as Q);
    this.page = page;
    this.onChange = fnChange;
  }

  /** Loads the next page. Resolves to false if that fails. Concurrent calls share one request. */
  readonly loadMore = shareInFlight(() => this.load());

  /** Called by third-party forms. Calls `fnCb` after a success. */
  async fnLoadData({ fnCb }: { fnCb?(): void } = {}): Promise<void> {
    if (await this.loadMore()) fnCb?.();
  }

  private async load(): Promise<boolean> {
    const query = this.iQueryCondition;
    query.nLimit ||= pageSize;
    const before = query.nOffset;
    query.nOffset = typeof before === "number" ? before + query.nLimit : 0;
    const result = await this.page.load(query);
    if (!result.bOk) {
      // the next call loads the same page again
      query.nOffset = before;
      showFailure(this.page.errorKey, result);
      return false;
    }
    const known = this.rows.filter((row) => this.valueOf(row) !== more);
    const rest: PickRow[] = result.value.length >= pageSize ? [[more, lpk("More..."), ""]] : [];
    this.setData([...known, ...result.value, ...rest]);
    return true;
  }

  override choose(row: PickRow): void {
    if (this.valueOf(row) !== more) {
      super.choose(row);
      this.onChange?.(this);
      return;
    }
    this.setValue("");
    void this.loadMore().then(() => this.open());
  }
}
