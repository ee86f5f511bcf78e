/*
 * Tests the practice server through real HTTP requests: logging in, client files, API calls, long
 * polls and simulated faults. A single server on a free port, with a temporary folder as its
 * client, serves all the tests. Its company, sessions and files therefore carry over from one test
 * to the next, while faults and the faked clock are reset after each. A typical test gets a cookie
 * from `sessionOf`, sends it along with `ask` and parses the INI text of the reply with `read`.
 */
import { mkdir, mkdtemp, rm, utimes, writeFile } from "node:fs/promises";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { defaultSettings } from "../src/app/settings.ts";
import { CConfig } from "../src/core/config.ts";
import { HexHmacSha1, sha1AsBinaryString } from "../src/core/sha1.ts";
import { createPracticeServer, type PracticeServer } from "./practice.ts";

/**
 * The spaces and the "&" are there on purpose: such a name works in addresses and file lists only
 * if it is encoded properly.
 */
const module = "BMOD - Test & Try";
let folder = "";
let server: PracticeServer;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "practice-"));
  await mkdir(join(folder, "web/DRes/Plugin", module, "fend/mobile/js"), { recursive: true });
  // The server counts a folder under Plugin as an installed module only if it has this entry file.
  await writeFile(join(folder, "web/DRes/Plugin", module, "fend/mobile/js/entry.js"), "entry();");
  await writeFile(join(folder, "web/a.js"), "a();".repeat(500));
  // The name begins like the folder "web", so a check that merely compared the beginnings of paths
  // would wrongly let this file through.
  await writeFile(join(folder, "web-secret.js"), "secret");
  await writeFile(join(folder, "secret.js"), "secret");
  server = await createPracticeServer({ webRoots: [join(folder, "web")] });
});

afterEach(() => {
  // The server is shared, so an unused fault would hit a request of the next test. The clock is
  // restored here too, in case a test fails before doing so itself.
  server.faults.clear();
  vi.useRealTimers();
});

afterAll(async () => {
  await server.close();
  await rm(folder, { recursive: true });
});

/**
 * Keeps only "name=value" and drops attributes such as Path, because a Cookie header carries none.
 * Without a cookie the result is "".
 */
const cookieOf = (reply: Response): string => reply.headers.get("set-cookie")?.split(";")[0] ?? "";
/**
 * This route opens a session without a password, so tests that aren't about logging in skip the
 * challenge.
 */
const sessionOf = async (account: string) => cookieOf(await fetch(`${server.url}/practice/as/${account}`));

/**
 * Only a missing body makes this a GET. An empty string still gives a POST, which logging out
 * relies on.
 */
function ask(path: string, cookie = "", body?: string, method = body === undefined ? "GET" : "POST") {
  return fetch(server.url + path, { method, body, headers: { cookie, "Content-Type": "text/ini" } });
}

async function read(reply: Response): Promise<CConfig> {
  const tree = new CConfig();
  tree.fillFromIni(await reply.text());
  return tree;
}

/** Sends the path unchanged: `fetch` would normalise it. */
function statusOf(path: string): Promise<number> {
  const { port } = new URL(server.url);
  return new Promise((resolve, reject) => {
    request({ host: "127.0.0.1", port, path }, (reply) => {
      // The body is of no interest, but it has to be consumed, or the response would never end and
      // would hold its connection.
      reply.resume();
      resolve(reply.statusCode ?? 0);
    })
      .on("error", reject)
      .end();
  });
}

describe("logging in", () => {
  // Goes through the whole exchange: fetches a challenge, keys an HMAC of its id with the password
  // digest, and answers with the challenge's own cookie. `change` lets a test spoil the proof just
  // before it is sent.
  async function logIn(user: string, password: string, change = (proof: string) => proof): Promise<Response> {
    const challenge = await fetch(`${server.url}/KVB/Auth/LoginBegin`);
    // Must be the same text that `makeAccount` digests, login, scheme tag and password joined by
    // colons.
    const digest = sha1AsBinaryString(`${user}:${defaultSettings.schemeTag}:${password}`);
    const proof = change(HexHmacSha1(digest, challenge.headers.get("X-SID")!));
    const headers = { cookie: cookieOf(challenge), "X-User": user, "X-Answer": proof };
    return fetch(`${server.url}/KVB/Auth/LoginAnswer`, { headers });
  }

  it("opens a session for the right password, until it expires or the user logs out", async () => {
    const reply = await logIn("employee", "practice");
    const cookie = cookieOf(reply);
    expect([reply.status, (await ask("/KVB/CLI/VerifySession", cookie)).status]).toEqual([200, 200]);
    // Only `Date` is faked. With faked timers too, the network code of the requests could wait
    // forever. Nine hours are beyond the lifetime of a session.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 9 * 3600_000 });
    expect((await ask("/KVB/LCore/Self/Get", cookie)).status).toBe(401);
    vi.useRealTimers();
    await ask("/KVB/Auth/Logout", cookie, "");
    expect((await ask("/KVB/CLI/VerifySession", cookie)).status).toBe(401);
  });

  it("refuses wrong passwords and unknown challenges", async () => {
    const wrong = await logIn("hr", "practise");
    expect([wrong.status, wrong.headers.get("X-HelpID")]).toEqual([403, "err.websvo.auth"]);
    expect((await logIn("hr", "practice", () => "")).status).toBe(403);
    // An unknown login gets the same error id as a wrong password, so the answer doesn't reveal
    // which accounts exist.
    expect((await logIn("nobody", "practice")).headers.get("X-HelpID")).toBe("err.websvo.auth");

    const challenge = await fetch(`${server.url}/KVB/Auth/LoginBegin`);
    // until the challenge is answered, its cookie opens no session
    expect((await ask("/KVB/LCore/Self/Get", cookieOf(challenge))).status).toBe(401);
    // No call of LoginBegin has created this session id.
    const invented = await ask("/KVB/Auth/LoginAnswer", "QXFE_SID=1234");
    expect(invented.headers.get("X-HelpID")).toBe("err.websvo.invalid_session");
  });

  it("locks an account for some minutes after five wrong passwords", async () => {
    // The attempts run one after another, with the passwords "0" to "4". The right password that
    // follows is refused as well, since the lock concerns the account and not the attempt.
    for (let count = 0; count < 5; count += 1) await logIn("manager", String(count));
    expect((await logIn("manager", "practice")).headers.get("X-HelpID")).toBe("err.websvo.auth_cd");
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 6 * 60_000 });
    expect((await logIn("manager", "practice")).status).toBe(200);
  });
});

describe("files", () => {
  // The paths try plain and encoded dots, slashes and backslashes, a null character and a bare
  // folder. In the lists, "%7C" is the separator "|": "/a.js" exists, yet its list fails as a
  // whole because the other name can't be served.
  it.each([
    "/../secret.js",
    "/%2e%2e/secret.js",
    "/..%2fsecret.js",
    "/..%2fweb-secret.js",
    "/a.js%00",
    "/DRes",
    "/%2e%2e%5csecret.js",
    "/GatherFiles?file_list=%2Fa.js%7C%2F..%2Fsecret.js",
    "/GatherFiles?file_list=",
    "/GatherFiles?file_list=%2Fa.js%7C%2Fa.css",
    "/GatherFiles?file_list=%2Fmobile%2Fmain.html",
  ])("outside the client's folder aren't served: %s", async (path) => {
    expect(await statusOf(path)).toBe(404);
  });

  it("are compressed, and immutable if the address has a version", async () => {
    const first = await fetch(`${server.url}/a.js`);
    const headers = ["content-encoding", "cache-control"].map((name) => first.headers.get(name));
    expect(headers).toEqual(["gzip", "no-cache"]);
    // Sending the ETag back asks whether the file has changed; 304 means that the copy the client
    // holds is still good.
    const again = { headers: { "If-None-Match": first.headers.get("etag")! } };
    expect((await fetch(`${server.url}/a.js`, again)).status).toBe(304);
    expect((await fetch(`${server.url}/a.js?ver=7`)).headers.get("cache-control")).toContain("immutable");
    // "%zz" is no valid escape, so decoding the path throws; the client gets 400 and not a server
    // error.
    expect(await statusOf("/%zz")).toBe(400);
  });

  it("are joined up to a total size, and only after a header without code", async () => {
    const gather = (header: string, list = "/a.js") =>
      statusOf(`/GatherFiles?common_header=${encodeURIComponent(header)}&file_list=${encodeURIComponent(list)}`);
    // These headers leave the joined scripts as they are: nothing, white space, or comments that
    // end before the first file begins.
    const harmless = ["", "\r\n", " /* a * b */ ", "// a\n"];
    expect(await Promise.all(harmless.map((header) => gather(header)))).toEqual([200, 200, 200, 200]);
    // Besides plain code, these include an unclosed comment, which would swallow the files after
    // it, and U+2028, which ends a line in JavaScript and so turns the rest of a "//" comment into
    // code.
    const harmful = ["alert(1)", "/* */ a", "/* a", "// a\u2028alert(1)", "*/", "// a\nalert(1)\n"];
    expect(new Set(await Promise.all(harmful.map((header) => gather(header))))).toEqual(new Set([400]));
    await writeFile(join(folder, "web/big.js"), "a".repeat(3_000_000));
    await writeFile(join(folder, "web/bigger.js"), "a".repeat(3_000_000));
    // One file of 3,000,000 bytes passes and two together don't, so the limit applies to the sum
    // and not to a single file.
    expect([await gather("", "/big.js"), await gather("", "/big.js|/bigger.js")]).toEqual([200, 413]);
  });

  it("get a new version with each build", async () => {
    const version = async () => (await read(await ask("/KVB/CLI/GetAppVersion"))).ReadDWord("", "Version");
    const page = join(folder, "web/mobile/main.html");
    await mkdir(join(folder, "web/mobile"));
    await writeFile(page, "");
    const before = await version();
    // The build time is rounded to whole seconds, so the page is moved five seconds ahead; a
    // smaller step might leave the version the same.
    await utimes(page, 0, Date.now() / 1000 + 5);
    expect(await version()).not.toBe(before);
  });

  it("of a module are served alone and joined with others", async () => {
    const entry = `/DRes/Plugin/${module}/fend/mobile/js/entry.js`;
    expect(await (await fetch(server.url + encodeURI(entry))).text()).toBe("entry();");
    // The entry is listed twice but appears once in the reply. The "&" in the module's name would
    // end the parameter if it weren't encoded.
    const list = encodeURIComponent(`${entry}|${entry}`);
    const gathered = await fetch(`${server.url}/GatherFiles?file_list=${list}&common_header=%0D%0A&ver=14`);
    expect(await gathered.text()).toBe("\r\nentry();\n");
    expect(gathered.headers.get("cache-control")).toContain("immutable");
    const self = await read(await ask("/KVB/LCore/Self/Get", await sessionOf("employee")));
    expect(self.ReadString("Modules\\00", "Name")).toBe(module);
  });
});

describe("calls", () => {
  it("refuse an oversized body and answer the next request", async () => {
    const cookie = await sessionOf("employee");
    // 33 MiB are over the limit for a body. The small request that follows shows that the refusal
    // leaves the server and the session usable.
    const reply = await ask("/KVB/LCore/User/Get", cookie, "x".repeat(33 * 1024 * 1024));
    expect([reply.status, reply.headers.get("X-HelpID")]).toEqual([413, "err.websvo.too_large"]);
    expect((await ask("/KVB/LCore/User/Get", cookie, "ID:DWORD=1")).status).toBe(200);
  });

  it("return only those sections of a person that the user may read", async () => {
    server.company.people.get(5)!.sections.WriteString("#user.hr.secret.", "Salary", "1");
    const sections = async (account: string) => {
      const user = await read(await ask("/KVB/LCore/User/Get", await sessionOf(account), "ID:DWORD=5"));
      // Returns two things that have to agree: whether the section is in the reply, and whether
      // the permission info reports a right to it.
      return [user.IsSubkeyExist("Ext.\\#user.hr.secret."), user.ReadDWord("_PermInfo", "#user.hr.secret.") > 0];
    };
    const [no, yes] = [
      [false, false],
      [true, true],
    ];
    // the account "manager" heads this department
    server.company.people.get(5)!.departmentId = "11";
    expect([await sections("employee"), await sections("hr"), await sections("manager")]).toEqual([no, yes, yes]);
    // Moving the person out of the department takes the right from its head at once, without a new
    // login. The company is shared, so the person stays in "12" for later tests.
    server.company.people.get(5)!.departmentId = "12";
    expect(await sections("manager")).toEqual(no);
  });

  it("return only those parts of a record that the user may read", async () => {
    const salary = async (account: string) => {
      const body = "ID:DWORD=1\r\nWithPermInfo:BOOL=true";
      const grade = await read(await ask("/KVB/DAPI/HR/PayGrd/Get", await sessionOf(account), body));
      // A withheld value isn't in the reply and therefore reads as 0, whereas the grade's name is
      // visible to both accounts.
      return [
        grade.ReadString("", "Grade"),
        grade.ReadDWord("", "High"),
        grade.ReadDWord("_PermInfo", "#hr.paygrd.salary."),
      ];
    };
    expect([await salary("employee"), await salary("hr")]).toEqual([
      ["M1", 0, 0],
      ["M1", 40000, 7],
    ]);
  });

  it("of a long poll return the events of their own user only", async () => {
    const [hr, manager] = [await sessionOf("hr"), await sessionOf("manager")];
    const last = (await read(await ask("/KVB/LCore/Self/Get", hr))).ReadString("", "Last Event");
    const body = `Last:QWORD=${last}`;
    // The call isn't awaited yet, because it stays open until an event arrives. `Last` tells which
    // events the client already knows.
    const waiting = ask("/KVB/LCore/Wait", hr, body);
    const other = new AbortController();
    const silent = vi.fn();
    // The manager's poll should stay open while the other one is answered. Aborting it at the end
    // rejects the promise, which the empty handler absorbs.
    fetch(`${server.url}/KVB/LCore/Wait`, {
      method: "POST",
      body,
      headers: { cookie: manager, "Content-Type": "text/ini" },
      signal: other.signal,
    }).then(silent, () => {});
    // Person 3 owns the account "hr". The line break in the data has to survive the INI text of
    // the reply.
    server.events.push(3, "Test", "Name:STRING=a\nb");
    const events = await read(await waiting);
    expect(events.ReadString("Events\\000", "Data")).toBe("Name:STRING=a\nb");
    expect(Number(events.ReadQWord("", "Last"))).toBeGreaterThan(Number(last));
    expect(silent).not.toHaveBeenCalled();
    other.abort();
    // the number is higher than the server's latest: it comes from before a restart
    const early = await read(await ask("/KVB/LCore/Wait", hr, "Last:QWORD=99999"));
    expect(early.ReadString("Events\\000", "Key")).toBe("Test");
  });
});

describe("faults", () => {
  it("affect the given number of requests", async () => {
    // The path is a beginning, so this fault also applies to GetTitle. It is used up by two
    // requests, then the second fault takes one, and the fourth request gets the normal answer.
    server.faults.add({ path: "/KVB/CLI/", status: 600, times: 2 });
    server.faults.add({ path: "/KVB/CLI/GetTitle", status: 500, errorId: "err.test", body: "why" });
    const answers = [];
    for (let count = 0; count < 4; count += 1) answers.push(await statusOf("/KVB/CLI/GetTitle"));
    expect(answers).toEqual([600, 600, 500, 200]);
    // Without a path, the fault applies to whichever request comes next.
    server.faults.add({ closesConnection: true });
    await expect(fetch(server.url)).rejects.toThrow();
  });

  it("can lose the response to an executed request", async () => {
    const cookie = await sessionOf("employee");
    // The server carries out the change and then drops the connection, so the client sees a
    // failure although the new page size is stored.
    server.faults.add({ path: "/KVB/LCore/Settings/Set", closesConnection: true, isExecutedFirst: true });
    await expect(ask("/KVB/LCore/Settings/Set", cookie, "[STD]\r\nPage Size:DWORD=7", "PUT")).rejects.toThrow();
    const settings = await read(await ask("/KVB/LCore/Settings/Get", cookie));
    expect(settings.ReadDWord("STD", "Page Size")).toBe(7);
  });
});
