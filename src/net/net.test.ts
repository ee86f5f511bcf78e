import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { environment } from "../app/address.ts";
import { timeouts } from "../app/network.ts";
import { pageUi } from "../app/page-ui.ts";
import { type Phone, phone, setPhone } from "../app/phone.ts";
import { loadHostSettings } from "../app/settings.ts";
import { CConfig } from "../core/config.ts";
import { pause } from "../core/pause.ts";
import { CBaseModel } from "./base-model.ts";
import { callServer } from "./exchange.ts";
import { CLoginMgr, loginWithSavedLogin } from "./login.ts";
import { bindPageToUser } from "./page-account.ts";
import { forgetLogin, readSavedLogin, readSavedSession } from "./saved-login.ts";
import { relogin, setRelogin } from "./session.ts";
import { networkErrorReply, type Reply, send, setRequestBlocker, setTransport, timeoutReply } from "./transport.ts";

vi.mock("../app/settings.ts", async (original) => {
  const settings = await original<typeof import("../app/settings.ts")>();
  return { ...settings, loadHostSettings: vi.fn(async () => settings.defaultSettings) };
});

type Answer = { status?: number; headers?: Record<string, string>; body?: string };

let server: Server;
let responses: ((path: string, headers: Record<string, unknown>, body: string) => Answer)[] = [];
let always: (path: string, headers: Record<string, unknown>, body: string) => Answer;
const requestedPaths: string[] = [];
const opened: string[] = [];

beforeAll(async () => {
  server = createServer(async (request, response) => {
    let body = "";
    for await (const part of request) body += part;
    const path = request.url!.split("?")[0]!;
    requestedPaths.push(path);
    const answer = (responses.shift() ?? always)(path, request.headers, body);
    response.writeHead(answer.status ?? 200, answer.headers).end(answer.body);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
});
afterAll(() => server.close());
beforeEach(() => {
  environment.serverBaseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  environment.isNative = false;
  responses = [];
  always = () => ({});
  requestedPaths.length = 0;
  opened.length = 0;
  pageUi.goTo = (address) => opened.push(address);
  pageUi.alert = (text) => opened.push(text);
});
afterEach(() => {
  setPhone(null);
  setTransport(null);
});

const busy = () => ({ status: 600 });

function makePhone(secrets: Record<string, string> = {}): Record<string, string> {
  const store: Record<string, string> = { ...secrets };
  const notes: Record<string, string> = { login: secrets.login ?? "", session: secrets.QXFE_SID ?? "" };
  const readSavedText = async (name: string) => notes[name] ?? "";
  const writeSavedText = async (name: string, text: string) => {
    notes[name] = text;
    return true;
  };
  const read = async (key: string) => store[key] ?? "";
  const write = async (key: string, value: string) => {
    store[key] = value;
    return true;
  };
  const device = {
    readSavedText,
    writeSavedText,
    readLocal: read,
    writeLocal: write,
    readSecret: read,
    writeSecret: write,
  };
  setPhone({ ...device, getPushDevice: async () => ({ nPlatform: 3, stToken: "t" }) } as unknown as Phone);
  environment.isNative = true;
  setRelogin(loginWithSavedLogin);
  return store;
}

describe("requests", () => {
  const model = new CBaseModel();
  const ask = () => model.Ajax({ stUrl: "/x", stMethod: "POST", bShowLoadMask: false });

  it("sends and reads config text, and calls the callback once with its scope", async () => {
    always = (_path, headers, body) => ({
      body: `Echo:STRING=${body.trim()} ${headers["x-locale"]}`,
    });
    const cfgSendData = new CConfig();
    cfgSendData.WriteDWord("", "ID", 5);
    const calls: unknown[] = [];
    const scope = {};
    await model.Ajax({
      stUrl: "/x",
      stMethod: "POST",
      cfgSendData,
      iCallbackScope: scope,
      iHeader: { "X-Locale": "en" },
      fnCallBack(this: unknown, bOk, _id, _text, tree) {
        calls.push([this === scope, bOk, tree.ReadString("", "Echo")]);
      },
    });
    expect(calls).toEqual([[true, true, "ID:DWORD=5 en"]]);
  });

  it("retries while the server is busy, at most five times", async () => {
    responses = [busy, busy, () => ({ body: "a:DWORD=1" })];
    expect((await ask()).bOk).toBe(true);
    always = busy;
    requestedPaths.length = 0;
    const started = Date.now();
    expect(await ask()).toMatchObject({ bOk: false, stErrId: "err.network", stErrMsg: "" });
    expect([requestedPaths.length, Date.now() - started >= 3000]).toEqual([6, true]);
  });

  it.each([
    ["an error with its key", { status: 500, headers: { "X-HelpID": "err.a" }, body: "b" }, "err.a", "b"],
    ["another status", { status: 410, body: "b" }, "err.network", "b"],
  ])("reports %s", async (_, response, stErrId, stErrMsg) => {
    always = () => response;
    expect(await ask()).toMatchObject({ bOk: false, stErrId, stErrMsg });
  });

  it.each([
    ["a refusal", 403, { "X-HelpID": "err.a" }, true],
    ["too many requests", 429, { "X-HelpID": "err.a" }, false],
    ["a server error", 500, { "X-HelpID": "err.a" }, false],
    ["a proxy's error, which has no X-HelpID", 404, {}, false],
  ])("tells whether a retry is useless: %s", async (_, status, headers, isFinal) => {
    always = () => ({ status, headers: headers as Record<string, string> });
    expect((await ask()).isFinal).toBe(isFinal);
  });

  it("passes `keepalive` to fetch, because Firefox ignores it on the Request object", async () => {
    const fetched = vi.spyOn(globalThis, "fetch");
    await send({ method: "POST", url: `${environment.serverBaseUrl}/x`, keepalive: true });
    // browsers refuse it for long bodies
    await send({ method: "POST", url: `${environment.serverBaseUrl}/x`, keepalive: true, body: "中".repeat(22_000) });
    expect(fetched.mock.calls.map(([, options]) => options!.keepalive)).toEqual([true, false]);
    fetched.mockRestore();
  });

  it("hides the load mask after every outcome, but not between two requests of one operation", async () => {
    const counts: number[] = [0];
    const count = (step: number) => () => counts.push(counts.at(-1)! + step);
    pageUi.loadMask = { Show: count(1), Hide: count(-1), forceHide() {} };
    responses = [() => ({}), () => ({ status: 500 })];
    const outcomes: boolean[] = [];
    // the last header can't be sent
    for (const name of ["a", "a", "中"]) {
      outcomes.push((await callServer({ url: "/x", header: { "X-A": name } })).bOk);
    }
    expect(outcomes).toEqual([true, false, false]);
    await vi.waitFor(() => expect(counts.length).toBe(7));
    expect([counts.indexOf(0, 1), counts.at(-1)]).toEqual([6, 0]);
  });
});

describe("a lost session", () => {
  it("opens the login page in a browser, unless the caller handles it", async () => {
    always = () => ({ status: 401 });
    const model = new CBaseModel();
    void model.Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    await vi.waitFor(() => expect(opened).toEqual(["/mobile/login.html"]));
    const outcome = await model.Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false, bLoginInvoke: true });
    expect(outcome.bOk).toBe(false);
  });

  const digest = "566a299d118e0eb42aed46099bbfd41706498635";
  const saved = (host = environment.serverBaseUrl) => ({ login: `${host} 1`, uname: "alice", bsha1: digest });

  it("is replaced by one login for all requests in the phone app", async () => {
    makePhone(saved());
    let hasSession = false;
    always = (path, headers) => {
      if (path.endsWith("LoginBegin")) return { headers: { "X-SID": "0123456789abcdef" } };
      if (path.endsWith("LoginAnswer")) {
        hasSession = headers["x-answer"] === "5e8e6dc67716f9b41081c6cb7d29d3002b70b891";
        return { status: hasSession ? 200 : 403 };
      }
      return { status: hasSession ? 200 : 401 };
    };
    const send = () => new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    const outcomes = await Promise.all([send(), send(), send()]);
    expect(outcomes.map(({ bOk }) => bOk)).toEqual([true, true, true]);
    expect(requestedPaths.filter((path) => path.endsWith("LoginBegin")).length).toBe(1);
  });

  it("isn't replaced again for a late response of a request that was sent before the login", async () => {
    makePhone(saved());
    let hasSession = false;
    let sendLate = () => {};
    const late = new Promise<void>((resolve) => {
      sendLate = resolve;
    });
    setTransport(async ({ url }) => {
      if (url.includes("Login")) {
        requestedPaths.push(url);
        hasSession = url.includes("LoginAnswer");
        return { ...networkErrorReply, status: 200, header: () => "a" };
      }
      const status = hasSession ? 200 : 401;
      if (url.includes("/late") && !hasSession) await late;
      return { ...networkErrorReply, status };
    });
    const send = (stUrl: string) => new CBaseModel().Ajax({ stUrl, stMethod: "GET", bShowLoadMask: false });
    const slow = send("/late");
    expect((await send("/x")).bOk).toBe(true);
    sendLate();
    expect([(await slow).bOk, requestedPaths.length]).toEqual([true, 2]);
  });

  it.each([
    ["the same user: everything is sent, after one check", 1, ["/Get", "/waiting", "/typed"], []],
    ["another user: nothing is sent", 2, ["/Get"], [2]],
  ])("is replaced in the phone app, and the account belongs to %s", async (_, accountUserId, received, otherUsers) => {
    vi.stubGlobal("document", { cookie: "" });
    makePhone(saved());
    const post = (url: string) => void callServer({ url, method: "POST", bShowLoadMask: false });
    const { writeSavedText } = phone()!;
    Object.assign(phone()!, {
      setCookie: async () => {},
      // the server has accepted the login, but the page doesn't know it yet
      writeSavedText(name: string, text: string) {
        post("/typed");
        return writeSavedText(name, text);
      },
    });
    let hasSession = false;
    const receivedPaths: string[] = [];
    always = (path) => {
      if (path.includes("Login")) {
        hasSession = path.endsWith("LoginAnswer");
        return { headers: { "X-SID": "a" } };
      }
      if (!hasSession) return { status: 401 };
      receivedPaths.push(path.slice(path.lastIndexOf("/")));
      return { body: `ID:DWORD=${accountUserId}` };
    };
    const reportedUsers: number[] = [];
    bindPageToUser(1, (user) => reportedUsers.push(user));
    post("/waiting");
    await vi.waitFor(() => expect([receivedPaths.sort(), reportedUsers]).toEqual([received.sort(), otherUsers]));
    await pause(200);
    expect(receivedPaths.length).toBe(received.length);
    setRequestBlocker(() => null);
    vi.unstubAllGlobals();
  });

  it("is a failure if the server refuses the session after every login", async () => {
    makePhone(saved());
    always = (path) => (path.includes("Login") ? { headers: { "X-SID": "a" } } : { status: 401 });
    const outcome = await new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    expect([outcome.bOk, opened]).toEqual([false, []]);
  });

  it.each([
    ["refused", { status: 403, headers: { "X-HelpID": "err.websvo.auth" } }, ""],
    ["locked after wrong passwords", { status: 403, headers: { "X-HelpID": "err.websvo.auth_cd" } }, "alice"],
    ["challenge already used", { status: 403, headers: { "X-HelpID": "err.websvo.invalid_session" } }, "alice"],
    ["proxy error", { status: 502 }, "alice"],
    ["server busy", { status: 600, headers: { "X-HelpID": "err.websvo.busy" } }, "alice"],
    ["captive portal", { body: "<html>Welcome</html>" }, "alice"],
  ])("deletes the saved login only if the server refuses it: %s", async (_, response, uname) => {
    const store = makePhone(saved());
    always = (path) => {
      if (path.endsWith("LoginBegin")) return { headers: { "X-SID": "a" } };
      return path.endsWith("LoginAnswer") ? response : { status: 401 };
    };
    void new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    await vi.waitFor(() => expect(opened.length).toBe(1));
    expect(store.uname).toBe(uname);
  });

  it("deletes an incomplete saved login without sending it", async () => {
    const store = makePhone({ ...saved(), bsha1: "" });
    expect([await relogin(), requestedPaths, store.uname]).toEqual([false, [], ""]);
  });

  it("is restored at the next start only for the same host", async () => {
    makePhone();
    always = () => ({ headers: { "X-SID": "a" } });
    const login = new CLoginMgr();
    await login.requestLoginChallenge(true);
    await login.answerLoginChallenge("kim", "x");
    const own = await readSavedSession();
    environment.serverBaseUrl = "http://other";
    expect([own, await readSavedSession()]).toEqual(["a", ""]);
  });

  it("doesn't send a saved login to another host, and keeps it", async () => {
    const store = makePhone(saved("http://other"));
    always = () => ({ status: 401 });
    void new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    await vi.waitFor(() => expect(opened.length).toBe(1));
    expect([requestedPaths, store.uname]).toEqual([["/x"], "alice"]);
  });

  it.each([
    ["name", ["uname"]],
    ["digest", ["bsha1"]],
    ["session", ["session"]],
    ["mark", ["login"]],
    ["login at all", ["uname", "bsha1", "login", "session"]],
  ])("isn't restored from the previous user's login if the phone can't store the new %s", async (_, refused) => {
    makePhone({ ...saved(), QXFE_SID: "alice's" });
    const { writeSecret, writeSavedText } = phone()!;
    const hasRoom = (key: string) => !refused.includes(key);
    Object.assign(phone()!, {
      writeSecret: async (key: string, value: string) => hasRoom(key) && writeSecret(key, value),
      // a full phone can still delete files
      writeSavedText: async (key: string, value: string) =>
        (value === "" || hasRoom(key)) && writeSavedText(key, value),
    });
    always = () => ({ headers: { "X-SID": "kim's" } });
    const login = new CLoginMgr();
    await login.requestLoginChallenge(true);
    await login.answerLoginChallenge("kim", "x");
    expect([(await readSavedLogin())?.user ?? "kim", (await readSavedSession()) || "kim's"]).toEqual(["kim", "kim's"]);
  });

  it("can be replaced after a wrong password, but not after logging out, even if the protected storage fails", async () => {
    const store = makePhone(saved());
    always = (path) => (path.endsWith("LoginBegin") ? { headers: { "X-SID": "a" } } : { status: 403 });
    const login = new CLoginMgr();
    await login.requestLoginChallenge(true);
    await login.answerLoginChallenge("alice", "wrong");
    expect(await readSavedLogin()).toMatchObject({ user: "alice" });
    const refuse = async () => false;
    Object.assign(phone()!, { writeSecret: refuse, writeLocal: refuse });
    await forgetLogin();
    expect([store.uname, await readSavedLogin(), await loginWithSavedLogin()]).toEqual(["alice", null, false]);
  });
});

describe("login", () => {
  it("sends a proof instead of the password, the trimmed name and the push device", async () => {
    const store = makePhone();
    const seen: Record<string, unknown>[] = [];
    always = (_, headers) => {
      seen.push(headers);
      return { headers: { "X-SID": "0123456789abcdef" } };
    };
    const login = new CLoginMgr();
    await login.requestLoginChallenge(true);
    await login.answerLoginChallenge(" Alice ", "secret", null, false, { nPlatform: 3, stToken: "t" });
    expect(seen[0]).toMatchObject({ "x-stayloggedin": "yes" });
    expect(seen[1]).toMatchObject({ "x-user": "alice", "x-psp": "3", "x-devid": "t" });
    expect(JSON.stringify([seen, store])).not.toContain("secret");
    expect(store).toMatchObject({ QXFE_SID: "0123456789abcdef", uname: "alice" });
  });

  it("fails without the company's settings, because the server would refuse the right password", async () => {
    always = () => ({ headers: { "X-SID": "a" } });
    vi.mocked(loadHostSettings).mockRejectedValueOnce(new Error("lost"));
    const login = new CLoginMgr();
    await login.requestLoginChallenge(false);
    expect(await login.answerLoginChallenge("kim", "x")).toMatchObject({ bReqIsOk: false, stErrorId: "err.network" });
    expect(requestedPaths).toEqual(["/KVB/Auth/LoginBegin"]);
  });

  it("fails if the name can't be sent in a header, or the host sends no challenge", async () => {
    always = () => ({});
    const login = new CLoginMgr();
    expect((await login.requestLoginChallenge(false)).bReqIsOk).toBe(false);
    expect(await login.answerLoginChallenge("中", "a")).toEqual({ bReqIsOk: false, stErrorId: "", iReturnData: "" });
  });
});

describe("a missing or foreign response", () => {
  const model = new CBaseModel();
  const usual = timeouts.beforeRetry;
  const send = (o = {}) => callServer({ url: "/x", method: "POST", bShowLoadMask: false, ...o });
  beforeEach(() => {
    timeouts.idle = 150;
  });
  afterEach(() => {
    timeouts.idle = 60_000;
  });

  it("times out if no data arrives for a while, except for a long poll", async () => {
    const parts = createServer((_, response) => {
      let count = 0;
      const timer = setInterval(() => {
        count += 1;
        response.write(`v${count}:DWORD=${count}\r\n`);
        if (count < 5) return;
        clearInterval(timer);
        response.end();
      }, 60);
    });
    const silent = createServer((_, response) => void setTimeout(() => response.end("a:DWORD=1"), 400));
    const urls = await Promise.all(
      [parts, silent].map(async (one) => {
        await new Promise<void>((resolve) => one.listen(0, "127.0.0.1", resolve));
        return `http://127.0.0.1:${(one.address() as AddressInfo).port}/x`;
      }),
    );
    expect((await send({ url: urls[0] })).cfgResult.ReadDWord("", "v5")).toBe(5);
    expect(await send({ url: urls[1] })).toMatchObject({ bOk: false, stErrId: "err.network.no_answer" });
    expect((await send({ url: urls[1], isLongPoll: true })).bOk).toBe(true);
    for (const one of [parts, silent]) one.close();
  });

  it("is requested again only for GET requests during the page's start, and not if it was prefetched", async () => {
    timeouts.beforeRetry = 20;
    const requests: string[] = [];
    setTransport(async ({ method, url }) => {
      requests.push(`${method} ${url.split("?")[0]}`);
      if (method === "POST") return timeoutReply;
      return requests.length === 1 ? new Promise(() => {}) : { ...networkErrorReply, status: 200 };
    });
    const reply = new Promise<Reply>((resolve) => setTimeout(resolve, 100, { ...networkErrorReply, status: 200 }));
    globalThis.prefetchedReplies = { [`${environment.serverBaseUrl}/early`]: { reply } };
    const outcomes = [await send({ method: "GET" }), await send({ method: "GET", url: "/early" }), await send()];
    globalThis.prefetchedReplies = undefined;
    timeouts.beforeRetry = usual;
    expect(outcomes.map(({ bOk }) => bOk)).toEqual([true, true, false]);
    expect(requests.map((request) => request.replace(environment.serverBaseUrl, ""))).toEqual([
      "GET /x",
      "GET /x",
      "POST /x",
    ]);
  });

  it("can be aborted by the caller, also while the page starts", async () => {
    let isAborted = false;
    setTransport(
      ({ signal }) =>
        new Promise(() => {
          signal!.onabort = () => {
            isAborted = true;
          };
        }),
    );
    globalThis.prefetchedReplies = {};
    const controller = new AbortController();
    const outcome = send({ method: "GET", signal: controller.signal });
    controller.abort();
    expect([(await outcome).bOk, isAborted]).toEqual([false, true]);
    globalThis.prefetchedReplies = undefined;
  });

  it("is a failure if it is HTML", async () => {
    for (const [status, body, stErrId] of [
      [200, "<html>Log in to the hotel's network</html>", "err.network.foreign"],
      [200, "\r\n <!doctype html>", "err.network.foreign"],
      [502, "<html>Bad Gateway</html>", "err.network.down"],
    ] as const) {
      always = () => ({ status, body, headers: { "Content-Type": "text/ini" } });
      const outcome = await model.Ajax({ stUrl: "/x", stMethod: "POST", bShowLoadMask: false });
      expect(outcome).toMatchObject({ bOk: false, stErrId, stErrMsg: "" });
    }
    always = () => ({ body: "", headers: { "Content-Type": "text/html" } });
    expect((await send()).bOk).toBe(true);
  });
});
