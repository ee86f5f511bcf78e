// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { RegistNotificationClickCb } from "../../app/notifications.ts";
import { events, NotificationClickHandler } from "./phone-events.ts";

it("a tap that nobody took waits for the modules of others; one that was handled doesn't come again", () => {
  const [own, others] = [vi.fn(), vi.fn()];
  RegistNotificationClickCb({ mixType: "2", fnCb: own });
  NotificationClickHandler({ id: "2" });
  events.RegistNotificationCb(others);
  expect([own.mock.calls.length, others.mock.calls.length]).toEqual([1, 0]);
  events.ResetNotificationHandler();
  NotificationClickHandler({ id: "77" });
  events.RegistNotificationCb(others);
  expect(others.mock.calls).toEqual([[{ id: "77" }]]);
});
