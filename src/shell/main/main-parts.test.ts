// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { computed } from "vue";
import { delayNextResponse, type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { showFailure } from "../../app/boxes.ts";
import { type MainListItem, RegistInitMainViewCb, RegistMainNavListClickCb } from "../../app/context.ts";
import { workInFlight } from "../../app/in-flight.ts";
import { setMainPage } from "../../app/main-page.ts";
import { models, setModels } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { type Phone, setPhone } from "../../app/phone.ts";
import { registerAndRestoreInput, saveUnsavedInput } from "../../app/unsaved-input.ts";
import { RegistUserDetailTopBtn } from "../../app/user-buttons.ts";
import { CConfig } from "../../core/config.ts";
import { CModelMgr } from "../../model/model-mgr.ts";
import { hasSavedLogin, saveLogin } from "../../net/saved-login.ts";
import { setTransport } from "../../net/transport.ts";
import { layers } from "../../ui/layers.ts";
import { openWhenLoaded } from "../../ui/lazy-view.ts";
import { showMessageBox } from "../../ui/message-boxes.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { addWorkflowManagers } from "../../workflow/model/workflow-models.ts";
import { reconnectAfterSleep, reloadOnTimeZoneChange } from "./after-sleep.ts";
import type { Controllers } from "./controllers.ts";
import { MainApp } from "./main-app.ts";
import { collectModuleRows, MainPanel } from "./main-list.ts";
import { UserDetailPanel } from "./user-detail.ts";

/**
 * Runs the main page's parts in jsdom against a server in the same process. The parts reach their
 * models, phone, transport and main page through global setters, so the tests swap these instead
 * of passing them in, and a new server and model manager replace the old ones before each test.
 * Timing is tested by holding back responses or by fake timers, which the tests that use them
 * switch back to real ones at the end.
 */
const [employee, manager] = [1, 2];
const showMainList = vi.fn();
let server: InProcessServer;

// The order matters: the server must know its user, and the new model manager must be set, before
// `models()` loads the user and then the lists.
beforeEach(async () => {
  server = startInProcessServer([]);
  server.userId = employee;
  setModels(new CModelMgr());
  await models().getLoggedInUserMgr().loadLoggedInUser();
  await models().BatchRetriveList();
  showMainList.mockClear();
  // The stub has just this one method, so a test whose code calls another method of the main page
  // must set its own stub.
  setMainPage({ showMainList } as never);
});

describe("the main list", () => {
  it("greets the user by name, even if the company's lists have failed to load at first", async () => {
    const mgr = new CModelMgr();
    setModels(mgr);
    await mgr.getLoggedInUserMgr().loadLoggedInUser();
    server.refusedCalls.add("GET /KVB/LCore/BatchRetriveList");
    await mgr.BatchRetriveList();
    // From here on the server answers again, but the test itself doesn't ask for the lists a
    // second time. The name must arrive through a load that the models start, and the computed
    // greeting must notice it.
    server.refusedCalls.clear();
    const panel = new MainPanel({});
    const shown = computed(() => panel.greeting);
    expect(shown.value).not.toContain("林悦");
    await vi.waitFor(() => expect(shown.value).toContain("林悦"));
  });

  it("has the rows that the user may open, sorted by their order number; a broken module affects only its own row", () => {
    // The default right is that of the built-in row for requests, which this user may open. "#no."
    // is a right that the user lacks, so the row "secret" must be filtered out.
    const row = (id: string, order: number, right = "#req_apv."): MainListItem => [id, id, "", order, "", right];
    // "same" shares the order number 2000 with the built-in row for requests. `fillRows` puts
    // module rows first and the sort is stable, so "same" must end up directly before that row.
    RegistInitMainViewCb(({ ggstMainListData }) => ggstMainListData.push(row("late", 9000), row("same", 2000)));
    RegistInitMainViewCb(() => {
      throw new Error("broken");
    });
    RegistInitMainViewCb(({ ggstMainListData }) => ggstMainListData.push(row("first", 1), row("secret", 2, "#no.")));
    // Fake timers must be on before the rows are collected: `runSafely` throws the module's error
    // again from a timer, and it would otherwise escape as an uncaught error. `runAllTimers` below
    // catches it at a known place.
    vi.useFakeTimers();
    const own = vi.fn();
    const panel = new MainPanel({ idListRequestAndApproval: own });
    panel.fillRows(collectModuleRows());
    expect(panel.state.rows.map(([id]) => id)).toEqual([
      "first",
      "idListIMsgItem",
      "same",
      "idListRequestAndApproval",
      "late",
    ]);
    expect(() => vi.runAllTimers()).toThrow("broken");
    vi.useRealTimers();

    const taps = [vi.fn(), vi.fn()];
    for (const tap of taps) RegistMainNavListClickCb(tap);
    panel.handleTap("idListRequestAndApproval");
    panel.handleTap("late");
    // A row with its own handler doesn't reach the modules' callbacks, so both of them see only
    // "late".
    expect([own.mock.calls.length, ...taps.map(({ mock }) => mock.calls)]).toEqual([1, [["late"]], [["late"]]]);
  });
});

describe("logging out", () => {
  const logout = "POST /KVB/Auth/Logout";
  const savedTexts = new Map<string, string>();
  const goToLogin = vi.fn();
  // 100 ms lets promises and short timers proceed, but stays far below the limits of 5000 ms for
  // pending requests and 2000 ms for the clean-up.
  const soon = () => vi.advanceTimersByTimeAsync(100);

  beforeEach(async () => {
    vi.useFakeTimers();
    savedTexts.clear();
    goToLogin.mockClear();
    const readSavedText = async (name: string) => savedTexts.get(name) ?? "";
    // `Map.set` returns the map, so this resolves to true, which reports a successful write.
    const writeSavedText = async (name: string, text: string) => Boolean(savedTexts.set(name, text));
    // The phone must be set before anything is saved, because the tests later search `savedTexts`
    // for the unsaved message "said".
    setPhone({
      readSavedText,
      writeSavedText,
      writeLocal: writeSavedText,
      writeSecret: writeSavedText,
    } as unknown as Phone);
    await saveLogin({ user: "kim", digest: "x" }, "ab12");
    registerAndRestoreInput("message", () => ({ texts: { 2: "said" } }));
    saveUnsavedInput(employee);
    vi.spyOn(pageUi, "goToLogin").mockImplementation(goToLogin);
    // The first box is the question whether to log out, and it is answered with "ok" at once.
    // Later boxes, such as the one for a failed save, open for real.
    vi.spyOn(pageUi, "showBox")
      .mockImplementation(showMessageBox)
      .mockImplementationOnce(({ done }) => done?.("ok"));
  });
  afterEach(() => {
    vi.useRealTimers();
    setPhone(null);
    vi.restoreAllMocks();
  });

  type Held = ReturnType<typeof delayNextResponse>;
  // Each entry is one way to end the wait in `logOut`. For the timeout, 100 ms have passed in
  // `soon()` before 5000 more are added, so the limit of 5000 ms is surely exceeded.
  it.each<[string, (reply: Held) => void]>([
    ["it has succeeded", (reply) => reply.send()],
    [
      "it has failed",
      (reply) => {
        // The save counts as failed if its reply is lost, so `showFailure` then opens a box while
        // the user is being logged out.
        server.lostCalls.add("PUT /KVB/LCore/Settings/Set");
        reply.send();
      },
    ],
    ["five seconds are over", () => vi.advanceTimersByTime(5000)],
    ["the user presses back", () => layers.closeTop()],
    ["the page is closed", () => window.dispatchEvent(new Event("pagehide"))],
    ["the page is hidden", () => document.dispatchEvent(new Event("visibilitychange", { bubbles: true }))],
  ])("waits for a pending request until %s", async (_, end) => {
    const reply = delayNextResponse(server);
    const saving = models().getUserSettingsMgr().saveUserSettings("CUST");
    void saving.then((saved) => saved.bOk || showFailure("Not saved", saved));
    // Logging out must start while the save is pending: the server has handled it, but its
    // response is held back.
    await reply.whenHandled;
    void new MainPanel({}).logOut();
    await soon();
    // the saved login is removed at once, because the user may close the app at any time
    expect([server.calls.includes(logout), await hasSavedLogin()]).toEqual([false, false]);
    end(reply);
    await soon();
    expect(server.calls.at(-1)).toBe(logout);
    expect([...savedTexts.values()].join()).not.toContain("said");
    await vi.advanceTimersByTimeAsync(2000);
    // The listeners of `logOut` are still registered, so this event calls `leaveOnce` again. The
    // counts of 1 show that the session isn't ended twice.
    window.dispatchEvent(new Event("pagehide"));
    expect([goToLogin.mock.calls.length, server.calls.filter((call) => call === logout).length]).toEqual([1, 1]);
    // In the cases that didn't end with a reply, the save is still pending. It has to settle
    // before the next test starts.
    reply.send();
    await saving;
  });

  it("doesn't wait for requests that only read", async () => {
    const reply = delayNextResponse(server);
    const reading = models().GetUserMgr().loadUser(manager);
    await reply.whenHandled;
    void new MainPanel({}).logOut();
    await soon();
    // The response is still held back here, so the logout request can only have been sent without
    // waiting for it.
    expect(server.calls.at(-1)).toBe(logout);
    reply.send();
    await reading;
  });
});

it("a tap uses lists of requests that are still loading; a pushed event loads them again", async () => {
  server = startInProcessServer([createWorkflowRoutes]);
  server.userId = employee;
  setModels(addWorkflowManagers(new CModelMgr()));
  await models().getLoggedInUserMgr().loadLoggedInUser();
  // The constructor of `MainApp` uses only the workflow controller; the one for users is needed
  // only when a user card is shown.
  const app = new MainApp({ workflow: new CWorkflowCtl() } as Controllers);
  let respond = () => {};
  const canRespond = new Promise<void>((resolve) => {
    respond = resolve;
  });
  // All calls share one promise, so a single `respond()` releases every held response, and later
  // ones aren't delayed.
  const holdBack = vi.fn(() => canRespond);
  server.delayResponse = holdBack;
  app.loadRequestLists();
  await vi.waitFor(() => expect(holdBack).toHaveBeenCalledTimes(2));
  const requests = requestStoreOf(server.company);
  const { id } = requests.addSampleRequest({
    scheme: requests.schemes[0]!,
    applicantId: employee,
    state: RequestState.submitted,
    daysAgo: 0,
  });
  // The panel doesn't exist yet, so showing it is postponed until `loadRequestsPanel` has created
  // it and reports that loading has finished.
  app.openRequestLists();
  await app.loadRequestsPanel();
  // Still two calls: the tap invalidates only lists that have finished loading, and these two are
  // still under way.
  expect(holdBack).toHaveBeenCalledTimes(2);
  // The panel exists by now, so the event goes to it and not to `refreshRequests`. The new request
  // was added after the first two calls, so the lists must be loaded again to show it.
  app.onRequestsChangedOnServer();
  respond();
  await vi.waitFor(() => expect(app.pnlWorkFlow!.requestLists.requests.rows[0]!.IdDisplayValue).toBe(id));
});

it("a view opens only if the user still waits for it; a failure shows an error", async () => {
  const showBox = vi.spyOn(pageUi, "showBox").mockReturnValue();
  const open = vi.fn();
  // Not awaited, so that the next call starts before this one can open its view. The later call
  // wins, and `open` never gets "settings".
  const late = openWhenLoaded(Promise.resolve("settings"), open);
  await openWhenLoaded(Promise.resolve("requests"), open);
  await late;
  await openWhenLoaded(Promise.reject(new Error("Unable to preload CSS for /settings.css")), open);
  expect(open.mock.calls).toEqual([["requests"]]);
  expect(showBox.mock.calls[0]![0].markup).toBe("Unable to accomplish the specified operation<br/>err.network");
  showBox.mockRestore();
});

describe("the user card", () => {
  it("has additional parts only for the logged-in user, and opens an urgent one first", () => {
    const handler = vi.fn();
    const panel = new UserDetailPanel();
    // modules register their parts after the card was created
    RegistUserDetailTopBtn({ nTag: 2, text: "Todo", component: {}, isUrgent: () => true });
    RegistUserDetailTopBtn({ nTag: 1, text: "Elsewhere", handler });
    panel.showUser({});
    expect([panel.isOwnCard, panel.state.shownTabName]).toEqual([true, "Todo"]);
    panel.chooseTab("Elsewhere");
    // A part with a `handler` only runs it; the tab shown before stays.
    expect([handler.mock.calls.length, panel.state.shownTabName]).toEqual([1, "Todo"]);
    panel.showUser({ nUserId: manager, bShowSendMsgBtn: true });
    expect([panel.isOwnCard, panel.state.shownTabName, panel.state.canSendMessage]).toEqual([false, "card", true]);
    expect(panel.cardTexts.name).toBe(models().GetUserMgr().GetUserNameById(manager, { bWithAlias: true }));
    // No user has this id, so the card must show placeholders instead of failing.
    panel.showUser({ nUserId: 99999 });
    expect(panel.cardTexts).toMatchObject({ department: "<None>", site: "<None>" });
  });

  it("doesn't show the user's new portrait on the card of another user that is open by then", () => {
    const showPortrait = vi.fn();
    // Replaces the stub from `beforeEach`, which has no `showPortrait`.
    setMainPage({ showMainList, showPortrait } as never);
    const panel = new UserDetailPanel();
    panel.showUser({ nUserId: manager });
    const tree = new CConfig();
    tree.WriteQWord("", "ID", "77");
    // Calls the upload's callback directly, as if the server had stored the picture under the id
    // 77. The main list gets the new address, while the manager's card keeps its empty picture.
    panel.portraitUpload.options.sent!({ success: true, result: tree.toCsv() }, "");
    expect([panel.state.picture, showPortrait.mock.calls]).toEqual(["", [[expect.stringContaining("=77")]]]);
  });

  it("calls `fnBack` for the first step back, and opens the main list for the next one", () => {
    const panel = new UserDetailPanel();
    const fnBack = vi.fn();
    panel.showUser({ nUserId: manager, fnBack });
    panel.GoBack();
    panel.GoBack();
    expect([fnBack.mock.calls.length, showMainList.mock.calls.length]).toEqual([1, 1]);
  });
});

it("reconnects the long poll after 90 minutes in the background, not before", () => {
  vi.useFakeTimers();
  const reconnect = vi.fn();
  const state = vi.spyOn(document, "visibilityState", "get");
  // The state must change before the event is sent, because listeners read it while they handle
  // the event.
  const setVisibility = (to: "hidden" | "visible") => {
    state.mockReturnValue(to);
    document.dispatchEvent(new Event("visibilitychange"));
  };
  reconnectAfterSleep(reconnect);
  // Tests both sides of the limit: 89 minutes give no call, and exactly 90 are already enough.
  for (const minutes of [89, 90]) {
    setVisibility("hidden");
    vi.advanceTimersByTime(minutes * 60_000);
    setVisibility("visible");
    expect(reconnect.mock.calls.length).toBe(minutes === 90 ? 1 : 0);
  }
  vi.useRealTimers();
});

it("reloads the page after a time zone change, but not while the open view can't be restored", async () => {
  vi.useFakeTimers();
  const reload = vi.fn();
  vi.stubGlobal("location", { reload, origin: "http://localhost" });
  let timeZone = "Asia/Shanghai";
  // `timeZone` is read anew at each call, so assigning the variable later acts like a change of
  // the device's setting.
  vi.stubGlobal("Intl", { DateTimeFormat: () => ({ resolvedOptions: () => ({ timeZone }) }) });
  setTransport(async () => ({ status: 200, text: "", header: () => null }));
  let canRestore = true;
  void reloadOnTimeZoneChange(() => canRestore);
  // Pending work blocks the reload for the first 5000 ms. At 3000 ms the view becomes impossible
  // to restore, which takes over as the reason until 8000 ms. Only then is nothing in the way, and
  // the reload must follow within 2000 ms.
  void workInFlight.add(new Promise((resolve) => setTimeout(resolve, 5000)));
  timeZone = "Asia/Kathmandu";
  await vi.advanceTimersByTimeAsync(3000);
  canRestore = false;
  await vi.advanceTimersByTimeAsync(5000);
  expect(reload).not.toHaveBeenCalled();
  canRestore = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect(reload).toHaveBeenCalled();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
