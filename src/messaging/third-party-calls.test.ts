// @vitest-environment jsdom
/** Calls of third-party pages to the panel and its manager. */
import { beforeEach, expect, it, vi } from "vitest";
import { type MessagingTestClient, manager, startMessagingClient } from "../../server/for-tests/in-process-messages.ts";
import { makeTree } from "../../server/trees.ts";
import type { CImMsg } from "./conversation.ts";

let client: MessagingTestClient;
beforeEach(async () => {
  client = await startMessagingClient();
});

it("GetConJName returns the name at once and passes it to the callback", async () => {
  const fnGetConJNameCb = vi.fn();
  const name = client.panel.GetConJName(manager, { bIsUseAsyn: true, fnGetConJNameCb });
  expect(name).not.toBe("");
  // The callback may run after the method has returned, so the test waits for it; it must get the
  // same name, and only once.
  await vi.waitFor(() => expect(fnGetConJNameCb).toHaveBeenCalledExactlyOnceWith(name));
});

it("plain objects of third-party pages work as messages", async () => {
  await client.panel.OnSessionConJItemClick(manager);
  const { messageMgr: messages } = client;
  const cfgArgs = makeTree({ ID: 8n, Type: "image/png", Name: "a.png" });
  // Spreading copies own properties only, so nothing that a prototype supplies reaches the two
  // objects built from this.
  const { stId, ...known } = messages.GetConJMsgs(manager).at(-1)!;
  const picture = { ...known, stId: "mine", stType: "ATT", cfgArgs } as CImMsg;
  // Has the id of a message that the manager already holds, whereas the picture's id is new.
  const plainMessage = { ...known, stId } as CImMsg;
  messages.AddMsgToTbl(plainMessage);
  messages.AddConJMsg({ stConJId: manager, iMsg: picture });
  const { giPics } = messages.GetConJMsgPicsAndActivePicIndex({ stConJId: manager, stActiveAttId: "8" });
  expect(giPics.at(-1)!.src).toContain("att_id=8");
  expect((await messages.RetriveMsgs({ stConJId: manager })).bOk).toBe(true);
  // Compares identity: after another fetch the manager must still return the very objects that
  // were passed in, not copies of them.
  expect(messages.GetMsgEntityById("mine")).toBe(picture);
  expect(messages.GetMsgEntityById(stId)).toBe(plainMessage);
});
