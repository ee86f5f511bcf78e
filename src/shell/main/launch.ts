/** Starts the main page. Business modules rely on the order of the steps. */
import { clientFileUrl, environment } from "../../app/address.ts";
import { type Failure, showException, showFailure } from "../../app/boxes.ts";
import { makeLanguagePackPath } from "../../app/build-files.ts";
import {
  GetViewportReadyCb,
  RegistMainNavListClickCb,
  RegistViewportReadyCb,
  SetTitle,
  SetUseTheme,
} from "../../app/context.ts";
import { waitForScripts } from "../../app/lazy-loading.ts";
import { reloadPage } from "../../app/leave-page.ts";
import { GetLocale, getLanguageTag, SetLocale } from "../../app/locale.ts";
import { setLanguagePack } from "../../app/lpk.ts";
import { setMainPage } from "../../app/main-page.ts";
import { type Models, models, setModels } from "../../app/models.ts";
import { loadLanguagePack, loadPageTexts } from "../../app/page.ts";
import { pageUi } from "../../app/page-ui.ts";
import { phone } from "../../app/phone.ts";
import { dropPrefetchedReplies } from "../../app/reply.ts";
import { retryLoadingUntilDone, retryUntilDone } from "../../app/retry.ts";
import { getStartUpQueue, runQueue } from "../../app/start-up.ts";
import { readUnsavedInput } from "../../app/unsaved-input.ts";
import { writeLocalStorage } from "../../app/web-storage.ts";
import { CTaskQueue } from "../../core/task-queue.ts";
import { escapeHtml } from "../../core/text.ts";
import type { PhonePage } from "../../device/start.ts";
import { CModelMgr } from "../../model/model-mgr.ts";
import { retryFailedViews } from "../../public/view-loader.ts";
import { layers } from "../../ui/layers.ts";
import { getPageNav, goBack } from "../../ui/page-nav.ts";
import { viewport } from "../../ui/viewport.ts";
import { addWorkflowManagers } from "../../workflow/model/workflow-models.ts";
import { startPhoneServices } from "../boot/phone.ts";
import { loadServerVersion } from "../boot/version.ts";
import { watchAccountChange } from "./account-change.ts";
import { loadThirdPartyGlobals } from "./after-main-list.ts";
import { reconnectAfterSleep, reloadOnTimeZoneChange } from "./after-sleep.ts";
import { type Controllers, makeControllers } from "./controllers.ts";
import { loadModules, loadViews } from "./load-modules.ts";
import { MainApp } from "./main-app.ts";
import { collectModuleRows } from "./main-list.ts";
import { UnsavedInputStore } from "./unsaved-input-store.ts";

const failureTitle = "Unable to accomplish the specified operation";

const phoneCallbacks: PhonePage = {
  isAtHome: () => viewport.active?.name === "Main" && layers.isEmpty,
  goBack,
  showRecordingScreen: async (seconds) => (await import("./recording.ts")).showRecordingScreen(seconds),
};

/** Loads the code for the phone app; null in a browser. */
async function loadPhoneApp() {
  await startPhoneServices(phoneCallbacks);
  if (!environment.isNative) return null;
  return import("./phone-app.ts");
}

/** Shows an error that prevents the start. Closing the box reloads the page. In English, because the texts may be missing. */
function showStartError(text: string): void {
  pageUi.loadMask.forceHide();
  const repairAndReload = async () => {
    // the phone app's files may be damaged
    await phone()?.repairPage?.();
    reloadPage();
  };
  pageUi.showBox({
    title: "Error",
    markup: escapeHtml(text).replaceAll("\n", "<br/>"),
    buttons: [{ id: "ok", text: "Try again" }],
    done: repairAndReload,
    dismissed: repairAndReload,
  });
  // makes "back" close the box if the page was reloaded while a view was open
  getPageNav();
}

/** Returns the failure's English text. */
async function englishTextOf({ stErrId, stErrMsg }: Failure): Promise<string> {
  if (stErrMsg) return stErrMsg;
  const englishTexts = await loadLanguagePack(clientFileUrl(makeLanguagePackPath("main", "en"))).catch(() => null);
  return englishTexts?.GetTitle(stErrId) ?? (stErrId.startsWith("err.network") ? "Network failure" : stErrId);
}

/** Returns false and shows an error if the user's data or settings can't be loaded. */
async function loadUserAndSettings(): Promise<boolean> {
  const appMgr = models().getLoggedInUserMgr();
  const results = [await appMgr.loadLoggedInUser(), await models().getUserSettingsMgr().loadUserSettings()];
  const failure = results.find((result) => !result.bOk);
  if (failure && !failure.bOk) {
    showStartError(`${failureTitle}\n${await englishTextOf(failure)}`);
    return false;
  }
  appMgr.applyUserRights();
  return true;
}

function applyTheme(): void {
  const savedTheme = models().getUserSettingsMgr().getClientSettingText("Mobile", "theme");
  const theme = ["cust-red", "cust-blue", "cust-gray"].includes(savedTheme) ? savedTheme : "cust-orange";
  SetUseTheme(theme);
  document.documentElement.classList.add(theme);
  document.body.classList.add(theme);
}

/** Returns false and shows an error if the texts can't be loaded. Without the title, the page still starts. */
async function loadTitleAndTexts(): Promise<boolean> {
  const titlePromise = models().getLoggedInUserMgr().GetSystemTitle();
  try {
    setLanguagePack(await loadPageTexts("main"));
    document.documentElement.lang = getLanguageTag();
  } catch (error) {
    showStartError(String(error));
    return false;
  }
  const titleResult = await titlePromise;
  if (titleResult.bOk) {
    SetTitle(titleResult.value);
    document.title = titleResult.value;
  } else {
    showFailure(failureTitle, titleResult);
  }
  return true;
}

export async function launch(): Promise<void> {
  setModels(addWorkflowManagers(new CModelMgr()));
  const phoneApp = await loadPhoneApp();
  await loadServerVersion();
  if (!(await loadUserAndSettings())) return;
  watchAccountChange();
  const savedInput = readUnsavedInput(models().getLoggedInUserMgr().GetLoginUserId());
  getPageNav().ReplaceState({ title: "Main", query: "Main" });
  const viewControllers = makeControllers();
  SetLocale(models().getUserSettingsMgr().GetLocale());
  writeLocalStorage("locale", GetLocale());
  applyTheme();
  const companyListsPromise = (models() as Models).BatchRetriveList(null, null, { bShowLoadMask: false });
  const [hasTexts] = await Promise.all([loadTitleAndTexts(), companyListsPromise]);
  if (!hasTexts) return;
  // created before the modules load, because their entry scripts may use it
  const app = new MainApp(viewControllers);
  setMainPage(app);
  await phoneApp?.prepareForModules();
  phoneApp?.startClientUpdate();
  await loadModules(() => {
    // runs before the tasks of third-party modules, because they use the panel
    RegistViewportReadyCb(async (queue) => {
      await app.loadMessagePanel().catch(() => {});
      queue.GoNext();
    });
    return loadThirdPartyGlobals(viewControllers);
  });
  const moduleRows = collectModuleRows();
  await runQueue(getStartUpQueue(), (error) => showException("err.tq.bmod.model_init", error));
  dropPrefetchedReplies();
  viewControllers.registerTodoTextsAndTab();
  app.mainPanel.fillRows(moduleRows);
  const unsavedInputStore = new UnsavedInputStore(app, await savedInput);
  // most people open the requests first, so load them while the main list is being drawn
  app.loadRequestLists();
  viewport.show(app.mainPanel);
  await waitForPaint();
  void startBackgroundWork(app, viewControllers, unsavedInputStore);
  void phoneApp?.startBackgroundWork(app, viewControllers);
}

/** Resolves after the browser has drawn the page, at the latest after 500 ms: a page in the background isn't drawn. */
function waitForPaint(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve)));
    setTimeout(resolve, 500);
  });
}

/** Resolves when the browser is idle, so that a view that the user has opened at once isn't slowed down. */
function waitForIdleBrowser(): Promise<void> {
  const callWhenIdle = globalThis.requestIdleCallback ?? ((run: () => void) => setTimeout(run));
  return new Promise((resolve) => setTimeout(() => callWhenIdle(() => resolve(), { timeout: 1000 }), 300));
}

async function startBackgroundWork(
  app: MainApp,
  controllers: Controllers,
  unsavedInputStore: UnsavedInputStore,
): Promise<void> {
  // loads first, because most people open this view first
  const requestsViewPromise = app.loadRequestsPanel();
  unsavedInputStore.saveRegularly();
  controllers.todo.UpdateMainPanelTodoCount();
  void phone()?.writeLocal("qx_islogin", "true");
  const longPollMgr = models().getServerEventMgr();
  // skip earlier events: the lists include them already
  longPollMgr.lastEventNumber = models().getLoggedInUserMgr().getLastEventNumberAtStart() || "0";
  longPollMgr.startLongPoll();
  reconnectAfterSleep(() => longPollMgr.restartLongPoll());
  const thirdPartyTasks = new CTaskQueue();
  for (const task of GetViewportReadyCb()) thirdPartyTasks.AppendTask(task);
  const reportError = (error: unknown) => showException(failureTitle, error);
  // don't wait for an idle browser if unsaved input must be restored, because that needs the other views
  const otherViewsMayLoadPromise = unsavedInputStore.hasViewsToRestore
    ? requestsViewPromise
    : requestsViewPromise.then(waitForIdleBrowser);
  void otherViewsMayLoadPromise.then(() => retryLoadingUntilDone(app.loadMessagePanel));
  // starts late, because reading the time zone for the first time takes browsers long
  void otherViewsMayLoadPromise.then(() => reloadOnTimeZoneChange(() => app.canRestoreView));
  const moduleRowTapPromise = new Promise<void>((resolve) => RegistMainNavListClickCb(() => resolve()));
  const moduleViewsPromise = Promise.race([otherViewsMayLoadPromise, moduleRowTapPromise])
    .then(loadViews)
    .catch(() => {});
  controllers.workflow.loadMissingRequestTypes = async () => (await retryFailedViews()).bOk;
  // third-party tasks request scripts that register request types, but don't wait for them
  controllers.workflow.requestTypesLoadPromise = moduleViewsPromise
    .then(() => runQueue(thirdPartyTasks, reportError))
    .then(waitForScripts);
  // also retry without a tap: only a loaded view can show the dot for news in the main list
  void controllers.workflow.requestTypesLoadPromise.then(() => retryUntilDone(retryFailedViews));
  void controllers.workflow.requestTypesLoadPromise.then(() =>
    retryLoadingUntilDone(() => loadThirdPartyGlobals(controllers)),
  );
  // the views of modules register the request types that restored requests need
  await unsavedInputStore.restoreViews(
    Promise.all([requestsViewPromise, controllers.workflow.requestTypesLoadPromise]),
  );
  getPageNav().matchHistoryToLayers();
}
