/** Replies that were begun and not posted, by their records: they outlive the page. */
export interface Reply {
  text: string;
  attempt: Attempt;
}
/** The post on its way. After a failure it may have arrived all the same: unchanged, it is tried again as the same one. */
export interface Attempt {
  /** "" when there is none. */
  content: string;
  stToken: string;
  text: string;
  nPosts: number;
}
export type Replies = Record<string, Reply>;

let held = (): Replies => ({});
/** Until somebody opens their record. */
const waiting = new Map<string, Reply>();

/** Whoever has the threads of records says what was begun in them. */
export function holdReplies(replies: () => Replies): void {
  held = replies;
}

export function begunReplies(): Replies {
  const all = Object.entries({ ...Object.fromEntries(waiting), ...held() });
  return Object.fromEntries(all.filter(([, { text, attempt }]) => text !== "" || attempt.content !== ""));
}

export function bringBackReplies(replies: Replies): void {
  for (const [record, reply] of Object.entries(replies)) waiting.set(record, reply);
}

export function takeReply(record: string): Reply | undefined {
  const reply = waiting.get(record);
  waiting.delete(record);
  return reply;
}
