interface Marks {
  /** Everything up to there has been seen. */
  seen: bigint;
  /** What the server counted after it, and the last message that it knew. */
  counted: { count: number; upTo: bigint };
  /** Those that the count doesn't include, by their times. */
  known: readonly bigint[];
  /** The server takes all up to there for read, since this client has fetched it. That doesn't mean that anybody saw it. */
  taken: bigint;
  /** How many of those are too old to be among the known ones. */
  older: number;
}

const byTime = (a: bigint, b: bigint): number => Number(a - b);
export const latestOf = (...times: bigint[]): bigint => times.sort(byTime).at(-1)!;
/** 0 for none. */
const timeOf = (wire: string): bigint => latestOf(BigInt(wire || 0), 0n);

/**
 * How many messages somebody has not seen. Counts of the server, events and answers overtake each other: nothing is
 * added up as it comes. Every message has its time, and the count follows from all that is known.
 */
export class Unread {
  private readonly marks: Marks;

  constructor(marks: Marks = { seen: -1n, counted: { count: 0, upTo: -1n }, known: [], taken: -1n, older: 0 }) {
    this.marks = marks;
  }

  private with(change: Partial<Marks>): Unread {
    return new Unread({ ...this.marks, ...change });
  }

  get count(): number {
    const { seen, counted, known, taken, older } = this.marks;
    return older + known.length + (counted.upTo > latestOf(seen, taken) ? counted.count : 0);
  }

  /** The server no longer knows that these are unread. */
  get isHeld(): boolean {
    const { known, taken, older } = this.marks;
    return older > 0 || known.some((time) => time <= taken);
  }

  get latest(): bigint {
    const { seen, counted, known, taken } = this.marks;
    return latestOf(seen, counted.upTo, taken, ...known);
  }

  /** The server's count, which includes all messages up to a time. */
  counted(count: number, last: string): Unread {
    const { seen, counted, known, taken } = this.marks;
    const upTo = timeOf(last);
    // the server has yet to learn what the user sees on the screen
    if (seen > taken) return this;
    // one that was overtaken tells nothing new, and what has been read stays read
    if (upTo < counted.upTo) return this;
    const isSame = upTo === counted.upTo && upTo > 0n;
    return this.with({
      counted: { count: isSame ? Math.min(count, counted.count) : count, upTo },
      known: known.filter((time) => time <= taken || time > upTo),
    });
  }

  /** One more; without a time it came after all others. */
  arrived(sent = ""): Unread {
    const { seen, counted, known, taken } = this.marks;
    const time = timeOf(sent) || this.latest + 1n;
    const isKnown = time <= seen || known.includes(time) || (time > taken && time <= counted.upTo);
    return isKnown ? this : this.with({ known: [...known, time] });
  }

  /** Shown up to there; without a time, all. */
  shown(upTo = ""): Unread {
    return this.readTo(timeOf(upTo) || this.latest);
  }

  /** The same, as the server says. */
  read(upTo = ""): Unread {
    const time = timeOf(upTo) || this.latest;
    return this.readTo(time).with({ taken: latestOf(time, this.marks.taken) });
  }

  private readTo(time: bigint): Unread {
    const { seen, known } = this.marks;
    return time <= seen ? this : this.with({ seen: time, known: known.filter((one) => one > time), older: 0 });
  }

  /**
   * The server takes all up to a time for read. `before` is what was known when it was asked, `page` the times of the
   * messages that it handed out.
   */
  fetched(before: Unread, upTo: string, page: readonly string[] = []): Unread {
    const { seen, known, counted, taken } = this.marks;
    const then = before.readTo(seen);
    // without a count nobody knows which of them are old
    const handedOut = counted.upTo < 0n ? [] : page.map(timeOf);
    const since = known.filter((time) => !then.marks.known.includes(time));
    const unseen = then.count + new Set([...since, ...handedOut.filter((time) => time > then.latest)]).size;
    const all = [...new Set([...known, ...handedOut])].sort(byTime);
    const newest = unseen === 0 ? [] : all.slice(-unseen);
    const left = newest.filter((time) => time > seen);
    return this.with({
      known: left,
      older: left.length < newest.length ? 0 : unseen - newest.length,
      taken: latestOf(timeOf(upTo), before.latest, taken),
    });
  }
}
