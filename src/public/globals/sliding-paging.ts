/** Calculations for paged lists in third-party code. Our own lists use `PageList`. */
import { addAliases } from "../../core/aliases.ts";

class PagingStatus {
  maxRowsOnPage = 100;
  rowsPerRequest = 20;
  nextPageOffset = 0;
  rowCountOnPage = 0;
  hasNextPage = true;
  scrollDirection = -1; // a constant such as `scrollDirectionUp`
  scrollPositionOfListTop = 0;
  scrollPositionOfListEnd = 0;
  lastScrollPosition = 0;
}

addAliases(PagingStatus, {
  nMaxSize: "maxRowsOnPage",
  nLimit: "rowsPerRequest",
  nBottomOffset: "nextPageOffset",
  nDisplayCount: "rowCountOnPage",
  bHasNext: "hasNextPage",
  nScrollDirection: "scrollDirection",
  nMinTop: "scrollPositionOfListTop",
  nMaxBottom: "scrollPositionOfListEnd",
  nLastScrollY: "lastScrollPosition",
});

type LoadMore = (options: { bIsTopLoad?: boolean; bIsBottomLoad?: boolean }) => void;

/** Keeps at most 100 rows of a longer list on the page. */
export class SlidingPagingStruct extends PagingStatus {
  readonly scrollDirectionUnset = -1; // before the first scroll
  readonly scrollDirectionNone = 0;
  readonly scrollDirectionUp = 1;
  readonly scrollDirectionDown = 2;
  declare fnLoadMore?: LoadMore;

  constructor(options: Partial<PagingStatus> & { fnLoadMore?: LoadMore } = {}) {
    super();
    Object.assign(this, options);
  }

  resetPagingStatus(): void {
    Object.assign(this, new PagingStatus());
  }

  updateScrollDirection(y: number): number {
    const lastY = this.lastScrollPosition;
    this.scrollDirection =
      y < lastY || (y === 0 && lastY === 0)
        ? this.scrollDirectionUp
        : y > lastY
          ? this.scrollDirectionDown
          : this.scrollDirectionNone;
    return this.scrollDirection;
  }
  IsScrollInit = (): boolean => this.scrollDirection === this.scrollDirectionUnset;
  isScrollingUp = (): boolean => this.scrollDirection === this.scrollDirectionUp;
  isScrollingDown = (): boolean => this.scrollDirection === this.scrollDirectionDown;

  private get top(): number {
    return this.nextPageOffset - this.rowCountOnPage;
  }
  /** Returns the offset of the page above the loaded rows. */
  GetTopStartPosition = (): number => Math.max(0, this.top - this.rowsPerRequest);
  /** Returns the offset of the page below the loaded rows. */
  GetBottomStartPosition = (): number => this.nextPageOffset;
  /** Returns how many rows to load above. */
  GetPrevPageSize = (): number => Math.min(Math.abs(this.top), this.rowsPerRequest);
  /** Returns how many rows to load below. */
  GetNextPageSize = (): number => this.rowsPerRequest;

  /** Moves the end of the loaded rows after a page has been loaded below. */
  UpdateStatus({ nLoadCount }: { nLoadCount: number }): void {
    if (this.isScrollingUp() || this.scrollDirection === this.scrollDirectionNone) return;
    this.hasNextPage = nLoadCount >= this.rowsPerRequest;
    this.nextPageOffset += nLoadCount;
  }

  hasPreviousPage = (): boolean => this.top > 0;
  existsNextPage = (): boolean => this.hasNextPage;
  isFirstPage = (): boolean => this.nextPageOffset === 0;

  /** Returns how many rows the caller must remove from the page. */
  subtractExcessRows(): number {
    const excessCount = Math.max(0, this.rowCountOnPage - this.maxRowsOnPage);
    this.rowCountOnPage -= excessCount;
    return excessCount;
  }
  subtractExcessBottomRows(): number {
    const excessCount = this.subtractExcessRows();
    if (excessCount > 0) {
      this.nextPageOffset -= excessCount;
      this.hasNextPage = true;
    }
    return excessCount;
  }

  /** Loads more rows if the user has scrolled to the top or near the end. */
  OnScrollChange({ nMinTop, nMaxBottom, nCurrentY }: { nMinTop: number; nMaxBottom: number; nCurrentY: number }): void {
    this.scrollPositionOfListTop = nMinTop;
    this.scrollPositionOfListEnd = nMaxBottom;
    this.updateScrollDirection(nCurrentY);
    if (this.isScrollingUp() && nCurrentY === nMinTop && this.hasPreviousPage())
      this.fnLoadMore?.({ bIsTopLoad: true });
    else if (this.isScrollingDown() && nMaxBottom - nCurrentY < 200 && this.existsNextPage()) {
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
    this.rowCountOnPage += change.nLoadCount;
    if (this.isScrollingUp()) change.fnTopRemoveBottom?.(this.subtractExcessBottomRows());
    else if (this.isScrollingDown() && !this.isFirstPage()) change.fnBottomRemoveTop?.(this.subtractExcessRows());
    change.fnAfterProcessLoadData?.();
  }
}

addAliases(SlidingPagingStruct, {
  ResetStatus: "resetPagingStatus",
  INIT_NOSCROLL: "scrollDirectionUnset",
  NOSCROLL: "scrollDirectionNone",
  SCROLLUP: "scrollDirectionUp",
  SCROLLDOWN: "scrollDirectionDown",
  SetScrollDirection: "updateScrollDirection",
  IsScrollUp: "isScrollingUp",
  IsScrollDown: "isScrollingDown",
  ExistPrevPage: "hasPreviousPage",
  ExistNextPage: "existsNextPage",
  IsFirstPage: "isFirstPage",
  GetRemoveTopCount: "subtractExcessRows",
  GetRemoveBottomCount: "subtractExcessBottomRows",
  InitStatus: "resetPagingStatus",
});
