import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { environment } from "../app/address.ts";
import { pageUi } from "../app/page-ui.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { CLoginMgr } from "./login.ts";
import { networkErrorReply, type Reply, setTransport } from "./transport.ts";

let calledSteps: string[];
let opened: string[];
let response: Partial<Reply>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", async () => new Response("{}"));
  [calledSteps, opened] = [[], []];
  pageUi.goTo = (address) => opened.push(address);
  setTransport(async ({ url }) => {
    calledSteps.push(url.split("?")[0]!.split("/").at(-1)!);
    return { ...networkErrorReply, ...response };
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  setTransport(null);
});

describe("the login handshake", () => {
  it("fails in the phone app if the host doesn't provide the service", async () => {
    response = { status: 410 };
    environment.isNative = true;
    const reply = await new CLoginMgr().requestLoginChallenge(false);
    environment.isNative = false;
    expect([opened, reply.bReqIsOk]).toEqual([["/"], false]);
  });

  it("retries ten times while the server is busy, and then opens the product's site", async () => {
    response = { status: 600 };
    const login = new CLoginMgr();
    const done = vi.fn();
    void login.requestLoginChallenge(false, done);
    await vi.advanceTimersByTimeAsync(9999);
    expect([calledSteps.length, opened]).toEqual([10, []]);
    await vi.advanceTimersByTimeAsync(1);
    expect([calledSteps.length, opened]).toEqual([11, ["/"]]);
    void login.requestLoginChallenge(false, done);
    await vi.advanceTimersByTimeAsync(5000);
    expect([calledSteps.length, opened.length, done.mock.calls.length]).toEqual([12, 2, 0]);
  });

  it.each([
    ["a busy server is a failure", 600, [], { bReqIsOk: false, stErrorId: "", iReturnData: "" }],
    ["a host without the service opens the product's site", 410, ["/"], undefined],
  ])("never repeats the second step: %s", async (_, status, places, reply) => {
    response = { status };
    const done = vi.fn();
    void new CLoginMgr().answerLoginChallenge("kim", " x ", done);
    await vi.advanceTimersByTimeAsync(5000);
    expect([calledSteps, opened, done.mock.calls[0]?.[0]]).toEqual([["LoginAnswer"], places, reply]);
  });

  it("repeats only the first step if there is no response, and stores the challenge of the attempt that succeeds", async () => {
    const cookies: string[] = [];
    const setCookie = async (_: string, value: string) => void cookies.push(value);
    setPhone({ setCookie } as unknown as Phone);
    let requests = 0;
    setTransport(async () => {
      requests += 1;
      if (requests !== 2) return new Promise(() => {});
      return { ...networkErrorReply, status: 200, header: () => "second" };
    });
    const login = new CLoginMgr();
    const firstStep = login.requestLoginChallenge(false);
    await vi.advanceTimersByTimeAsync(6000);
    expect([(await firstStep).bReqIsOk, cookies]).toEqual([true, ["", "second"]]);
    void login.answerLoginChallenge("kim", "x");
    await vi.advanceTimersByTimeAsync(60_000);
    expect(requests).toBe(3);
    setPhone(null);
  });

  it("sends each step only once in the phone app, where a late response would replace the new session's cookie", async () => {
    environment.isNative = true;
    setTransport(async ({ url }) => {
      calledSteps.push(url.split("?")[0]!.split("/").at(-1)!);
      return new Promise((resolve) => {
        setTimeout(resolve, 20_000, { ...networkErrorReply, status: 200, header: () => "a" });
      });
    });
    const login = new CLoginMgr().logIn("kim", "x", false);
    await vi.advanceTimersByTimeAsync(40_000);
    environment.isNative = false;
    expect([(await login).bReqIsOk, calledSteps]).toEqual([true, ["LoginBegin", "LoginAnswer"]]);
  });
});
