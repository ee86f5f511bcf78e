/** Creates, changes and decides requests while the network or the server fails: no change is lost or made twice. */
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { environment } from "../src/app/address.ts";
import { timeouts } from "../src/app/network.ts";
import { timeoutErrorId } from "../src/app/reply.ts";
import { CConfig } from "../src/core/config.ts";
import { callServer, sendWithBusyRetry } from "../src/net/exchange.ts";
import { timeoutReply } from "../src/net/transport.ts";
import type { Person } from "./company.ts";
import type { SimulatedFault } from "./faults.ts";
import { createPracticeServer, type PracticeServer } from "./practice.ts";
import { RequestState, type RequestStore, requestStoreOf, type StoredRequest } from "./requests.ts";
import { skipPush } from "./todos.ts";
import { makeTree, type ValueTree } from "./trees.ts";

let server: PracticeServer;
let requests: RequestStore;
let cookie = "";

beforeAll(async () => {
  server = await createPracticeServer({ webRoots: [] });
  requests = requestStoreOf(server.company);
  environment.serverBaseUrl = server.url;
  // Keeps the original function for the stub below. A lookup by name inside the stub would find
  // the stub itself and recurse without end.
  const { fetch } = globalThis;
  // Outside a browser no cookies are kept between calls, so the stub adds the session cookie that
  // `ask` or `upload` set last. It writes to the headers of a Request object, so the client must
  // pass one and not a plain address.
  vi.stubGlobal("fetch", (request: globalThis.Request, init?: RequestInit) => {
    request.headers.set("cookie", cookie);
    return fetch(request, init);
  });
});
// A fault that a test has not used up must not hit the calls of the next test.
afterEach(() => server.faults.clear());
afterAll(async () => {
  vi.unstubAllGlobals();
  await server.close();
});

/** Runs a call that gets no response. All other calls need the normal timeout, because the machine may be busy. */
async function withShortTimeout(run: () => Promise<string>): Promise<string> {
  const { idle: milliseconds } = timeouts;
  // `timeouts` is shared by the whole client, so the normal value is put back as soon as the call
  // has ended. The second attempt of the test then runs with it.
  timeouts.idle = 200;
  const result = await run();
  timeouts.idle = milliseconds;
  return result;
}

const person = (id: number): Person => server.company.people.get(id)!;
const form = () => ({ Form: { 用品: { 名称: "纸", 数量: 2 } } });
const own = () => requests.listRequests(person(1), { nExportFor: 0 });

/**
 * Sends a call as the given user and returns "done" or the error id. Each call opens a session of
 * its own, so the simulated end of a session does not affect the next attempt. Only the part
 * before the first semicolon, name and value, belongs in a Cookie header.
 */
async function ask(user: number, method: string, call: string, body: ValueTree): Promise<string> {
  cookie = server.sessions.openSession(person(user)).split(";")[0]!;
  const url = `/KVB/GEN/WFE/${call}`;
  const result = await callServer({ url, method, cfgSendData: makeTree(body), bNeedDealWith401: false });
  return result.bOk ? "done" : result.stErrId;
}

/**
 * Uploads go past `callServer`, so the outcome is worked out here. With `result_format=ext` an
 * error arrives in the body, so the text decides and not the status: a captive portal's page has
 * status 200 but no success mark, and counts as "err.network".
 */
async function upload(request: StoredRequest, token: string): Promise<string> {
  cookie = server.sessions.openSession(person(1)).split(";")[0]!;
  const body = new FormData();
  body.append("fileupload", new File(["x"], "a.txt"));
  const url = `${server.url}/KVB/GEN/WFE/ATT/AddTo?wf_id=${request.id}&result_format=ext`;
  const reply = await sendWithBusyRetry({ method: "POST", url, body, headers: { "X-Token": token } });
  if (reply === timeoutReply) return timeoutErrorId;
  return reply.text.includes('"success":true') ? "done" : "err.network";
}

/** Returns a function that sends a call, and one that counts how often the server has executed it. */
type Step = (draft: StoredRequest, sent: StoredRequest) => { run(): Promise<string>; count(): number };
/**
 * Acts as person 2, the approver of the sent request. `approve` passes 0 and `reject` passes 1.
 */
const decision = (result: number) => (_: StoredRequest, sent: StoredRequest) => ({
  run: () => ask(2, "POST", "Approve", { ID: BigInt(sent.id), Result: result, Step: 0, Comments: "so" }),
  count: () => sent.decisions.length,
});
/**
 * Each step picks the request whose state it needs: saving or submitting needs the draft, deciding
 * or posting the sent one. `count` must give 0 before the call and 1 after one execution, because
 * the test compares it with these numbers.
 */
const steps: Record<string, Step> = {
  create: (draft) => {
    // Both attempts send the same token, by which the server can recognize the repetition. The
    // draft's id makes it differ between tests. The list already holds the draft and the sent
    // request, so only its growth is counted.
    const [token, before] = [`t${draft.id}`, own().length];
    const run = () => ask(1, "POST", "Create", { Scheme: draft.scheme.id, Token: token });
    return { run, count: () => own().length - before };
  },
  // Looks at the saved content, so the count is 0 or 1 at most: a second save leaves the same
  // form.
  save: (draft) => ({
    run: () => ask(1, "PUT", "SaveDraft", { ID: BigInt(draft.id), ...form() }),
    count: () => Number(draft.form.ReadString("用品", "名称") === "纸"),
  }),
  submit: (draft) => ({
    run: () => ask(1, "POST", "Submit", { ID: BigInt(draft.id), ...form() }),
    count: () =>
      requests.todoStore.listTodosOf(person(2)).filter(({ content }) => content.ReadQWord("", "WfID") === draft.id)
        .length,
  }),
  approve: decision(0),
  reject: decision(1),
  remove: (draft) => {
    // The list shrinks here, so the subtraction is the other way round than in `create`.
    const before = own().length;
    const run = () => ask(1, "DELETE", "Remove", { ID: BigInt(draft.id) });
    return { run, count: () => before - own().length };
  },
  "link a precursor": (draft, sent) => ({
    run: () => ask(1, "PUT", "SetRefBy", { Cited: BigInt(sent.id), RefBy: BigInt(draft.id) }),
    count: () => Number(sent.successorId === draft.id),
  }),
  post: (_, sent) => ({
    run: () => ask(1, "POST", "DIZ/PostMsg", { WfID: BigInt(sent.id), Content: "hello", Token: sent.id }),
    count: () => sent.thread.writeTo(new CConfig(), person(1)).ObtainSubkey("Posts").listSubkeyNames(false).length,
  }),
  upload: (draft) => ({ run: () => upload(draft, draft.id), count: () => draft.files.length }),
};

/**
 * The third value tells what the first attempt leads to. "after retries": the client gets its
 * response within the same call and reports success. `false`: the server has done nothing. `true`:
 * the server has made the change, but the client reports an error because the response was lost.
 */
const faults: [name: string, fault: SimulatedFault, isExecuted: boolean | "after retries"][] = [
  ["busy for a moment", { status: 600, times: 2 }, "after retries"],
  ["a late response", { delayMs: 50 }, "after retries"],
  ["an expired session", { status: 401, errorId: "err.websvo.invalid_session" }, false],
  ["a host without the service", { status: 410 }, false],
  ["an error without X-HelpID", { status: 500 }, false],
  ["an error with X-HelpID", { status: 500, errorId: "err.websvo.unknown", body: "why" }, false],
  ["a captive portal's page", { status: 200, body: "<html>Welcome to our hotel</html>" }, false],
  ["a connection lost before the request arrives", { closesConnection: true }, false],
  ["a connection lost before the response arrives", { closesConnection: true, isExecutedFirst: true }, true],
  ["no response, not executed", { staysUnanswered: true }, false],
  ["no response, but executed", { staysUnanswered: true, isExecutedFirst: true }, true],
];

// Every step meets every fault: 9 steps and 11 faults make 99 tests.
describe.each(Object.entries(steps))("%s", (_, step) => {
  it.each(faults)("%s", async (__, fault, isExecuted) => {
    const acting = { user: person(1), push: skipPush };
    // Both requests are created directly in the store, without a call over the network.
    const [draft, sent] = [requests.createRequest(acting, 2), requests.createRequest(acting, 2)];
    requests.submitRequest(acting, sent.id, makeTree(form()).ObtainSubkey("Form"));
    // The steps rely on this: the draft can still be edited, and the sent request waits for person
    // 2, as whom `decision` acts.
    expect([draft.state, sent.approverId]).toEqual([RequestState.preparing, 2]);
    const { run, count } = step(draft, sent);
    // Added after `step` has taken its starting counts. Nothing removes the fault before the
    // second attempt, so the first one must use it up.
    server.faults.add({ path: "/KVB/GEN/WFE/", ...fault });
    const result = fault.staysUnanswered ? await withShortTimeout(run) : await run();
    // the client reports success only if it has got a response
    expect(result === "done").toBe(isExecuted === "after retries");
    // The server may still be working when the client has already given up, so the count is polled
    // instead of read once.
    await expect.poll(count).toBe(isExecuted === false ? 0 : 1);
    // Only a missing response may be reported as a timeout; a closed connection must give another
    // error.
    expect(result === timeoutErrorId).toBe(fault.staysUnanswered === true);
    // the user's next attempt succeeds, and the server has still executed the call only once
    expect([await run(), count()]).toEqual(["done", 1]);
  });
});
