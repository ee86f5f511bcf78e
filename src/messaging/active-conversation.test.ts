/*
 * Runs a conversation against an in-process server and a simulated phone, mainly to check what
 * happens to a recording when its upload fails, is repeated or outlives a reload. Each test starts
 * with a fresh server, fresh managers and the manager's conversation open. The tests then compare
 * three places: the message in the list, the clips still kept as unsaved, and the files deleted
 * from the phone. Tests change the shared `seconds` or the server's fault sets before they send.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { type InProcessServer, startInProcessServer } from "../../server/for-tests/in-process.ts";
import createMessageRoutes from "../../server/routes/messages-routes.ts";
import { type Models, models, setModels } from "../app/models.ts";
import { pageUi } from "../app/page-ui.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { CModelMgr } from "../model/model-mgr.ts";
import { setTransport } from "../net/transport.ts";
import { ActiveConversation } from "./active-conversation.ts";
import { CInstantMessageMgr } from "./message-mgr.ts";
import { messageKindOf, voiceSecondsOf } from "./message-text.ts";

const [employee, manager, hr] = [1, 2, 3];
const upload = "POST /KVB/GEN/IM/SendAtt";
let server: InProcessServer;
let messages: CInstantMessageMgr;
let talk: ActiveConversation;
let deleted: string[];
let seconds: number | null;

// The order matters: the models must be set before the user is loaded through them, and
// ActiveConversation reads the user's id when it is constructed.
beforeEach(async () => {
  server = startInProcessServer([createMessageRoutes]);
  server.userId = employee;
  messages = new CInstantMessageMgr();
  setModels(new CModelMgr());
  await models().getLoggedInUserMgr().loadLoggedInUser();
  await (models() as Models).BatchRetriveList();
  await messages.loadRecentConversations();
  // Confirms each box at once, so that no test waits for a click.
  pageUi.showBox = ({ done }) => done?.("ok");
  deleted = [];
  seconds = 6.6;
  const phone: Partial<Phone> = {
    record: async () => ({ path: "/data/AudioRecords/clip.m4a", name: "clip.m4a" }),
    readClip: async () => new File(["sound"], "clip.m4a"),
    measureClipSeconds: async () => seconds,
    deleteClip: async (path) => void deleted.push(path),
  };
  setPhone(phone as Phone);
  talk = new ActiveConversation(messages);
  talk.showConversation(messages.GetConJById(manager)!);
});

const last = (id: number) => messages.GetConJMsgs(id).at(-1);
/**
 * Waits until the server has seen the upload, then 10 ms more for the client to handle the
 * response. If no upload is sent, it loops until the test times out.
 */
const waitForUpload = async () => {
  while (!server.calls.includes(upload)) await new Promise((done) => setTimeout(done, 2));
  await new Promise((done) => setTimeout(done, 10));
};

it("a recording is sent with its duration, and deleted from the phone after it has arrived", async () => {
  await talk.outbox.recordAndSendVoice(talk.conversationId);
  await waitForUpload();
  const message = last(manager)!;
  // The measured 6.6 seconds are expected as 7.
  expect([messageKindOf(message), voiceSecondsOf(message), deleted]).toEqual([
    "voice",
    7,
    ["/data/AudioRecords/clip.m4a"],
  ]);
  expect(server.company.files.get(message.attachmentId)?.name).toMatch(/^\d{14}\.m4a$/);
  expect(message.cfgArgs.ReadString("", "Type")).toBe("audio/mpeg");
});

it.each(["refusedCalls", "lostCalls"] as const)(
  "Retry delivers a recording once, to its conversation: %s",
  async (fault) => {
    server[fault].add(upload);
    const recorded = talk.outbox.recordAndSendVoice(talk.conversationId);
    // Another conversation opens while the recording is still in progress; the message must stay
    // with the one whose id was passed.
    talk.showConversation(messages.GetConJById(hr)!);
    await recorded;
    await waitForUpload();
    const failed = last(manager)!;
    // Until it has arrived, the clip is shown as a file and must stay on the phone, because the
    // retry needs it.
    expect([failed.bSendFailure, messageKindOf(failed), deleted, last(hr)]).toEqual([true, "file", [], undefined]);
    server[fault].clear();
    await talk.outbox.retryMessage(failed);
    expect([failed.bSendFailure, messageKindOf(failed), deleted.length]).toEqual([false, "voice", 1]);
    await messages.RetriveHistoryMsgs({ stConJId: manager, nLimit: 100 });
    // Read back from the server's history, so a clip stored twice would be found here.
    const clips = messages.GetHistoryConJMsgs(manager).filter((one) => voiceSecondsOf(one) === 7);
    expect(clips).toHaveLength(1);
  },
);

it("a recording that was in flight during a reload can be sent again and shows once", async () => {
  server.lostCalls.add(upload);
  await talk.outbox.recordAndSendVoice(talk.conversationId);
  // Unsaved input is stored as JSON, so the copy holds just what would survive a reload.
  const unsaved = JSON.parse(JSON.stringify(talk.unsavedMessages));
  server.lostCalls.clear();
  messages = new CInstantMessageMgr();
  await messages.loadRecentConversations();
  talk = new ActiveConversation(messages);
  talk.restoreUnsavedMessages(unsaved);
  // Restoring a file isn't awaited by `restoreUnsavedMessages`, so the failed message may appear
  // later.
  await vi.waitFor(() => expect(last(manager)?.bSendFailure).toBe(true));
  await talk.outbox.retryMessage(last(manager)!);
  expect([messageKindOf(last(manager)!), talk.unsavedMessages.clips, deleted.length]).toEqual(["voice", [], 1]);
  await messages.RetriveHistoryMsgs({ stConJId: manager, nLimit: 100 });
  expect(messages.GetHistoryConJMsgs(manager).filter((one) => voiceSecondsOf(one) === 7)).toHaveLength(1);
});

it("a pending recording doesn't bring back a group that the user has left", async () => {
  server.refusedCalls.add(upload);
  const group = messages.lists.recent.find(({ isGroup }) => isGroup)!;
  await talk.outbox.recordAndSendVoice(group.stId);
  expect(talk.unsavedMessages.clips).toHaveLength(1);
  // This group isn't the open conversation, yet its pending files must go, along with the clip on
  // the phone.
  talk.removeConversation(group.stId);
  expect([talk.unsavedMessages.clips, deleted.length]).toEqual([[], 1]);
});

it("a recording without a duration isn't sent", async () => {
  seconds = null;
  await talk.outbox.recordAndSendVoice(talk.conversationId);
  expect(server.calls).not.toContain(upload);
});

it("an invalid response doesn't block the next message", async () => {
  setTransport(async () => ({ status: 200, header: () => null, text: '{ "success": true }' }));
  await expect(talk.outbox.makeFileUpload(talk.conversationId).upload(new File(["x"], "a.png"))).rejects.toThrow();
  // `sendTypedText` returns early while `sending` is set, so a value left behind would block later
  // texts.
  expect(talk.outbox.state.sending).toBeNull();
});

it("the note about encryption shows once per conversation", async () => {
  vi.stubGlobal("location", { protocol: "https:", href: "https://localhost/" });
  for (const text of ["one", "two"]) {
    talk.state.typedMarkup = text;
    await talk.sendTypedText();
  }
  vi.unstubAllGlobals();
  // One system note comes before the first text, and none before the second.
  expect(messages.GetConJMsgs(manager).map(messageKindOf)).toEqual(["system", "text", "text"]);
});
