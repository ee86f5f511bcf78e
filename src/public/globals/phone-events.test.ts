// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { RegistNotificationClickCb } from "../../app/notifications.ts";
import { NotificationClickHandler, phoneEventGlobals } from "./phone-events.ts";

it("an unhandled tap on a notification waits for third-party modules; a handled one isn't repeated", () => {
  const [own, others] = [vi.fn(), vi.fn()];
  RegistNotificationClickCb({ mixType: "2", fnCb: own });
  NotificationClickHandler({ id: "2" });
  phoneEventGlobals.RegistNotificationCb(others);
  expect([own.mock.calls.length, others.mock.calls.length]).toEqual([1, 0]);
  phoneEventGlobals.ResetNotificationHandler();
  NotificationClickHandler({ id: "77" });
  phoneEventGlobals.RegistNotificationCb(others);
  expect(others.mock.calls).toEqual([[{ id: "77" }]]);
});
