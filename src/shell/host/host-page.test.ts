// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pageUi } from "../../app/page-ui.ts";
import { phone, setPhone } from "../../app/phone.ts";
import { defaultSettings } from "../../app/settings.ts";
import { networkErrorReply, type Reply, setTransport } from "../../net/transport.ts";
import { HostForm } from "./host-form.ts";
import { HostPage } from "./host-page.ts";

/**
 * Each row holds a key, a name, a type and a value. Tests derive other responses by replacing
 * parts of this text, so its exact characters matter: replacing `["",` changes just the first row,
 * which moves `App` below `Server`.
 */
const ownResponse = `[["","App","STRING","QXERP"],["","Version","DWORD","432015772"]]`;
const reply = (text: string, status = 200): Reply => ({ status, header: () => null, text });
const stored = new Map<string, string>();
const table = new Map<string, string>();
const requestedHosts: string[] = [];
const goTo = vi.fn();
const alert = vi.fn();
/**
 * `beforeEach` doesn't reset this, so a test that sends requests must set it first.
 */
let respond: (host: string) => Reply | Promise<Reply>;
let page: HostPage;

beforeEach(() => {
  stored.clear();
  table.clear();
  localStorage.clear();
  requestedHosts.length = 0;
  vi.clearAllMocks();
  Object.assign(pageUi, { goTo, alert });
  const readSavedText = async (key: string) => stored.get(key) ?? "";
  const write = async (key: string, value: string) => Boolean(stored.set(key, value));
  const readLocal = async (key: string) => table.get(key) ?? null;
  const writeLocal = async (key: string, value: string) => void table.set(key, value);
  // The two storages that `migrateOldStorage` uses: `stored` for the saved files, where a missing
  // one reads as "", and `table` for the older key-value table, where it reads as null.
  setPhone({ readSavedText, writeSavedText: write, readLocal, writeLocal } as never);
  setTransport(async ({ url }) => {
    const host = url.split("/KVB/")[0]!;
    requestedHosts.push(host);
    return respond(host);
  });
  // The label makes `urlOfHost` choose HTTPS for names that contain `.cloud.`. Each test needs a
  // new page, because after one `submit` a page ignores the saved host for good.
  page = new HostPage({ ...defaultSettings, serviceLabel: "cloud" });
});
afterEach(() => {
  setPhone(null);
  setTransport(null);
});

test("with a saved host and login the page goes on to the main page", async () => {
  respond = () => reply(ownResponse);
  await page.connectToSavedHost();
  expect(requestedHosts).toEqual([]);
  stored.set("host", "erp.cloud.example").set("login", "https://erp.cloud.example 1");
  await page.connectToSavedHost();
  expect(requestedHosts).toEqual(["https://erp.cloud.example"]);
  expect(goTo.mock.calls[0]![0]).toContain("/mobile/main.html?bIsNative=true");
  expect(localStorage.getItem("stServerBaseUrl")).toBe("https://erp.cloud.example");
});

// The table's text must start with the mark `7 `: these two characters are cut off, and
// `["typed"]` is saved. The host comes from the table even if the login names another one, and
// such a login leads to the login page.
test.each([
  ["its login", "https://erp.cloud.example 1", "main"],
  ["a login at another one", "https://old.example 1", "login"],
  ["nobody logged in", "", "login"],
])("an older version of the app keeps its host, %s, and unsaved input", async (_, login, next) => {
  respond = () => reply(ownResponse);
  if (login) localStorage.setItem("login", login);
  localStorage.setItem("mark of input 1", "7 ");
  table.set("input 1", `7 ["typed"]`).set("qx_domain", "erp.cloud.example");
  await page.connectToSavedHost();
  expect(goTo.mock.calls[0]![0]).toContain(`/mobile/${next}.html`);
  expect(stored.get("input 1")).toBe(`["typed"]`);
  // after the user has reset the host, the older version's values aren't read again
  stored.set("host", "");
  // The table still contains `qx_domain`. Only the migration's flag in localStorage keeps it from
  // being read back.
  await page.connectToSavedHost();
  expect(goTo).toHaveBeenCalledOnce();
});

// Without a login to take a host from, the rejected read ends the migration before it sets its
// flag, so the second call reads the table again. Before storing `old.example` it looks at the
// saved host once more, and finds `new.example`.
test("an older version's host is read again if that has failed, but a host that the user submits in the meantime wins", async () => {
  respond = () => networkErrorReply;
  const device = phone()!;
  const { readLocal } = device;
  device.readLocal = async () => Promise.reject(new Error("busy"));
  table.set("qx_domain", "old.example");
  await page.connectToSavedHost();
  expect(requestedHosts).toEqual([]);
  device.readLocal = readLocal;
  const loading = page.connectToSavedHost();
  await page.submit("new.example");
  await loading;
  expect([stored.get("host"), requestedHosts]).toEqual(["new.example", ["http://new.example"]]);
});

test("a host is called by HTTPS if the user has typed that", async () => {
  respond = () => reply(ownResponse);
  await page.submit("https://erp.example");
  // Sends nothing, because `submit` has already ended the use of the saved host: hence the single
  // request.
  await page.connectToSavedHost();
  expect(requestedHosts).toEqual(["https://erp.example"]);
});

test("a submitted host wins over the saved one, even if the phone can't store it", async () => {
  respond = () => reply(ownResponse);
  phone()!.writeSavedText = async () => false;
  await Promise.all([page.submit("new.example"), page.connectToSavedHost()]);
  expect(requestedHosts).toEqual(["http://new.example"]);
});

test.each([
  ["line breaks before its rows", ownResponse.replaceAll("[", "\r\n [")],
  ["the product's name below the root", ownResponse.replace('["",', '["Server",')],
  ["config text", "Version:DWORD=5\r\nApp:STRING=QXERP"],
])("a host is accepted if its response has %s", async (_, text) => {
  respond = () => reply(text);
  await page.submit("erp.example");
  expect(goTo).toHaveBeenCalledOnce();
});

// The HTML doesn't begin with its brackets, so it is read as config text, while `[[1` is taken for
// JSON. `submit` saves before it probes, so a refused host stays stored.
test.each([
  ["another product", reply(ownResponse.replace("QXERP", "OTHER"))],
  ["HTML", reply("<html>[[</html>")],
  ["a broken list", reply("[[1")],
  ["nothing", networkErrorReply],
])("a host that responds with %s is refused, and stays saved for the next start", async (_, given) => {
  respond = () => given;
  await page.submit("erp.example:8080");
  expect(goTo).not.toHaveBeenCalled();
  expect(alert).toHaveBeenCalledOnce();
  expect(stored.get("host")).toBe("erp.example:8080");
});

test.each([
  [" acme ", ".cloud.example", "acme.cloud.example"],
  ["acme.cloud.example", ".cloud.example", "acme.cloud.example"],
  ["acme。cloud。example：8080", "", "acme.cloud.example:8080"],
  ["http://erp.example:8080/mobile/login.html?a=b", "", "erp.example:8080"],
  ["HTTPS://erp.example:8443/mobile/login.html?a=b", "", "https://erp.example:8443"],
])("the typed text %s is understood as a host", (name, domain, host) => {
  const submit = vi.fn();
  const form = new HostForm({ ...defaultSettings, serviceDomains: [".cloud.example"] }, submit);
  Object.assign(form.state, { name, domain });
  form.submit();
  expect(submit).toHaveBeenCalledExactlyOnceWith(host);
});

test("a request that gets no response is sent again, long before it times out", async () => {
  vi.useFakeTimers();
  // The host is recorded before `respond` runs, so a length of 1 means the first request, which
  // never gets a reply.
  respond = () => (requestedHosts.length === 1 ? new Promise(() => {}) : reply(ownResponse));
  // Awaiting this would hang, because the second request waits for the fake clock, which moves
  // only in the next line.
  void page.submit("erp.example");
  await vi.advanceTimersByTimeAsync(7000);
  vi.useRealTimers();
  expect([requestedHosts.length, goTo.mock.calls.length, alert.mock.calls.length]).toEqual([2, 1, 0]);
});

test("a busy host is retried five times; if the next host is also busy, it isn't retried", async () => {
  respond = () => reply("", 600);
  await page.submit("one.example");
  expect(requestedHosts).toHaveLength(6);
  await page.submit("two.example");
  expect(requestedHosts).toHaveLength(7);
  expect(alert).toHaveBeenCalledTimes(2);
});

test("the latest host wins over one that responds late", async () => {
  let respondFirst = (_: Reply) => {};
  respond = (host) =>
    host.includes("first")
      ? new Promise((resolve) => {
          respondFirst = resolve;
        })
      : reply(ownResponse);
  const first = page.submit("first.example");
  // The first request must be out before the second host is submitted. Otherwise `submit` would
  // drop the first host right after saving it, and no late response would be tested.
  await vi.waitFor(() => expect(requestedHosts).toHaveLength(1));
  await page.submit("second.example");
  respondFirst(reply(ownResponse));
  await first;
  expect(goTo).toHaveBeenCalledOnce();
  expect(localStorage.getItem("stServerBaseUrl")).toBe("http://second.example");
  expect(stored.get("host")).toBe("second.example");
});
