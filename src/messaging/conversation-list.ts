import { shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import type { Answer } from "../model/service.ts";
import type { LoadOptions } from "../ui/page-list.ts";
import type { CConJ } from "./conversation.ts";

interface Source {
  rows(): readonly CConJ[];
  hasMore(): boolean;
  /** The next page, or the first one anew. */
  load(o: { isAnew: boolean; bShowLoadMask?: boolean }): Promise<Answer<unknown>>;
}

/** One of the manager's tables, for `PageListView`. */
export class ConversationList {
  readonly hasPrevious = false;
  private readonly source: Source;
  private readonly state = shallowReactive({ ready: false, failed: null as LoadOptions | null });
  private running: Promise<unknown> = Promise.resolve();

  constructor(source: Source, ready = false) {
    this.source = source;
    this.state.ready = ready;
  }

  get rows(): readonly CConJ[] {
    return this.source.rows();
  }
  get ready(): boolean {
    return this.state.ready;
  }
  get failed(): LoadOptions | null {
    return this.state.failed;
  }
  get bHasNext(): boolean {
    return this.source.hasMore();
  }
  isFresh = (): boolean => false;
  key = ({ stId }: CConJ): string => stId;

  /** One load after the other. */
  load(o: LoadOptions = {}): Promise<boolean> {
    const done = this.running.then(() => this.ask(o));
    this.running = done;
    return done;
  }

  private async ask(o: LoadOptions): Promise<boolean> {
    const { bIsBottomLoad = false, bShowLoadMask } = o;
    if (bIsBottomLoad && !this.bHasNext) return true;
    const answer = await this.source.load({ isAnew: !bIsBottomLoad, bShowLoadMask });
    this.state.failed = answer.bOk ? null : o;
    if (answer.bOk) this.state.ready = true;
    else showFailure("err.im.loadconj", answer);
    return answer.bOk;
  }
}
