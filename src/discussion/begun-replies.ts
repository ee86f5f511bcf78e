/** Replies that were begun and not posted, by their records: they are there again after a session that ended. */
type Replies = Record<string, string>;

const editors: (() => Replies)[] = [];
/** Until somebody opens their record. */
const waiting = new Map<string, string>();

/** Each editor says what it holds. */
export const addReplies = (replies: () => Replies): void => void editors.push(replies);

export const begunReplies = (): Replies => Object.assign(Object.fromEntries(waiting), ...editors.map((held) => held()));

export function bringBackReplies(replies: Replies): void {
  for (const [record, text] of Object.entries(replies)) waiting.set(record, text);
}

export function takeReply(record: string): string {
  const text = waiting.get(record) ?? "";
  waiting.delete(record);
  return text;
}
