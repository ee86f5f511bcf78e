// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { Person } from "../../server/company.ts";
import { delayNextResponse } from "../../server/for-tests/in-process.ts";
import {
  employee,
  hr,
  type MessagingTestClient,
  manager,
  startMessagingClient,
} from "../../server/for-tests/in-process-messages.ts";
import { messageStoreOf } from "../../server/routes/messages.ts";
import { moduleHooks } from "../app/hook-registry.ts";
import { setLanguagePack } from "../app/lpk.ts";
import { setMainPage } from "../app/main-page.ts";
import { OnNotificationClick } from "../app/notifications.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { CLangPack } from "../core/lang-pack.ts";
import { noUserId } from "../model/records/company.ts";
import { userNameOf } from "../model/user-names.ts";
import { viewport } from "../ui/viewport.ts";
import type { CConJ } from "./conversation.ts";
import { GroupRequests } from "./group-calls.ts";

/**
 * Counted by the mock below. `vi.mock` is hoisted above the imports, but `PlaySound` touches this
 * variable only when it is called, so it has been initialized by then.
 */
let sounds = 0;
vi.mock("../ui/sound.ts", () => ({
  PlaySound: () => {
    sounds += 1;
  },
}));

let client: MessagingTestClient;
let notified: { text: string; data?: string }[];
let isHidden: boolean;

/**
 * The values expected in the tests use these short texts. A key that isn't listed here, such as
 * "im.Unread", shows as the key itself.
 */
const titles = {
  "im.{BUDDY}: '{MSG}'": "{BUDDY}: {MSG}",
  "im.'{COUNT}' unread messages": "{COUNT} unread messages",
  "im.{BUDDY}: Sent a voice message to you": "{BUDDY} spoke",
};

beforeEach(async () => {
  sounds = 0;
  notified = [];
  isHidden = false;
  setLanguagePack(
    new CLangPack(Object.fromEntries(Object.entries(titles).map(([key, text]) => [key, { Title: [text] }]))),
  );
  // The getter reads `isHidden` at each access, so a test can hide the page by assigning the
  // variable. That fires no event: a test that returns to the page must dispatch
  // "visibilitychange" itself.
  vi.spyOn(document, "visibilityState", "get").mockImplementation(() => (isHidden ? "hidden" : "visible"));
  client = await startMessagingClient();
});

/**
 * Makes the client believe it runs in the phone app. Without this call, a message can cause a
 * sound but no notification, so call it before the message arrives.
 */
const onPhone = () => {
  const fake: Partial<Phone> = {
    showNotification: ({ text, data }) => void notified.push({ text, data }),
    cancelNotification: async () => {},
  };
  setPhone(fake as Phone);
};

/**
 * Sends as `from`, then delivers the pushed events to the client. The empty request at the end
 * waits behind those that the message has queued, such as the acknowledgement, so a test can check
 * `acks()` right afterwards.
 */
const write = async (from: number, text: string, to: number | string = employee) => {
  await client.runAs(from, (messages) => messages.SendTxt({ nFrom: from, stConJId: to, stMsg: text }));
  await client.receiveEvents();
  await client.messageMgr.enqueueRequest(async () => {});
};
const row = (id: number | string) => client.messageMgr.GetConJById(id)!;
/**
 * Counts since the client started. Opening a conversation may acknowledge it too, so tests compare
 * with an earlier count.
 */
const acks = () => client.server.calls.filter((call) => call.endsWith("/Ack")).length;
const last = (id: number | string) => client.messageMgr.GetConJMsgs(id).at(-1)?.stBody;

it("a message in a conversation that wasn't listed loads the conversation's unread count", async () => {
  const { company } = client.server;
  const far = [60, 61].map((id) => company.people.get(id)!);
  for (const user of far) {
    // The empty `push` stores the message without telling the client, as if it had been missed.
    messageStoreOf(company).sendMessage({ user, session: "", push() {} }, String(employee), { stBody: "missed" });
  }
  // one of these conversations has unsaved text, so it is listed before the message arrives
  client.messageMgr.ensureListedUnlessLeft(far[1]!.id);
  for (const { id } of far) {
    await write(id, "news");
    // 2 is "missed" plus "news". The client has received one event per conversation, so the other
    // message can only come from the recount, which is a queued request.
    await vi.waitFor(() => expect(row(id).nUnread).toBe(2));
  }
});

describe("a message that arrives", () => {
  const cover = { name: "UserDetail", component: {} };
  // Runs as `before`, after the conversation has been opened: it must be opened on a visible page
  // and hidden later.
  const inTheBackground = () => {
    isHidden = true;
  };
  interface Case {
    name: string;
    /** The page on the screen. The conversation with the manager was opened last. */
    at: "talk" | "lists" | "elsewhere";
    from: number;
    before?: () => void;
    unread: number;
    acked: number;
    /** Number of sounds: [in a browser, in the phone app]. */
    sound: [number, number];
    notified: number;
  }
  const cases: Case[] = [
    { name: "in the open conversation", at: "talk", from: manager, unread: 0, acked: 1, sound: [0, 0], notified: 0 },
    {
      name: "in the open conversation of a hidden page",
      at: "talk",
      from: manager,
      before: inTheBackground,
      unread: 0,
      acked: 0,
      sound: [1, 0],
      notified: 1,
    },
    {
      name: "in a conversation that the user has closed",
      at: "lists",
      from: manager,
      unread: 1,
      acked: 0,
      sound: [1, 1],
      notified: 0,
    },
    { name: "under a user card", at: "elsewhere", from: manager, unread: 1, acked: 0, sound: [1, 0], notified: 1 },
    { name: "in another conversation", at: "talk", from: hr, unread: 1, acked: 0, sound: [1, 0], notified: 1 },
    { name: "while the lists show", at: "lists", from: hr, unread: 1, acked: 0, sound: [1, 1], notified: 0 },
    {
      name: "from a person without a conversation",
      at: "lists",
      from: 60,
      unread: 1,
      acked: 0,
      sound: [1, 1],
      notified: 0,
    },
    {
      name: "from the user's other device",
      at: "lists",
      from: employee,
      unread: 0,
      acked: 0,
      sound: [0, 0],
      notified: 0,
    },
  ];
  // Runs each case twice. `native` is 0 or 1 instead of a boolean because it is also the index
  // into the `sound` pair.
  const environments = cases.flatMap((one) => [0, 1].map((native) => ({ ...one, native })));

  it.each(environments)("$name (phone app: $native)", async ({ at, from, before, native, ...wanted }) => {
    if (native) onPhone();
    // The manager's conversation is opened in every case, also when the lists or a card cover it
    // afterwards. So the cases show that being opened last isn't enough: the conversation must be
    // visible to count as read.
    await client.panel.OnSessionConJItemClick(manager);
    if (at === "lists") client.panel.showConversationLists();
    if (at === "elsewhere") viewport.show(cover);
    before?.();
    const earlier = acks();
    // the user's own message from another device
    await write(from, "news", from === employee ? hr : employee);
    const id = from === employee ? hr : from;
    expect([last(id), row(id).nUnread, acks() - earlier]).toEqual(["news", wanted.unread, wanted.acked]);
    // For a message under a user card, the browser plays a sound, [1, 0]. The phone app raises a
    // notification instead, [0, 1].
    expect([sounds, notified.length]).toEqual([wanted.sound[native], native ? wanted.notified : 0]);
    // `toBe` compares identity: the list must hold the same object that `GetConJById` returns, at
    // the top, also after the user's own message.
    expect(client.messageMgr.lists.recent[0]).toBe(row(id));
  });

  it("from no user has its own conversation, which can be opened", async () => {
    const { company, events } = client.server;
    // Unlike an empty `push`, the bound one delivers the event, so the message reaches the client
    // as a push.
    const sender = { user: { id: noUserId } as Person, session: "", push: events.push.bind(events) };
    messageStoreOf(company).sendMessage(sender, String(employee), { stBody: "maintenance at 6" });
    await client.receiveEvents();
    await client.panel.OnSessionConJItemClick(noUserId);
    const { GetConJName, state } = client.panel;
    // The name falls back to the id as text, and the empty list of box texts shows that opening
    // raised no error message.
    expect([state.page, GetConJName(String(noUserId)), last(noUserId), client.boxTexts]).toEqual([
      "talk",
      String(noUserId),
      "maintenance at 6",
      [],
    ]);
  });

  it("counts once, even if it is delivered several times", async () => {
    const { events } = client.server;
    await write(hr, "once");
    const { events: pushed } = await events.waitForEvents(employee, 0, 0);
    // Hands the last event to the controller again. The stored message is already flagged by
    // `bIsSendTxtSyn`, so `onNewMessage` returns before it counts.
    client.controller.onNewMessage(["", pushed.at(-1)!.data]);
    expect(row(hr).nUnread).toBe(1);
  });

  const renamed = (stGID: string) =>
    client.runAs(manager, () => new GroupRequests().renameGroup({ stGID, stName: "Moving" }));

  /** Runs `change` while the list is loading, so that the response is outdated when it arrives. */
  async function duringRefresh(change: () => Promise<unknown>): Promise<void> {
    // The order matters: the server answers with the old state, then the change and its event
    // reach the client, and the old answer comes last. Awaiting `whenHandled` ensures that the
    // answer doesn't know of the change yet.
    const list = delayNextResponse(client.server);
    const refreshed = client.panel.conversationLists.showAndRefreshRecentList();
    await list.whenHandled;
    await change();
    await client.receiveEvents();
    list.send();
    await refreshed;
  }

  it.each([
    ["changes its group", (group: CConJ) => renamed(group.stId)],
    [
      "isn't necessary after the user's own change",
      (group: CConJ) => client.panel.groupEditor.renameGroup(group, "Moving"),
    ],
  ])("%s, even if an outdated list arrives later", async (_, rename) => {
    const group = client.messageMgr.lists.recent.find(({ isGroup }) => isGroup)!;
    await duringRefresh(() => rename(group));
    expect(client.panel.GetConJName(group.stId)).toBe("Moving");
  });

  // The server's order decides, not the order of arrival. With `true`, "Ours" is stored first and
  // "Moving" second, though the event for "Moving" arrives before the reply to "Ours". With
  // `false`, "Moving" is stored first, but its event arrives after that reply.
  it.each([true, false])(
    "renames the group at the same time as the user: the later name counts (theirs: %s)",
    async (isTheirs) => {
      const group = client.messageMgr.lists.recent.find(({ isGroup }) => isGroup)!;
      if (!isTheirs) await renamed(group.stId);
      const reply = delayNextResponse(client.server);
      const done = client.panel.groupEditor.renameGroup(group, "Ours");
      await reply.whenHandled;
      if (isTheirs) {
        await renamed(group.stId);
        await client.receiveEvents();
      }
      reply.send();
      await done;
      await client.receiveEvents();
      await vi.waitFor(() => expect(client.panel.GetConJName(group.stId)).toBe(isTheirs ? "Moving" : "Ours"));
    },
  );

  it("keeps its conversation in the list even if the phone's clock is wrong", async () => {
    const time = row(hr).stTime;
    vi.setSystemTime("2001-01-01");
    // Contact times are in microseconds, hence the factor 1000 on the milliseconds of
    // `Date.parse`. The time lies 29 years ahead of the faked clock and must still be accepted.
    client.messageMgr.updateLastContact(hr, String(Date.parse("2030-01-01") * 1000));
    vi.useRealTimers();
    expect(row(hr).stTime > time).toBe(true);
  });

  it("removes a group from the list if the user was removed; an outdated list doesn't bring it back", async () => {
    const group = client.messageMgr.lists.recent.find(({ isGroup }) => isGroup)!;
    const o = { stGID: group.stId, stMembers: String(employee) };
    // The held list was made while the user was still a member, so it contains the group.
    await duringRefresh(() => client.runAs(manager, () => new GroupRequests().removeMembers(o)));
    expect(client.messageMgr.isRecentConversation(group.stId)).toBe(false);
  });

  it("changes its group, even if the message was already loaded with the conversation", async () => {
    const { stId } = client.messageMgr.lists.recent.find(({ isGroup }) => isGroup)!;
    // The event isn't received yet. Opening the conversation then loads the line about the new
    // name from the server, which doesn't rename the group; the later event must do that without
    // adding the line twice.
    await renamed(stId);
    await client.panel.OnSessionConJItemClick(stId);
    const shown = client.messageMgr.GetConJMsgs(stId).length;
    await client.receiveEvents();
    expect([client.panel.GetConJName(stId), client.messageMgr.GetConJMsgs(stId).length]).toEqual(["Moving", shown]);
    expect(row(stId).nUnread).toBe(0);
  });

  it("is only stored until the panel exists", async () => {
    // Without a panel, the controller stores the message but neither lists nor counts it. The
    // sound still plays, because no conversation is visible.
    client.controller.panel = null;
    const before = row(hr).giMsgs.length;
    await write(hr, "early");
    expect([row(hr).giMsgs.length, row(hr).nUnread, sounds]).toEqual([before, 0, 1]);
  });

  it("is acknowledged when the page becomes visible again", async () => {
    await client.panel.OnSessionConJItemClick(manager);
    isHidden = true;
    await write(manager, "seen later");
    // Taken after the message has arrived hidden, so the increase must come from the return to the
    // page.
    let before = acks();
    isHidden = false;
    document.dispatchEvent(new Event("visibilitychange"));
    await vi.waitFor(() => expect(acks()).toBeGreaterThan(before));

    viewport.show(cover);
    await write(manager, "covered");
    expect(row(manager).nUnread).toBe(1);
    before = acks();
    // Here the page was visible but the conversation was covered. Going back to the panel must
    // clear the count and acknowledge exactly once.
    viewport.show(client.panel, "back");
    await vi.waitFor(() => expect([row(manager).nUnread, acks()]).toEqual([0, before + 1]));
  });
});

describe("the notification", () => {
  /** Returns what a tap on the notification opens. */
  const tapped = (id: number): unknown[] => {
    const opened: unknown[] = [];
    setMainPage({ openMessages: (conversation?: string) => opened.push(conversation) } as never);
    const isTaken = OnNotificationClick({ id: "1", data: String(id) }) !== false;
    expect(isTaken).toBe(opened.length > 0);
    return opened;
  };

  it("shows the number of messages, or the text of a business module", async () => {
    onPhone();
    isHidden = true;
    moduleHooks.addMessageTextHook("Test/Diz", (id) => `about ${id}`);
    // This payload goes straight to the controller, so the server knows nothing of the message.
    // Its type has a text hook, which supplies the notification's text because the count is still
    // 1. The next message raises the count to 2, and the number replaces the text.
    client.controller.onNewMessage(["", "ID:STRING=m1\r\nFrom:DWORD=2\r\nTo:QWORD=1\r\nType:STRING=Test/Diz\r\n"]);
    await write(hr, "two");
    expect(notified).toEqual([
      { text: "about m1", data: String(manager) },
      { text: "2 unread messages", data: String(hr) },
    ]);
    // with several conversations, the list opens
    expect(tapped(hr)).toEqual([undefined]);
  });

  it("has the name of a person who is newer than the page", async () => {
    onPhone();
    const { people } = client.server.company;
    // Added after the client has started, so the client must request the name first. The
    // notification waits for it: exactly one is expected, with the name in it.
    people.set(990, { ...people.get(manager)!, id: 990, name: "何新" });
    moduleHooks.addMessageTextHook("Test/New", () => `about ${userNameOf(990)}`);
    isHidden = true;
    client.controller.onNewMessage(["", "ID:STRING=m1\r\nFrom:DWORD=2\r\nTo:QWORD=1\r\nType:STRING=Test/New\r\n"]);
    await vi.waitFor(() => expect(notified.map(({ text }) => text)).toEqual(["about 何新"]));
  });

  it("is removed when the user returns to the conversation", async () => {
    onPhone();
    await client.panel.OnSessionConJItemClick(manager);
    // Returning removes the open conversation from the notified ones before its first `await`, so
    // `tapped` can be called without waiting for the acknowledgement.
    const receiveWhileHidden = async (from: number) => {
      isHidden = true;
      await write(from, "news");
      isHidden = false;
      document.dispatchEvent(new Event("visibilitychange"));
    };
    await receiveWhileHidden(manager);
    // The sole notified conversation was the open one. Returning to it has cancelled the
    // notification, so a tap opens nothing.
    expect(tapped(manager)).toEqual([]);
    isHidden = true;
    // The page stays hidden after this message, so two conversations are notified when the next
    // one arrives. The return drops the manager's, and the tap opens the other instead of the
    // list.
    await write(manager, "seen on the way back");
    await receiveWhileHidden(hr);
    expect(tapped(hr)).toEqual([String(hr)]);
    // the last message was in the open conversation, so it has been seen
    isHidden = true;
    await write(hr, "not seen yet");
    await receiveWhileHidden(manager);
    // The tap carries the manager's id, as that message came last, but the conversations still
    // unseen take precedence over it.
    expect(tapped(manager)).toEqual([String(hr)]);
  });

  it("forgets its conversations when they were read on another device", async () => {
    onPhone();
    isHidden = true;
    await write(manager, "one");
    // Runs as the same user in another session, so this client learns of it through the "read"
    // event.
    await client.runAs(employee, (messages) => messages.markConversationAsRead({ stConJId: manager }));
    await client.receiveEvents();
    expect(row(manager).nUnread).toBe(0);
    await write(hr, "two");
    // The count has started again at 1: otherwise the text would be "2 unread messages", and the
    // tap would open the list.
    expect(notified.at(-1)!.text).toContain("two");
    expect(tapped(hr)).toEqual([String(hr)]);
  });
});

it("read marks show for both sides, also for messages sent from another device", async () => {
  await client.panel.OnSessionConJItemClick(hr);
  // The last two entries are the message typed here and the one sent from the other device, which
  // arrives as a push.
  const flags = () => [...client.panel.activeConversation.readOrUnreadByMessage.values()].slice(-2);
  client.panel.activeConversation.state.typedMarkup = "mine";
  await client.panel.activeConversation.sendTypedText();
  await write(employee, "from elsewhere", hr);
  expect(flags()).toEqual(["im.Unread", "im.Unread"]);
  // From the other side, the conversation's id is the employee's. Both marks must change through
  // one event.
  await client.runAs(hr, (messages) => messages.markConversationAsRead({ stConJId: employee }));
  await client.receiveEvents();
  expect(flags()).toEqual(["im.Read", "im.Read"]);
});
