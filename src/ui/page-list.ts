import { shallowReactive } from "vue";
import { refreshWithRetry, type Tried } from "../app/retry.ts";
import { LatestOnly } from "../core/latest-only.ts";
import type { Failure, Result } from "../model/service.ts";

export interface LoadOptions {
  bShowLoadMask?: boolean;
  bIsTopLoad?: boolean;
  bIsBottomLoad?: boolean;
}

const pageSize = 20;
const mostRows = 100;

/** More of what shows, above or below; without that it is read anew. */
export const isPart = ({ bIsTopLoad, bIsBottomLoad }: LoadOptions): boolean => Boolean(bIsTopLoad || bIsBottomLoad);

/** Neighbouring pages of the server's list, with so many rows above them, and whether it may go on below. */
type Part<R> = { bOk: true; pages: R[][]; nOffset: number; isFull: boolean } | Failure;

export interface PageSource<R> {
  load(page: { nOffset: number; nLimit: number; bShowLoadMask?: boolean }): Promise<Result<R[]>>;
  id(row: R): string;
  failed(answer: Failure): void;
}

type Tell = (failure: Failure) => unknown;
const quietly = { bShowLoadMask: false };

/**
 * A long list of the server, page by page in both directions, and never more than 100 rows of it. The server's list
 * changes meanwhile, and a page may have an order of its own: so pages meet where they have a row in common.
 */
export class PageList<R> {
  private readonly source: PageSource<R>;
  private pages: R[][] = [];
  private readonly state = shallowReactive({
    rows: [] as R[],
    /** How many rows the server has above these; below 0 when some of these have left its list. */
    above: 0,
    /** The first page has come. */
    ready: false,
    hasNext: true,
    /** The load that brought nothing, to be tried again. */
    failed: null as LoadOptions | null,
    /** The rows that the last scroll brought. */
    fresh: new Set<string>(),
    /** How often its reader has begun anew. */
    refreshCount: 0,
  });
  private readonly refreshes = new LatestOnly();
  /** No refresh has begun since: an answer from before is dropped. */
  private isCurrent = this.refreshes.start();
  private running: Promise<Tried> | null = null;
  /** Until a view says otherwise. */
  private isAtTop = true;
  private isOutdated = false;
  /** Who has gone further down keeps their place: then it goes on when they are back at the top. */
  private readonly readHead = refreshWithRetry(
    ([o, tell]: [LoadOptions, Tell], isAgain) =>
      this.start(isAgain ? quietly : o, isAgain ? () => this.offer(quietly) : tell),
    () => this.isAtTop,
  );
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
    return this.state.above > 0;
  }
  get ready(): boolean {
    return this.state.ready;
  }
  get failed(): LoadOptions | null {
    return this.state.failed;
  }
  get refreshCount(): number {
    return this.state.refreshCount;
  }
  isFresh = (row: R): boolean => this.state.fresh.has(this.source.id(row));
  /** They have been seen: coming back to the list doesn't make them new again. */
  clearHighlight(): void {
    if (this.state.fresh.size > 0) this.state.fresh = new Set();
  }
  key = (row: R): string => this.source.id(row);

  /** Neither top nor bottom: the first page again. Says whether the list shows what was asked for, or newer. */
  load(o: LoadOptions = {}): Promise<boolean> {
    return this.read(o, (answer) => {
      this.offer(o);
      this.source.failed(answer);
    });
  }

  /** Unasked, as for whoever scrolls: nothing covers the rows, and a page that fails is offered in its place. */
  loadQuietly(o: LoadOptions): void {
    const quiet = { ...o, ...quietly };
    // rows that are there stay where they are: most of what fails comes a moment later
    void this.read(quiet, ({ isFinal }) => (isFinal || isPart(o) || !this.ready) && this.offer(quiet));
  }
  private offer(o: LoadOptions): void {
    this.state.failed = o;
  }

  /** For a button: whoever asks for the newest rows sees them, from further down, too. */
  async refresh(): Promise<boolean> {
    const hasCome = await this.load();
    if (hasCome) this.state.refreshCount += 1;
    return hasCome;
  }

  /** The server's list has changed. Who reads further down keeps rows and place until they are back at the top. */
  invalidate(): void {
    // what nobody has asked for yet will be new anyway
    if (!this.state.ready && !this.failed && !this.running) return;
    this.isOutdated = true;
    // many changes that come together are one
    queueMicrotask(() => this.reachTop(this.isAtTop));
  }

  /** Whether the list's reader is at its top; told by the view. */
  reachTop(isAtTop: boolean): void {
    this.isAtTop = isAtTop;
    if (isAtTop && this.isOutdated) this.loadQuietly({});
  }

  private async read(o: LoadOptions, tell: Tell): Promise<boolean> {
    const { bOk } = await (isPart(o) ? (this.running ?? this.start(o, tell)) : this.readHead([o, tell]));
    return bOk;
  }

  private start(o: LoadOptions, tell: Tell): Promise<Tried> {
    if (!isPart(o)) {
      this.isCurrent = this.refreshes.start();
      this.isOutdated = false;
    }
    const run = this.ask(o, tell, this.isCurrent).finally(() => {
      if (this.running === run) this.running = null;
    });
    this.running = run;
    return run;
  }

  private async ask(o: LoadOptions, tell: Tell, isCurrent: () => boolean): Promise<Tried> {
    const { bIsTopLoad: isUp = false, bIsBottomLoad: isDown = false } = o;
    const answer = await (isUp ? this.loadAbove(o) : isDown ? this.loadBelow(o) : this.loadPart(0, pageSize, o));
    if (!isCurrent()) return this.running ?? answer;
    this.isOutdated ||= !answer.bOk && !answer.isFinal && !isPart(o);
    if (answer.bOk) this.take(answer, isUp);
    else tell(answer);
    return answer;
  }

  private async loadPart(nOffset: number, nLimit: number, { bShowLoadMask }: LoadOptions): Promise<Part<R>> {
    const answer = await this.source.load({ nOffset, nLimit, bShowLoadMask });
    if (!answer.bOk) return answer;
    return { bOk: true, pages: [answer.value], nOffset, isFull: answer.value.length >= nLimit };
  }

  /** New rows at the list's head push the others down: the part goes on until it meets them. */
  private async loadAbove(o: LoadOptions): Promise<Part<R>> {
    const { above } = this.state;
    const nOffset = Math.max(0, above - pageSize);
    let part = await this.loadPart(nOffset, above - nOffset + 1, o);
    while (part.bOk && part.isFull && !this.meets(part.pages)) {
      const { pages } = part;
      const next = await this.loadPart(nOffset + pages.flat().length, pageSize, o);
      part = next.bOk ? { ...next, nOffset, pages: [...pages, ...next.pages] } : next;
    }
    return part;
  }

  /** Rows that left the list above pull the others up: the part begins further up until it meets them. */
  private async loadBelow(o: LoadOptions): Promise<Part<R>> {
    const { above, rows } = this.state;
    let part = await this.loadPart(Math.max(0, above + rows.length - 1), pageSize + 1, o);
    while (part.bOk && part.nOffset > 0 && !this.meets(part.pages)) {
      const { pages, isFull, nOffset } = part;
      const start = Math.max(0, nOffset - pageSize);
      const before = await this.loadPart(start, nOffset - start, o);
      part = before.bOk ? { ...before, isFull, pages: [...before.pages, ...pages] } : before;
    }
    return part;
  }

  private get ids(): Set<string> {
    return new Set(this.state.rows.map(this.source.id));
  }

  /** As many as fit need none of the rows that are shown. */
  private meets(pages: R[][]): boolean {
    const [{ ids }, rows] = [this, pages.flat()];
    return ids.size === 0 || rows.length >= mostRows || rows.some((row) => ids.has(this.source.id(row)));
  }

  private take({ pages, nOffset, isFull }: Extract<Part<R>, { bOk: true }>, isUp: boolean): void {
    const { state, source } = this;
    // nothing is missing above it: what it doesn't have has left the list
    const isHead = !isUp && nOffset === 0;
    const ids = isHead ? new Set<string>() : this.ids;
    // a row that moved meanwhile comes twice
    const fresh = pages.map((page) => page.filter((row) => ids.size < ids.add(source.id(row)).size));
    if (isUp) {
      state.above = nOffset;
      this.show([...fresh, ...this.pages], true);
    } else {
      this.barren = fresh.flat().length > 0 ? 0 : this.barren + 1;
      // the shown rows fill no more pages than that: a server that still brings none but these repeats itself without end
      state.hasNext = isFull && this.barren <= mostRows / pageSize;
      this.show(isHead ? fresh : [...this.pages, ...fresh]);
      state.above = nOffset + pages.flat().length - state.rows.length;
    }
    state.fresh = new Set(isHead ? [] : fresh.flat().map(source.id));
    state.ready = true;
    state.failed = null;
  }

  /** Whole pages go when there are too many rows: nobody knows which of a page's rows is the first. */
  private show(pages: R[][], isUp = false): void {
    this.pages = pages;
    while (this.pages.length > 1 && this.pages.flat().length > mostRows) {
      this.pages = isUp ? this.pages.slice(0, -1) : this.pages.slice(1);
      this.state.hasNext ||= isUp;
    }
    this.state.rows = this.pages.flat();
  }

  /** The rows are the same, but more is known about them. */
  change(update: (row: R) => R): void {
    this.show(this.pages.map((page) => page.map(update)));
  }

  remove(id: string): void {
    this.show(this.pages.map((page) => page.filter((row) => this.source.id(row) !== id)));
  }

  /** A row that the server pushed and has at the head of the full list. */
  prepend(row: R): void {
    const { state, source } = this;
    if (!state.ready || this.ids.has(source.id(row))) return;
    if (this.hasPrevious) {
      // who has scrolled down finds it with the pages above
      state.above += 1;
    } else {
      this.show([[row], ...this.pages], true);
      state.fresh = new Set([source.id(row)]);
    }
  }
}
