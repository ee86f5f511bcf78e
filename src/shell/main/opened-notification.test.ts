// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { RegistNotificationClickCb } from "../../app/notifications.ts";
import { setCurrentUser } from "../../device/current-user.ts";
import { type ViewPanel, viewport } from "../../ui/viewport.ts";
import { openNotification, restoreOpenedNotification, saveOpenedNotification } from "./opened-notification.ts";

// Plays a tap, a reload and a restore in one page by changing the current user in between. The
// other user comes first and must get 0 calls, the same user 1.
it("a notification that was open before an update opens again, but only for the same user", async () => {
  const [main, talk] = ["Main", "Talk"].map((name) => ({ name }) as ViewPanel);
  const open = vi.fn(() => {
    viewport.state.active = talk!;
  });
  RegistNotificationClickCb({ mixType: "1", fnCb: open });
  const updateAndRead = async (user: number) => {
    setCurrentUser(1);
    // `openNotification` watches for the next view only if "Main" is active.
    viewport.state.active = main!;
    openNotification({ id: "1", data: "77" });
    // Waiting also lets the watcher record the view, without which nothing would be saved.
    await vi.waitFor(() => expect(viewport.active).toBe(talk));
    saveOpenedNotification();
    open.mockClear();
    setCurrentUser(user);
    restoreOpenedNotification();
    return open.mock.calls.length;
  };
  expect([await updateAndRead(2), await updateAndRead(1)]).toEqual([0, 1]);
});
