/*
 * Drives CheckUpdate with made-up times and counts the questions to a fake server. The time of the
 * last check lives in the module, so the calls build on each other and their order matters.
 */
import { afterEach, expect, test, vi } from "vitest";
import { environment } from "../app/address.ts";
import { setPhone } from "../app/phone.ts";
import { networkErrorReply, setTransport } from "../net/transport.ts";
import { CheckUpdate } from "./version-check.ts";

const hour = 3_600_000;

afterEach(() => {
  setTransport(null);
  setPhone(null);
});

test("checks every two hours, sooner after a failure, and notifies only of a new version", async () => {
  const showNotification = vi.fn();
  let [version, questions] = [0, 0];
  setPhone({ showNotification } as never);
  setTransport(async () => {
    questions += 1;
    const text = `App:STRING=QXERP\r\nVersion:DWORD=${version}\r\n`;
    return version === 0 ? networkErrorReply : { status: 200, header: () => null, text };
  });
  environment.version = 0;
  // Time 0 starts the two hours. The question at two hours fails and doesn't move the start, so
  // the next millisecond asks again.
  for (const now of [0, hour, 2 * hour, 2 * hour + 1]) await CheckUpdate(now);
  expect(questions).toBe(2);
  // the page has started without a version, so it uses the first version that the server reports
  version = 5;
  await CheckUpdate(2 * hour + 2);
  // Two milliseconds short of two hours since the last success, so nothing is asked.
  await CheckUpdate(4 * hour);
  expect(questions).toBe(3);
  expect(showNotification).not.toHaveBeenCalled();
  version = 6;
  await CheckUpdate(5 * hour);
  expect(showNotification.mock.calls[0]![0]).toMatchObject({ id: "3" });
});
