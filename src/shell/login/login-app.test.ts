/*
 * Runs LoginApp against a fake transport and, where a test needs one, a fake phone. The transport
 * notes each request in `calls` by the last part of its path and answers with status 200, unless
 * `responses` has an entry for it, so a test states only the replies that differ. Opened pages and
 * alerts end up in `shown`, message boxes in `boxes`. Tests share these variables, and beforeEach
 * renews them. makePhone also switches the environment to the phone app, so it has to run before
 * launch or submit.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { environment } from "../../app/address.ts";
import { type BoxContent, pageUi } from "../../app/page-ui.ts";
import { type Phone, phone, setPhone } from "../../app/phone.ts";
import { loginWithSavedLogin } from "../../net/login.ts";
import { setRelogin } from "../../net/session.ts";
import { networkErrorReply, type Reply, setTransport } from "../../net/transport.ts";
import { LoginApp } from "./login-app.ts";

const here = { version: 5, isWrongHost: false };
let calls: string[];
/** Addresses of opened pages, and texts of alerts. */
let shown: string[];
let boxes: BoxContent[];
let responses: Record<string, Partial<Reply>>;

beforeEach(() => {
  [calls, shown, boxes, responses] = [[], [], [], {}];
  // The environment and the phone are module state, so without these two lines a phone from one
  // test would still be there in the next.
  environment.isNative = false;
  setPhone(null);
  pageUi.goTo = (address) => shown.push(address);
  pageUi.alert = (text) => shown.push(text);
  pageUi.showBox = (box) => boxes.push(box);
  // Has to be stubbed before each test, because several tests end with unstubAllGlobals, which
  // removes this stub too.
  vi.stubGlobal("fetch", async () => new Response("{}"));
  setTransport(async ({ url, headers }) => {
    // throws for values that can't be sent as headers
    void new Headers(headers);
    // For example, "/KVB/CLI/LoginBegin?x=1" becomes "LoginBegin", the key that `responses` uses.
    const call = url.split("?")[0]!.split("/").at(-1)!;
    calls.push(call);
    // The later spread wins: networkErrorReply fills in the members, 200 turns it into a success,
    // and the test's own entry can replace either.
    return { ...networkErrorReply, status: 200, ...responses[call] };
  });
});

function makePhone(saved: Record<string, string>) {
  // Local values, saved texts and secrets share this one store, so a test can prepare or check any
  // of them by key alone. `saved` may override the host.
  const store: Record<string, string> = { qx_domain: "erp.example", ...saved };
  const read = async (key: string) => store[key] ?? "";
  const write = async (key: string, value: string) => {
    store[key] = value;
    return true;
  };
  const device = {
    readSavedText: read,
    writeSavedText: write,
    readLocal: read,
    writeLocal: write,
    readSecret: read,
    writeSecret: write,
    getPushDevice: async () => ({}),
  };
  // The cast is needed because only a few members exist. removeUserData and preparePush are
  // missing, which the login page tolerates through its optional calls.
  setPhone(device as unknown as Phone);
  environment.isNative = true;
  setRelogin(loginWithSavedLogin);
  return store;
}

const noSession = { status: 401 };
/**
 * Has no status of its own, so the reply keeps 200.
 */
const challenge = { header: (name: string) => (name === "X-SID" ? "ab12" : null) };

describe("the login page", () => {
  it("goes on to the main page with a live session, without showing its form", async () => {
    const app = new LoginApp();
    await app.launch(here);
    expect([app.form.isShown, shown]).toEqual([false, ["/mobile/main.html"]]);
  });

  it("logs in again with the saved login in the phone app", async () => {
    makePhone({ login: " 1", uname: "kim", bsha1: "00ff" });
    responses = { VerifySession: noSession, LoginBegin: challenge };
    const app = new LoginApp();
    await app.launch(here);
    expect([app.form.isShown, shown]).toEqual([false, ["/mobile/main.html?bIsNative=true"]]);
  });

  // With the flag set, the first launch finds no earlier return time, counts it as 0 and may go to
  // the main page. The second comes milliseconds later, well under the 5 minutes required, so the
  // live session no longer counts. Then only a saved login can help: the phone has one, the
  // browser shows its form.
  it.each([
    ["shows its form in a browser", () => {}, [true, ["/mobile/main.html"]]],
    [
      "logs in again in the phone app",
      () => makePhone({ login: " 1", uname: "kim", bsha1: "00ff" }),
      [false, ["/mobile/main.html?bIsNative=true", "/mobile/main.html?bIsNative=true"]],
    ],
  ])("%s if the main page loses a session twice that the server accepts here", async (_, prepare, expected) => {
    const stored = new Map([["sessionEnded", "true"]]);
    vi.stubGlobal("sessionStorage", {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, value: string) => stored.set(key, value),
      removeItem: (key: string) => stored.delete(key),
    });
    vi.stubGlobal("document", { title: "", cookie: "", documentElement: {} });
    prepare();
    responses = { LoginBegin: challenge };
    // Only this launch's effects on sessionStorage and `shown` matter; the second LoginApp starts
    // with a fresh form, as after a page load.
    await new LoginApp().launch(here);
    const app = new LoginApp();
    await app.launch(here);
    expect([app.form.isShown, shown]).toEqual(expected);
    vi.unstubAllGlobals();
  });

  it("doesn't use the session of a user who has logged out", async () => {
    vi.stubGlobal("document", { title: "", cookie: "", documentElement: {} });
    // The name and hash are still stored, but `login` is missing, and that alone makes launch skip
    // both VerifySession and the new login.
    makePhone({ uname: "kim", bsha1: "00ff" });
    const app = new LoginApp();
    await app.launch(here);
    expect([app.form.isShown, shown, calls]).toEqual([true, [], ["AutoPickLanguage", "GetTitle"]]);
    vi.unstubAllGlobals();
  });

  it.each([
    ["forgets a host that is not this product's server", true, ""],
    ["keeps a host that can't be reached", false, "erp.example"],
  ])("%s", async (_, isWrongHost, domain) => {
    vi.stubGlobal("document", { title: "", cookie: "", documentElement: {} });
    const store = makePhone({});
    responses = { VerifySession: noSession };
    const app = new LoginApp();
    await app.launch({ version: 0, isWrongHost });
    // launch doesn't wait for resetHost, so the host may be cleared only after launch has
    // returned. For the host that is kept, the first check already passes.
    await vi.waitFor(() => expect(store.qx_domain).toBe(domain));
    // Looks for the address with `includes`, because the alert about the wrong host is in `shown`
    // as well.
    expect([app.form.isShown, store.qx_islogin, shown.includes("/local_select_host.html")]).toEqual([
      true,
      "false",
      isWrongHost,
    ]);
    vi.unstubAllGlobals();
  });

  it("focuses the empty field instead of sending the form", async () => {
    const app = new LoginApp();
    const focusField = vi.fn();
    app.focusField = focusField;
    // The first submit lacks the user, the second the password. `calls` stays empty because submit
    // returns before it sends anything.
    app.form.password = "x";
    await app.submit();
    Object.assign(app.form, { user: "x", password: "" });
    await app.submit();
    expect([focusField.mock.calls, calls]).toEqual([[["user"], ["password"]], []]);
  });

  // 403 has no entry in the page's error table, so the reason stays empty, while 0 and 600 have
  // one. The Chinese name makes `new Headers` throw in the fake transport, so no status arrives
  // and the error for null is shown.
  it.each([
    ["a refusal without a reason", "kim", { LoginAnswer: { status: 403 } }, ""],
    ["a lost connection", "kim", { LoginAnswer: { status: 0 } }, "err.network"],
    ["a busy server", "kim", { LoginAnswer: { status: 600 } }, "err.websvo.busy"],
    ["a name that no account can have", "王芳", {}, "err.websvo.auth"],
  ])("shows the right error for %s", async (_, user, given, reason) => {
    responses = { LoginBegin: challenge, ...given };
    const app = new LoginApp();
    Object.assign(app.form, { user, password: "y" });
    await app.submit();
    expect(boxes.map(({ markup }) => markup)).toEqual([`Unable to accomplish the specified operation<br/>${reason}`]);
  });

  it("logs in even if the phone can't store the login", async () => {
    makePhone({});
    // A copy of the phone that differs only in reporting that secrets couldn't be written.
    setPhone({ ...phone()!, writeSecret: async () => false });
    responses = { LoginBegin: challenge };
    const app = new LoginApp();
    Object.assign(app.form, { user: "kim", password: "y" });
    await app.submit();
    expect([boxes, shown]).toEqual([[], ["/mobile/main.html?bIsNative=true"]]);
  });

  it("starts one login at a time, and allows another one after a refusal", async () => {
    responses = { LoginBegin: challenge, LoginAnswer: { status: 403 } };
    const app = new LoginApp();
    Object.assign(app.form, { user: "x", password: "y" });
    // The first submit sets isLoggingIn before it waits for anything, so the second returns at
    // once: one pair of calls and one box.
    await Promise.all([app.submit(), app.submit()]);
    expect([calls, boxes.length]).toEqual([["LoginBegin", "LoginAnswer"], 1]);
    // An empty entry means the default status 200. The login can only start because the refusal
    // has reset isLoggingIn.
    responses.LoginAnswer = {};
    await app.submit();
    expect(shown).toEqual(["/mobile/main.html"]);
  });
});
