interface UnreadState {
  /** The user has seen all messages up to this time. */
  seenUpTo: bigint;
  /** The server's latest count, and the time of the last message that it includes. */
  counted: { count: number; upTo: bigint };
  /** Times of messages that the count doesn't include. */
  uncounted: readonly bigint[];
  /** The server counts messages up to this time as read, because they were fetched. The user may not have seen them. */
  serverReadUpTo: bigint;
  /** Number of unseen messages that are too old to be in `uncounted`. */
  tooOld: number;
}

const initialState: UnreadState = {
  seenUpTo: -1n,
  counted: { count: 0, upTo: -1n },
  uncounted: [],
  serverReadUpTo: -1n,
  tooOld: 0,
};

const byTime = (a: bigint, b: bigint): number => Number(a - b);
export const latestOf = (...times: bigint[]): bigint => times.sort(byTime).at(-1)!;
/** Returns 0 if no time is set. */
const timeOf = (text: string): bigint => latestOf(BigInt(text || 0), 0n);

/**
 * The number of messages that a user hasn't seen. Counts, events and responses arrive in any order, so the number is computed
 * from the messages' times instead of being increased and decreased. Immutable: each method returns a new object.
 */
export class Unread {
  private readonly state: UnreadState;

  constructor(state = initialState) {
    this.state = state;
  }

  private with(change: Partial<UnreadState>): Unread {
    return new Unread({ ...this.state, ...change });
  }

  get count(): number {
    const { seenUpTo, counted, uncounted, serverReadUpTo, tooOld } = this.state;
    return tooOld + uncounted.length + (counted.upTo > latestOf(seenUpTo, serverReadUpTo) ? counted.count : 0);
  }

  /** True if some messages are unread here, but count as read on the server. */
  get isOnlyKnownHere(): boolean {
    const { uncounted, serverReadUpTo, tooOld } = this.state;
    return tooOld > 0 || uncounted.some((time) => time <= serverReadUpTo);
  }

  get latest(): bigint {
    const { seenUpTo, counted, uncounted, serverReadUpTo } = this.state;
    return latestOf(seenUpTo, counted.upTo, serverReadUpTo, ...uncounted);
  }

  /** Applies the server's count of all unread messages up to a time. */
  applyCount(count: number, last: string): Unread {
    const { seenUpTo, counted, uncounted, serverReadUpTo } = this.state;
    const upTo = timeOf(last);
    // the count is wrong, because the server doesn't know yet what the user has seen
    if (seenUpTo > serverReadUpTo) return this;
    // a response with a newer count arrived before this one
    if (upTo < counted.upTo) return this;
    const isSame = upTo === counted.upTo && upTo > 0n;
    return this.with({
      counted: { count: isSame ? Math.min(count, counted.count) : count, upTo },
      uncounted: uncounted.filter((time) => time <= serverReadUpTo || time > upTo),
    });
  }

  /** Adds a message with the server's time. Without a time, the message counts as the latest. */
  addMessage(sent = ""): Unread {
    const { seenUpTo, counted, uncounted, serverReadUpTo } = this.state;
    const time = timeOf(sent) || this.latest + 1n;
    const isKnown = time <= seenUpTo || uncounted.includes(time) || (time > serverReadUpTo && time <= counted.upTo);
    return isKnown ? this : this.with({ uncounted: [...uncounted, time] });
  }

  /** Marks the messages up to a time as seen by the user; without a time all of them. */
  markShown(upTo = ""): Unread {
    return this.see(timeOf(upTo) || this.latest);
  }

  /** Like `markShown`, for messages that count as read on the server. */
  markRead(upTo = ""): Unread {
    const time = timeOf(upTo) || this.latest;
    return this.see(time).with({ serverReadUpTo: latestOf(time, this.state.serverReadUpTo) });
  }

  private see(upTo: bigint): Unread {
    const { seenUpTo, uncounted } = this.state;
    if (upTo <= seenUpTo) return this;
    return this.with({ seenUpTo: upTo, uncounted: uncounted.filter((time) => time > upTo), tooOld: 0 });
  }

  /**
   * Called after messages were fetched, which the server then counts as read. Keeps those that the user hasn't seen.
   * @param before the state when the request was sent
   * @param page times of the fetched messages
   */
  applyFetched(before: Unread, upTo: string, page: readonly string[] = []): Unread {
    const { seenUpTo, uncounted, counted, serverReadUpTo } = this.state;
    const earlier = before.see(seenUpTo);
    // before the first count it isn't known which fetched messages are new
    const fetched = counted.upTo < 0n ? [] : page.map(timeOf);
    const arrived = uncounted.filter((time) => !earlier.state.uncounted.includes(time));
    const unseenCount = earlier.count + new Set([...arrived, ...fetched.filter((time) => time > earlier.latest)]).size;
    const all = [...new Set([...uncounted, ...fetched])].sort(byTime);
    const newest = unseenCount === 0 ? [] : all.slice(-unseenCount);
    const unseen = newest.filter((time) => time > seenUpTo);
    return this.with({
      uncounted: unseen,
      tooOld: unseen.length < newest.length ? 0 : unseenCount - newest.length,
      serverReadUpTo: latestOf(timeOf(upTo), before.latest, serverReadUpTo),
    });
  }
}
