import { computed, shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { refreshWithRetry, type Tried } from "../app/retry.ts";
import { serialQueue } from "../core/shared-work.ts";
import type { Result, RequestOptions } from "../model/service.ts";
import { isPart, type LoadOptions } from "../ui/page-list.ts";
import type { CConJ } from "./conversation.ts";

interface Source {
  rows(): readonly CConJ[];
  hasMore(): boolean;
  /** The next page is the first one. */
  begin(): void;
  load(o: RequestOptions): Promise<Result<unknown>>;
}

const [mostRows, pageSize] = [100, 20];

/** One of the manager's tables, for `PageListView`, which gets at most 100 rows of it. */
export class ConversationList {
  private readonly source: Source;
  private readonly state = shallowReactive({
    ready: false,
    failed: null as LoadOptions | null,
    /** How many rows the table has above the shown ones. */
    above: 0,
    /** How often its reader has begun anew. */
    beginnings: 0,
  });
  private readonly shown = computed(() => this.source.rows().slice(this.above, this.above + mostRows));
  private readonly inTurn = serialQueue();
  private readonly readAnew = refreshWithRetry((o: LoadOptions, isAgain) =>
    this.inTurn(() => this.turn(isAgain ? { bShowLoadMask: false } : o, isAgain)),
  );

  constructor(source: Source, ready = false) {
    this.source = source;
    this.state.ready = ready;
  }

  get rows(): readonly CConJ[] {
    return this.shown.value;
  }
  /** A table that has become shorter shows its end. */
  private get above(): number {
    return Math.min(this.state.above, this.mostAbove);
  }
  private get mostAbove(): number {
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
    return this.above < this.mostAbove;
  }
  get bHasNext(): boolean {
    return this.hasBelow || this.source.hasMore();
  }
  get beginnings(): number {
    return this.state.beginnings;
  }
  isFresh = (): boolean => false;
  key = ({ stId }: CConJ): string => stId;

  /** Without a mask nobody waits for it: a failure shows in the list alone. */
  async load(o: LoadOptions = {}): Promise<boolean> {
    const { bOk } = await (isPart(o) ? this.inTurn(() => this.turn(o)) : this.readAnew(o));
    return bOk;
  }

  follow(o: LoadOptions): void {
    void this.load({ ...o, bShowLoadMask: false });
  }

  /** Whoever asks for the newest rows sees them, from further down, too. */
  async refresh(): Promise<boolean> {
    const hasCome = await this.load();
    if (hasCome) Object.assign(this.state, { above: 0, beginnings: this.beginnings + 1 });
    return hasCome;
  }

  private async turn(o: LoadOptions, isAgain = isPart(o)): Promise<Tried> {
    const { above } = this;
    const { bIsTopLoad = false, bIsBottomLoad = false } = o;
    const isHere = bIsTopLoad || (bIsBottomLoad && (this.hasBelow || !this.bHasNext));
    const answer = isHere ? { bOk: true } : await this.ask(o, isAgain);
    if (!answer.bOk) return answer;
    if (bIsBottomLoad) this.state.above = Math.min(above + pageSize, this.mostAbove);
    if (bIsTopLoad) this.state.above = Math.max(0, above - pageSize);
    return answer;
  }

  private async ask(o: LoadOptions, isAgain: boolean): Promise<Tried> {
    if (!o.bIsBottomLoad) this.source.begin();
    const answer = await this.source.load({ bShowLoadMask: o.bShowLoadMask });
    const isAwaited = o.bShowLoadMask !== false;
    if (answer.bOk) Object.assign(this.state, { ready: true, failed: null });
    // rows that are there stay where they are: most of what fails comes a moment later
    else if (isAwaited || isAgain || answer.isFinal || !this.ready) this.state.failed = o;
    if (!answer.bOk && isAwaited) showFailure("err.im.loadconj", answer);
    return answer;
  }
}
