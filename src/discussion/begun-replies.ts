/** Replies that were begun and not posted, by their records: they are there again after a session that ended. */
type Replies = Record<string, string>;

const holders: (() => Replies)[] = [];
/** Until somebody opens their record. */
const waiting = new Map<string, string>();

/** Whoever holds replies says which. */
export const addReplies = (replies: () => Replies): void => void holders.push(replies);

export function begunReplies(): Replies {
  const all: Replies = Object.assign(Object.fromEntries(waiting), ...holders.map((held) => held()));
  return Object.fromEntries(Object.entries(all).filter(([, text]) => text !== ""));
}

export function bringBackReplies(replies: Replies): void {
  for (const [record, text] of Object.entries(replies)) waiting.set(record, text);
}

export function takeReply(record: string): string {
  const text = waiting.get(record) ?? "";
  waiting.delete(record);
  return text;
}
