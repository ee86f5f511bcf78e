// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { delayNextResponse } from "../../server/for-tests/in-process.ts";
import {
  admin,
  employee,
  hr,
  type MessagingTestClient,
  manager,
  startMessagingClient,
} from "../../server/for-tests/in-process-messages.ts";
import { makeTree } from "../../server/trees.ts";
import { collectUnsavedInput, setRestoredInput } from "../app/unsaved-input.ts";
import { viewport } from "../ui/viewport.ts";
import { CImMsg, isGroupId } from "./conversation.ts";
import { GroupRequests } from "./group-calls.ts";
import { messageTextOf } from "./message-text.ts";
import { GroupAction, messageTypes } from "./records.ts";

// Vitest hoists this call above the imports, so modules that import the sound file get this
// PlaySound, which does nothing, and no test tries to play audio.
vi.mock("../ui/sound.ts", () => ({ PlaySound() {} }));

/**
 * Tests assign a new client here to act out a page reload. The helpers below read the variable at
 * each call, so they follow to the new client without being set up again.
 */
let client: MessagingTestClient;
beforeEach(async () => {
  client = await startMessagingClient();
});

/**
 * Builds the key by which the practice server logs a request in `calls` and by which tests list it
 * in `refusedCalls` or `lostCalls`. It covers POST only; the PUT calls of groups are written out
 * where they are used.
 */
const call = (name: string) => `POST /KVB/GEN/IM/${name}`;
const row = (id: number | string) => client.messageMgr.GetConJById(id)!;
const texts = (id: number | string) => client.messageMgr.GetConJMsgs(id).map(({ stBody }) => stBody);
/**
 * The ids are strings here, so tests compare them with `String(hr)` or "70", not with numbers.
 */
const ids = () => client.messageMgr.lists.recent.map(({ stId }) => stId);
const open = (id: number | string) => client.panel.OnSessionConJItemClick(id);
/**
 * The text goes through the input field as HTML, just as if it had been typed. The promise is
 * returned unawaited, so a test can change the field or open another conversation while the
 * message is on its way.
 */
const send = (text: string) => {
  client.panel.activeConversation.state.typedMarkup = text;
  return client.panel.activeConversation.sendTypedText();
};
/**
 * Sends as another user and then lets this client process the resulting events. Tests about lost
 * events call `runAs` directly instead and leave out `receiveEvents`, so that the client knows
 * nothing of the message yet.
 */
const write = async (from: number, text: string, to: number | string = employee) => {
  await client.runAs(from, (messages) => messages.SendTxt({ nFrom: from, stConJId: to, stMsg: text }));
  await client.receiveEvents();
};
/** Messages of a conversation on the server. */
const stored = async (id: number | string) => {
  // The result is read from the history, not from the list that `texts` reads. A failed text that
  // exists only in this client therefore doesn't count as delivered.
  const wanted = { stConJId: id, nLimit: 500 };
  await client.messageMgr.RetriveHistoryMsgs(wanted);
  return client.messageMgr.GetHistoryConJMsgs(id).map(({ stBody }) => stBody);
};

describe("the list of conversations", () => {
  it("loads page by page, each conversation once", async () => {
    // The message can move a row between two page requests, which shifts the page borders.
    // Comparing the number of distinct ids with the number of rows then shows whether a row was
    // taken over twice.
    await write(hr, "moves a row while the user reads");
    while (client.messageMgr.hasMorePagesOfRecentConversations())
      await client.panel.loadRecentConversations(null, { bLoadMore: true });
    expect(ids().length).toBeGreaterThan(25);
    expect(new Set(ids()).size).toBe(ids().length);
  });

  it("shows at most 100 rows and scrolls in both directions", async () => {
    const { recentConversationList } = client.panel.conversationLists;
    // Each added conversation goes on top, so after these 200 additions the list begins with 1199,
    // followed by 1198 and so on.
    for (let id = 1000; id < 1200; id += 1) client.messageMgr.AddConJ({ stConJId: id });
    const first = () => [
      recentConversationList.rows[0]!.stId,
      recentConversationList.rows.length,
      recentConversationList.hasPrevious,
    ];
    expect(first()).toEqual(["1199", 100, false]);
    await recentConversationList.load({ bIsBottomLoad: true });
    // The window still has 100 rows but has moved down by 20: 1199 - 20 = 1179. Rows above it are
    // now hidden, so `hasPrevious` is true.
    expect(first()).toEqual(["1179", 100, true]);
    while (recentConversationList.bHasNext) await recentConversationList.load({ bIsBottomLoad: true });
    expect(recentConversationList.rows.at(-1)!.stId).toBe(ids().at(-1));
    while (recentConversationList.hasPrevious) await recentConversationList.load({ bIsTopLoad: true });
    expect(first()).toEqual(["1199", 100, false]);
  });

  it("reloads as many rows as before, not counting conversations that were added locally", async () => {
    while (client.messageMgr.hasMorePagesOfRecentConversations())
      await client.panel.loadRecentConversations(null, { bLoadMore: true });
    // The last three rows of the complete list are beyond the first page. The next client
    // therefore has them only because their typed texts are restored, not because its first
    // request returned them.
    const others = ids().slice(-3);
    client = await startMessagingClient(employee, client.server);
    client.panel.activeConversation.restoreUnsavedMessages({
      texts: Object.fromEntries(others.map((id) => [id, "half a word"])),
    });
    await client.panel.loadRecentConversations();
    const before = ids();
    // If the three local rows counted towards the number of rows to request, each reload would ask
    // for more than the one before and the list would grow. Three rounds make such growth visible.
    for (let times = 0; times < 3; times += 1) await client.panel.loadRecentConversations();
    expect([ids(), others.every((id) => before.includes(id))]).toEqual([before, true]);
  });

  it("doesn't change when a refresh fails", async () => {
    await open(manager);
    const [before, messages] = [ids(), texts(manager)];
    client.server.refusedCalls.add(call("GetConJs"));
    await client.panel.conversationLists.showAndRefreshRecentList();
    expect(client.boxTexts[0]).toContain("err.im.loadconj");
    expect([ids(), texts(manager)]).toEqual([before, messages]);
    // A message after the failed refresh must find the existing row. A second row for the same
    // person would mean that the failure had left the list and its lookup in different states.
    await write(hr, "one row");
    expect(ids().filter((id) => id === String(hr))).toHaveLength(1);
  });

  it("keeps failed messages and newly opened conversations during a refresh", async () => {
    // The refused text exists only in this client, so the refresh below can't get it back from the
    // server. It has to survive locally.
    client.server.refusedCalls.add(call("SendTxt"));
    client.panel.openConversationWith("70");
    await vi.waitFor(() => expect(client.panel.GetCurConJId()).toBe("70"));
    await send("unsent");
    client.panel.openConversationWith("71");
    await vi.waitFor(() => expect(client.panel.GetCurConJId()).toBe("71"));
    await client.panel.conversationLists.showAndRefreshRecentList();
    expect(ids().slice(0, 2)).toEqual(["71", "70"]);
    await open(70);
    expect(texts(70)).toEqual(["unsent"]);
  });

  it("counts a message that arrives while it loads once, whether or not the response includes it", async () => {
    const { messageMgr: messages } = client;
    const before = row(hr).nUnread;
    messages.invalidateRecentConversations();
    // The request is under way before the message is written, and its response is awaited only
    // afterwards. The message is thus known from its event alone and must still raise the count by
    // one.
    const late = messages.loadRecentConversations();
    await write(hr, "not in the response");
    await late;
    expect(row(hr).nUnread).toBe(before + 1);
    // Here the message is on the server before the list is requested, and its event is processed
    // while the list loads. Both sources report it, so adding them up would give `before + 3`
    // instead of `before + 2`.
    await client.runAs(hr, (other) => other.SendTxt({ nFrom: hr, stConJId: employee, stMsg: "in the response" }));
    messages.invalidateRecentConversations();
    const knowing = messages.loadRecentConversations();
    await client.receiveEvents();
    await knowing;
    expect(row(hr).nUnread).toBe(before + 2);
  });

  it("removes the least recently used conversation, never a new one", () => {
    const { messageMgr: messages, panel } = client;
    // Fills the list until the manager reports too many conversations. These rows are from 2026,
    // so 89, added next with a time in 2020, is the least recently used one.
    for (let id = 1000; !messages.hasTooManyConversations(); id += 1)
      messages.AddConJ({ stConJId: id, stTime: "2026-01-01 10:00:00" });
    // opened from the search, without a message
    messages.AddConJ({ stConJId: 89, stTime: "2020-01-01 10:00:00" });
    // 90 is added without a time. It must not be taken for the oldest row because of that: 89 has
    // to go and 90 has to stay.
    panel.ensureListedOnTop({ stConJId: 90 });
    expect([messages.isRecentConversation(89), messages.isRecentConversation(90)]).toEqual([false, true]);
  });
});

describe("opening a conversation", () => {
  it("shows the one that was tapped last, even if its response comes first", async () => {
    await Promise.all([open(manager), open(hr)]);
    const { activeConversation: talk, state } = client.panel;
    // The page, the conversation shown and the id in the message manager are kept in separate
    // places. After two overlapping openings all of them must agree on the second one.
    expect([state.page, talk.state.conversation?.stId, client.messageMgr.openConversationId]).toEqual([
      "talk",
      String(hr),
      String(hr),
    ]);
  });

  it("shows an error if it fails; the row keeps its count and the previous conversation stays", async () => {
    await open(hr);
    const before = row(7).nUnread;
    // Makes sure that the row has unread messages at all. With a count of 0, the comparison after
    // the failed opening would prove nothing.
    expect(before).toBeGreaterThan(30);
    client.server.refusedCalls.add(call("GetMsgs"));
    await open(7);
    expect(client.boxTexts[0]).toContain("err.im.loadlist");
    expect([row(7).nUnread, client.panel.GetCurConJId()]).toEqual([before, String(hr)]);
  });

  it("also marks messages as read that arrive while it is being acknowledged", async () => {
    await open(hr);
    client.panel.showConversationLists();
    await write(hr, "one");
    // Taken before the spy replaces the method, so that the replacement can still send the real
    // acknowledgement.
    const ack = client.messageMgr.markConversationAsRead;
    // Writes "two" after the server has handled the acknowledgement but before the client sees the
    // reply. The first acknowledgement can't cover that message, so another one is needed. The
    // replacement works for one call only; later ones reach the real method.
    vi.spyOn(client.messageMgr, "markConversationAsRead").mockImplementationOnce(async (...given) => {
      const reply = await ack(...given);
      await write(hr, "two");
      return reply;
    });
    await open(hr);
    expect(texts(hr).slice(-2)).toEqual(["one", "two"]);
    // Loads the counts from the server again. A 0 afterwards shows that "two" was acknowledged
    // there too, and not merely cleared in this client.
    await client.panel.loadRecentConversations();
    expect(row(hr).nUnread).toBe(0);
  });

  it("reloads it if events were lost while another view was open", async () => {
    await open(hr);
    viewport.show({ name: "UserDetail", component: {} });
    await client.runAs(hr, (messages) =>
      messages.SendTxt({ nFrom: hr, stConJId: employee, stMsg: "without an event" }),
    );
    // No event was processed, so the reloaded list is the only sign that something is new. The
    // messages themselves must be fetched when the panel is shown again.
    await client.panel.loadRecentConversations();
    viewport.show(client.panel, "back");
    await vi.waitFor(() => expect([texts(hr).at(-1), row(hr).nUnread]).toEqual(["without an event", 0]));
  });

  it("loads messages that are only known from a new unread count", async () => {
    await open(hr);
    client.panel.showConversationLists();
    await client.runAs(hr, (messages) =>
      messages.SendTxt({ nFrom: hr, stConJId: employee, stMsg: "without an event" }),
    );
    client.messageMgr.refreshNewestUnreadCounts();
    // At this point only the count is known: the text isn't loaded. Opening the conversation must
    // therefore request messages again instead of showing those from the first visit.
    await vi.waitFor(() => expect(row(hr).nUnread).toBe(1));
    await open(hr);
    expect([texts(hr).at(-1), row(hr).nUnread]).toEqual(["without an event", 0]);
  });

  it("retries after a failure", async () => {
    await open(hr);
    await client.runAs(hr, (messages) =>
      messages.SendTxt({ nFrom: hr, stConJId: employee, stMsg: "without an event" }),
    );
    const { calls, refusedCalls } = client.server;
    // Empties the array in place, because `calls` is the same array that the server goes on
    // filling.
    calls.length = 0;
    refusedCalls.add(call("GetMsgs"));
    await client.panel.loadRecentConversations();
    // Waits until the refused request has really been made. If the refusal were lifted earlier,
    // the first attempt could succeed and no retry would be tested.
    await vi.waitFor(() => expect(calls).toContain(call("GetMsgs")));
    refusedCalls.clear();
    // The retry comes by itself after a while, so this waits up to 3000 ms, longer than Vitest's
    // default of one second.
    await vi.waitFor(() => expect([texts(hr).at(-1), row(hr).nUnread]).toEqual(["without an event", 0]), 3000);
    // an automatic refresh shows no errors
    expect(client.boxTexts).toEqual([]);
  });

  it("leaves it unread if the user went elsewhere before it loaded, also if it is new in the list", async () => {
    await open(hr);
    await client.runAs(71, (messages) => messages.SendTxt({ nFrom: 71, stConJId: employee, stMsg: "unseen" }));
    // Must come before the request whose response it holds back. `whenHandled` resolves when the
    // server has done its work, and `send` releases the response, so the test can open another
    // conversation exactly in between.
    const messages = delayNextResponse(client.server);
    const opened = client.panel.openConversationWith("71");
    await messages.whenHandled;
    await open(hr);
    messages.send();
    await opened;
    await client.receiveEvents();
    // The late response is still used, so the text is listed. But the user never saw it: the count
    // stays 1 and hr stays open.
    expect([client.panel.GetCurConJId(), texts(71), row(71).nUnread]).toEqual([String(hr), ["unseen"], 1]);
  });

  it("typed text stays with its conversation", async () => {
    await open(hr);
    client.panel.activeConversation.state.typedMarkup = "half a";
    client.panel.showConversationLists();
    await open(hr);
    expect(client.panel.activeConversation.state.typedMarkup).toBe("half a");
    await open(manager);
    expect(client.panel.activeConversation.state.typedMarkup).toBe("");
    await open(hr);
    expect(client.panel.activeConversation.state.typedMarkup).toBe("half a");
  });
});

describe("sending", () => {
  it("sends the text as it was at the tap, to the conversation that was open then", async () => {
    await open(manager);
    // Not awaited, so the next lines run while the text is being sent. Changing the field then
    // must not change the text on its way, and the second tap must not send "next" to either
    // conversation.
    const sent = send("for the manager");
    client.panel.activeConversation.state.typedMarkup = "next";
    void client.panel.activeConversation.sendTypedText(); // a second tap
    await Promise.all([sent, open(hr)]);
    expect([texts(manager).at(-1), texts(hr)]).toEqual(["for the manager", expect.not.arrayContaining(["next"])]);
    expect([client.panel.activeConversation.outbox.state.sending, (await stored(manager)).at(-1)]).toEqual([
      null,
      "for the manager",
    ]);
  });

  // With `refusedCalls` the server doesn't store the text; with `lostCalls` it does, but the
  // client never gets the response. Both look like a failure to the user, and Retry must end with
  // one stored copy in both cases.
  it.each(["refusedCalls", "lostCalls"] as const)("Retry delivers a text once: %s", async (fault) => {
    await open(manager);
    client.server[fault].add(call("SendTxt"));
    await send("once");
    client.server[fault].clear();
    // Leaves the conversation before the retry. The failed message carries its recipient in
    // `stTo`, so it must still go to the manager and not to hr, who is open now.
    await open(hr);
    const failed = row(manager).giMsgs.at(-1)!;
    expect([failed.bSendFailure, failed.stTo]).toEqual([true, String(manager)]);
    const { activeConversation: talk } = client.panel;
    // `retryMessage` puts the message into `state.retrying` before its first await, so the second
    // call returns at once. The one that goes on sends the message's own `stToken` again, by which
    // a text that had already arrived can be recognized.
    await Promise.all([talk.outbox.retryMessage(failed), talk.outbox.retryMessage(failed)]);
    expect([failed.bSendFailure, texts(manager).filter((text) => text === "once")]).toEqual([false, ["once"]]);
    expect((await stored(manager)).filter((text) => text === "once")).toEqual(["once"]);
  });

  it("a failed text shows its last error, also after a reload", async () => {
    await open(manager);
    // Reads the last message anew each time, so it also works for the restored message after
    // `client` has been replaced.
    const reason = () => row(manager).giMsgs.at(-1)!.stErrorIdMsg;
    client.server.refusedCalls.add(call("SendTxt"));
    await send("unsent");
    expect(reason()).toBe("err.practice.refused");
    client.server.refusedCalls.clear();
    client.server.lostCalls.add(call("SendTxt"));
    await client.panel.activeConversation.outbox.retryMessage(row(manager).giMsgs.at(-1)!);
    expect(reason()).toBe("err.network");
    client.server.lostCalls.clear();
    client.server.refusedCalls.add(call("SendTxt"));
    await client.panel.activeConversation.outbox.retryMessage(row(manager).giMsgs.at(-1)!);
    // The round trip through JSON acts out storage between two pages. Input that doesn't survive
    // as plain data, such as a Map or a class instance, would be lost here as in a real reload. It
    // must be set before the next client starts.
    setRestoredInput(JSON.parse(JSON.stringify(collectUnsavedInput())));
    // The earlier server isn't passed on. It got the text during the lost call, and a text that
    // has arrived isn't restored as a failed one, so there would be no error to show.
    client = await startMessagingClient(employee);
    await client.panel.restoreConversation(() => true);
    expect(reason()).toBe("err.practice.refused");
  });

  it("a conversation with a failed picture opens again after a reload", async () => {
    await open(manager);
    // The key is the bare path, although the upload address also has `to_id` as a query. Without a
    // response, `sendFile` lists the picture as failed and keeps it among the pending files.
    client.server.refusedCalls.add(call("SendAtt"));
    await client.panel.activeConversation.outbox
      .makeFileUpload(String(manager))
      .upload(new File(["x"], "a.png", { type: "image/png" }));
    setRestoredInput(JSON.parse(JSON.stringify(collectUnsavedInput())));
    client = await startMessagingClient(employee);
    await client.panel.restoreConversation(() => true);
    expect([client.panel.state.page, client.panel.GetCurConJId()]).toEqual(["talk", String(manager)]);
  });

  it("failed texts are never removed, even if there are many", async () => {
    await client.panel.openConversationWith("71");
    client.server.refusedCalls.add(call("SendTxt"));
    for (let index = 0; index < 21; index += 1) await send(`unsent ${index}`);
    client.server.refusedCalls.clear();
    await send("sent");
    // 21 failed texts and one sent text make 22. The oldest, "unsent 0", must still be first after
    // the successful one was added.
    expect([texts(71).length, texts(71)[0], texts(71).at(-1)]).toEqual([22, "unsent 0", "sent"]);
  });

  it("a failed text stays, even if a refresh has removed its conversation from the list", async () => {
    await open(hr);
    await client.panel.openConversationWith("71");
    const list = delayNextResponse(client.server);
    const refreshed = client.panel.conversationLists.showAndRefreshRecentList();
    // The server has put its list together before anything is sent to 71, so this list can't
    // contain that conversation. Its response is held back until the text is under way.
    await list.whenHandled;
    client.server.lostCalls.add(call("SendTxt"));
    const reply = delayNextResponse(client.server);
    const sent = send("unsent");
    await reply.whenHandled;
    // Leaves 71 while its text has neither arrived nor failed. When the list is released next,
    // nothing keeps the row of 71, and the refresh removes it.
    await open(hr);
    list.send();
    await refreshed;
    // Only now does the client learn that sending failed. `appendMessage` calls
    // `ensureListedUnlessLeft` before it adds the failed text, which brings the conversation back.
    reply.send();
    await sent;
    expect(texts(71)).toEqual(["unsent"]);
  });

  it("a text that counted as failed but had arrived shows once", async () => {
    await open(manager);
    Object.assign(client.server, { session: "" });
    client.server.lostCalls.add(call("SendTxt"));
    await send("once");
    client.server.lostCalls.clear();
    // The event brings the copy that the server stored although its response was lost. It is
    // listed beside the failed one.
    await client.receiveEvents();
    expect(texts(manager).filter((text) => text === "once")).toHaveLength(2); // the client can't know yet that both are the same
    // The retry gets the id of the copy that is already stored. `resendText` finds that id in the
    // list and has `removeDuplicate` take out the failed message, so the two entries become one
    // and the pushed one stays.
    await client.panel.activeConversation.outbox.retryMessage(
      row(manager).giMsgs.find(({ bSendFailure }) => bSendFailure) as CImMsg,
    );
    expect(texts(manager).filter((text) => text === "once")).toHaveLength(1);
  });

  it("a sent message shows once, even if the server pushes it before it responds", async () => {
    await open(manager);
    Object.assign(client.server, { session: "" });
    const sent = send("echo");
    await vi.waitFor(() => expect(client.server.calls).toContain(call("SendTxt")));
    // The event and the response are now processed at the same time, so either may come first.
    // `sendText` looks for the message id before it adds the text; the second `receiveEvents`
    // below covers an event that comes last.
    await Promise.all([client.receiveEvents(), sent]);
    await client.receiveEvents();
    expect(texts(manager).filter((text) => text === "echo")).toHaveLength(1);
  });

  it("unsent messages are restored after a reload, unless they have arrived", async () => {
    await open(hr);
    client.panel.activeConversation.state.typedMarkup = "typed";
    await open(manager);
    client.server.lostCalls.add(call("SendTxt"));
    await send("arrived");
    client.server.lostCalls.clear();
    // An answer after "arrived" fixes the order on the server. A restored copy of "arrived" at the
    // end of the list would therefore be noticed.
    await write(manager, "answered");
    client.server.refusedCalls.add(call("SendTxt"));
    await send("refused");
    const reply = delayNextResponse(client.server);
    client.server.refusedCalls.clear();
    // `reply.send` is never called, as when a page closes while it waits. The text is still in
    // `state.sending` when the input is collected, so it is saved although nobody knows yet
    // whether it has arrived.
    void send("leaving");
    await reply.whenHandled;
    setRestoredInput(JSON.parse(JSON.stringify(collectUnsavedInput())));

    client = await startMessagingClient(employee, client.server);
    await client.panel.restoreConversation(() => true);
    const last = () => row(manager).giMsgs.slice(-4);
    // The server has "arrived" and "leaving", so these come back as normal messages in its order.
    // "refused" was sent before "leaving" but never stored; it is restored as a failed message and
    // goes to the end.
    expect(last().map(({ stBody, bSendFailure }) => [stBody, bSendFailure])).toEqual([
      ["arrived", false],
      ["answered", false],
      ["leaving", false],
      ["refused", true],
    ]);
    await client.panel.activeConversation.outbox.retryMessage(last()[3]!);
    expect((await stored(manager)).slice(-4)).toEqual(["arrived", "answered", "leaving", "refused"]);
    await open(hr);
    expect(client.panel.activeConversation.state.typedMarkup).toBe("typed");
  });

  it("typed HTML is sent as text with emoji and line breaks", async () => {
    await open(manager);
    await send('a &lt;b&gt;<br><img class="emoji" realsrc="[##D00-up]">');
    // The entities become < and >, the break becomes \r\n, and the picture is replaced by its
    // `realsrc` value.
    expect(texts(manager).at(-1)).toBe("a <b>\r\n[##D00-up]");
    const before = client.server.calls.length;
    // A break, a space entity and a newline leave no text after trimming. No request may go out,
    // but the field is still emptied.
    await send("<br> &nbsp;\n");
    expect([client.server.calls.length, client.panel.activeConversation.state.typedMarkup]).toEqual([before, ""]);
  });
});

it("opening the emoji panel loads the list again if that has failed", async () => {
  expect(client.panel.state.emoji).toEqual([]);
  vi.stubGlobal("fetch", async () => new Response('[{ "icon": "A00-smile.png" }]'));
  client.panel.openEmojiPicker();
  await vi.waitFor(() => expect(client.panel.state.emoji).toEqual(["A00-smile"]));
  // Without this, the replaced `fetch` would also answer the requests of later tests.
  vi.unstubAllGlobals();
});

it("paging through the history shows each message once", async () => {
  await open(hr);
  await client.panel.ViewHistory();
  const { history, state } = client.panel;
  expect([state.page, history.state.messages.length, history.state.possiblePageTurns]).toEqual([
    "history",
    20,
    { earlier: true, later: false, latest: false },
  ]);
  const pages = [history.state.messages];
  while (history.state.possiblePageTurns.earlier) {
    await history.turnPage("earlier");
    // A turn may find nothing earlier and leave the same array in place. Comparing the arrays
    // keeps that page from being counted twice. Earlier pages go to the front, so `all` runs from
    // the oldest message to the newest.
    if (pages[0] !== history.state.messages) pages.unshift(history.state.messages);
  }
  const all = pages.flat().map(({ stId }) => stId);
  // 120 messages are six full pages of 20. A full page alone doesn't tell that it is the last one.
  expect([all.length, new Set(all).size]).toEqual([120, 120]);
  // Starts with a copy of the earliest page, because the loop appends to it and must not change
  // the array that the history shows. Going forward must then give the same order as going back.
  const back = [...history.state.messages];
  while (history.state.possiblePageTurns.later) {
    const before = history.state.messages;
    await history.turnPage("later");
    if (before !== history.state.messages) back.push(...history.state.messages);
  }
  expect(back.map(({ stId }) => stId)).toEqual(all);
});

it("auditors can always load newer messages, because they get no events", async () => {
  client = await startMessagingClient(admin);
  const { history, conversationLists, messageMgr: messages } = client.panel;
  // Set directly instead of through the search. It must come before loading, because with 0 the
  // list of the audited user returns an empty success without a request.
  conversationLists.auditedUserId = employee;
  await client.panel.LoadAuditUserConJ();
  await client.panel.OnAuditUserConJItemClick(hr);
  // The values come in the order earlier, later, latest. At first all three are possible, even on
  // the newest page; once "latest" has been used, "later" is off but "latest" stays available.
  const ways = () => Object.values(history.state.possiblePageTurns);
  expect([messages.lists.audit.length > 0, history.state.messages.length, ways()]).toEqual([
    true,
    20,
    [true, true, true],
  ]);
  await write(hr, "newer");
  await history.turnPage("latest");
  expect([history.state.messages.at(-1)!.stBody, ways()]).toEqual(["newer", [true, false, true]]);
  await history.turnPage("later");
  expect(ways()).toEqual([true, false, true]);
});

describe("groups", () => {
  // Looks up the first group in the list at each call. After a group has been created this is the
  // new one, and after a change of client it is that client's object.
  const group = () => client.messageMgr.lists.recent.find(({ stId }) => isGroupId(stId))!;
  const candidate = (id: number) => client.panel.state.memberPick!.state.candidates.find((one) => one.id === id)!;
  // Opens the member selection, for a new group with the user and the manager chosen, or for the
  // existing group with its members. It first tries to save while the people are still loading,
  // which must fail, and returns once they are there.
  async function pick(isNew: boolean) {
    client.panel.pickMembers(isNew ? null : group(), isNew ? [employee, manager] : group().gnMembers);
    const { memberPick } = client.panel.state;
    expect(await memberPick!.saveMembers()).toBe(false); // the people haven't loaded yet
    await vi.waitFor(() => expect(memberPick!.state.candidates.length).toBeGreaterThan(100));
    return memberPick!;
  }

  it("need three members and open after they are created", async () => {
    const picked = await pick(true);
    expect([candidate(employee).isLocked, candidate(manager).isLocked]).toEqual([true, true]);
    expect(await picked.saveMembers()).toBe(false);
    // Two members are too few, which is explained in a box. It is the only box so far, so the
    // early attempt in `pick` failed silently.
    expect(client.boxTexts).toHaveLength(1);
    picked.toggleCandidate(candidate(9));
    // Copies the number as it is now; the check below reads the server's current one. A second
    // group would have produced six events instead of three.
    const { latestNumber } = client.server.events;
    client.server.lostCalls.add(call("Create"));
    expect(await picked.saveMembers()).toBe(false);
    client.server.lostCalls.clear();
    expect(await picked.saveMembers()).toBe(true);
    // each of the three members got one event: only one group was created
    expect(client.server.events.latestNumber - latestNumber).toBe(3);
    await vi.waitFor(() => expect(isGroupId(client.panel.GetCurConJId())).toBe(true));
    expect(row(client.panel.GetCurConJId()).gnMembers).toEqual([employee, manager, 9]);
  });

  it("are added to the list but not opened if their creator has gone elsewhere", async () => {
    const picked = await pick(true);
    picked.toggleCandidate(candidate(9));
    const created = picked.saveMembers();
    await open(hr);
    expect(await created).toBe(true);
    // An empty request at the end of the queue is done only after those queued before it, so the
    // new group is in the list by the time it is checked.
    await client.messageMgr.enqueueRequest(async () => {});
    expect([client.panel.GetCurConJId(), group().gnMembers]).toEqual([String(hr), [employee, manager, 9]]);
  });

  it("after a partial failure only the remaining member changes are sent again", async () => {
    client = await startMessagingClient(manager);
    await open(group().stId);
    const picked = await pick(false);
    // 5 is a member and gets removed; 9 isn't and gets added. One save thus needs two requests,
    // and each of them can fail separately.
    for (const id of [5, 9]) picked.toggleCandidate(candidate(id));
    const [remove, add] = ["RemoveMembers", "AddMembers"].map((name) => `PUT /KVB/GEN/IM/${name}`) as [string, string];
    const { calls, refusedCalls } = client.server;
    calls.length = 0;
    refusedCalls.add(remove);
    // The array is evaluated in order, so `calls` and the members are read after saving has
    // finished. The refused removal stops the save: the addition isn't even tried.
    expect([await picked.saveMembers(), calls, group().gnMembers.includes(9)]).toEqual([false, [remove], false]);
    refusedCalls.clear();
    refusedCalls.add(add);
    expect([await picked.saveMembers(), group().gnMembers.includes(5)]).toEqual([false, false]);
    refusedCalls.clear();
    calls.length = 0;
    // The removal of 5 went through in the second attempt, so the third sends only the addition.
    // Sending the removal again would show up as another entry in `calls`.
    expect([await picked.saveMembers(), calls]).toEqual([true, [add]]);
    expect(group().gnMembers).toEqual([manager, employee, hr, 6, 8, 9]);
  });

  it("members who aren't the leader can only add others", async () => {
    await pick(false);
    // 5, the manager and the user are already members and can't be deselected; 9 isn't a member
    // and stays selectable.
    expect([5, manager, employee, 9].map((id) => candidate(id).isLocked)).toEqual([true, true, true, false]);
  });

  it("whose members couldn't be loaded are requested again with the next message", async () => {
    const { stId } = group();
    client.messageMgr.removeRecentConversation(stId);
    client.server.refusedCalls.add(call("GetGroup"));
    await write(manager, "one", stId);
    client.server.refusedCalls.clear();
    await write(manager, "two", stId);
    await vi.waitFor(() => expect(client.panel.GetConJName(stId)).toBe("新车间搬迁"));
    // The first message counts as unread too, although the details of its group couldn't be loaded
    // at that time.
    expect(row(stId).nUnread).toBe(2);
  });

  it("whose members aren't known load all of them with the next message, not only a new one", async () => {
    const { stId } = group();
    client.messageMgr.removeRecentConversation(stId);
    // Both requests that could supply the members are refused, so after "one" the client has a
    // group without known members.
    for (const name of ["GetGroup", "GetConJs"]) client.server.refusedCalls.add(call(name));
    await write(manager, "one", stId);
    // The event for this change is about 9 only. If the client took it for the complete list, the
    // group would seem to have one member; the next message must load all seven.
    await client.runAs(manager, () => new GroupRequests().addMembers({ stGID: stId, stMembers: "9" }));
    await client.receiveEvents();
    client.server.refusedCalls.clear();
    await write(manager, "two", stId);
    await vi.waitFor(() => expect(row(stId).gnMembers).toEqual([manager, employee, hr, 5, 6, 8, 9]));
  });

  it("change their name only after the server has accepted it", async () => {
    const conversation = group();
    client.server.refusedCalls.add("PUT /KVB/GEN/IM/Rename");
    // the same name as before needs no request
    expect(await client.panel.groupEditor.renameGroup(conversation, client.panel.GetConJName(conversation.stId))).toBe(
      true,
    );
    expect(await client.panel.groupEditor.renameGroup(conversation, "Moving")).toBe(false);
    client.server.refusedCalls.clear();
    expect(await client.panel.groupEditor.renameGroup(conversation, "Moving")).toBe(true);
    expect(client.panel.GetConJName(conversation.stId)).toBe("Moving");
  });

  it("show the ids of people who have been deleted", async () => {
    const { messageMgr } = client;
    const name = messageMgr.GetConJName(row(manager));
    // The manager is known and appears by name. 990 and 991 have no name, so their ids take its
    // place instead of leaving gaps.
    expect(messageMgr.GetMembersName(`${manager},990,991`)).toBe(`${name}, 990, 991`);
    const change = makeTree({ Action: GroupAction.newLeader, Leader: 990 });
    const message = new CImMsg("1", change).AssignFrom({ stType: messageTypes.GRP });
    expect(messageTextOf(message)).toBe("im.Change leader to: 990");
  });

  it("removed members lose the conversation, but are shown their unsent text", async () => {
    const { stId } = group();
    await open(stId);
    client.panel.activeConversation.state.typedMarkup = "half a &lt;";
    await client.runAs(manager, () => new GroupRequests().removeMembers({ stGID: stId, stMembers: "1" }));
    await client.receiveEvents();
    expect([client.messageMgr.isRecentConversation(stId), client.panel.state.page]).toEqual([false, "lists"]);
    expect(client.boxTexts).toEqual([expect.stringMatching(/no longer in this group.*half a &lt;$/)]);
  });

  it("a user who was removed while no page was open is shown the unsent text once", async () => {
    const { stId } = group();
    await open(stId);
    client.panel.activeConversation.state.typedMarkup = "half a word";
    setRestoredInput(JSON.parse(JSON.stringify(collectUnsavedInput())));
    // The removal happens after the input was saved, and the old client doesn't process its event.
    // The new client has to find out by itself, from the restored text and a list without the
    // group.
    await client.runAs(manager, () => new GroupRequests().removeMembers({ stGID: stId, stMembers: "1" }));
    client = await startMessagingClient(employee, client.server);
    await vi.waitFor(() =>
      expect(client.boxTexts).toEqual([expect.stringMatching(/no longer in this group.*half a word$/)]),
    );
    // Nothing is left to save, so another reload wouldn't show the same text again.
    expect([client.messageMgr.isRecentConversation(stId), collectUnsavedInput()]).toEqual([false, {}]);
  });

  it("leaving on another device shows no message", async () => {
    const { stId } = group();
    await open(stId);
    // The user is the one who makes this change, unlike in the tests above where the manager does.
    // Leaving by choice needs no explanation, so no box may appear.
    await client.runAs(employee, () => new GroupRequests().removeMembers({ stGID: stId, stMembers: "1" }));
    await client.receiveEvents();
    expect([client.messageMgr.isRecentConversation(stId), client.boxTexts]).toEqual([false, []]);
  });
});

it("a conversation with typed text stays in the list, also after a reload", async () => {
  const newcomer = "9";
  await client.panel.openConversationWith(newcomer);
  client.panel.activeConversation.state.typedMarkup = "half a word";
  await open(hr);
  // The conversation has no messages, so the server has no reason to return it. Only the typed
  // text keeps it in the list during this refresh.
  await client.panel.conversationLists.recentConversationList.refresh();
  expect(ids()).toContain(newcomer);
  // wait for the last request, because a page that unloads gets no responses
  await vi.waitFor(() => expect(client.messageMgr.mustLoadMessages(hr)).toBe(false));
  setRestoredInput(JSON.parse(JSON.stringify(collectUnsavedInput())));
  client = await startMessagingClient(employee, client.server);
  await client.panel.conversationLists.recentConversationList.refresh();
  expect(ids()).toContain(newcomer);
  await open(newcomer);
  expect(client.panel.activeConversation.state.typedMarkup).toBe("half a word");
});
