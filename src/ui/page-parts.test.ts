// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { h } from "vue";
import {
  askYesNo,
  GlobalErrorHandler,
  installErrorHandler,
  ShowError,
  ShowInfo,
  showException,
  showFailure,
  showSecret,
} from "../app/boxes.ts";
import { setLanguagePack } from "../app/lpk.ts";
import { setModels } from "../app/models.ts";
import { pageUi } from "../app/page-ui.ts";
import { CLangPack } from "../core/lang-pack.ts";
import { CContainerStatus } from "./container-status.ts";
import { showOrMergeBrowserBox } from "./fallback-box.ts";
import { layers } from "./layers.ts";
import { CLoadMask } from "./load-mask.ts";
import { makeVueApp } from "./make-app.ts";
import { showMessageBox } from "./message-boxes.ts";
import { goBack } from "./page-nav.ts";

// Checks what the user sees while the page works or fails: the load mask, taps on views that are
// still loading, and message boxes with their fallback in the browser's own boxes. A fake clock
// drives the delays, so a case decides exactly when a timer fires. `pageUi`, `layers` and the
// document are shared by the cases, which put their own functions into `pageUi` and, for message
// boxes, close what is still open afterwards.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

describe("the load mask", () => {
  const make = () => {
    const mask = new CLoadMask();
    const isShown = () => mask.domLoadingWrap.classList.contains("shown");
    return { mask, isShown };
  };

  it("doesn't show for short operations, and stays between the requests of a long one", () => {
    const { mask, isShown } = make();
    mask.Show();
    // One millisecond short of the 200 ms after which the mask shows. The 1000 ms after `Hide`
    // prove that the pending display was dropped and not just late.
    vi.advanceTimersByTime(199);
    mask.Hide();
    vi.advanceTimersByTime(1000);
    expect(isShown()).toBe(false);
    mask.Show();
    vi.advanceTimersByTime(200);
    expect(isShown()).toBe(true);
    mask.Hide();
    // A hidden mask lingers, so a `Show` 299 ms after `Hide` finds it still there and keeps it.
    // Without this, it would flicker between the requests of one operation.
    vi.advanceTimersByTime(299);
    mask.Show();
    vi.advanceTimersByTime(1000);
    expect(isShown()).toBe(true);
  });

  it("hides at once on forceHide, whatever is still running", () => {
    const { mask, isShown } = make();
    // Three shows without a single `Hide`: `forceHide` must bring the count from 3 to 0 by itself,
    // and no timer may bring the mask back.
    for (let count = 0; count < 3; count += 1) mask.ShowWithoutDelay();
    expect(isShown()).toBe(true);
    mask.forceHide();
    vi.advanceTimersByTime(300);
    expect([isShown(), mask.pendingShowCallCount]).toEqual([false, 0]);
  });

  it("still works when callers hide it after forceHide", () => {
    const { mask, isShown } = make();
    for (let count = 0; count < 2; count += 1) mask.Show();
    mask.forceHide();
    // The two operations end after `forceHide` has already cleared their count. If these calls
    // took it to -2, the next show would only raise it to -1 and its own `Hide` would no longer
    // match.
    mask.Hide();
    mask.Hide();
    mask.ShowWithoutDelay();
    expect(isShown()).toBe(true);
    mask.Hide();
    vi.advanceTimersByTime(300);
    expect([isShown(), mask.pendingShowCallCount]).toEqual([false, 0]);
  });

  it("stays for a new request when the response to a cancelled one arrives", () => {
    const { mask, isShown } = make();
    // Two empty objects are different keys, because they are compared by identity. `Hide(older)`
    // comes after `forceHide` has dropped that request, so it must not use up the show of `newer`.
    const [older, newer] = [{}, {}];
    mask.Show(older);
    mask.forceHide();
    mask.Show(newer);
    mask.Hide(older);
    vi.advanceTimersByTime(1000);
    expect(isShown()).toBe(true);
    mask.Hide(newer);
    vi.advanceTimersByTime(300);
    expect([isShown(), mask.pendingShowCallCount]).toEqual([false, 0]);
  });
});

describe("a tap on a view that is still loading", () => {
  it("shows the load mask until the view has loaded, or an error if it can't be loaded", async () => {
    let holders = 0;
    // `holders` is the number of shows not yet matched by a hide, so it must be 0 again at the
    // end, after success and after failure.
    pageUi.loadMask = { Show: () => (holders += 1), Hide: () => (holders -= 1), forceHide() {} };
    const [good, bad] = [new CContainerStatus(), new CContainerStatus()];
    const calls: string[] = [];
    good.runWhenLoaded(() => calls.push("first"));
    // A second tap while the same view is still loading adds nothing: "second" never appears in
    // the calls, and the mask is held once, not twice.
    good.runWhenLoaded(() => calls.push("second"));
    await vi.runAllTimersAsync();
    expect([holders, calls]).toEqual([1, []]);
    good.finishLoading();
    good.runWhenLoaded(() => calls.push("later"));
    bad.runWhenLoaded(() => calls.push("never"));
    pageUi.showBox = () => void calls.push("failed");
    bad.markAsFailed("no view");
    // Two taps on `bad`, one before and one after the failure, give two error boxes and run
    // neither callback.
    bad.runWhenLoaded(() => calls.push("never"));
    await vi.runAllTimersAsync();
    expect([holders, calls]).toEqual([0, ["first", "later", "failed", "failed"]]);
  });

  it("follows the status that third-party code sets", () => {
    const status = new CContainerStatus();
    const open = vi.fn();
    // Third-party code writes the number directly, so the methods must follow it: 2 is completed,
    // 1 is waiting, and 0 is neither.
    const seen = [2, 0, 1].map((state) => {
      status.nCurStatus = state;
      return [status.nCurStatus, status.IsCompleted(), status.IsWaiting()];
    });
    expect(seen).toEqual([
      [2, true, false],
      [0, false, false],
      [1, false, true],
    ]);
    status.nCurStatus = 0;
    status.runWhenLoaded(open);
    // Setting the number must itself start the waiting callback. No timer or promise runs before
    // the check, so `open` has to be called within this assignment.
    status.nCurStatus = 2;
    expect(open).toHaveBeenCalledOnce();
  });

  it("opens a view that has loaded after a failure, without a further retry", () => {
    const status = new CContainerStatus();
    const calls: string[] = [];
    // The retry belongs to the failure. Once `finishLoading` has run, a tap goes straight to its
    // own callback, so "retry" must not appear.
    status.markAsFailed("no view", () => calls.push("retry"));
    status.finishLoading();
    status.runWhenLoaded(() => calls.push("open"));
    expect(calls).toEqual(["open"]);
  });

  it("is replaced by a later tap on the same view if the user has gone back before", async () => {
    const mask = new CLoadMask();
    pageUi.loadMask = mask;
    const status = new CContainerStatus();
    const calls: string[] = [];
    status.runWhenLoaded(() => calls.push("list"));
    // Going back cancels the first tap, which makes room for another callback on the same status.
    // Without this step the second tap would be ignored, as in the case with "first" and "second".
    goBack();
    status.runWhenLoaded(() => calls.push("one of its records"));
    // 1 and not 2, because the cancelled tap has given up its hold on the mask.
    expect(mask.pendingShowCallCount).toBe(1);
    status.finishLoading();
    await vi.runAllTimersAsync();
    expect([calls, mask.pendingShowCallCount]).toEqual([["one of its records"], 0]);
  });

  // Only one navigation can be pending across all views. `slow` finishes loading too, but its
  // callback was dropped when `quick` was tapped.
  it("is cancelled by a tap on another view", () => {
    const [slow, quick] = [new CContainerStatus(), new CContainerStatus()];
    const calls: string[] = [];
    slow.runWhenLoaded(() => calls.push("slow"));
    quick.runWhenLoaded(() => calls.push("quick"));
    quick.finishLoading();
    slow.finishLoading();
    expect(calls).toEqual(["quick"]);
  });
});

describe("a message box whose script can't be loaded", () => {
  it("is replaced by the browser's own box, with the text of its markup", () => {
    // A box without buttons uses `alert` and reports "ok". With two buttons it uses `confirm`,
    // whose `false` becomes "cancel".
    const [alert, confirm, done] = [vi.fn(), vi.fn(() => false), vi.fn()];
    vi.stubGlobal("confirm", confirm);
    pageUi.alert = alert;
    const box = { title: "Error", markup: "No&nbsp;network<br/>&lt;b&gt;", done };
    showOrMergeBrowserBox(box);
    const two = [
      { id: "ok", text: "OK" },
      { id: "cancel", text: "Cancel" },
    ];
    showOrMergeBrowserBox({ ...box, buttons: two });
    // The browser's boxes open from a timer, so `confirm` must stay stubbed until the timers have
    // run.
    vi.runAllTimers();
    vi.unstubAllGlobals();
    // The browser's boxes show plain text: `<br/>` becomes a line break and the entities become
    // their characters, here a no-break space and a literal `<b>`.
    const text = ["Error\nNo\u00a0network\n<b>"];
    expect([alert.mock.calls, confirm.mock.calls, done.mock.calls]).toEqual([[text], [text], [["ok"], ["cancel"]]]);
  });
});

describe("message boxes", () => {
  // If a box parsed this text as markup, an `img` element would appear. The cases count those
  // elements and compare the visible text with the literal string.
  const hostile = "<img src=x onerror=alert(1)>";
  const shown = () => document.querySelector(".message-box")!;
  const buttons = () => [...shown().querySelectorAll("button")];
  const isBoxOpen = () => layers.isOpen("ShowError");
  let ignores: boolean;

  beforeEach(() => {
    ignores = false;
    pageUi.showBox = showMessageBox;
    // The function reads `ignores` when it is called, so a case can change the setting after this
    // setup.
    setModels({ getUserSettingsMgr: () => ({ IsIgnoreUncaughtException: () => ignores }) } as never);
    setLanguagePack(
      new CLangPack({ "err.a": { Title: ["Not&nbsp;allowed"] }, "err.uncaught_exception": { Title: ["Uncaught"] } }),
    );
  });
  afterEach(() => {
    // Several boxes can be open at once. One left behind would be the first `.message-box` that
    // the next case finds.
    while (isBoxOpen()) layers.closeTop();
  });

  it("show only texts of the language pack as markup, and details after a tap", async () => {
    showFailure("err.a", { stErrId: hostile, stErrMsg: `a<br/>${hostile}` });
    // The pack's `&nbsp;` has become a no-break space, so that text was parsed, while the error id
    // appears letter by letter.
    expect(shown().querySelector(".preWrap")!.textContent).toBe(`Not\u00a0allowed${hostile}`);
    expect(shown().textContent).not.toContain("a<br/>");
    buttons()[0]!.click();
    await vi.runAllTimersAsync();
    expect(shown().querySelector(".cust-err-msg-detail-w")!.textContent).toBe(`a<br/>${hostile}`);
    expect([shown().querySelectorAll("img").length, buttons().length]).toEqual([0, 1]);
  });

  // Only the message with exactly three lines has its last one held back, behind a second button.
  // With two or four lines everything shows at once. `textContent` leaves out line breaks, so "1",
  // "2" and "4" run together.
  it.each([
    [`one<br/>${hostile}<br/>three`, `one${hostile}`, 2],
    [`one<br/>${hostile}`, `one${hostile}`, 1],
    [`1<br/>2<br/>${hostile}<br/>4`, `12${hostile}4`, 1],
  ])("show the last of three lines as details: %s", (message, text, buttonCount) => {
    ShowError("Error", message);
    expect(shown().querySelector(".preWrap")!.textContent).toBe(text);
    expect([shown().querySelectorAll("img").length, buttons().length]).toEqual([0, buttonCount]);
  });

  it("show a secret only after a tap, and remove it from the page when they close", async () => {
    showSecret("", "Initial password:", hostile);
    expect(shown().textContent).not.toContain(hostile);
    buttons()[0]!.click();
    await vi.runAllTimersAsync();
    expect([shown().querySelector(".secret")!.textContent, shown().querySelector("img")]).toEqual([hostile, null]);
    layers.closeTop();
    // Searches for a part without angle brackets, because `innerHTML` escapes those in text and
    // the whole string would never match.
    expect(document.body.innerHTML).not.toContain("onerror");
  });

  it("don't show if the user has turned off error reports, but the load mask is hidden", () => {
    ignores = true;
    const forceHide = vi.fn();
    pageUi.loadMask = { Show() {}, Hide() {}, forceHide };
    GlobalErrorHandler("x is not defined", "main.js", 3);
    expect([isBoxOpen(), forceHide.mock.calls.length]).toEqual([false, 1]);
    // A reported failure still opens a box despite the setting, but with a single button although
    // there is a detail text.
    showFailure("err.a", { stErrId: "", stErrMsg: "detail" });
    expect(buttons().length).toBe(1);
  });

  it("show the page's errors, but not the browser's harmless warnings", () => {
    installErrorHandler();
    const raise = (message: string) => window.dispatchEvent(new ErrorEvent("error", { message }));
    raise("ResizeObserver loop completed with undelivered notifications.");
    expect(isBoxOpen()).toBe(false);
    raise("x is not defined");
    expect(isBoxOpen()).toBe(true);
  });

  it("show errors in Vue event handlers, which Vue itself only writes to the console", () => {
    const onClick = () => {
      throw new Error("broken tap");
    };
    const element = document.createElement("div");
    makeVueApp({ render: () => h("button", { onClick }) }).mount(element);
    element.querySelector("button")!.click();
    // The click itself doesn't throw. The error is thrown again from a timer, outside Vue's
    // handling, where the browser reports it like any uncaught error.
    expect(() => vi.runAllTimers()).toThrow("broken tap");
  });

  it("show the same message once, and then call all callbacks", () => {
    const read = [vi.fn(), vi.fn()];
    for (const one of read) ShowInfo("Title", "text", one);
    ShowInfo("Title", "another text");
    expect(document.querySelectorAll(".message-box").length).toBe(2);
    // The first box stands for both equal messages, so closing it must call both callbacks, each
    // once.
    buttons()[0]!.click();
    expect(read.map((one) => one.mock.calls.length)).toEqual([1, 1]);
  });

  it("merge the errors of a lost connection, and so does the browser's own box", async () => {
    const lostScript = new TypeError("Failed to fetch dynamically imported module: /a.js");
    const fail = () => {
      // "Lists" fails twice but is named once. The failed import counts as a lost connection too,
      // so "Views" joins the same box, while `err.other` gets its own.
      for (const key of ["Lists", "Lists", "Messages"]) showFailure(key, { stErrId: "err.network", stErrMsg: "" });
      showException("Views", lostScript);
      showFailure("Lists", { stErrId: "err.other", stErrMsg: "" });
    };
    fail();
    const boxes = [...document.querySelectorAll(".message-box .preWrap span")];
    // The elements were collected before Vue had rendered the merged text, so `innerHTML` is read
    // only after this.
    await vi.runAllTimersAsync();
    expect(boxes.map(({ innerHTML }) => innerHTML)).toEqual([
      "Lists<br>Messages<br>Views<br>err.network",
      "Lists<br>err.other",
    ]);
    const alert = vi.fn();
    Object.assign(pageUi, { showBox: showOrMergeBrowserBox, alert });
    fail();
    vi.runAllTimers();
    expect(alert.mock.calls).toEqual([["Error\nLists\nMessages\nViews\nerr.network"], ["Error\nLists\nerr.other"]]);
  });

  it("count as cancelled or read when the back button closes them", async () => {
    const read = vi.fn();
    ShowInfo("Title", "text", read);
    // Closing with "back" must still call the callback, and must settle the question's promise
    // with `false`; otherwise code that waits for either would hang.
    layers.closeTop();
    expect(read).toHaveBeenCalledOnce();
    const answer = askYesNo("Title", "Sure?");
    layers.closeTop();
    expect(await answer).toBe(false);
  });
});
