import { addAliases } from "../../core/aliases.ts";

/** Calculations for paged lists in third-party code. Our own lists use `PageList`. */

class PagingStatus {
  nMaxSize = 100; // maximum of rows on the page
  nLimit = 20; // rows of one request
  nBottomOffset = 0; // index of the first row below the visible ones
  nDisplayCount = 0; // rows on the page
  bHasNext = true;
  nScrollDirection = -1; // a constant such as SCROLLUP
  nMinTop = 0; // scroll position of the list's top
  nMaxBottom = 0; // scroll position of the list's end
  nLastScrollY = 0;
}

type LoadMore = (options: { bIsTopLoad?: boolean; bIsBottomLoad?: boolean }) => void;

/** Keeps at most 100 rows of a longer list on the page. */
export class SlidingPagingStruct extends PagingStatus {
  readonly INIT_NOSCROLL = -1; // before the first scroll event
  readonly NOSCROLL = 0;
  readonly SCROLLUP = 1;
  readonly SCROLLDOWN = 2;
  declare fnLoadMore?: LoadMore;

  constructor(options: Partial<PagingStatus> & { fnLoadMore?: LoadMore } = {}) {
    super();
    Object.assign(this, options);
  }

  InitStatus(): void {
    Object.assign(this, new PagingStatus());
  }

  SetScrollDirection(y: number): number {
    const lastY = this.nLastScrollY;
    this.nScrollDirection =
      y < lastY || (y === 0 && lastY === 0) ? this.SCROLLUP : y > lastY ? this.SCROLLDOWN : this.NOSCROLL;
    return this.nScrollDirection;
  }
  IsScrollInit = (): boolean => this.nScrollDirection === this.INIT_NOSCROLL;
  IsScrollUp = (): boolean => this.nScrollDirection === this.SCROLLUP;
  IsScrollDown = (): boolean => this.nScrollDirection === this.SCROLLDOWN;

  private get top(): number {
    return this.nBottomOffset - this.nDisplayCount;
  }
  GetTopStartPosition = (): number => Math.max(0, this.top - this.nLimit); // offset of the previous page
  GetBottomStartPosition = (): number => this.nBottomOffset; // offset of the next page
  GetPrevPageSize = (): number => Math.min(Math.abs(this.top), this.nLimit);
  GetNextPageSize = (): number => this.nLimit;

  UpdateStatus({ nLoadCount }: { nLoadCount: number }): void {
    if (this.IsScrollUp() || this.nScrollDirection === this.NOSCROLL) return;
    this.bHasNext = nLoadCount >= this.nLimit;
    this.nBottomOffset += nLoadCount;
  }

  ExistPrevPage = (): boolean => this.top > 0;
  ExistNextPage = (): boolean => this.bHasNext;
  IsFirstPage = (): boolean => this.nBottomOffset === 0;

  GetRemoveTopCount(): number {
    // rows to remove at the top
    const excessCount = Math.max(0, this.nDisplayCount - this.nMaxSize);
    this.nDisplayCount -= excessCount;
    return excessCount;
  }
  GetRemoveBottomCount(): number {
    // rows to remove at the end
    const excessCount = this.GetRemoveTopCount();
    if (excessCount > 0) {
      this.nBottomOffset -= excessCount;
      this.bHasNext = true;
    }
    return excessCount;
  }

  OnScrollChange({ nMinTop, nMaxBottom, nCurrentY }: { nMinTop: number; nMaxBottom: number; nCurrentY: number }): void {
    Object.assign(this, { nMinTop, nMaxBottom });
    this.SetScrollDirection(nCurrentY);
    if (this.IsScrollUp() && nCurrentY === nMinTop && this.ExistPrevPage()) this.fnLoadMore?.({ bIsTopLoad: true });
    else if (this.IsScrollDown() && nMaxBottom - nCurrentY < 200 && this.ExistNextPage()) {
      this.fnLoadMore?.({ bIsBottomLoad: true });
    }
  }

  OnAfterLoadData(change: {
    nLoadCount: number;
    fnTopRemoveBottom?: (count: number) => void;
    fnBottomRemoveTop?: (count: number) => void;
    fnAfterProcessLoadData?: () => void;
  }): void {
    this.nDisplayCount += change.nLoadCount;
    if (this.IsScrollUp()) change.fnTopRemoveBottom?.(this.GetRemoveBottomCount());
    else if (this.IsScrollDown() && !this.IsFirstPage()) change.fnBottomRemoveTop?.(this.GetRemoveTopCount());
    change.fnAfterProcessLoadData?.();
  }
}

addAliases(SlidingPagingStruct, {
  ResetStatus: "InitStatus",
});
