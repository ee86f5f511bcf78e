/*
 * Runs the to-do and workflow controllers against an in-process server, with a client that is
 * started again before each test and logged in as one user. Server events don't arrive by
 * themselves: the tests hand key and payload to the controllers' handlers, either built by
 * `pushed` or passed on from a callback of the server's to-do store. A stub of the main page
 * records the badge text and counts the reloads. Much happens after a handler has returned, such
 * as loading names or a fresh list, so those results are awaited with `vi.waitFor`.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { InProcessServer } from "../../server/for-tests/in-process.ts";
import { startPracticeClient } from "../../server/for-tests/try-forms.ts";
import { RequestState, requestStoreOf } from "../../server/requests.ts";
import { defaultFormId, moduleHooks } from "../app/hook-registry.ts";
import { setMainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import { CancelNotification, NotificationType } from "../app/notifications.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { CWorkflowCtl } from "./controllers.ts";
import { CTodoTaskCtl } from "./todo-controller.ts";

// Vitest moves this above the imports, so the controllers load with a `PlaySound` that does
// nothing.
vi.mock("../ui/sound.ts", () => ({ PlaySound() {} }));

const manager = 2;
const scheme = 2;
let server: InProcessServer;
let todos: CTodoTaskCtl;
let workflow: CWorkflowCtl;
let badge: string;
let reloads: number;

beforeEach(async () => {
  ({ server } = await startPracticeClient({ userId: manager }));
  // Tests that need a phone set their own; this keeps it from reaching the next test.
  setPhone(null);
  reloads = 0;
  // Has just the two methods that most tests need; `as never` gets it past the type check.
  const page = { showTodoCount: (text: string) => (badge = text), onRequestsChangedOnServer: () => (reloads += 1) };
  setMainPage(page as never);
  todos = new CTodoTaskCtl();
  workflow = new CWorkflowCtl();
});

const pushed = (id: number, type = 1, cause = 1) => {
  const tree = new CConfig();
  tree.WriteDWord("", "Type", type);
  tree.WriteQWord("", "ID", String(id));
  tree.WriteDWord("", "Target", 1);
  tree.WriteDWord("Content", "Caused By", cause);
  tree.WriteDWord("Content", "WfScheme", scheme);
  tree.WriteQWord("Content", "WfID", "77");
  return ["Todo.Add", tree.toIni()];
};

describe("to-dos", () => {
  it("the badge shows the total count, and removed to-dos don't shift the next page", async () => {
    todos.UpdateMainPanelTodoCount();
    expect(badge).toBe("20+");
    await todos.list.load();
    // The fourth to-do is on the first page, which is already loaded, so all later ones move up by
    // one on the server.
    const removed = requestStoreOf(server.company).todoStore.listTodosOf(server.company.people.get(manager)!)[3]!;
    requestStoreOf(server.company).todoStore.remove(
      (todo) => todo === removed,
      () => {},
    );
    // The store was given an empty callback, so the client hears of the removal only here.
    todos.onTodoRemovedOnServer(["Todo.Remove", removed.id]);
    expect([models().GetTodoMgr().GetTodoTaskCount(), badge, reloads]).toEqual([24, "20+", 1]);
    await todos.list.load({ bIsBottomLoad: true });
    // The server has 24 left and the client 19 rows. Asking for the next page from 20 would skip
    // one to-do and give 23.
    expect(new Set(todos.list.rows.map(({ stId }) => stId)).size).toBe(24);
    // Each event lowers the count by one, even with an id that repeats. Nothing is awaited in
    // these loops, so no answer from the server can change the count in between.
    for (let rest = 24; rest > 20; rest -= 1) todos.onTodoRemovedOnServer(["Todo.Remove", "1"]);
    expect(badge).toBe("20");
    for (let rest = 20; rest > 0; rest -= 1) todos.onTodoRemovedOnServer(["Todo.Remove", "1"]);
    expect(badge).toBe("");
    todos.onTodoAddedOnServer(pushed(900));
    expect([badge, todos.list.rows[0]]).toMatchObject([
      "1",
      { nOwner: 0, stType: 1, stCausedBy: "办公用品申请 request from 林悦 is waiting for your approval" },
    ]);
    // the same event again
    todos.onTodoAddedOnServer(pushed(900));
    expect(badge).toBe("1");
    // no badge without the permission
    vi.spyOn(models().getLoggedInUserMgr(), "CanShowWin").mockReturnValue(false);
    // The permission is only looked at when the badge is updated.
    todos.UpdateMainPanelTodoCount();
    expect(badge).toBe("");
  });

  it("changes that are pushed while the list is loading are in the list and the count", async () => {
    const mgr = models().GetTodoMgr();
    const lists = requestStoreOf(server.company).todoStore;
    const own = () => lists.listTodosOf(server.company.people.get(manager)!);
    // Passes the store's events straight to the handler that fits the key.
    const tell = (_: number, key: string, payload: unknown) =>
      todos[key === "Todo.Add" ? "onTodoAddedOnServer" : "onTodoRemovedOnServer"]([key, String(payload)]);
    const ask = mgr.RetriveList;
    // the first response is older than the pushed changes, but arrives later
    mgr.RetriveList = async (...asked) => {
      // Only the first call is held up; the reload that follows gets the real method again.
      mgr.RetriveList = ask;
      // The answer is fetched before the changes below and returned after them, so it lacks one
      // removal and two additions.
      const result = await ask(...asked);
      const [, removed] = own();
      lists.remove((todo) => todo === removed, tell);
      for (const time of [1, 2]) {
        lists.add({ ownerId: manager, type: 9, targetId: 1, content: {}, time: Date.now() + time }, tell);
      }
      return result;
    };
    await todos.list.load();
    // 25 to-dos less one and plus two are 26, of which the first page shows 20.
    await vi.waitFor(() => expect([mgr.GetTodoTaskCount(), todos.list.rows.length]).toEqual([26, 20]));
    const newest = own().slice(0, 20);
    expect(todos.list.rows.map(({ stId }) => stId)).toEqual(newest.map(({ id }) => id));
  });

  it("many events at once reload the lists only once", async () => {
    // Drops the calls made while the client started.
    server.calls.length = 0;
    // The server doesn't know these to-dos. Counting events alone would give 25 + 40 - 1 = 64, so
    // a count of 25 can only come from the server.
    for (let id = 1000; id < 1040; id += 1) todos.onTodoAddedOnServer(pushed(id));
    todos.onTodoRemovedOnServer(["Todo.Remove", "1000"]);
    // the server's count replaces the client's own count of the events
    await vi.waitFor(() => expect(models().GetTodoMgr().GetTodoTaskCount()).toBe(25));
    expect([reloads, server.calls]).toEqual([1, ["POST /KVB/LCore/Todo/RetriveList"]]);
  });

  it("loading the list updates the badge", async () => {
    const lists = requestStoreOf(server.company).todoStore;
    // Removed without an event, so the client can learn of it only by loading.
    lists.remove(
      ({ ownerId }) => ownerId === manager,
      () => {},
    );
    await todos.list.load();
    expect(badge).toBe("");
  });

  it("the phone shows one notification for each kind, which can be cancelled", async () => {
    const shown: unknown[] = [];
    const showNotification = ({ id, text, data }: { id: string; text: string; data?: string }) =>
      shown.push([id, text, data]);
    const cancelNotification = vi.fn(async () => {});
    setPhone({ showNotification, cancelNotification } as unknown as Phone);
    for (const event of [pushed(901, 9), pushed(902, 9), pushed(903), pushed(904, 1, 5)]) {
      const before = shown.length;
      todos.onTodoAddedOnServer(event);
      // Waiting for each one keeps the order certain, because the texts may need names that load
      // first.
      await vi.waitFor(() => expect(shown.length).toBe(before + 1));
    }
    // The two kinds count separately, and from the second to-do on the text is a number instead of
    // a name.
    expect(shown).toEqual([
      ["2", "1 pending todo tasks", undefined],
      ["2", "2 pending todo tasks", undefined],
      ["4", "办公用品申请 request from 林悦 is waiting for your approval", "77"],
      ["4", "2 pending todo tasks", "77"],
    ]);
    // Cancels the shown notification first, then the one for 905 while it is still being prepared.
    for (const id of [905, 906]) {
      CancelNotification(NotificationType.WORKFLOW);
      todos.onTodoAddedOnServer(pushed(id));
    }
    CancelNotification(NotificationType.WORKFLOW);
    CancelNotification(NotificationType.WORKFLOW);
    // The two cancels in the loop and the first one after it reach the phone; the last finds
    // nothing to cancel.
    expect(cancelNotification).toHaveBeenCalledTimes(3);
    // no notification for the last two, which were cancelled while the names were loading
    await new Promise((resolve) => setTimeout(resolve));
    expect(shown).toHaveLength(4);
  });

  it("a notification has the names of a person and a scheme that are newer than the page", async () => {
    const showNotification = vi.fn();
    setPhone({ showNotification } as unknown as Phone);
    const id = 990;
    // Added after the client has started, so its list of people lacks this name.
    server.company.people.set(id, { ...server.company.people.get(manager)!, id, name: "何新" });
    const newScheme = { name: "外出申请", type: defaultFormId, columns: {}, steps: [] };
    const { id: schemeId } = requestStoreOf(server.company).addScheme(newScheme);
    const [key, payload] = pushed(907);
    // `pushed` has a fixed person and scheme, so their ids are exchanged in the INI text.
    const changedPayload = payload!
      .replace("Target:DWORD=1", `Target:DWORD=${id}`)
      .replace(`WfScheme:DWORD=${scheme}`, `WfScheme:DWORD=${schemeId}`);
    todos.onTodoAddedOnServer([key, changedPayload]);
    await vi.waitFor(() => expect(showNotification).toHaveBeenCalledOnce());
    expect(showNotification.mock.calls[0]![0].text).toBe("外出申请 request from 何新 is waiting for your approval");
  });

  it("the list has the names of people who are newer than the page", async () => {
    const nameOf = (id: number) => models().GetUserMgr().GetUserNameById(id);
    const tell = (_: number, key: string, payload: unknown) => todos.onTodoAddedOnServer([key, String(payload)]);
    // `push` decides whether the client gets an event: the first person must become known through
    // loading the list, the second through the event alone.
    const join = (targetId: number, name: string, push: typeof tell) => {
      server.company.people.set(targetId, { ...server.company.people.get(manager)!, id: targetId, name });
      requestStoreOf(server.company).todoStore.add(
        { ownerId: manager, type: 9, targetId, content: {}, time: Date.now() },
        push,
      );
    };
    join(991, "何新", () => {});
    await todos.list.load();
    await vi.waitFor(() => expect(nameOf(991)).toBe("何新"));
    join(992, "罗来", tell);
    await vi.waitFor(() => expect(nameOf(992)).toBe("罗来"));
  });

  it("requests are refreshed if events may have been lost, without cancelling notifications", () => {
    const refreshRequests = vi.fn();
    const page = { refreshRequests, onRequestsChangedOnServer: () => (reloads += 1), showTodoCount() {} };
    setMainPage(page as never);
    // The spy must be in place before the controller is made, because the constructor adds the
    // listener.
    const regist = vi.spyOn(models().getServerEventMgr(), "addLostEventsListener");
    new CTodoTaskCtl();
    regist.mock.calls[0]![0]();
    // A reload through `onRequestsChangedOnServer` would make the second number 1.
    expect([refreshRequests.mock.calls.length, reloads]).toEqual([1, 0]);
  });

  it("a to-do opens the view of its type", () => {
    const opened: string[] = [];
    workflow.openRequest = (id) => opened.push(id);
    workflow.registerRequestTodoType();
    todos.onTodoAddedOnServer(pushed(907));
    // The list knows 907 from the event, but not 1, so just one request is opened.
    for (const stId of ["907", "1"]) todos.openTodo({ stId, stType: 1 });
    expect([opened, todos.typeTitleOf(1), todos.typeTitleOf(99)]).toEqual([
      ["77"],
      "Request and Approval",
      "〈Invalid〉",
    ]);
  });
});

it("OnFinished is called for approved and rejected requests only", async () => {
  const finished = vi.fn();
  moduleHooks.addActionHook(defaultFormId, "OnFinished", finished);
  const people = server.company.people;
  for (const state of [RequestState.approved, RequestState.rejected, RequestState.submitted]) {
    // Relies on the practice data having a request of person 1 in each of these states.
    const [request] = requestStoreOf(server.company).listRequests(people.get(1)!, { nExportFor: 0, nState: state });
    await workflow.reloadRequestAndRunFinishedHook(request!.id, defaultFormId);
  }
  // With the server refusing the request's data, the call must neither throw nor run the hook.
  server.refusedCalls.add("POST /KVB/GEN/WFE/Get");
  await workflow.reloadRequestAndRunFinishedHook("1", defaultFormId);
  expect(finished.mock.calls.map(([value]) => value)).toEqual([{ bIsApprove: true }, { bIsApprove: false }]);
});
