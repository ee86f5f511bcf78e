import { shallowReactive } from "vue";
import type { Answer, Failure } from "../model/service.ts";
import { SCROLLDOWN, SCROLLUP, SlidingPagingStruct } from "./sliding-paging.ts";

export interface LoadOptions {
  bShowLoadMask?: boolean;
  bIsTopLoad?: boolean;
  bIsBottomLoad?: boolean;
}

/** With its place in the full list, and whether that may go on behind it. */
type Page<R> = { bOk: true; value: R[]; nOffset: number; isFull: boolean } | Failure;

export interface PageSource<R> {
  load(page: { nOffset: number; nLimit: number; bShowLoadMask?: boolean }): Promise<Answer<R[]>>;
  id(row: R): string;
  failed(answer: Failure): void;
}

/** A long list of the server, page by page in both directions. */
export class PageList<R> {
  private readonly source: PageSource<R>;
  private readonly paging = new SlidingPagingStruct();
  private readonly state = shallowReactive({
    rows: [] as R[],
    /** The first page has come. */
    ready: false,
    hasNext: true,
    hasPrevious: false,
    /** The load that brought nothing, to be tried again. */
    failed: null as LoadOptions | null,
    /** The rows that the last scroll brought. */
    fresh: new Set<string>(),
    /** How often its reader has begun anew. */
    beginnings: 0,
  });
  /** Grows with every refresh: an answer from before is dropped. */
  private age = 0;
  private running: Promise<boolean> | null = null;
  /** Until a view says otherwise. */
  private isAtTop = true;
  private isOutdated = false;
  /** So many pages below in a row brought nothing new. */
  private barren = 0;

  constructor(source: PageSource<R>) {
    this.source = source;
  }

  get rows(): readonly R[] {
    return this.state.rows;
  }
  get bHasNext(): boolean {
    return this.state.hasNext;
  }
  get hasPrevious(): boolean {
    return this.state.hasPrevious;
  }
  get ready(): boolean {
    return this.state.ready;
  }
  get failed(): LoadOptions | null {
    return this.state.failed;
  }
  get beginnings(): number {
    return this.state.beginnings;
  }
  isFresh = (row: R): boolean => this.state.fresh.has(this.source.id(row));
  /** They have been seen: coming back to the list doesn't make them new again. */
  settle(): void {
    if (this.state.fresh.size > 0) this.state.fresh = new Set();
  }
  key = (row: R): string => this.source.id(row);

  /** Neither top nor bottom: the first page again. Says whether the list shows what was asked for, or newer. */
  load(o: LoadOptions = {}): Promise<boolean> {
    const isRefresh = !o.bIsTopLoad && !o.bIsBottomLoad;
    if (!isRefresh && this.running) return this.running;
    if (isRefresh) {
      this.age += 1;
      this.isOutdated = false;
    }
    const run = this.ask(o, isRefresh, this.age).finally(() => {
      if (this.running === run) this.running = null;
    });
    this.running = run;
    return run;
  }

  /** For a button: whoever asks for the newest rows sees them, from further down, too. */
  async refresh(): Promise<boolean> {
    const hasCome = await this.load();
    if (hasCome) this.state.beginnings += 1;
    return hasCome;
  }

  /** The server's list has changed. Who reads further down keeps rows and place until they are back at the top. */
  renew(): void {
    // what nobody has asked for yet will be new anyway
    if (!this.state.ready && !this.running) return;
    this.isOutdated = true;
    // many changes that come together are one
    queueMicrotask(() => this.reachTop(this.isAtTop));
  }

  /** Whether the list's reader is at its top; told by the view. */
  reachTop(isAtTop: boolean): void {
    this.isAtTop = isAtTop;
    if (isAtTop && this.isOutdated) void this.load({ bShowLoadMask: false });
  }

  private async ask(o: LoadOptions, isRefresh: boolean, age: number): Promise<boolean> {
    const { paging } = this;
    const isUp = !isRefresh && o.bIsTopLoad === true;
    const answer = await (isRefresh ? this.loadFirst(o) : isUp ? this.loadAbove(o) : this.loadBelow(o));
    if (age !== this.age) return this.running ?? answer.bOk;
    this.state.failed = answer.bOk ? null : o;
    if (!answer.bOk) {
      // the paging stays as it was, so that the page can be asked for again
      this.source.failed(answer);
      return false;
    }
    if (isRefresh) {
      paging.ResetStatus();
      this.state.rows = [];
    } else {
      paging.nScrollDirection = isUp ? SCROLLUP : SCROLLDOWN;
    }
    this.add(answer);
    this.state.ready = true;
    return true;
  }

  private async loadAt(nOffset: number, nLimit: number, { bShowLoadMask }: LoadOptions): Promise<Page<R>> {
    const answer = await this.source.load({ nOffset, nLimit, bShowLoadMask });
    return answer.bOk ? { ...answer, nOffset, isFull: answer.value.length >= nLimit } : answer;
  }

  private loadFirst = (o: LoadOptions): Promise<Page<R>> => this.loadAt(0, this.paging.GetNextPageSize(), o);

  /** New rows at the list's head push the others down: the page goes on until it meets the first row that is shown. */
  private async loadAbove(o: LoadOptions): Promise<Page<R>> {
    const { paging } = this;
    const [nOffset, nLimit] = [paging.GetTopStartPosition(), paging.GetPrevPageSize() + 1];
    const page = await this.loadAt(nOffset, nLimit, o);
    if (!page.bOk || this.indexOf(page.value, this.state.rows[0]) >= 0) return page;
    const rest = await this.loadAt(nOffset + nLimit, paging.nLimit, o);
    return rest.bOk ? { ...page, value: [...page.value, ...rest.value] } : rest;
  }

  /** Rows that left the list above pull the others up: the page begins further up until it meets a row that is shown. */
  private async loadBelow(o: LoadOptions): Promise<Page<R>> {
    const { paging, state, source } = this;
    const last = state.rows.at(-1);
    const shown = new Set(state.rows.map(source.id));
    let nOffset = Math.max(0, paging.GetBottomStartPosition() - 1);
    let page = await this.loadAt(nOffset, paging.GetNextPageSize() + 1, o);
    while (page.bOk && last && nOffset > 0 && !page.value.some((row) => shown.has(source.id(row)))) {
      const nLimit = Math.min(nOffset, paging.nLimit);
      nOffset -= nLimit;
      const before = await this.loadAt(nOffset, nLimit, o);
      page = before.bOk ? { ...page, nOffset, value: [...before.value, ...page.value] } : before;
    }
    if (!page.bOk) return page;
    let joint = this.indexOf(page.value, last);
    // the last row has gone: what is new among those that were above it doesn't belong below
    if (joint < 0) joint = page.value.findLastIndex((row) => shown.has(source.id(row)));
    const overlap = joint + 1;
    return { ...page, nOffset: nOffset + overlap, value: page.value.slice(overlap) };
  }

  private indexOf(rows: R[], wanted: R | undefined): number {
    const { id } = this.source;
    return wanted === undefined ? -1 : rows.findIndex((row) => id(row) === id(wanted));
  }

  private add({ value, nOffset, isFull }: Extract<Page<R>, { bOk: true }>): void {
    const { paging, state, source } = this;
    // a row that moved between the two answers of one page comes twice
    const loaded = [...new Map(value.map((row) => [source.id(row), row])).values()];
    const known = new Set(state.rows.map(source.id));
    const isUp = paging.IsScrollUp();
    // a row that moved while the list was open comes twice
    const fresh = loaded.filter((row) => !known.has(source.id(row)));
    state.fresh = new Set(paging.IsScrollInit() ? [] : fresh.map(source.id));
    const again = new Set(loaded.map(source.id));
    let rows = isUp
      ? [...loaded, ...state.rows.filter((row) => !again.has(source.id(row)))]
      : [...state.rows, ...fresh];
    paging.nBottomOffset = isUp ? nOffset + rows.length : nOffset;
    paging.OnAfterLoadData({
      nLoadCount: fresh.length,
      fnTopRemoveBottom: (count) => {
        rows = rows.slice(0, rows.length - count);
      },
      fnBottomRemoveTop: (count) => {
        rows = rows.slice(count);
      },
    });
    paging.UpdateStatus({ nLoadCount: loaded.length });
    if (!isUp) {
      this.barren = fresh.length > 0 ? 0 : this.barren + 1;
      // the shown rows fill no more pages than that: a server that still brings none but these repeats itself without end
      paging.bHasNext = isFull && this.barren <= paging.nMaxSize / paging.nLimit;
    }
    state.rows = rows;
    this.showPaging();
  }

  private showPaging(): void {
    this.state.hasNext = this.paging.ExistNextPage();
    this.state.hasPrevious = this.paging.ExistPrevPage();
  }

  /** The rows are the same, but more is known about them. */
  change(renew: (row: R) => R): void {
    this.state.rows = this.state.rows.map(renew);
  }

  remove(id: string): void {
    const rows = this.state.rows.filter((row) => this.source.id(row) !== id);
    if (rows.length === this.state.rows.length) return;
    this.paging.dropRow();
    this.state.rows = rows;
    this.showPaging();
  }

  /** A row that the server pushed and has at the head of the full list. */
  prepend(row: R): void {
    const { paging, state, source } = this;
    if (!state.ready || state.rows.some((one) => source.id(one) === source.id(row))) return;
    paging.nBottomOffset += 1;
    // who has scrolled down finds it with the pages above
    if (!state.hasPrevious) {
      paging.nDisplayCount += 1;
      const rows = [row, ...state.rows];
      state.rows = rows.slice(0, rows.length - paging.GetRemoveBottomCount());
      state.fresh = new Set([source.id(row)]);
    }
    this.showPaging();
  }
}
