import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { CLpWaitMessageMgr } from "./long-poll.ts";
import { setTransport } from "./transport.ts";

interface Waiting {
  body: string;
  isOver: () => boolean;
  answer(status: number, text?: string, helpId?: string): Promise<unknown>;
}
let asked: Waiting[];
let events: CLpWaitMessageMgr;

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  setTransport(
    ({ body, signal }) =>
      new Promise((resolve) => {
        const answer = (status: number, text = "", helpId: string | null = null) => {
          resolve({ header: () => helpId, status, text });
          return vi.advanceTimersByTimeAsync(0);
        };
        asked.push({ body: String(body), isOver: () => signal!.aborted, answer });
      }),
  );
  events = new CLpWaitMessageMgr();
  events.StartLpWaitMsg();
});
afterEach(() => {
  setTransport(null);
  vi.useRealTimers();
});

const pushed = (last: number, ...keys: string[]) =>
  [
    `Last:QWORD=${last}`,
    ...keys.flatMap((key, index) => [`[Events\\${index}]`, `Key:STRING=${key}`, "Data:STRING=d"]),
  ].join("\r\n");

it("hands on each event, also when a callback fails, and asks for what comes after them", async () => {
  const seen: unknown[] = [];
  events.RegistLpCallback({
    stKey: "a",
    fnCallback() {
      throw new Error("broken");
    },
  });
  events.RegistLpCallback({ stKey: "b", fnCallback: ([, payload]) => seen.push(payload) });
  events.RegistLpNormalCb(() => seen.push("pass"));
  await expect(asked[0]!.answer(200, pushed(7, "a", "unknown", "b"))).rejects.toThrow("broken");
  expect([seen, asked.length, asked[1]!.body]).toEqual([["d", "pass"], 2, "Last:QWORD=7\r\n"]);
});

it.each([
  ["fails", 500, ""],
  ["is renewed behind its proxy", 404, "404 page not found"],
  ["answers nonsense", 200, "Last:STRING=x"],
  ["answers no number", 200, "Last:QWORD=1.5"],
  ["answers nothing at once", 200, ""],
  ["gives the same events again", 200, pushed(0, "a")],
])("leaves a server that %s alone for a while", async (_, status, text) => {
  await asked[0]!.answer(status, text);
  await vi.advanceTimersByTimeAsync(999);
  expect(asked.length).toBe(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(asked.length).toBe(2);
});

it("asks a server that refuses it seldom, but not never", async () => {
  await asked[0]!.answer(403, "", "err.websvo.no_right");
  await vi.advanceTimersByTimeAsync(1_799_000);
  expect(asked.length).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked.length).toBe(2);
});

it.each(["online", "visibilitychange"])("%s ends the pause after failures", async (sign) => {
  const page = Object.assign(new EventTarget(), { visibilityState: "visible" });
  vi.stubGlobal("document", page);
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("removeEventListener", page.removeEventListener.bind(page));
  for (let failures = 0; failures < 8; failures += 1) {
    await asked.at(-1)!.answer(0);
    if (failures < 7) await vi.advanceTimersByTimeAsync(60_000);
  }
  page.dispatchEvent(new Event(sign));
  await vi.advanceTimersByTimeAsync(0);
  expect(asked.length).toBe(9);
  // the network may need another moment
  await asked.at(-1)!.answer(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked.length).toBe(10);
  vi.unstubAllGlobals();
});

describe("lists are read anew", () => {
  const anew = vi.fn();
  beforeEach(() => {
    anew.mockClear();
    events.RegistUpLimitCb(anew);
  });

  it.each([
    ["the server has dropped events", "Last:QWORD=90\r\nLimit:BOOL=true", false],
    ["its numbers have begun again", "Last:QWORD=9", false],
    ["it was out of reach: it may have begun again unseen", "Last:QWORD=90", true],
  ])("when %s, and only once", async (_, answer, hasFailed) => {
    await asked.at(-1)!.answer(200, pushed(80, "a"));
    if (hasFailed) await asked.at(-1)!.answer(502);
    await vi.advanceTimersByTimeAsync(1000);
    expect(anew).not.toHaveBeenCalled();
    await asked.at(-1)!.answer(200, answer);
    expect(anew).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(1000);
    await asked.at(-1)!.answer(200, pushed(100, "a"));
    expect(anew).toHaveBeenCalledOnce();
  });

  it("after a long absence", async () => {
    events.ReStartLpWaitMsg();
    await vi.advanceTimersByTimeAsync(0);
    await asked.at(-1)!.answer(200, pushed(3, "a"));
    expect(anew).toHaveBeenCalledOnce();
  });
});

it("has one request waiting, also after a new start, and none when the page is left", async () => {
  const page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  events.StartLpWaitMsg();
  events.ReStartLpWaitMsg();
  await vi.advanceTimersByTimeAsync(0);
  await asked[0]!.answer(200, pushed(3, "a"));
  expect(asked.map((one) => one.isOver())).toEqual([true, false]);
  page.dispatchEvent(new Event("pagehide"));
  expect(asked.map((one) => one.isOver())).toEqual([true, true]);
  vi.unstubAllGlobals();
});
