/** Calculations for paged lists in third-party code. Our own lists use `PageList`. */
import { PageList } from "../../ui/page-list.ts";

class PagingStatus {
  nMaxSize = 100; // rows that may be on the page
  nLimit = 20; // rows per request
  nBottomOffset = 0; // offset of the next page
  nDisplayCount = 0; // rows that are on the page
  bHasNext = true;
  nScrollDirection = -1; // a constant such as `SCROLLUP`
  nMinTop = 0; // scroll position of the list's top
  nMaxBottom = 0; // scroll position of the list's end
  nLastScrollY = 0;
}

type LoadMore = (options: { bIsTopLoad?: boolean; bIsBottomLoad?: boolean }) => void;

/** Keeps at most 100 rows of a longer list on the page. */
export class SlidingPagingStruct extends PagingStatus {
  readonly INIT_NOSCROLL = -1; // before the first scroll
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
  ResetStatus(): void {
    this.InitStatus();
  }

  /** Stores and returns the scroll direction from `nLastScrollY` to `y`. */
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
  /** Returns the offset of the page above the loaded rows. */
  GetTopStartPosition = (): number => Math.max(0, this.top - this.nLimit);
  /** Returns the offset of the page below the loaded rows. */
  GetBottomStartPosition = (): number => this.nBottomOffset;
  /** Returns how many rows to load above. */
  GetPrevPageSize = (): number => Math.min(Math.abs(this.top), this.nLimit);
  /** Returns how many rows to load below. */
  GetNextPageSize = (): number => this.nLimit;

  /** Moves the end of the loaded rows after a page has been loaded below. */
  UpdateStatus({ nLoadCount }: { nLoadCount: number }): void {
    if (this.IsScrollUp() || this.nScrollDirection === this.NOSCROLL) return;
    this.bHasNext = nLoadCount >= this.nLimit;
    this.nBottomOffset += nLoadCount;
  }

  ExistPrevPage = (): boolean => this.top > 0;
  ExistNextPage = (): boolean => this.bHasNext;
  IsFirstPage = (): boolean => this.nBottomOffset === 0;

  /** Returns how many rows the caller must remove at the top. */
  GetRemoveTopCount(): number {
    const excessCount = Math.max(0, this.nDisplayCount - this.nMaxSize);
    this.nDisplayCount -= excessCount;
    return excessCount;
  }
  /** Returns how many rows the caller must remove at the end. */
  GetRemoveBottomCount(): number {
    const excessCount = this.GetRemoveTopCount();
    if (excessCount > 0) {
      this.nBottomOffset -= excessCount;
      this.bHasNext = true;
    }
    return excessCount;
  }

  /** Loads more rows if the user has scrolled to the top or near the end. */
  OnScrollChange({ nMinTop, nMaxBottom, nCurrentY }: { nMinTop: number; nMaxBottom: number; nCurrentY: number }): void {
    this.nMinTop = nMinTop;
    this.nMaxBottom = nMaxBottom;
    this.SetScrollDirection(nCurrentY);
    if (this.IsScrollUp() && nCurrentY === nMinTop && this.ExistPrevPage()) this.fnLoadMore?.({ bIsTopLoad: true });
    else if (this.IsScrollDown() && nMaxBottom - nCurrentY < 200 && this.ExistNextPage()) {
      this.fnLoadMore?.({ bIsBottomLoad: true });
    }
  }

  /** Removes rows at the other end after a page has been loaded, so that the page stays small. */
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

/** Tells third-party code, which requests the pages itself, what to request next. */
export class ThirdPartyPageList extends PageList<unknown> {
  private readonly paging = new SlidingPagingStruct();
  GetCurOffset(): number {
    return this.paging.GetBottomStartPosition();
  }
  GetPageSize(): number {
    return this.paging.GetNextPageSize();
  }
  UpdateStatus(loaded: { nLoadCount: number }): void {
    this.paging.UpdateStatus(loaded);
  }
  ResetStatus(): void {
    this.paging.ResetStatus();
  }
}
