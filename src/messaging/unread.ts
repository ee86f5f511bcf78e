interface UnreadState {
  /** The user has seen all messages up to this time. */
  seenUpTo: bigint;
  /** The server's latest count, and the time of the last message that it includes. */
  serverCount: { count: number; upTo: bigint };
  /** Times of messages that the count doesn't include. */
  uncountedTimes: readonly bigint[];
  /** The server counts messages up to this time as read, because they were fetched. The user may not have seen them. */
  serverReadUpTo: bigint;
  /** Number of unseen messages that are too old to be in `uncountedTimes`. */
  tooOldCount: number;
}

const initialState: UnreadState = {
  seenUpTo: -1n,
  serverCount: { count: 0, upTo: -1n },
  uncountedTimes: [],
  serverReadUpTo: -1n,
  tooOldCount: 0,
};

const compareTimes = (a: bigint, b: bigint): number => Number(a - b);
export const latestTimeOf = (...times: bigint[]): bigint => times.sort(compareTimes).at(-1)!;
/** Returns 0 if no time is set. */
const parseTime = (text: string): bigint => latestTimeOf(BigInt(text || 0), 0n);

/**
 * The number of messages that a user hasn't seen. Counts, events and responses arrive in any order, so the number is computed
 * from the messages' times instead of being increased and decreased. Immutable: each method returns a new object.
 */
export class UnreadCount {
  private readonly state: UnreadState;

  constructor(state = initialState) {
    this.state = state;
  }

  private withChanges(change: Partial<UnreadState>): UnreadCount {
    return new UnreadCount({ ...this.state, ...change });
  }

  get count(): number {
    const { seenUpTo, serverCount, uncountedTimes, serverReadUpTo, tooOldCount } = this.state;
    return (
      tooOldCount +
      uncountedTimes.length +
      (serverCount.upTo > latestTimeOf(seenUpTo, serverReadUpTo) ? serverCount.count : 0)
    );
  }

  /** True if some messages are unread here, but count as read on the server. */
  get isOnlyKnownHere(): boolean {
    const { uncountedTimes, serverReadUpTo, tooOldCount } = this.state;
    return tooOldCount > 0 || uncountedTimes.some((time) => time <= serverReadUpTo);
  }

  get latest(): bigint {
    const { seenUpTo, serverCount, uncountedTimes, serverReadUpTo } = this.state;
    return latestTimeOf(seenUpTo, serverCount.upTo, serverReadUpTo, ...uncountedTimes);
  }

  /** Applies the server's count of all unread messages up to a time. */
  withServerCount(count: number, lastTime: string): UnreadCount {
    const { seenUpTo, serverCount, uncountedTimes, serverReadUpTo } = this.state;
    const lastCountedTime = parseTime(lastTime);
    // the count is wrong, because the server doesn't know yet what the user has seen
    if (seenUpTo > serverReadUpTo) return this;
    // a response with a newer count arrived before this one
    if (lastCountedTime < serverCount.upTo) return this;
    const isSameTimeAsLastCount = lastCountedTime === serverCount.upTo && lastCountedTime > 0n;
    return this.withChanges({
      serverCount: { count: isSameTimeAsLastCount ? Math.min(count, serverCount.count) : count, upTo: lastCountedTime },
      uncountedTimes: uncountedTimes.filter((time) => time <= serverReadUpTo || time > lastCountedTime),
    });
  }

  /** Adds a message with the server's time. Without a time, the message counts as the latest. */
  withNewMessage(sent = ""): UnreadCount {
    const { seenUpTo, serverCount, uncountedTimes, serverReadUpTo } = this.state;
    const messageTime = parseTime(sent) || this.latest + 1n;
    const isAlreadyCounted =
      messageTime <= seenUpTo ||
      uncountedTimes.includes(messageTime) ||
      (messageTime > serverReadUpTo && messageTime <= serverCount.upTo);
    return isAlreadyCounted ? this : this.withChanges({ uncountedTimes: [...uncountedTimes, messageTime] });
  }

  /** Marks the messages up to a time as seen by the user; without a time all of them. */
  withoutSeenMessages(upTo = ""): UnreadCount {
    return this.withoutMessagesSeenUpTo(parseTime(upTo) || this.latest);
  }

  /** Like `withoutSeenMessages`, for messages that count as read on the server. */
  withoutMessagesReadOnServer(upTo = ""): UnreadCount {
    const lastReadTime = parseTime(upTo) || this.latest;
    return this.withoutMessagesSeenUpTo(lastReadTime).withChanges({
      serverReadUpTo: latestTimeOf(lastReadTime, this.state.serverReadUpTo),
    });
  }

  private withoutMessagesSeenUpTo(upTo: bigint): UnreadCount {
    const { seenUpTo, uncountedTimes } = this.state;
    if (upTo <= seenUpTo) return this;
    return this.withChanges({
      seenUpTo: upTo,
      uncountedTimes: uncountedTimes.filter((time) => time > upTo),
      tooOldCount: 0,
    });
  }

  /**
   * Called after messages were fetched, which the server then counts as read. Keeps those that the user hasn't seen.
   * @param countAtRequest the state when the request was sent
   * @param lastReadTime time of the last message that now counts as read
   * @param fetchedTimeTexts times of the fetched messages
   */
  withFetchedMessages(
    countAtRequest: UnreadCount,
    lastReadTime: string,
    fetchedTimeTexts: readonly string[] = [],
  ): UnreadCount {
    const { seenUpTo, uncountedTimes, serverCount, serverReadUpTo } = this.state;
    const earlierUnreadCount = countAtRequest.withoutMessagesSeenUpTo(seenUpTo);
    // before the first count it isn't known which fetched messages are new
    const fetchedMessageTimes = serverCount.upTo < 0n ? [] : fetchedTimeTexts.map(parseTime);
    const newMessageTimes = uncountedTimes.filter((time) => !earlierUnreadCount.state.uncountedTimes.includes(time));
    const unseenCount =
      earlierUnreadCount.count +
      new Set([...newMessageTimes, ...fetchedMessageTimes.filter((time) => time > earlierUnreadCount.latest)]).size;
    const allTimes = [...new Set([...uncountedTimes, ...fetchedMessageTimes])].sort(compareTimes);
    const newestTimes = unseenCount === 0 ? [] : allTimes.slice(-unseenCount);
    const unseenTimes = newestTimes.filter((time) => time > seenUpTo);
    return this.withChanges({
      uncountedTimes: unseenTimes,
      tooOldCount: unseenTimes.length < newestTimes.length ? 0 : unseenCount - newestTimes.length,
      serverReadUpTo: latestTimeOf(parseTime(lastReadTime), countAtRequest.latest, serverReadUpTo),
    });
  }
}
