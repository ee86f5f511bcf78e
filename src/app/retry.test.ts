import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type RetryResult, refreshWithRetry, retryUntilDone } from "./retry.ts";
import { recordSessionEnd } from "./session-end.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
const anHour = () => vi.advanceTimersByTimeAsync(3_600_000);

const [come, lost, refused]: RetryResult[] = [{ bOk: true }, { bOk: false }, { bOk: false, isFinal: true }];

it.each([
  ["that comes at last", [lost, lost, come], 3, true],
  ["that is refused", [lost, refused, come], 2, false],
  ["that never comes", [], 65, undefined],
])("something %s is asked for as often as it makes sense", async (_, answers, times, outcome) => {
  const ask = vi.fn(async () => answers[ask.mock.calls.length - 1] ?? lost!);
  const ended = vi.fn();
  void retryUntilDone(ask).then(ended);
  await anHour();
  expect([ask.mock.calls.length, ended.mock.calls[0]?.[0]]).toEqual([times, outcome]);
});

it("what is read anew gives its first answer at once, and goes on for the newest call alone", async () => {
  const asked: [string, boolean][] = [];
  const read = refreshWithRetry(async (what: string, isAgain) => {
    asked.push([what, isAgain]);
    return { ...(asked.length > 3 ? come! : lost!), what };
  });
  expect([await read("one"), await read("two")]).toMatchObject([{ what: "one" }, { what: "two" }]);
  await anHour();
  expect(asked).toEqual([
    ["one", false],
    ["two", false],
    ["two", true],
    ["two", true],
  ]);
});

it("nobody is asked in the name of who has logged out", async () => {
  const ask = vi.fn(async () => lost!);
  void retryUntilDone(ask);
  recordSessionEnd("loggedOut");
  await anHour();
  expect(ask).toHaveBeenCalledOnce();
});
