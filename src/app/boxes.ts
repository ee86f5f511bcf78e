/** Every failure reaches the user in one form: the operation, the error's own text, and the detail on demand. */
import { escapeHtml } from "../core/text.ts";
import { hasMainPack, lpk, lpkMarkup, lpkTip } from "./lpk.ts";
import { modelsIfAny } from "./models.ts";
import { IsOnAndroid, isNotFound } from "./page.ts";
import { phone } from "./phone.ts";
import { offerReloadIfOutdated } from "./reload.ts";
import { timeoutErrorId } from "./reply.ts";
import { type BoxButton, screens } from "./screens.ts";
import { loadSettings } from "./settings.ts";

export interface Failure {
  stErrId: string;
  stErrMsg: string;
}

const okButton = (): BoxButton => ({ id: "ok", text: lpk("OK") });

function hidesDetails(): boolean {
  const settings = modelsIfAny()?.GetBrowserMgr();
  return !settings || settings.IsIgnoreUncaughtException();
}

function showErrorBox(markup: string, detail: string | undefined, done?: () => void, title = lpk("Error")): void {
  const shownDetail = detail && !hidesDetails() ? detail : undefined;
  screens.showBox({ title, markup, detail: shownDetail, buttons: [okButton()], done: () => done?.() });
}

/** A failed operation: its language key, the server's error id and the detail. */
export function showFailure(operationKey: string, failure: Failure, done?: () => void): void {
  if (failure.stErrId === timeoutErrorId) {
    // perhaps it has been done: that is no failure
    showErrorBox(lpkMarkup(timeoutErrorId), undefined, done, lpk("Message"));
    return;
  }
  showErrorBox(`${lpkMarkup(operationKey)}<br/>${lpkMarkup(failure.stErrId)}`, failure.stErrMsg, done);
}

/** Matches the errors of a script or style that failed to load: each browser has its own text. */
const loadError =
  /dynamically imported module|Importing a module script failed|valid JavaScript MIME type|Unable to (pre)?load /;

/** An exception in a step that has a name of its own. */
export function showException(operationKey: string, error: unknown, done?: () => void): void {
  void phone()?.mendPage?.();
  const reason = loadError.test(String(error)) ? lpkMarkup("err.network") : escapeHtml(String(error));
  const show = () => showErrorBox(`${lpkMarkup(operationKey)}<br/>${reason}`, undefined, done);
  if (isNotFound(error)) void offerReloadIfOutdated(error, done).then((isOffered) => isOffered || show());
  else show();
}

/**
 * For callers that join the operation, the error and the detail by "<br/>" themselves.
 * Nobody can tell where such a text comes from, so all of it is shown as text.
 */
export function ShowError(title: string, message?: string, fnDone?: () => void): void {
  const parts = (message ?? "").split("<br/>");
  const detail = parts.length === 3 ? parts.pop() : undefined;
  showErrorBox(parts.map(escapeHtml).join("<br/>"), detail, fnDone, title);
}

/** The message may hold markup: escape what does not come from the language pack. */
export function ShowInfo(title: string, message: string, fn?: () => void): void {
  screens.showBox({ title, markup: message, buttons: [okButton()], done: () => fn?.(), dismissed: fn });
}

/** For a secret that is shown once, such as a first password. */
export function showSecret(title: string, text: string, secret: string, done?: () => void): void {
  screens.showBox({ title, markup: escapeHtml(text), secret, buttons: [okButton()], done, dismissed: done });
}

const okAndCancel = (): BoxButton[] => [okButton(), { id: "cancel", text: lpk("Cancel") }];

/** The button that was chosen; none when the user went back, or something else came in place of what it asks about. */
export const askChoice = (
  title: string,
  message: string,
  buttons: BoxButton[],
  isQuestion = true,
): Promise<string | undefined> =>
  new Promise((done) => {
    const dismissed = () => done(undefined);
    screens.showBox({ title, markup: escapeHtml(message), buttons, isQuestion, done, dismissed });
  });

export const askYesNo = async (title: string, message: string): Promise<boolean> =>
  (await askChoice(title, message, okAndCancel())) === "ok";

/** The same for callbacks. */
export async function Confirm(
  title: string,
  message: string,
  fn: (this: unknown, button: string) => void,
  scope?: unknown,
  buttons = okAndCancel(),
): Promise<void> {
  const button = await askChoice(title, message, buttons);
  if (button) fn.call(scope, button);
}

/** Uncaught errors of the page. */
export function GlobalErrorHandler(error: unknown, url?: string, line?: number): void {
  const message = String(error);
  void phone()?.mendPage?.();
  const location = (url ? `url: ${url} ` : "") + (line ? `line: ${line}` : "");
  screens.loadMask.EnsureHide();
  // shown even if the user's settings hide uncaught errors: trying again often helps
  if (loadError.test(message) && hasMainPack()) {
    showException("Unable to accomplish the specified operation", error);
    return;
  }
  if (modelsIfAny()?.GetBrowserMgr().IsIgnoreUncaughtException()) return;
  if (!hasMainPack()) {
    screens.alert(location ? `${location}\n${message}` : message);
    return;
  }
  const shown = `${lpkMarkup("err.uncaught_exception")}<br/>${escapeHtml(location || message)}`;
  showErrorBox(shown, location ? message : undefined);
}

/** Whoever loads scripts may take their errors and tell them in its own way. */
export const pageErrors = { take: (_event: ErrorEvent): boolean => false };

export function installErrorHandler(): void {
  window.addEventListener("error", (event) => {
    event.preventDefault();
    // so a browser tells that elements get their last size in the next frame: that is no error
    if (event.message.startsWith("ResizeObserver loop")) return;
    if (pageErrors.take(event)) return;
    GlobalErrorHandler(event.message, event.filename, event.lineno);
  });
  window.addEventListener("unhandledrejection", (event) => {
    event.preventDefault();
    GlobalErrorHandler(event.reason);
  });
}

/** Work that only the desktop client can do. */
export const ShowToPcProcess = (): void =>
  ShowInfo(lpk("Message"), lpkMarkup("Please login the desktop version to continue"));

export const ShowNetError = (): void => showErrorBox(lpkMarkup("err.network"), undefined);

export async function ShowAppDownloadTips(): Promise<void> {
  const key = "dlg.upgrade_app_to_use_new_feature";
  if (!(await askYesNo(lpk(key), lpkTip(key)))) return;
  const { androidStore, appleStore } = await loadSettings();
  const store = IsOnAndroid() ? androidStore : appleStore;
  const { openAddress } = phone() ?? {};
  if (openAddress) openAddress(store);
  else window.open(store, "_system");
}

export async function MakeSureNeedSaveConfirm(options: {
  bRevision?: boolean;
  bNotConfirm?: boolean;
  fnYesCb?: () => void;
  fnNoCb?: () => void;
  iFnScope?: unknown;
}): Promise<void> {
  const { bRevision, bNotConfirm, fnYesCb, fnNoCb, iFnScope } = options;
  if (bNotConfirm) {
    fnYesCb?.call(iFnScope);
    return;
  }
  const key = bRevision ? "msg.revision_changed_save" : "msg.save_changed_confirm";
  const buttons = [
    { id: "stay", text: lpk("mob.Keep editing") },
    { id: "ok", text: lpk("Save") },
    { id: "cancel", text: lpk("Don't save") },
  ];
  const answer = await askChoice(lpk(key), lpkTip(key), buttons);
  if (answer === "ok") fnYesCb?.call(iFnScope);
  else if (answer === "cancel") fnNoCb?.call(iFnScope);
}
