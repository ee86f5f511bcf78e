// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { environment } from "../../app/address.ts";
import { pageUi } from "../../app/page-ui.ts";
import { getStartUpQueue } from "../../app/start-up.ts";
import { CConfig } from "../../core/config.ts";
import { CBaseModel } from "../../net/base-model.ts";
import { type Reply, setTransport } from "../../net/transport.ts";
import { makeCallableWithoutNew } from "./base-classes.ts";
import { IsXhrReady, RetryAutoLogin, SynAjax } from "./blocking-requests.ts";
import { addRequestObjectsToManagers } from "./request-objects.ts";
import { addRequestFunctionsToTaskQueue, GetXhrByTqTask, type RequestQueue } from "./task-queue.ts";

/**
 * Answers every header name with the same `id`, so a test needn't know which header holds the
 * error id.
 */
const reply = (status: number, text = "", id: string | null = null): Reply => ({ status, text, header: () => id });
const named = (name: string): CConfig => {
  const tree = new CConfig();
  tree.WriteString("", "Name", name);
  return tree;
};
const tree = named("A").toIni();

afterEach(() => {
  setTransport(null);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe("a task queue", () => {
  // Fetched while the tests are being collected, before `beforeEach` adds the request functions.
  // This makes it a queue that is older than its methods. Both tests share it.
  const queue = getStartUpQueue() as RequestQueue;
  beforeEach(() => {
    // The second test counts the remaining tasks, so the shared queue must start empty.
    queue.Clear();
    addRequestFunctionsToTaskQueue();
  });
  // Queues a request and a step that reads its result. GoNext is called once, to start the first
  // task; it is the finished request that moves the queue on to the second.
  const outcome = (url = "/a") =>
    new Promise<unknown[]>((resolve) => {
      queue.AppendTask(() => queue.Ajax({ url, bShowLoadMask: false }));
      queue.AppendTask(() => {
        const { readyState, status } = GetXhrByTqTask(queue);
        const name = queue.GetVar<CConfig>("cfgResult")?.ReadString("", "Name");
        resolve([queue.IsAjaxOk(), name, queue.GetVar("stErrorId"), readyState, status]);
      });
      queue.GoNext();
    });

  it("can send requests even if it was created before the globals, and its next step finds the result", async () => {
    const responses = [reply(200, tree), reply(500, "b", "err.a")];
    setTransport(async () => responses.shift()!);
    // The calls are awaited in turn, so each takes its own reply. The failed one leaves
    // `cfgResult` as it was, which is why the second row still has "A".
    expect([await outcome(), await outcome()]).toEqual([
      [true, "A", null, 4, 200],
      [false, "A", "err.a", 4, 500],
    ]);
    // Setting the outcome by hand also leaves an empty tree in `cfgResult`, so a step can't
    // mistake an old result for a new one.
    queue.SetAjaxOk(true);
    expect([queue.IsAjaxOk(), queue.GetVar<CConfig>("cfgResult")?.IsEmpty()]).toEqual([true, true]);
    // third-party code can use the queue's XMLHttpRequest itself
    const request = GetXhrByTqTask(queue);
    // Opening the request must end the display of the client's response: 4 and 500 give way to the
    // object's own state, 1 for opened and 0 for no status.
    request.open("GET", "/b");
    expect([request.readyState, request.status, Object.keys(request)]).toEqual([1, 0, []]);
  });

  it("ignores the response to a request that it has aborted", async () => {
    let signal: AbortSignal | undefined;
    setTransport((request) => {
      signal = request.signal;
      // Answers only when it is aborted, so the reply surely comes after AbortAjax.
      return new Promise((resolve) => signal?.addEventListener("abort", () => resolve(reply(0))));
    });
    // This promise stays pending, since the step that would resolve it never runs.
    void outcome();
    // The request must have reached the transport first, or there would be nothing to abort.
    await vi.waitFor(() => expect(signal).toBeDefined());
    queue.AbortAjax();
    // A timer runs after pending promise callbacks, so the late reply has been handled before the
    // checks.
    await new Promise((resolve) => setTimeout(resolve));
    // The one task left is the step that reads the result: the aborted request didn't advance the
    // queue.
    expect([signal!.aborted, queue.m_queTasks.length, queue.IsVarExist("xhr")]).toEqual([true, 1, false]);
  });
});

it("each manager has its own XMLHttpRequest, which shows the latest response and can send requests", async () => {
  addRequestObjectsToManagers();
  const responses = [reply(500), reply(200, "", "a")];
  setTransport(async () => responses.shift()!);
  // Both managers inherit from one instance. Their request objects must be kept for each object,
  // not on this shared prototype, or the two would show each other's responses.
  const prototype = new (makeCallableWithoutNew(CBaseModel))();
  type Manager = CBaseModel & { m_xhrReq: XMLHttpRequest };
  const [first, second] = [1, 2].map(() => Object.create(prototype) as Manager) as [Manager, Manager];
  const request = second.m_xhrReq;
  const ask = (one: Manager, fnCallBack?: () => void) =>
    one.Ajax({ stUrl: "/a", stMethod: "GET", bShowLoadMask: false, fnCallBack });
  const seen: unknown[] = [];
  // The callback reads the header from the XMLHttpRequest, so the response must be shown there
  // before the callback runs.
  const requests = [ask(first), ask(second, () => seen.push(request.getResponseHeader("X-HelpID")))];
  // Checked before anything is awaited: the state "in flight" must be visible as soon as Ajax has
  // been called.
  expect(IsXhrReady(request)).toBe(false);
  await Promise.all(requests);
  expect(seen).toEqual(["a"]);
  // The prototype sent nothing, so the getter makes it a new XMLHttpRequest with status 0.
  expect([first, second, prototype as Manager].map((one) => one.m_xhrReq.status)).toEqual([500, 200, 0]);
  expect(IsXhrReady(request)).toBe(true);
  request.open("GET", "/b", false);
  expect([request.readyState, request.status]).toEqual([1, 0]);
});

it("only the phone app can log in again automatically", async () => {
  const [fnSuccess, fnFailure] = [vi.fn(), vi.fn()];
  await RetryAutoLogin({ fnSuccess, fnFailure });
  expect(fnFailure).not.toHaveBeenCalled();
  environment.isNative = true;
  await RetryAutoLogin({ fnSuccess, fnFailure });
  // The environment is shared by all tests, so it is reset before the check, which may fail.
  environment.isNative = false;
  expect([fnSuccess.mock.calls.length, fnFailure.mock.calls.length]).toEqual([0, 1]);
});

describe("a synchronous request", () => {
  const sent: unknown[][] = [];
  // Replaces XMLHttpRequest by one fake object that records its calls in `sent`. Answers are used
  // in turn, and the last one is repeated for all further requests.
  function respondWith(...answers: [status: number, responseText?: string, id?: string][]): void {
    sent.length = 0;
    const request = {
      readyState: 0,
      open: (...given: unknown[]) => sent.push(given),
      setRequestHeader: (...given: unknown[]) => sent.push(given),
      send(body: string | null) {
        sent.push([body]);
        const [status, responseText = "", id = null] = answers.length > 1 ? answers.shift()! : answers[0]!;
        Object.assign(request, { status, responseText, getResponseHeader: () => id });
      },
    };
    // Called with `new`, a function that returns an object yields that object. An arrow function
    // couldn't be called with `new`.
    function made() {
      return request;
    }
    vi.stubGlobal("XMLHttpRequest", Object.assign(made, { UNSENT: 0, DONE: 4 }));
  }
  // Flattens the result to a list of success, error id and data, which relies on the order of its
  // properties. A tree is reduced to its "Name".
  const ask = (o = {}) => {
    const { iReturnData, ...result } = SynAjax({ url: "/a", ...o });
    return [
      ...Object.values(result),
      iReturnData instanceof CConfig ? iReturnData.ReadString("", "Name") : iReturnData,
    ];
  };

  it("sends a config tree and returns the response's", () => {
    // After the answer 600 the request is sent again. Each sending leaves four records: open, two
    // headers and the body, so eight in all.
    respondWith([600], [200, tree]);
    expect(ask({ cfgSendData: named("B"), iHeader: { accept: "text/x" } })).toEqual([true, "", "A"]);
    expect(sent.slice(0, 4)).toEqual([
      ["POST", expect.stringMatching(/^\/a\?cp=/), false],
      ["accept", "text/x"],
      ["content-type", "text/ini"],
      [named("B").toIni()],
    ]);
    expect(sent).toHaveLength(8);
  });

  it("never throws, and returns the server's error", () => {
    const alert = vi.spyOn(pageUi, "alert").mockReturnValue();
    const ended = vi.spyOn(pageUi, "handleSessionEnd").mockReturnValue();
    respondWith([500, "b", "err.a"]);
    expect(ask()).toEqual([false, "err.a", "b"]);
    respondWith([401, "c"]);
    // With `bLoginInvoke`, a 401 is returned to the caller with its text and the session end isn't
    // handled. The next call, without it, handles the session end and returns empty data.
    expect([ask({ bLoginInvoke: true }), ended.mock.calls.length]).toEqual([[false, "", "c"], 0]);
    expect([ask(), ended.mock.calls.length]).toEqual([[false, "", ""], 1]);
    respondWith([410]);
    // Two answers of 410 lead to a single alert.
    expect([ask(), ask(), alert.mock.calls.length]).toEqual([[false, "", ""], [false, "", ""], 1]);
    // A request in state 2 is still busy and is left alone. It has no `open`, so an attempt to use
    // it would return an error text instead of "".
    expect(ask({ xhr: { readyState: 2 } })).toEqual([false, "", ""]);
    const open = () => {
      throw "offline";
    };
    // State 4 counts as finished, so the request is reused. What `open` throws is returned as the
    // data.
    expect(ask({ xhr: { readyState: 4, open } })).toEqual([false, "", "offline"]);
  });
});
