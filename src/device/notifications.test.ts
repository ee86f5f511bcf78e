/*
 * Tests showing, tapping and cancelling notifications against a mocked plugin, whose recorded
 * calls supply the scheduled notification and the tap listener. Both tests share these mocks and
 * their recorded calls, so the first one, which expects a single `schedule` call, depends on
 * running first.
 */
import { LocalNotifications } from "@capacitor/local-notifications";
import { expect, it, vi } from "vitest";
import { pageUi } from "../app/page-ui.ts";
import { currentUser } from "./current-user.ts";
import { cancelNotification, listenToTaps, showNotification } from "./notifications.ts";

// Replaces `hasPlugin` alone; the other helpers, including the timeouts, stay real.
vi.mock("./native.ts", async (original) => ({ ...(await original<object>()), hasPlugin: () => true }));
vi.mock("@capacitor/local-notifications", () => ({
  LocalNotifications: {
    areEnabled: async () => ({ value: true }),
    schedule: vi.fn(),
    removeDeliveredNotificationsById: vi.fn(),
    addListener: vi.fn(),
  },
}));

it("a tap on another user's notification is ignored", async () => {
  currentUser.key = "1 http://one";
  showNotification({ id: "4", title: "", text: "A request", data: "77" });
  const schedule = vi.mocked(LocalNotifications.schedule);
  await vi.waitFor(() => expect(schedule).toHaveBeenCalledOnce());
  const [notification] = schedule.mock.calls[0]![0].notifications;
  const tapped = vi.fn();
  await listenToTaps(tapped);
  const tap = vi.mocked(LocalNotifications.addListener).mock.calls[0]![1] as (event: object) => void;
  // The key differs in the server address only, so the same user number on another server must
  // count as another user.
  currentUser.key = "1 http://other";
  tap({ notification });
  expect(tapped).not.toHaveBeenCalled();
  currentUser.key = "1 http://one";
  tap({ notification });
  expect(tapped.mock.calls).toEqual([[{ id: "4", data: "77" }]]);
});

it("a notification that is cancelled before a slow phone has shown it is removed afterwards", async () => {
  vi.useFakeTimers();
  const showBox = vi.spyOn(pageUi, "alert").mockReturnValue();
  const done: string[] = [];
  vi.mocked(LocalNotifications.schedule).mockImplementation(async () => {
    // Five seconds is longer than the 3 seconds after which `withTimeout` gives up.
    await new Promise((resolve) => setTimeout(resolve, 5000));
    done.push("shown");
    return { notifications: [] };
  });
  vi.mocked(LocalNotifications.removeDeliveredNotificationsById).mockImplementation(async () => void done.push("gone"));
  showNotification({ id: "1", title: "", text: "A message" });
  // Don't await it yet: the phone finishes showing only when the fake clock moves.
  const cancelled = cancelNotification("1");
  await vi.advanceTimersByTimeAsync(5000);
  await cancelled;
  // The removal must come after the showing, or the notification would stay. The slow phone must
  // not cause an alert either.
  expect([done, showBox.mock.calls]).toEqual([["shown", "gone"], []]);
  vi.useRealTimers();
});
