/*
 * Drives the long poll without a server or real waiting. A fake transport collects the requests as
 * unanswered entries in `polls`; a test answers one, moves the fake clock, and then counts the
 * requests or looks at their bodies. The manager and the list are made anew before each test, and
 * the first poll is already waiting when the test starts.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { CLpWaitMessageMgr } from "./long-poll.ts";
import { setTransport } from "./transport.ts";

interface PendingPoll {
  body: string;
  isAborted: () => boolean;
  /**
   * Besides answering, it runs the promise callbacks and due timers, so the effects of the answer
   * are visible after awaiting it. The first test relies on this promise rejecting with a
   * callback's error.
   */
  respond(status: number, text?: string, helpId?: string): Promise<unknown>;
}
let polls: PendingPoll[];
let events: CLpWaitMessageMgr;

beforeEach(() => {
  vi.useFakeTimers();
  polls = [];
  setTransport(
    ({ body, signal }) =>
      new Promise((resolve) => {
        const respond = (status: number, text = "", helpId: string | null = null) => {
          // The header function ignores the name it is asked for, so `helpId` stands for whichever
          // header is read; null means that there is none.
          resolve({ header: () => helpId, status, text });
          return vi.advanceTimersByTimeAsync(0);
        };
        // `isAborted` reads the signal when called, so a test also sees an abort that came after
        // the request.
        polls.push({ body: String(body), isAborted: () => signal!.aborted, respond });
      }),
  );
  events = new CLpWaitMessageMgr();
  events.startLongPoll();
});
afterEach(() => {
  setTransport(null);
  vi.useRealTimers();
});

/**
 * `pushed(7, "a")` gives `Last:QWORD=7` and a section `[Events\0]` with the key `a` and the data
 * `d`.
 */
const pushed = (last: number, ...keys: string[]) =>
  [
    `Last:QWORD=${last}`,
    ...keys.flatMap((key, index) => [`[Events\\${index}]`, `Key:STRING=${key}`, "Data:STRING=d"]),
  ].join("\r\n");

it("calls the callback of each event, even if one throws, and then requests later events", async () => {
  const seen: unknown[] = [];
  events.setEventCallback({
    stKey: "a",
    fnCallback() {
      throw new Error("broken");
    },
  });
  events.setEventCallback({ stKey: "b", fnCallback: ([, payload]) => seen.push(payload) });
  events.addResponseListener(() => seen.push("pass"));
  await expect(polls[0]!.respond(200, pushed(7, "a", "unknown", "b"))).rejects.toThrow("broken");
  expect([seen, polls.length, polls[1]!.body]).toEqual([["d", "pass"], 2, "Last:QWORD=7\r\n"]);
});

it("third-party code gets the client's events, too, and its later callback replaces its earlier one", async () => {
  const seen: string[] = [];
  const note = (name: string) => ({ stKey: "message", fnCallback: () => seen.push(name) });
  events.RegistLpCallback(note("until the view has loaded"));
  events.setEventCallback(note("client"));
  events.RegistLpCallback(note("view"));
  await polls[0]!.respond(200, pushed(7, "message"));
  expect(seen).toEqual(["client", "view"]);
});

// The last two cases are successes: the manager starts at number 0, so neither an empty response
// nor `Last` 0 brings a new number, and the pause applies instead of the retry delay.
it.each([
  ["an error", 500, ""],
  ["a proxy's 404", 404, "404 page not found"],
  ["another type", 200, "Last:STRING=x"],
  ["an invalid number", 200, "Last:QWORD=1.5"],
  ["no events", 200, ""],
  ["the same events", 200, pushed(0, "a")],
])("waits a second after a response with %s", async (_, status, text) => {
  await polls[0]!.respond(status, text);
  await vi.advanceTimersByTimeAsync(999);
  expect(polls.length).toBe(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(polls.length).toBe(2);
});

it("a refused long poll is repeated every half hour", async () => {
  // With a help ID, a 403 is final and ends the quick retries. The two steps below add up to
  // 1,800,000 ms.
  await polls[0]!.respond(403, "", "err.websvo.no_right");
  await vi.advanceTimersByTimeAsync(1_799_000);
  expect(polls.length).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(polls.length).toBe(2);
});

it.each(["online", "visibilitychange"])("%s ends the delay after failures", async (sign) => {
  const page = Object.assign(new EventTarget(), { visibilityState: "visible" });
  vi.stubGlobal("document", page);
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("removeEventListener", page.removeEventListener.bind(page));
  for (let failures = 0; failures < 8; failures += 1) {
    await polls.at(-1)!.respond(0);
    // The eighth failure gets no waiting time, so its delay is still running when the event is
    // dispatched.
    if (failures < 7) await vi.advanceTimersByTimeAsync(60_000);
  }
  page.dispatchEvent(new Event(sign));
  await vi.advanceTimersByTimeAsync(0);
  expect(polls.length).toBe(9);
  // the next failure is followed by the shortest delay again
  await polls.at(-1)!.respond(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect(polls.length).toBe(10);
  vi.unstubAllGlobals();
});

describe("lists are refreshed", () => {
  const reload = vi.fn();
  beforeEach(() => {
    reload.mockClear();
    events.addLostEventsListener(reload);
  });

  // Numbers are compared as integers: 9 after 80 is a restart, though as text "9" would be
  // greater. In the last case 90 is higher than 80, so just the failure in between causes the
  // refresh.
  it.each([
    ["the server has dropped events", "Last:QWORD=90\r\nLimit:BOOL=true", false],
    ["the server has restarted", "Last:QWORD=9", false],
    ["a request has failed, because the server may have restarted", "Last:QWORD=90", true],
  ])("once, if %s", async (_, response, hasFailed) => {
    await polls.at(-1)!.respond(200, pushed(80, "a"));
    if (hasFailed) await polls.at(-1)!.respond(502);
    await vi.advanceTimersByTimeAsync(1000);
    // A failure alone just sets a flag; the listeners are called with the next readable response,
    // which also clears it.
    expect(reload).not.toHaveBeenCalled();
    await polls.at(-1)!.respond(200, response);
    expect(reload).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(1000);
    await polls.at(-1)!.respond(200, pushed(100, "a"));
    expect(reload).toHaveBeenCalledOnce();
  });

  it("after a restart of the long poll", async () => {
    // A poll is already running here, so the restart counts as a possible loss of events. The very
    // first start doesn't.
    events.restartLongPoll();
    await vi.advanceTimersByTimeAsync(0);
    await polls.at(-1)!.respond(200, pushed(3, "a"));
    expect(reload).toHaveBeenCalledOnce();
  });
});

it("only one long poll runs after a restart, and none after the page was left", async () => {
  const page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  // Does nothing, because a poll already exists; the next line aborts that one and starts the
  // second.
  events.startLongPoll();
  events.restartLongPoll();
  await vi.advanceTimersByTimeAsync(0);
  // The late answer belongs to the aborted poll, so its loop ends without a further request and
  // `polls` keeps two entries.
  await polls[0]!.respond(200, pushed(3, "a"));
  expect(polls.map((poll) => poll.isAborted())).toEqual([true, false]);
  page.dispatchEvent(new Event("pagehide"));
  expect(polls.map((poll) => poll.isAborted())).toEqual([true, true]);
  vi.unstubAllGlobals();
});
