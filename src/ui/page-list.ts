import { shallowReactive } from "vue";
import { type RetryResult, refreshWithRetry } from "../app/retry.ts";
import { LatestOnly } from "../core/latest-only.ts";
import type { Failure, Result } from "../model/service.ts";

export interface LoadOptions {
  bShowLoadMask?: boolean;
  bIsTopLoad?: boolean;
  bIsBottomLoad?: boolean;
}

/** A load that has failed, and the reason. */
export interface FailedLoad extends LoadOptions {
  stErrId: string;
}

const pageSize = 20;
const maxRows = 100;

/** Returns true if the load adds a page above or below the rows, and false if it refreshes the list. */
export const isLoadOfMoreRows = ({ bIsTopLoad, bIsBottomLoad }: LoadOptions): boolean =>
  Boolean(bIsTopLoad || bIsBottomLoad);

/** Consecutive pages of the server's list. */
interface LoadedRange<R> {
  bOk: true;
  pages: R[][];
  /** Number of rows that the server has above these pages. */
  offset: number;
  /** The last page was full, so there may be more rows below. */
  isFull: boolean;
}

export interface PageSource<R> {
  load(page: { nOffset: number; nLimit: number; bShowLoadMask?: boolean }): Promise<Result<R[]>>;
  id(row: R): string;
  /** Called only if the user was waiting with a load mask. The list itself shows all failures. */
  failed(response: Failure): void;
}

type OnFailure = (failure: Failure) => unknown;
const optionsWithoutLoadMask = { bShowLoadMask: false };

/**
 * Loads a long list from the server page by page in both directions, and keeps at most 100 rows.
 *
 * The server's list can change between two requests, and the server may sort each page separately. So a new page is only
 * added if it shares a row with the visible ones.
 */
export class PageList<R> {
  private readonly rowSource: PageSource<R>;
  private loadedPages: R[][] = [];
  private readonly state = shallowReactive({
    rows: [] as R[],
    /** Number of rows that the server has above `rows`. Negative if some of `rows` are no longer in the server's list. */
    countAbove: 0,
    /** The first page has loaded. */
    ready: false,
    hasNext: true,
    /** Shown in the list, with a retry button. */
    failed: null as FailedLoad | null,
    /** Ids of the rows that are highlighted as new. */
    highlightedIds: new Set<string>(),
    /** Number of refreshes by the user; after each, the view scrolls to the top. */
    refreshCount: 0,
  });
  private readonly refreshTracker = new LatestOnly();
  /** Returns false after a later refresh has started. The response is then ignored. */
  private isLatestRefresh = this.refreshTracker.start();
  private currentLoadPromise: Promise<RetryResult> | null = null;
  /** True while the user sees the top of the list. The view reports this with `onTopChanged`. */
  private isScrolledToTop = true;
  private areRowsOutdated = false;
  /** Retries only at the top of the list, because a refresh would replace the rows that a user has scrolled to. */
  private readonly refreshFirstPage = refreshWithRetry(
    ([options, onFailure]: [LoadOptions, OnFailure], isAgain) =>
      this.startLoadingRows(
        isAgain ? optionsWithoutLoadMask : options,
        isAgain ? (failure) => this.offerRetry(optionsWithoutLoadMask, failure) : onFailure,
      ),
    () => this.isScrolledToTop,
  );
  /** Consecutive pages without a new row; stops endless loading when the server repeats itself. */
  private pageCountWithoutNewRows = 0;

  constructor(source: PageSource<R>) {
    this.rowSource = source;
  }

  get rows(): readonly R[] {
    return this.state.rows;
  }
  get bHasNext(): boolean {
    return this.state.hasNext;
  }
  get hasPrevious(): boolean {
    return this.state.countAbove > 0;
  }
  get ready(): boolean {
    return this.state.ready;
  }
  get failed(): FailedLoad | null {
    return this.state.failed;
  }
  get refreshCount(): number {
    return this.state.refreshCount;
  }
  isHighlighted = (row: R): boolean => this.state.highlightedIds.has(this.rowSource.id(row));
  /** Ends the highlight of new rows, so that it doesn't start again when the user returns to the list. */
  clearHighlight(): void {
    if (this.state.highlightedIds.size > 0) this.state.highlightedIds = new Set();
  }
  keyOf = (row: R): string => this.rowSource.id(row);

  /**
   * Loads a page above or below, or refreshes the list. Resolves to false if it failed and no later refresh succeeded.
   * Without a load mask, a failure shows only in the list, because the user may be looking at something else.
   */
  load(options: LoadOptions = {}): Promise<boolean> {
    return this.loadOrRefresh(options, (failure) => {
      this.offerRetry(options, failure);
      if (options.bShowLoadMask !== false) this.rowSource.failed(failure);
    });
  }

  /** For automatic loads, as after scrolling. */
  loadWithoutMask(options: LoadOptions): void {
    const quietOptions = { ...options, ...optionsWithoutLoadMask };
    // a failed refresh shows no button while rows show, because it is retried automatically
    void this.loadOrRefresh(quietOptions, (failure) => {
      if (failure.isFinal || isLoadOfMoreRows(options) || !this.ready) this.offerRetry(quietOptions, failure);
    });
  }
  private offerRetry(options: LoadOptions, { stErrId }: Failure): void {
    this.state.failed = { ...options, stErrId };
  }

  /** For a refresh button: also scrolls to the top, where the newest rows are. */
  async refresh(): Promise<boolean> {
    const isRefreshed = await this.load();
    if (isRefreshed) this.state.refreshCount += 1;
    return isRefreshed;
  }

  /** Marks the list as stale. It refreshes at once if the user is at its top, otherwise when they return there. */
  invalidate(): void {
    // a list that hasn't been loaded yet can't be stale
    if (!this.state.ready && !this.failed && !this.currentLoadPromise) return;
    this.areRowsOutdated = true;
    // several changes at once need only one refresh
    queueMicrotask(() => this.onTopChanged(this.isScrolledToTop));
  }

  /** Called by the view when the user reaches or leaves the top of the list. */
  onTopChanged(isAtTop: boolean): void {
    this.isScrolledToTop = isAtTop;
    if (isAtTop && this.areRowsOutdated) this.loadWithoutMask({});
  }

  private async loadOrRefresh(options: LoadOptions, onFailure: OnFailure): Promise<boolean> {
    const { bOk } = await (isLoadOfMoreRows(options)
      ? (this.currentLoadPromise ?? this.startLoadingRows(options, onFailure))
      : this.refreshFirstPage([options, onFailure]));
    return bOk;
  }

  private startLoadingRows(options: LoadOptions, onFailure: OnFailure): Promise<RetryResult> {
    if (!isLoadOfMoreRows(options)) {
      this.isLatestRefresh = this.refreshTracker.start();
      this.areRowsOutdated = false;
    }
    const newLoadPromise = this.requestRows(options, onFailure, this.isLatestRefresh).finally(() => {
      if (this.currentLoadPromise === newLoadPromise) this.currentLoadPromise = null;
    });
    this.currentLoadPromise = newLoadPromise;
    return newLoadPromise;
  }

  private async requestRows(options: LoadOptions, onFailure: OnFailure, isLatest: () => boolean): Promise<RetryResult> {
    const { bIsTopLoad: isAbove = false, bIsBottomLoad: isBelow = false } = options;
    const response = await (isAbove
      ? this.loadAbove(options)
      : isBelow
        ? this.loadRowsBelow(options)
        : this.loadRange(0, pageSize, options));
    if (!isLatest()) return this.currentLoadPromise ?? response;
    this.areRowsOutdated ||= !response.bOk && !response.isFinal && !isLoadOfMoreRows(options);
    if (response.bOk) this.addPages(response, isAbove);
    else onFailure(response);
    return response;
  }

  private async loadRange(
    offset: number,
    limit: number,
    { bShowLoadMask }: LoadOptions,
  ): Promise<LoadedRange<R> | Failure> {
    const response = await this.rowSource.load({ nOffset: offset, nLimit: limit, bShowLoadMask });
    if (!response.bOk) return response;
    return { bOk: true, pages: [response.value], offset, isFull: response.value.length >= limit };
  }

  /** Loads more pages until they overlap the current rows: new rows at the head of the list may have pushed these down. */
  private async loadAbove(options: LoadOptions): Promise<LoadedRange<R> | Failure> {
    const { countAbove } = this.state;
    const offset = Math.max(0, countAbove - pageSize);
    let loadedRange = await this.loadRange(offset, countAbove - offset + 1, options);
    while (loadedRange.bOk && loadedRange.isFull && !this.overlapsCurrentRows(loadedRange.pages)) {
      const { pages } = loadedRange;
      const nextRange = await this.loadRange(offset + pages.flat().length, pageSize, options);
      loadedRange = nextRange.bOk ? { ...nextRange, offset, pages: [...pages, ...nextRange.pages] } : nextRange;
    }
    return loadedRange;
  }

  /** Loads earlier pages until they overlap the current rows: rows removed on the server may have moved these up. */
  private async loadRowsBelow(options: LoadOptions): Promise<LoadedRange<R> | Failure> {
    const { countAbove, rows } = this.state;
    let loadedRange = await this.loadRange(Math.max(0, countAbove + rows.length - 1), pageSize + 1, options);
    while (loadedRange.bOk && loadedRange.offset > 0 && !this.overlapsCurrentRows(loadedRange.pages)) {
      const { pages, isFull, offset } = loadedRange;
      const startOffset = Math.max(0, offset - pageSize);
      const rangeBefore = await this.loadRange(startOffset, offset - startOffset, options);
      loadedRange = rangeBefore.bOk ? { ...rangeBefore, isFull, pages: [...rangeBefore.pages, ...pages] } : rangeBefore;
    }
    return loadedRange;
  }

  private get ids(): Set<string> {
    return new Set(this.state.rows.map(this.rowSource.id));
  }

  /** Returns true if the pages share a row with the current ones. `maxRows` rows needn't, because they replace all others. */
  private overlapsCurrentRows(pages: R[][]): boolean {
    const [{ ids }, rows] = [this, pages.flat()];
    return ids.size === 0 || rows.length >= maxRows || rows.some((row) => ids.has(this.rowSource.id(row)));
  }

  private addPages({ pages, offset, isFull }: LoadedRange<R>, isAbove: boolean): void {
    const { state, rowSource } = this;
    // the pages begin with the first row of the list, so they replace all current rows
    const isFirstPage = !isAbove && offset === 0;
    const knownIds = isFirstPage ? new Set<string>() : this.ids;
    // drop repeated rows: a row that has moved between two requests is in both responses
    const newPages = pages.map((page) => page.filter((row) => knownIds.size < knownIds.add(rowSource.id(row)).size));
    if (isAbove) {
      state.countAbove = offset;
      this.showPages([...newPages, ...this.loadedPages], true);
    } else {
      this.pageCountWithoutNewRows = newPages.flat().length > 0 ? 0 : this.pageCountWithoutNewRows + 1;
      // this many pages without a new row mean that the server always returns the same rows
      state.hasNext = isFull && this.pageCountWithoutNewRows <= maxRows / pageSize;
      this.showPages(isFirstPage ? newPages : [...this.loadedPages, ...newPages]);
      state.countAbove = offset + pages.flat().length - state.rows.length;
    }
    state.highlightedIds = new Set(isFirstPage ? [] : newPages.flat().map(rowSource.id));
    state.ready = true;
    state.failed = null;
  }

  /** Shows these pages. Removes whole ones if there are too many rows, because the server may sort each page separately. */
  private showPages(pages: R[][], isAbove = false): void {
    this.loadedPages = pages;
    while (this.loadedPages.length > 1 && this.loadedPages.flat().length > maxRows) {
      this.loadedPages = isAbove ? this.loadedPages.slice(0, -1) : this.loadedPages.slice(1);
      this.state.hasNext ||= isAbove;
    }
    this.state.rows = this.loadedPages.flat();
  }

  /** Updates rows without changing their order. */
  updateRows(updateRow: (row: R) => R): void {
    this.showPages(this.loadedPages.map((page) => page.map(updateRow)));
  }

  remove(id: string): void {
    this.showPages(this.loadedPages.map((page) => page.filter((row) => this.rowSource.id(row) !== id)));
  }

  /** Adds a row that the server has pushed and that is now the first one of its list. */
  prepend(row: R): void {
    const { state, rowSource } = this;
    if (!state.ready || this.ids.has(rowSource.id(row))) return;
    if (this.hasPrevious) {
      // the row will load with the pages above
      state.countAbove += 1;
    } else {
      this.showPages([[row], ...this.loadedPages], true);
      state.highlightedIds = new Set([rowSource.id(row)]);
    }
  }
}
