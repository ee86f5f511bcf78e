import { computed, shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { type RetryResult, refreshWithRetry } from "../app/retry.ts";
import { makeSerialQueue } from "../core/shared-work.ts";
import type { RequestOptions, Result } from "../model/service.ts";
import { type FailedLoad, isLoadOfMoreRows, type LoadOptions } from "../ui/page-list.ts";
import type { CConJ } from "./conversation.ts";

interface ConversationSource {
  rows(): readonly CConJ[];
  hasMore(): boolean;
  /** Makes the next `load` start with the first page. */
  startOver(): void;
  load(options: RequestOptions): Promise<Result<unknown>>;
}

const [maxRows, pageSize] = [100, 20];

/** Shows a list of conversations in a `PageListView`, at most 100 rows at a time. */
export class ConversationList {
  private readonly conversationSource: ConversationSource;
  private readonly state = shallowReactive({
    ready: false,
    failed: null as FailedLoad | null,
    /** Number of rows above the visible ones. */
    countAbove: 0,
    /** Number of refreshes by the user; after each, the view scrolls to the top. */
    refreshCount: 0,
  });
  private readonly visibleRows = computed(() =>
    this.conversationSource.rows().slice(this.countAbove, this.countAbove + maxRows),
  );
  private readonly enqueueLoad = makeSerialQueue();
  private readonly refreshRows = refreshWithRetry((options: LoadOptions, isAgain) =>
    this.enqueueLoad(() => this.loadOrShowNextRows(isAgain ? { bShowLoadMask: false } : options, isAgain)),
  );

  constructor(source: ConversationSource, isReady = false) {
    this.conversationSource = source;
    this.state.ready = isReady;
  }

  get rows(): readonly CConJ[] {
    return this.visibleRows.value;
  }
  /** Number of rows above the visible ones. Limited, because the list may have become shorter. */
  private get countAbove(): number {
    return Math.min(this.state.countAbove, this.maxAbove);
  }
  private get maxAbove(): number {
    return Math.max(0, this.conversationSource.rows().length - maxRows);
  }
  get ready(): boolean {
    return this.state.ready;
  }
  get failed(): FailedLoad | null {
    return this.state.failed;
  }
  get hasPrevious(): boolean {
    return this.countAbove > 0;
  }
  private get hasBelow(): boolean {
    return this.countAbove < this.maxAbove;
  }
  get bHasNext(): boolean {
    return this.hasBelow || this.conversationSource.hasMore();
  }
  get refreshCount(): number {
    return this.state.refreshCount;
  }
  /** Returns false, because new conversations need no highlight. */
  isHighlighted = (): boolean => false;
  keyOf = ({ stId }: CConJ): string => stId;

  /** Loads more rows or refreshes the list. Without a load mask, a failure shows in the list instead of a message box. */
  async load(options: LoadOptions = {}): Promise<boolean> {
    const { bOk } = await (isLoadOfMoreRows(options)
      ? this.enqueueLoad(() => this.loadOrShowNextRows(options))
      : this.refreshRows(options));
    return bOk;
  }

  loadWithoutMask(options: LoadOptions): void {
    void this.load({ ...options, bShowLoadMask: false });
  }

  /** Reloads and scrolls to the top. */
  async refresh(): Promise<boolean> {
    const isRefreshed = await this.load();
    if (isRefreshed) Object.assign(this.state, { countAbove: 0, refreshCount: this.refreshCount + 1 });
    return isRefreshed;
  }

  /** Shows the next rows. Requests them only if they aren't loaded yet, or for a refresh. */
  private async loadOrShowNextRows(options: LoadOptions, isAgain = isLoadOfMoreRows(options)): Promise<RetryResult> {
    const { countAbove } = this;
    const { bIsTopLoad = false, bIsBottomLoad = false } = options;
    const isAlreadyLoaded = bIsTopLoad || (bIsBottomLoad && (this.hasBelow || !this.bHasNext));
    const response = isAlreadyLoaded ? { bOk: true } : await this.requestRows(options, isAgain);
    if (!response.bOk) return response;
    if (bIsBottomLoad) this.state.countAbove = Math.min(countAbove + pageSize, this.maxAbove);
    if (bIsTopLoad) this.state.countAbove = Math.max(0, countAbove - pageSize);
    return response;
  }

  private async requestRows(options: LoadOptions, isAgain: boolean): Promise<RetryResult> {
    if (!options.bIsBottomLoad) this.conversationSource.startOver();
    const response = await this.conversationSource.load({ bShowLoadMask: options.bShowLoadMask });
    const isUserWaiting = options.bShowLoadMask !== false;
    if (response.bOk) Object.assign(this.state, { ready: true, failed: null });
    // the first failure of an automatic refresh shows no error, because the automatic retry usually succeeds
    else if (isUserWaiting || isAgain || response.isFinal || !this.ready)
      this.state.failed = { ...options, stErrId: response.stErrId };
    if (!response.bOk && isUserWaiting) showFailure("err.im.loadconj", response);
    return response;
  }
}
