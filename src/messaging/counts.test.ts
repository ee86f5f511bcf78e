// @vitest-environment jsdom
import { setImmediate } from "node:timers/promises";
import { expect, it, vi } from "vitest";
import {
  employee,
  hr,
  type MessagingTestClient,
  manager,
  startMessagingClient,
} from "../../server/for-tests/in-process-messages.ts";
import { messageStoreOf } from "../../server/routes/messages.ts";
import { isGroupId } from "./conversation.ts";
import { UnreadCount } from "./unread.ts";

vi.mock("../ui/sound.ts", () => ({ PlaySound() {} }));

/** Pseudo-random numbers: the same sequence for the same seed. */
function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    // `Math.imul` keeps the low 32 bits and `>>> 0` makes them unsigned, so a roll lies between 0
    // and sides - 1. Seed 1 gives the state 1103527590, about 0.257 of 2 ** 32, so the first roll
    // with 4 sides is 1.
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  };
}

/** A client whose responses and events arrive late and out of order while others read and write. */
class Trial {
  private readonly client: MessagingTestClient;
  private readonly store;
  private roll = dice(0);
  private done: string[] = [];
  /** Responses that haven't reached the client yet. */
  private readonly waiting: (() => void)[] = [];
  /**
   * Number of the last event passed to the client; later ones count as still on their way.
   */
  private delivered: number;
  /** Time up to which the user has really seen each conversation, on any device. */
  private readonly seen = new Map<string, bigint>();
  private readonly people: readonly number[];
  private readonly conversations: readonly string[];

  constructor(client: MessagingTestClient) {
    this.client = client;
    this.store = messageStoreOf(client.server.company);
    this.delivered = client.server.events.latestNumber;
    const group = client.messageMgr.lists.recent.find(({ stId }) => isGroupId(stId))!.stId;
    this.people = [manager, hr, 7];
    this.conversations = [...this.people.map(String), group];
    for (const id of this.conversations) this.seen.set(id, this.firstUnread(id));
    // From here on, responses are held back until a step calls their function in `waiting`.
    client.server.delayResponse = () => new Promise<void>((go) => this.waiting.push(go));
  }

  /**
   * Returns the time of the newest message from others that the server already counts as read.
   * With 5 such messages and 2 unread, `at(-3)` is the third one; if all are unread, the result is
   * 0 and they all count as new.
   */
  private firstUnread(id: string): bigint {
    const others = this.store.listMessages(employee, id).filter(({ nFrom }) => nFrom !== employee);
    const { nUnread } = this.store.makeConversationRow(employee, id);
    return BigInt(others.at(-1 - nUnread)?.stSent ?? 0);
  }

  /**
   * Lets a user act on the store directly, without the client's delayed responses, while the
   * events still go into the server's own queue.
   */
  private as(id: number, session: string) {
    const { company, events } = this.client.server;
    return {
      user: company.people.get(id)!,
      session,
      push: (...event: Parameters<typeof events.push>) => events.push(...event),
    };
  }

  private pick<T>(list: readonly T[]): T {
    const one = list[this.roll(list.length)]!;
    // Choices go into the log too, so that a failing run shows whom a step concerned.
    this.done.push(String(one));
    return one;
  }

  /**
   * A roll picks a step by its position here, so adding or reordering steps changes what a seed
   * does.
   */
  private readonly steps: Record<string, () => unknown> = {
    "somebody writes": () => {
      const id = this.pick(this.conversations);
      const from = isGroupId(id) ? manager : Number(id);
      this.store.sendMessage(this.as(from, "theirs"), isGroupId(id) ? id : String(employee), { stBody: "news" });
    },
    "somebody reads": () => this.store.markAsRead(this.as(this.pick(this.people), "theirs"), String(employee)),
    "the user reads elsewhere": () => {
      const id = this.pick(this.conversations);
      // the server sends no event for messages that it already counts as read
      if (this.store.makeConversationRow(employee, id).nUnread === 0) return;
      this.store.markAsRead(this.as(employee, "other"), id);
      this.see(id, this.store.makeConversationRow(employee, id).stLast);
    },
    "the user writes elsewhere": () =>
      this.store.sendMessage(this.as(employee, "other"), this.pick(this.conversations), { stBody: "from elsewhere" }),
    // Not awaited: the response may be held until a later step, so waiting for it here would block
    // the trial.
    opens: () => void this.client.panel.OnSessionConJItemClick(this.pick(this.conversations)),
    "goes back": () => this.client.panel.showConversationLists(),
    refreshes: () =>
      this.client.panel.areListsVisible() && void this.client.panel.conversationLists.showAndRefreshRecentList(),
    sends: () => {
      const { activeConversation: talk, state } = this.client.panel;
      if (state.page !== "talk") return;
      talk.state.typedMarkup = "mine";
      void talk.sendTypedText();
    },
    "an event arrives": () => this.deliver(1 + this.roll(3)),
    "a response arrives": () => this.waiting.splice(this.roll(this.waiting.length), 1)[0]?.(),
  };

  /**
   * Passes on at most `maxCount` of the undelivered events, in their order; the rest stay for a
   * later step. The number also advances for event types that have no handler here, otherwise they
   * would be fetched again and again.
   */
  private async deliver(maxCount: number): Promise<void> {
    const { events } = await this.client.server.events.waitForEvents(employee, this.delivered, 0, "own");
    const { controller } = this.client;
    for (const { type, data, time, number } of events.slice(0, maxCount)) {
      if (type === "IM.Msg") controller.onNewMessage(["", data]);
      if (type === "IM.Read") controller.onReadOnOtherDevice(["", data, time]);
      if (type === "IM.DstRead") controller.onReadByOthers(["", data, time]);
      this.delivered = number;
    }
  }

  private see(id: string, upTo: string): void {
    const before = this.seen.get(id) ?? 0n;
    // Only moves forward, since a message once seen stays seen.
    if (BigInt(upTo) > before) this.seen.set(id, BigInt(upTo));
  }

  private async step(name: string): Promise<void> {
    this.done.push(name);
    await this.steps[name]!();
    // Gives promise callbacks and view updates time to finish, so that the check below works on
    // the step's result.
    for (let turn = 0; turn < 3; turn += 1) await setImmediate();
    const shown = this.client.panel.GetCurConJId();
    // Looks at the messages that the client has, not at the server's: one whose event is still on
    // its way hasn't been seen.
    const last = this.client.messageMgr.GetConJMsgs(shown).findLast(({ nFrom }) => nFrom !== employee);
    if (last && this.client.panel.isConversationVisible(shown)) this.see(shown, last.stSent);
  }

  /** Does random steps. Returns them with the counts that show after everything has arrived, and with the right counts. */
  async run(seed: number, length: number): Promise<{ done: string[]; shown: unknown; recounted: unknown }> {
    // Only the dice and the log start afresh. The client, the store and `seen` carry over, so a
    // seed's outcome depends on the runs before it.
    this.roll = dice(seed);
    this.done = [];
    for (let index = 0; index < length; index += 1) {
      const name = Object.keys(this.steps)[this.roll(Object.keys(this.steps).length)]!;
      await this.step(name);
    }
    // A delivery can trigger new requests, so this repeats until nothing is on its way.
    while (this.waiting.length > 0 || this.delivered < this.client.server.events.latestNumber) {
      if (this.waiting.length === 0) {
        const { events } = await this.client.server.events.waitForEvents(employee, this.delivered, 0, "own");
        // The latest number may belong to an event for somebody else. Without this exit the loop
        // would then never end.
        if (events.length === 0) break;
      }
      await this.step("a response arrives");
      await this.step("an event arrives");
    }
    const { messageMgr: messages } = this.client;
    const counts = (count: (id: string) => unknown) =>
      Object.fromEntries(this.conversations.map((id) => [id, count(id)]));
    return {
      done: this.done,
      shown: counts((id) => [messages.getUnreadCount(id), isGroupId(id) ? 0 : messages.GetConJDstUnReadCount(id)]),
      recounted: counts((id) => {
        const others = this.store.listMessages(employee, id).filter(({ nFrom }) => nFrom !== employee);
        // The time in `seen` is that of a message already seen, so only later ones are new.
        const isNew = ({ stSent }: { stSent: string }) => BigInt(stSent) > this.seen.get(id)!;
        return [others.filter(isNew).length, this.store.countUnreadByOther(employee, id)];
      }),
    };
  }
}

it("unread counts are right even if responses and events arrive late and out of order", async () => {
  const client = await startMessagingClient();
  const trial = new Trial(client);
  const differences = [];
  for (let seed = 1; seed <= 300; seed += 1) {
    const { done, shown, recounted } = await trial.run(seed, 25);
    if (JSON.stringify(shown) !== JSON.stringify(recounted)) differences.push({ seed, done, shown, recounted });
    // Stops at the first difference, because later runs would start from wrong counts.
    if (differences.length > 0) break;
  }
  expect([differences, client.boxTexts]).toEqual([[], []]);
});

it("a late response with an older count doesn't bring back messages that were read on another device", () => {
  const lastMessageTime = "1700000000000000";
  // Both counts belong to the same last message, so 1 is the newer one: without another message,
  // the number can only fall.
  const afterReading = new UnreadCount().withServerCount(3, lastMessageTime).withServerCount(1, lastMessageTime);
  expect(afterReading.withServerCount(3, lastMessageTime).count).toBe(1);
});
