/** Calculations for paged lists in third-party code. Our own lists use `PageList`. */
import { addAliases } from "../../core/aliases.ts";

class PagingStatus {
  maxRowsOnPage = 100;
  rowsPerRequest = 20;
  nextPageOffset = 0;
  rowCountOnPage = 0;
  hasNextPage = true;
  scrollDirection = -1; // a constant such as `scrollingUp`
  scrollPositionOfTop = 0; // of the list
  scrollPositionOfEnd = 0; // of the list
  lastScrollPosition = 0;
}

addAliases(PagingStatus, {
  nMaxSize: "maxRowsOnPage",
  nLimit: "rowsPerRequest",
  nBottomOffset: "nextPageOffset",
  nDisplayCount: "rowCountOnPage",
  bHasNext: "hasNextPage",
  nScrollDirection: "scrollDirection",
  nMinTop: "scrollPositionOfTop",
  nMaxBottom: "scrollPositionOfEnd",
  nLastScrollY: "lastScrollPosition",
});

type LoadMore = (options: { bIsTopLoad?: boolean; bIsBottomLoad?: boolean }) => void;

/** Keeps at most 100 rows of a longer list on the page. */
export class SlidingPagingStruct extends PagingStatus {
  readonly beforeFirstScroll = -1;
  readonly notScrolling = 0;
  readonly scrollingUp = 1;
  readonly scrollingDown = 2;
  declare fnLoadMore?: LoadMore;

  constructor(options: Partial<PagingStatus> & { fnLoadMore?: LoadMore } = {}) {
    super();
    Object.assign(this, options);
  }

  resetStatus(): void {
    Object.assign(this, new PagingStatus());
  }

  updateScrollDirection(y: number): number {
    const lastY = this.lastScrollPosition;
    this.scrollDirection =
      y < lastY || (y === 0 && lastY === 0) ? this.scrollingUp : y > lastY ? this.scrollingDown : this.notScrolling;
    return this.scrollDirection;
  }
  hasNotScrolledYet = (): boolean => this.scrollDirection === this.beforeFirstScroll;
  isScrollingUp = (): boolean => this.scrollDirection === this.scrollingUp;
  isScrollingDown = (): boolean => this.scrollDirection === this.scrollingDown;

  private get top(): number {
    return this.nextPageOffset - this.rowCountOnPage;
  }
  getPreviousPageOffset = (): number => Math.max(0, this.top - this.rowsPerRequest);
  getNextPageOffset = (): number => this.nextPageOffset;
  getPreviousPageSize = (): number => Math.min(Math.abs(this.top), this.rowsPerRequest);
  getNextPageSize = (): number => this.rowsPerRequest;

  advanceAfterLoading({ nLoadCount }: { nLoadCount: number }): void {
    if (this.isScrollingUp() || this.scrollDirection === this.notScrolling) return;
    this.hasNextPage = nLoadCount >= this.rowsPerRequest;
    this.nextPageOffset += nLoadCount;
  }

  hasPreviousPage = (): boolean => this.top > 0;
  existsNextPage = (): boolean => this.hasNextPage;
  isFirstPage = (): boolean => this.nextPageOffset === 0;

  /** Returns how many rows the caller must remove. */
  dropExcessTopRows(): number {
    const excessCount = Math.max(0, this.rowCountOnPage - this.maxRowsOnPage);
    this.rowCountOnPage -= excessCount;
    return excessCount;
  }
  dropExcessBottomRows(): number {
    const excessCount = this.dropExcessTopRows();
    if (excessCount > 0) {
      this.nextPageOffset -= excessCount;
      this.hasNextPage = true;
    }
    return excessCount;
  }

  handleScroll({ nMinTop, nMaxBottom, nCurrentY }: { nMinTop: number; nMaxBottom: number; nCurrentY: number }): void {
    this.scrollPositionOfTop = nMinTop;
    this.scrollPositionOfEnd = nMaxBottom;
    this.updateScrollDirection(nCurrentY);
    if (this.isScrollingUp() && nCurrentY === nMinTop && this.hasPreviousPage())
      this.fnLoadMore?.({ bIsTopLoad: true });
    else if (this.isScrollingDown() && nMaxBottom - nCurrentY < 200 && this.existsNextPage()) {
      this.fnLoadMore?.({ bIsBottomLoad: true });
    }
  }

  dropRowsAfterLoading(change: {
    nLoadCount: number;
    fnTopRemoveBottom?: (count: number) => void;
    fnBottomRemoveTop?: (count: number) => void;
    fnAfterProcessLoadData?: () => void;
  }): void {
    this.rowCountOnPage += change.nLoadCount;
    if (this.isScrollingUp()) change.fnTopRemoveBottom?.(this.dropExcessBottomRows());
    else if (this.isScrollingDown() && !this.isFirstPage()) change.fnBottomRemoveTop?.(this.dropExcessTopRows());
    change.fnAfterProcessLoadData?.();
  }
}

addAliases(SlidingPagingStruct, {
  ResetStatus: "resetStatus",
  INIT_NOSCROLL: "beforeFirstScroll",
  NOSCROLL: "notScrolling",
  SCROLLUP: "scrollingUp",
  SCROLLDOWN: "scrollingDown",
  SetScrollDirection: "updateScrollDirection",
  IsScrollInit: "hasNotScrolledYet",
  IsScrollUp: "isScrollingUp",
  IsScrollDown: "isScrollingDown",
  GetTopStartPosition: "getPreviousPageOffset",
  GetBottomStartPosition: "getNextPageOffset",
  GetPrevPageSize: "getPreviousPageSize",
  GetNextPageSize: "getNextPageSize",
  UpdateStatus: "advanceAfterLoading",
  ExistPrevPage: "hasPreviousPage",
  ExistNextPage: "existsNextPage",
  IsFirstPage: "isFirstPage",
  GetRemoveTopCount: "dropExcessTopRows",
  GetRemoveBottomCount: "dropExcessBottomRows",
  OnScrollChange: "handleScroll",
  OnAfterLoadData: "dropRowsAfterLoading",
  InitStatus: "resetStatus",
});
