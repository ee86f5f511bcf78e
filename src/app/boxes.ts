/** Message boxes: for failures, questions and information. */
import { escapeHtml } from "../core/text.ts";
import { hasLanguagePack, lpk, lpkMarkup, lpkTip } from "./lpk.ts";
import { modelsOrNull } from "./models.ts";
import { IsOnAndroid, isNotFound } from "./page.ts";
import { type BoxButton, pageUi } from "./page-ui.ts";
import { phone } from "./phone.ts";
import { offerReloadIfOutdated } from "./reload.ts";
import { timeoutErrorId } from "./reply.ts";
import { loadSettings } from "./settings.ts";

export interface Failure {
  stErrId: string;
  stErrMsg: string;
}

const makeOkButton = (): BoxButton => ({ id: "ok", text: lpk("OK") });

function shouldHideErrorDetails(): boolean {
  const userSettingsMgr = modelsOrNull()?.getUserSettingsMgr();
  return !userSettingsMgr || userSettingsMgr.IsIgnoreUncaughtException();
}

function showErrorBox(markup: string, detail: string | undefined, done?: () => void, title = lpk("Error")): void {
  const visibleDetail = detail && !shouldHideErrorDetails() ? detail : undefined;
  pageUi.showBox({ title, markup, detail: visibleDetail, buttons: [makeOkButton()], done: () => done?.() });
}

/** Shows which operation has failed, the text of the server's error id, and its message as detail. */
export function showFailure(operationKey: string, failure: Failure, done?: () => void): void {
  if (failure.stErrId === timeoutErrorId) {
    // the server may have done the work, so this isn't shown as an error
    showErrorBox(lpkMarkup(timeoutErrorId), undefined, done, lpk("Message"));
    return;
  }
  showErrorBox(`${lpkMarkup(operationKey)}<br/>${lpkMarkup(failure.stErrId)}`, failure.stErrMsg, done);
}

/** Matches the browsers' error texts for a script or style that failed to load. */
const loadErrorPattern =
  /dynamically imported module|Importing a module script failed|valid JavaScript MIME type|Unable to (pre)?load /;

/** Shows which operation has thrown `error`. */
export function showException(operationKey: string, error: unknown, done?: () => void): void {
  void phone()?.repairPage?.();
  const reasonMarkup = loadErrorPattern.test(String(error)) ? lpkMarkup("err.network") : escapeHtml(String(error));
  const showError = () => showErrorBox(`${lpkMarkup(operationKey)}<br/>${reasonMarkup}`, undefined, done);
  if (isNotFound(error)) void offerReloadIfOutdated(error, done).then((isOffered) => isOffered || showError());
  else showError();
}

/**
 * `message` may consist of operation, error and detail, joined by "<br/>". It may contain text from any source, so all
 * other markup is escaped.
 */
export function ShowError(title: string, message?: string, fnDone?: () => void): void {
  const messageParts = (message ?? "").split("<br/>");
  const detail = messageParts.length === 3 ? messageParts.pop() : undefined;
  showErrorBox(messageParts.map(escapeHtml).join("<br/>"), detail, fnDone, title);
}

/** `message` is markup: escape everything that doesn't come from the language pack. */
export function ShowInfo(title: string, message: string, fn?: () => void): void {
  pageUi.showBox({ title, markup: message, buttons: [makeOkButton()], done: () => fn?.(), dismissed: fn });
}

/** Shows a secret, such as an initial password. It is hidden until the user taps it. */
export function showSecret(title: string, text: string, secret: string, done?: () => void): void {
  pageUi.showBox({ title, markup: escapeHtml(text), secret, buttons: [makeOkButton()], done, dismissed: done });
}

const makeOkAndCancelButtons = (): BoxButton[] => [makeOkButton(), { id: "cancel", text: lpk("Cancel") }];

/**
 * Returns the id of the tapped button. Returns undefined if the box was closed without a choice. `isQuestion` is
 * explained in `BoxContent`.
 */
export const askChoice = (
  title: string,
  message: string,
  buttons: BoxButton[],
  isQuestion = true,
): Promise<string | undefined> =>
  new Promise((done) => {
    const onDismissed = () => done(undefined);
    pageUi.showBox({ title, markup: escapeHtml(message), buttons, isQuestion, done, dismissed: onDismissed });
  });

export const askYesNo = async (title: string, message: string): Promise<boolean> =>
  (await askChoice(title, message, makeOkAndCancelButtons())) === "ok";

/** `askChoice` with a callback, for third-party code. */
export async function Confirm(
  title: string,
  message: string,
  fn: (this: unknown, button: string) => void,
  scope?: unknown,
  buttons = makeOkAndCancelButtons(),
): Promise<void> {
  const buttonId = await askChoice(title, message, buttons);
  if (buttonId) fn.call(scope, buttonId);
}

/** Shows an uncaught error of the page. */
export function GlobalErrorHandler(error: unknown, url?: string, line?: number): void {
  const message = String(error);
  void phone()?.repairPage?.();
  const errorPlace = (url ? `url: ${url} ` : "") + (line ? `line: ${line}` : "");
  pageUi.loadMask.forceHide();
  // shown even if the user's settings hide uncaught errors: trying again often helps
  if (loadErrorPattern.test(message) && hasLanguagePack()) {
    showException("Unable to accomplish the specified operation", error);
    return;
  }
  if (modelsOrNull()?.getUserSettingsMgr().IsIgnoreUncaughtException()) return;
  if (!hasLanguagePack()) {
    pageUi.alert(errorPlace ? `${errorPlace}\n${message}` : message);
    return;
  }
  const markup = `${lpkMarkup("err.uncaught_exception")}<br/>${escapeHtml(errorPlace || message)}`;
  showErrorBox(markup, errorPlace ? message : undefined);
}

/**
 * `isHandledElsewhere` is replaced while business modules load, because errors of their scripts are reported
 * separately.
 */
export const errorHandlerOptions = { isHandledElsewhere: (_event: ErrorEvent): boolean => false };

export function installErrorHandler(): void {
  window.addEventListener("error", (event) => {
    event.preventDefault();
    // harmless: the browser delivers the remaining resize events in the next frame
    if (event.message.startsWith("ResizeObserver loop")) return;
    if (errorHandlerOptions.isHandledElsewhere(event)) return;
    GlobalErrorHandler(event.message, event.filename, event.lineno);
  });
  window.addEventListener("unhandledrejection", (event) => {
    event.preventDefault();
    GlobalErrorHandler(event.reason);
  });
}

/** Tells the user that a function exists only in the desktop client. */
export const showDesktopVersionNeeded = (): void =>
  ShowInfo(lpk("Message"), lpkMarkup("Please login the desktop version to continue"));

export const ShowNetError = (): void => showErrorBox(lpkMarkup("err.network"), undefined);

export async function offerAppDownload(): Promise<void> {
  const textKey = "dlg.upgrade_app_to_use_new_feature";
  if (!(await askYesNo(lpk(textKey), lpkTip(textKey)))) return;
  const { androidStore, appleStore } = await loadSettings();
  const storeUrl = IsOnAndroid() ? androidStore : appleStore;
  const { openAddress } = phone() ?? {};
  if (openAddress) openAddress(storeUrl);
  else window.open(storeUrl, "_system");
}

export async function askToSaveChanges(options: {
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
  const textKey = bRevision ? "msg.revision_changed_save" : "msg.save_changed_confirm";
  const buttons = [
    { id: "stay", text: lpk("mob.Keep editing") },
    { id: "ok", text: lpk("Save") },
    { id: "cancel", text: lpk("Don't save") },
  ];
  const choice = await askChoice(lpk(textKey), lpkTip(textKey), buttons);
  if (choice === "ok") fnYesCb?.call(iFnScope);
  else if (choice === "cancel") fnNoCb?.call(iFnScope);
}
