import type { ConversationRecord } from "./records.ts";

/** What happened to unread counts while a list is on its way, whose counts may not know of it yet. */
export class Meanwhile {
  private readonly reads = new Set<string>();
  private readonly arrived: { id: string; sent: string }[] = [];

  add(id: string, sent: string): void {
    this.arrived.push({ id, sent });
  }
  read(id: string): void {
    this.reads.add(id);
    for (const one of this.arrived) if (one.id === id) one.id = "";
  }
  has = (id: string): boolean => this.arrived.some((one) => one.id === id);

  countOf({ stConJId, nUnread, stLast }: ConversationRecord): number {
    const isRead = this.reads.has(stConJId);
    const own = this.arrived.filter(({ id }) => id === stConJId);
    return (isRead ? 0 : nUnread) + own.filter(({ sent }) => isRead || BigInt(sent) > BigInt(stLast)).length;
  }
}
