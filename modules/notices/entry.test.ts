// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { CConfig } from "#records";
import mainPack from "../../lpk/en/main/shell.json";
import { setLanguagePack } from "../../src/app/lpk.ts";
import { setModels } from "../../src/app/models.ts";
import { type Phone, setPhone } from "../../src/app/phone.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { attachPanelToView } from "../../src/public/module.ts";
import pack from "./lpk/en/main.json";
import module from "./module.json";

it("only new notices that the user hasn't read refresh the list and show a notification", async () => {
  setLanguagePack(new CLangPack({ ...mainPack, ...pack }));
  const root = new CModelMgr();
  setModels(root);
  vi.spyOn(root.getLoggedInUserMgr(), "getModuleVersion").mockReturnValue("1");
  vi.spyOn(root.getLoggedInUserMgr(), "CanShowWin").mockReturnValue(false);
  vi.spyOn(root.GetUserMgr(), "GetUserNameById").mockReturnValue("Ann {Title}");
  const events = new Map<string, (event: string[]) => void>();
  // Keeps the callbacks that the module registers, so that push can call them as if the server had
  // sent an event.
  vi.spyOn(root.getServerEventMgr(), "setEventCallback").mockImplementation(({ stKey, fnCallback }) => {
    events.set(stKey, fnCallback as never);
  });
  const [showNotification, cancelNotification, markAsStale] = [vi.fn(), vi.fn(), vi.fn()];
  // jsdom doesn't implement media playback, so play is replaced for the notification's sound.
  vi.spyOn(HTMLMediaElement.prototype, "play").mockResolvedValue();
  setPhone({ showNotification, cancelNotification } as unknown as Phone);
  // Imported only now, because entry.ts calls models() while it is being evaluated and so needs
  // the models set above.
  await import("./entry.ts");
  attachPanelToView(module.name, { name: "Notices", component: {}, LoadFirst: async () => true, markAsStale } as never);
  await new Promise((resolve) => setTimeout(resolve));

  const push = (key: string, payload: string) => events.get(key)!(["", payload]);
  const notice = new CConfig();
  // This id is 2^53 + 1, which a JavaScript number can't hold exactly. It must come out unchanged
  // in the notification's data.
  notice.WriteQWord("", "ID", "9007199254740993");
  notice.WriteString("", "Title", "$& ".repeat(40));
  // Neither state is unread, which is 1, so these two events must have no effect.
  for (const state of [0, 2]) {
    notice.WriteDWord("", "PendingState", state);
    push("IPubMsg.Add", notice.toIni());
  }
  // A payload that isn't a valid tree must not refresh or notify either.
  push("IPubMsg.Add", "[no tree");
  expect([markAsStale.mock.calls.length, showNotification.mock.calls.length]).toEqual([0, 0]);
  notice.WriteDWord("", "PendingState", 1);
  push("IPubMsg.Add", notice.toIni());
  // The title alone has 40 × 3 = 120 characters, so the text is cut after 80 and gets three dots.
  // The "$&" must appear literally, not act as a replacement pattern.
  const text = `${"$& ".repeat(40).slice(0, 80)}...`;
  await vi.waitFor(() => expect(showNotification).toHaveBeenCalled());
  expect(showNotification.mock.calls).toEqual([[{ id: "5", title: "", text, data: "9007199254740993" }]]);
  push("IPubMsg.Status", "");
  push("IPubMsg.Remove", "");
  // One refresh each for the unread notice, the status and the removal makes three; only the
  // removal cancels the notification.
  expect([markAsStale.mock.calls.length, cancelNotification.mock.calls]).toEqual([3, [["5"]]]);
  // browsers have no notifications
  setPhone(null);
  // The list is refreshed a fourth time, but the count of notifications stays at one.
  push("IPubMsg.Add", notice.toIni());
  expect([markAsStale.mock.calls.length, showNotification.mock.calls.length]).toEqual([4, 1]);
});
