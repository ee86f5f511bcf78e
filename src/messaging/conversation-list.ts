import { computed, shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { type RetryResult, refreshWithRetry } from "../app/retry.ts";
import { serialQueue } from "../core/shared-work.ts";
import type { RequestOptions, Result } from "../model/service.ts";
import { isPart, type LoadOptions } from "../ui/page-list.ts";
import type { CConJ } from "./conversation.ts";

interface Source {
  rows(): readonly CConJ[];
  hasMore(): boolean;
  /** Makes `load` return the first page next. */
  startOver(): void;
  load(o: RequestOptions): Promise<Result<unknown>>;
}

const [mostRows, pageSize] = [100, 20];

/** Shows one of the manager's tables in a `PageListView`: at most 100 rows at a time. */
export class ConversationList {
  private readonly source: Source;
  private readonly state = shallowReactive({
    ready: false,
    failed: null as LoadOptions | null,
    /** Number of rows above the visible ones. */
    above: 0,
    /** Increased by each refresh; the view then scrolls to the top. */
    beginnings: 0,
  });
  private readonly shown = computed(() => this.source.rows().slice(this.above, this.above + mostRows));
  private readonly queue = serialQueue();
  private readonly reload = refreshWithRetry((o: LoadOptions, isAgain) =>
    this.queue(() => this.turn(isAgain ? { bShowLoadMask: false } : o, isAgain)),
  );

  constructor(source: Source, ready = false) {
    this.source = source;
    this.state.ready = ready;
  }

  get rows(): readonly CConJ[] {
    return this.shown.value;
  }
  /** Limited, because the table may have become shorter. */
  private get above(): number {
    return Math.min(this.state.above, this.maxAbove);
  }
  private get maxAbove(): number {
    return Math.max(0, this.source.rows().length - mostRows);
  }
  get ready(): boolean {
    return this.state.ready;
  }
  get failed(): LoadOptions | null {
    return this.state.failed;
  }
  get hasPrevious(): boolean {
    return this.above > 0;
  }
  private get hasBelow(): boolean {
    return this.above < this.maxAbove;
  }
  get bHasNext(): boolean {
    return this.hasBelow || this.source.hasMore();
  }
  get refreshCount(): number {
    return this.state.beginnings;
  }
  isFresh = (): boolean => false;
  key = ({ stId }: CConJ): string => stId;

  /** Without a load mask, a failure shows in the list instead of a message box. */
  async load(o: LoadOptions = {}): Promise<boolean> {
    const { bOk } = await (isPart(o) ? this.queue(() => this.turn(o)) : this.reload(o));
    return bOk;
  }

  loadQuietly(o: LoadOptions): void {
    void this.load({ ...o, bShowLoadMask: false });
  }

  /** Reloads and scrolls to the top. */
  async refresh(): Promise<boolean> {
    const hasCome = await this.load();
    if (hasCome) Object.assign(this.state, { above: 0, beginnings: this.refreshCount + 1 });
    return hasCome;
  }

  private async turn(o: LoadOptions, isAgain = isPart(o)): Promise<RetryResult> {
    const { above } = this;
    const { bIsTopLoad = false, bIsBottomLoad = false } = o;
    const isHere = bIsTopLoad || (bIsBottomLoad && (this.hasBelow || !this.bHasNext));
    const answer = isHere ? { bOk: true } : await this.ask(o, isAgain);
    if (!answer.bOk) return answer;
    if (bIsBottomLoad) this.state.above = Math.min(above + pageSize, this.maxAbove);
    if (bIsTopLoad) this.state.above = Math.max(0, above - pageSize);
    return answer;
  }

  private async ask(o: LoadOptions, isAgain: boolean): Promise<RetryResult> {
    if (!o.bIsBottomLoad) this.source.startOver();
    const answer = await this.source.load({ bShowLoadMask: o.bShowLoadMask });
    const isAwaited = o.bShowLoadMask !== false;
    if (answer.bOk) Object.assign(this.state, { ready: true, failed: null });
    // after the first silent failure keep the rows without an error: the automatic retry mostly succeeds
    else if (isAwaited || isAgain || answer.isFinal || !this.ready) this.state.failed = o;
    if (!answer.bOk && isAwaited) showFailure("err.im.loadconj", answer);
    return answer;
  }
}
