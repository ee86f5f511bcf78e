import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { environment } from "../app/address.ts";
import { timeouts } from "../app/network.ts";
import { type Phone, phone, setPhone } from "../app/phone.ts";
import { screens } from "../app/screens.ts";
import { companySettings } from "../app/settings.ts";
import { CConfig } from "../core/config.ts";
import { CBaseModel } from "./base-model.ts";
import { exchange } from "./exchange.ts";
import { CLoginMgr, loginWithSavedLogin } from "./login.ts";
import { forgetLogin, readSavedLogin, savedSession } from "./saved-login.ts";
import { relogin, setRelogin } from "./session.ts";
import { networkErrorReply, type Reply, send, setTransport, timeoutReply } from "./transport.ts";

vi.mock("../app/settings.ts", async (original) => {
  const settings = await original<typeof import("../app/settings.ts")>();
  return { ...settings, companySettings: vi.fn(async () => settings.defaultSettings) };
});

type Answer = { status?: number; headers?: Record<string, string>; body?: string };

let server: Server;
let answers: ((path: string, headers: Record<string, unknown>, body: string) => Answer)[] = [];
let always: (path: string, headers: Record<string, unknown>, body: string) => Answer;
const asked: string[] = [];
const left: string[] = [];

beforeAll(async () => {
  server = createServer(async (request, response) => {
    let body = "";
    for await (const part of request) body += part;
    const path = request.url!.split("?")[0]!;
    asked.push(path);
    const answer = (answers.shift() ?? always)(path, request.headers, body);
    response.writeHead(answer.status ?? 200, answer.headers).end(answer.body);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
});
afterAll(() => server.close());
beforeEach(() => {
  environment.serverBase = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  environment.isNative = false;
  answers = [];
  always = () => ({});
  asked.length = 0;
  left.length = 0;
  screens.goTo = (address) => left.push(address);
  screens.alert = (text) => left.push(text);
});
afterEach(() => {
  setPhone(null);
  setTransport(null);
});

const busy = () => ({ status: 600 });

function makePhone(secrets: Record<string, string> = {}): Record<string, string> {
  const store: Record<string, string> = { ...secrets };
  const notes: Record<string, string> = { login: secrets.login ?? "", session: secrets.QXFE_SID ?? "" };
  const readNote = async (name: string) => notes[name] ?? "";
  const writeNote = async (name: string, text: string) => {
    notes[name] = text;
    return true;
  };
  const read = async (key: string) => store[key] ?? "";
  const write = async (key: string, value: string) => {
    store[key] = value;
    return true;
  };
  const device = { readNote, writeNote, readLocal: read, writeLocal: write, readSecret: read, writeSecret: write };
  setPhone({ ...device, pushDevice: async () => ({ nPlatform: 3, stToken: "t" }) } as unknown as Phone);
  environment.isNative = true;
  setRelogin(loginWithSavedLogin);
  return store;
}

describe("requests", () => {
  const model = new CBaseModel();
  const ask = () => model.Ajax({ stUrl: "/x", stMethod: "POST", bShowLoadMask: false });

  it("sends config text and reads it, and calls back once with the scope", async () => {
    always = (_path, headers, body) => ({
      headers: { "X-Locale": "chs" },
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
        calls.push([this === scope, bOk, tree.ReadString("", "Echo"), model.m_xhrReq.getResponseHeader("X-Locale")]);
      },
    });
    expect(calls).toEqual([[true, true, "ID:DWORD=5 en", "chs"]]);
  });

  it("waits for a busy server, but not for ever", async () => {
    answers = [busy, busy, () => ({ body: "a:DWORD=1" })];
    expect((await ask()).bOk).toBe(true);
    always = busy;
    asked.length = 0;
    const started = Date.now();
    expect(await ask()).toMatchObject({ bOk: false, stErrId: "err.network", stErrMsg: "" });
    expect([asked.length, Date.now() - started >= 3000]).toEqual([6, true]);
  });

  it.each([
    ["an error with its key", { status: 500, headers: { "X-HelpID": "err.a" }, body: "b" }, "err.a", "b"],
    ["another status", { status: 410, body: "b" }, "err.network", "b"],
  ])("reports %s", async (_, answer, stErrId, stErrMsg) => {
    always = () => answer;
    expect(await ask()).toMatchObject({ bOk: false, stErrId, stErrMsg });
  });

  it("outlives its page also in Firefox, which forgets what a prepared request says of that", async () => {
    const fetched = vi.spyOn(globalThis, "fetch");
    await send({ method: "POST", url: `${environment.serverBase}/x`, keepalive: true });
    expect(fetched.mock.calls[0]![1]).toMatchObject({ keepalive: true });
    fetched.mockRestore();
  });

  it("lets the load mask go, whatever comes, but not before the next step has taken it", async () => {
    const counts: number[] = [0];
    const count = (step: number) => () => counts.push(counts.at(-1)! + step);
    screens.loadMask = { Show: count(1), Hide: count(-1), EnsureHide() {} };
    answers = [() => ({}), () => ({ status: 500 })];
    const outcomes: boolean[] = [];
    // the last one cannot be sent
    for (const name of ["a", "a", "中"]) {
      outcomes.push((await exchange({ url: "/x", header: { "X-A": name } })).bOk);
    }
    expect(outcomes).toEqual([true, false, false]);
    await vi.waitFor(() => expect(counts.length).toBe(7));
    expect([counts.indexOf(0, 1), counts.at(-1)]).toEqual([6, 0]);
  });
});

describe("a lost session", () => {
  it("leads to the login page in a browser, unless the caller wants to know", async () => {
    always = () => ({ status: 401 });
    const model = new CBaseModel();
    void model.Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    await vi.waitFor(() => expect(left).toEqual(["/mobile/login.html"]));
    const outcome = await model.Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false, bLoginInvoke: true });
    expect(outcome.bOk).toBe(false);
  });

  const digest = "566a299d118e0eb42aed46099bbfd41706498635";
  const saved = (host = environment.serverBase) => ({ login: `${host} 1`, uname: "alice", bsha1: digest });

  it("is replaced once on a phone, for all requests that met it", async () => {
    makePhone(saved());
    let live = false;
    always = (path, headers) => {
      if (path.endsWith("LoginBegin")) return { headers: { "X-SID": "0123456789abcdef" } };
      if (path.endsWith("LoginAnswer")) {
        live = headers["x-answer"] === "5e8e6dc67716f9b41081c6cb7d29d3002b70b891";
        return { status: live ? 200 : 403 };
      }
      return { status: live ? 200 : 401 };
    };
    const ask = () => new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    const outcomes = await Promise.all([ask(), ask(), ask()]);
    expect(outcomes.map(({ bOk }) => bOk)).toEqual([true, true, true]);
    expect(asked.filter((path) => path.endsWith("LoginBegin")).length).toBe(1);
  });

  it("is not replaced again for an answer that was on its way meanwhile", async () => {
    makePhone(saved());
    let live = false;
    let sendLate = () => {};
    const late = new Promise<void>((resolve) => {
      sendLate = resolve;
    });
    setTransport(async ({ url }) => {
      if (url.includes("Login")) {
        asked.push(url);
        live = url.includes("LoginAnswer");
        return { ...networkErrorReply, status: 200, header: () => "a" };
      }
      const status = live ? 200 : 401;
      if (url.includes("/late") && !live) await late;
      return { ...networkErrorReply, status };
    });
    const ask = (stUrl: string) => new CBaseModel().Ajax({ stUrl, stMethod: "GET", bShowLoadMask: false });
    const slow = ask("/late");
    expect((await ask("/x")).bOk).toBe(true);
    sendLate();
    expect([(await slow).bOk, asked.length]).toEqual([true, 2]);
  });

  it("ends as a failure when good logins do not help", async () => {
    makePhone(saved());
    always = (path) => (path.includes("Login") ? { headers: { "X-SID": "a" } } : { status: 401 });
    const outcome = await new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    expect([outcome.bOk, left]).toEqual([false, []]);
  });

  it.each([
    ["refused with an error id", { status: 403, headers: { "X-HelpID": "err.websvo.auth" } }, ""],
    ["put off by others' wrong passwords", { status: 403, headers: { "X-HelpID": "err.websvo.auth_cd" } }, "alice"],
    ["asked for twice", { status: 403, headers: { "X-HelpID": "err.websvo.invalid_session" } }, "alice"],
    ["lost on the way", { status: 502 }, "alice"],
    ["put off by a busy server", { status: 600, headers: { "X-HelpID": "err.websvo.busy" } }, "alice"],
    ["answered by a hotel", { body: "<html>Welcome</html>" }, "alice"],
  ])("keeps the saved login unless it is refused: %s", async (_, answer, uname) => {
    const store = makePhone(saved());
    always = (path) => {
      if (path.endsWith("LoginBegin")) return { headers: { "X-SID": "a" } };
      return path.endsWith("LoginAnswer") ? answer : { status: 401 };
    };
    void new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    await vi.waitFor(() => expect(left.length).toBe(1));
    expect(store.uname).toBe(uname);
  });

  it("is not asked for with half a saved login, which is given up", async () => {
    const store = makePhone({ ...saved(), bsha1: "" });
    expect([await relogin(), asked, store.uname]).toEqual([false, [], ""]);
  });

  it("comes back from the phone's store for the host that gave it only", async () => {
    makePhone();
    always = () => ({ headers: { "X-SID": "a" } });
    const login = new CLoginMgr();
    await login.LoginBegin(true);
    await login.LoginAnswer("kim", "x");
    const own = await savedSession();
    environment.serverBase = "http://other";
    expect([own, await savedSession()]).toEqual(["a", ""]);
  });

  it("never proves a saved login to another host, and keeps it for its own", async () => {
    const store = makePhone(saved("http://other"));
    always = () => ({ status: 401 });
    void new CBaseModel().Ajax({ stUrl: "/x", stMethod: "GET", bShowLoadMask: false });
    await vi.waitFor(() => expect(left.length).toBe(1));
    expect([asked, store.uname]).toEqual([["/x"], "alice"]);
  });

  it.each([
    ["whose name can't be kept", ["uname"]],
    ["whose digest can't be kept", ["bsha1"]],
    ["whose session can't be kept", ["session"]],
    ["whose mark can't be kept", ["login"]],
    ["of which nothing can be kept", ["uname", "bsha1", "login", "session"]],
  ])("is never that of the person before, after a login %s", async (_, refused) => {
    makePhone({ ...saved(), QXFE_SID: "alice's" });
    const { writeSecret, writeSavedText } = phone()!;
    const hasRoom = (key: string) => !refused.includes(key);
    Object.assign(phone()!, {
      writeSecret: async (key: string, value: string) => hasRoom(key) && writeSecret(key, value),
      // only notes can be taken away without room
      writeNote: async (key: string, value: string) => (value === "" || hasRoom(key)) && writeSavedText(key, value),
    });
    always = () => ({ headers: { "X-SID": "kim's" } });
    const login = new CLoginMgr();
    await login.LoginBegin(true);
    await login.LoginAnswer("kim", "x");
    expect([(await readSavedLogin())?.user ?? "kim", (await savedSession()) || "kim's"]).toEqual(["kim", "kim's"]);
  });

  it("stays as it was after somebody's wrong password, and is over with logging out, whatever the phone keeps", async () => {
    const store = makePhone(saved());
    always = (path) => (path.endsWith("LoginBegin") ? { headers: { "X-SID": "a" } } : { status: 403 });
    const login = new CLoginMgr();
    await login.LoginBegin(true);
    await login.LoginAnswer("alice", "wrong");
    expect(await readSavedLogin()).toMatchObject({ user: "alice" });
    const refuse = async () => false;
    Object.assign(phone()!, { writeSecret: refuse, writeLocal: refuse });
    await forgetLogin();
    expect([store.uname, await readSavedLogin(), await loginWithSavedLogin()]).toEqual(["alice", null, false]);
  });
});

describe("login", () => {
  it("sends a proof, a trimmed name and the push device, never the password", async () => {
    const store = makePhone();
    const seen: Record<string, unknown>[] = [];
    always = (_, headers) => {
      seen.push(headers);
      return { headers: { "X-SID": "0123456789abcdef" } };
    };
    const login = new CLoginMgr();
    await login.LoginBegin(true);
    await login.LoginAnswer(" Alice ", "secret", null, false, { nPlatform: 3, stToken: "t" });
    expect(seen[0]).toMatchObject({ "x-stayloggedin": "yes" });
    expect(seen[1]).toMatchObject({ "x-user": "alice", "x-psp": "3", "x-devid": "t" });
    expect(JSON.stringify([seen, store])).not.toContain("secret");
    expect(store).toMatchObject({ QXFE_SID: "0123456789abcdef", uname: "alice" });
  });

  it("makes no proof without the company's settings: the right password would be a wrong one", async () => {
    always = () => ({ headers: { "X-SID": "a" } });
    vi.mocked(companySettings).mockRejectedValueOnce(new Error("lost"));
    const login = new CLoginMgr();
    await login.LoginBegin(false);
    expect(await login.LoginAnswer("kim", "x")).toMatchObject({ bReqIsOk: false, stErrorId: "err.network" });
    expect(asked).toEqual(["/KVB/Auth/LoginBegin"]);
  });

  it("fails at once with a name that no header can carry, and when the host gives no session", async () => {
    always = () => ({});
    const login = new CLoginMgr();
    expect((await login.LoginBegin(false)).bReqIsOk).toBe(false);
    expect(await login.LoginAnswer("中", "a")).toEqual({ bReqIsOk: false, stErrorId: "", iReturnData: "" });
  });
});

describe("a server that says nothing, or is not ours", () => {
  const model = new CBaseModel();
  const usual = timeouts.beforeRetry;
  const ask = (o = {}) => exchange({ url: "/x", method: "POST", bShowLoadMask: false, ...o });
  beforeEach(() => {
    timeouts.idle = 150;
  });
  afterEach(() => {
    timeouts.idle = 60_000;
  });

  it("ends with an open outcome, but not while something moves, nor when it waits for events", async () => {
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
    expect((await ask({ url: urls[0] })).cfgResult.ReadDWord("", "v5")).toBe(5);
    expect(await ask({ url: urls[1] })).toMatchObject({ bOk: false, stErrId: "err.network.no_answer" });
    expect((await ask({ url: urls[1], isLongPoll: true })).bOk).toBe(true);
    for (const one of [parts, silent]) one.close();
  });

  it("is asked again by the reads of the start only, and a prefetched response isn't requested again", async () => {
    timeouts.beforeRetry = [20];
    const requests: string[] = [];
    setTransport(async ({ method, url }) => {
      requests.push(`${method} ${url.split("?")[0]}`);
      const isSilent = requests.length === 1 || method === "POST";
      if (isSilent) await new Promise((resolve) => setTimeout(resolve, 100));
      return isSilent ? timeoutReply : { ...networkErrorReply, status: 200 };
    });
    const reply = new Promise<Reply>((resolve) => setTimeout(resolve, 100, { ...networkErrorReply, status: 200 }));
    globalThis.prefetchedReplies = { [`${environment.serverBase}/early`]: { reply } };
    const outcomes = [await ask({ method: "GET" }), await ask({ method: "GET", url: "/early" }), await ask()];
    globalThis.prefetchedReplies = undefined;
    timeouts.beforeRetry = usual;
    expect(outcomes.map(({ bOk }) => bOk)).toEqual([true, true, false]);
    expect(requests.map((request) => request.replace(environment.serverBase, ""))).toEqual([
      "GET /x",
      "GET /x",
      "POST /x",
    ]);
  });

  it("is a failure when a page comes in place of a config tree", async () => {
    const foreign = { bOk: false, stErrId: "err.network.foreign", stErrMsg: "" };
    for (const [status, body] of [
      [200, "<html>Log in to the hotel's network</html>"],
      [200, "\r\n <!doctype html>"],
      [502, "<html>Bad Gateway</html>"],
    ] as const) {
      always = () => ({ status, body, headers: { "Content-Type": "text/ini" } });
      expect(await model.Ajax({ stUrl: "/x", stMethod: "POST", bShowLoadMask: false })).toMatchObject(foreign);
    }
    always = () => ({ body: "", headers: { "Content-Type": "text/html" } });
    expect((await ask()).bOk).toBe(true);
  });
});
