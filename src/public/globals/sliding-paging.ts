/** Calculations for paged lists in third-party code. Our own lists use `PageList`. */

class PagingStatus {
  nMaxSize = 100;
  nLimit = 20;
  /** Index of the first row below the visible ones. */
  nBottomOffset = 0;
  nDisplayCount = 0;
  bHasNext = true;
  nScrollDirection = -1;
  nMinTop = 0;
  nMaxBottom = 0;
  nLastScrollY = 0;
}

type LoadMore = (options: { bIsTopLoad?: boolean; bIsBottomLoad?: boolean }) => void;

/** Keeps at most 100 rows of a longer list on the page. */
export class SlidingPagingStruct extends PagingStatus {
  /** The direction before the first scroll event. */
  readonly INIT_NOSCROLL = -1;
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
  GetTopStartPosition = (): number => Math.max(0, this.top - this.nLimit);
  GetBottomStartPosition = (): number => this.nBottomOffset;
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
    const excessCount = Math.max(0, this.nDisplayCount - this.nMaxSize);
    this.nDisplayCount -= excessCount;
    return excessCount;
  }
  GetRemoveBottomCount(): number {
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
