/** A select field that loads its choices from the server page by page. The last choice loads the next page. */

import { showFailure } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { shareInFlight } from "../../core/shared-work.ts";
import type { ChoiceRow } from "../../ui/multi-content-select.ts";
import { type SuggestSelectConfig, SuggestSelectField } from "../../ui/suggest-select.ts";
import { type PagedList, type PageQuery, pageSize } from "../../workflow/forms/paged-lists.ts";

/** The value of the last choice, "More...". */
export const loadMoreValue = -1;

export interface PagedSelectOptions<Q extends PageQuery> extends SuggestSelectConfig {
  /** The field writes the offset of each page into this object. Set `nOffset` to null to load the first page again. */
  iQueryCondition?: Q;
}

export class PagedSelectField<Q extends PageQuery = PageQuery> extends SuggestSelectField {
  readonly iQueryCondition: Q;
  private readonly pagedList: PagedList<Q>;
  private readonly onChange: ((field: SuggestSelectField) => void) | undefined;

  constructor({ iQueryCondition, fnChange, ...config }: PagedSelectOptions<Q>, pagedList: PagedList<Q>) {
    super(config);
    this.iQueryCondition = iQueryCondition ?? ({} as Q);
    this.pagedList = pagedList;
    this.onChange = fnChange;
  }

  /** Loads the next page. Resolves to false if that fails. Concurrent calls share one request. */
  readonly loadMore = shareInFlight(() => this.loadNextPage());

  /** Called by third-party forms. Calls `fnCb` after a success. */
  async fnLoadData({ fnCb }: { fnCb?(): void } = {}): Promise<void> {
    if (await this.loadMore()) fnCb?.();
  }

  private async loadNextPage(): Promise<boolean> {
    const query = this.iQueryCondition;
    query.nLimit ||= pageSize;
    const previousOffset = query.nOffset;
    query.nOffset = typeof previousOffset === "number" ? previousOffset + query.nLimit : 0;
    const result = await this.pagedList.load(query);
    if (!result.bOk) {
      // the next call loads the same page again
      query.nOffset = previousOffset;
      showFailure(this.pagedList.errorKey, result);
      return false;
    }
    const loadedRows = this.rows.filter((row) => this.valueOf(row) !== loadMoreValue);
    const moreButtonRows: ChoiceRow[] = result.value.length >= pageSize ? [[loadMoreValue, lpk("More..."), ""]] : [];
    this.setChoiceRows([...loadedRows, ...result.value, ...moreButtonRows]);
    return true;
  }

  override choose(row: ChoiceRow): void {
    if (this.valueOf(row) !== loadMoreValue) {
      super.choose(row);
      this.onChange?.(this);
      return;
    }
    this.setValue("");
    void this.loadMore().then(() => this.open());
  }
}
