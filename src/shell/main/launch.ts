/** Turns the empty main page into the running client. The order is what business modules rely on. */
import { place } from "../../app/address.ts";
import { keptInput } from "../../app/begun.ts";
import { type Failure, showException, showFailure } from "../../app/boxes.ts";
import { GetViewportReadyCb, RegistMainNavListClickCb, SetTitle, SetUseTheme } from "../../app/context.ts";
import { whenScriptsLoaded } from "../../app/lazy-loading.ts";
import { leavePage } from "../../app/leave-page.ts";
import { GetLocale, pageLanguage, SetLocale } from "../../app/locale.ts";
import { setMainPack } from "../../app/lpk.ts";
import { setMainPage } from "../../app/main-page.ts";
import { type Models, models, setModels } from "../../app/models.ts";
import { loadPack, loadTexts } from "../../app/page.ts";
import { writeInPage } from "../../app/page-store.ts";
import { phone } from "../../app/phone.ts";
import { dropPrefetched } from "../../app/reply.ts";
import { retryLoadingUntilDone, retryUntilDone } from "../../app/retry.ts";
import { screens } from "../../app/screens.ts";
import { runQueue, startUpQueue } from "../../app/start-up.ts";
import { CTaskQueue } from "../../core/task-queue.ts";
import { escapeHtml } from "../../core/text.ts";
import { CModelMgr } from "../../model/model-mgr.ts";
import { retryFailedViews } from "../../public/view-loader.ts";
import { layers } from "../../ui/layers.ts";
import { goBack, pageNav } from "../../ui/page-nav.ts";
import { viewport } from "../../ui/viewport.ts";
import { withWorkflowModels } from "../../workflow/model/workflow-models.ts";
import { startDeviceIfNative } from "../boot/phone.ts";
import { probeVersion } from "../boot/version.ts";
import { watchAccountChange } from "./account-change.ts";
import { loadThirdPartyGlobals } from "./after-main-list.ts";
import { reconnectAfterSleep, reloadOnTimeZoneChange } from "./after-sleep.ts";
import { type Controllers, makeControllers } from "./controllers.ts";
import { InputKeeper } from "./input-keeper.ts";
import { loadModules, loadViews } from "./load-modules.ts";
import { MainApp } from "./main-app.ts";
import { rowsOfModules } from "./main-list.ts";

const failed = "Unable to accomplish the specified operation";

const phonePage = {
  isAtHome: () => viewport.active?.name === "Main" && layers.isEmpty,
  goBack,
  recordingScreen: async (seconds: number) => (await import("./recording.ts")).showRecording(seconds),
};

/** Everything that only the phone app has; null in a browser. */
async function phoneApp() {
  await startDeviceIfNative(phonePage);
  if (!place.isNative) return null;
  return import("./phone-app.ts");
}

/** Nothing can be shown: closing the box tries again. The texts may be missing, so it speaks English. */
function showStartError(text: string): void {
  screens.loadMask.EnsureHide();
  // a phone may have damaged the texts
  const again = async () => {
    await phone()?.mendPage?.();
    leavePage(() => location.reload());
  };
  screens.showBox({
    title: "Error",
    markup: escapeHtml(text).replaceAll("\n", "<br/>"),
    buttons: [{ id: "ok", text: "Try again" }],
    done: again,
    dismissed: again,
  });
  // back closes it, too, on a page that began anew within a view
  pageNav();
}

/** In English, like the box; without the texts it is the network that fails. */
async function reasonOf({ stErrId, stErrMsg }: Failure): Promise<string> {
  if (stErrMsg) return stErrMsg;
  const texts = await loadPack("/lpk/en/main.json").catch(() => null);
  return texts?.GetTitle(stErrId) ?? (stErrId.startsWith("err.network") ? "Network failure" : stErrId);
}

/** Without the user's own data and settings there is nothing to show: say so, in no language yet. */
async function readUser(): Promise<boolean> {
  const mgr = models().GetAppMgr();
  const answers = [await mgr.GetSelfInfo(), await models().GetBrowserMgr().GetBrowserCfg()];
  const failure = answers.find((answer) => !answer.bOk);
  if (failure && !failure.bOk) {
    showStartError(`${failed}\n${await reasonOf(failure)}`);
    return false;
  }
  mgr.InitVRInfo();
  mgr.InitUCLInfo();
  return true;
}

function applyTheme(): void {
  const chosen = models().GetBrowserMgr().GetCustString("Mobile", "theme");
  const theme = ["cust-red", "cust-blue", "cust-gray"].includes(chosen) ? chosen : "cust-orange";
  SetUseTheme(theme);
  document.documentElement.classList.add(theme);
  document.body.classList.add(theme);
}

/** The title may be missing, the texts may not: closing the box tries again. */
async function readTitleAndTexts(): Promise<boolean> {
  const title = models().GetAppMgr().GetSystemTitle();
  try {
    setMainPack(await loadTexts("main"));
    document.documentElement.lang = pageLanguage();
  } catch (error) {
    showStartError(String(error));
    return false;
  }
  const answer = await title;
  if (answer.bOk) {
    SetTitle(answer.value);
    document.title = answer.value;
  } else {
    showFailure(failed, answer);
  }
  return true;
}

export async function launch(): Promise<void> {
  setModels(withWorkflowModels(new CModelMgr()));
  const onPhone = await phoneApp();
  await probeVersion();
  if (!(await readUser())) return;
  watchAccountChange();
  const kept = keptInput(models().GetAppMgr().GetLoginUserId());
  pageNav().ReplaceState({ title: "Main", query: "Main" });
  const controllers = makeControllers();
  SetLocale(models().GetBrowserMgr().GetLocale());
  writeInPage("locale", GetLocale());
  applyTheme();
  const lists = (models() as Models).BatchRetriveList(null, null, { bShowLoadMask: false });
  const [hasTexts] = await Promise.all([readTitleAndTexts(), lists]);
  if (!hasTexts) return;
  // modules may ask for the page as soon as they run
  const app = new MainApp(controllers);
  setMainPage(app);
  await onPhone?.beforeModules();
  onPhone?.LoadBModListAndReadyUpdate();
  await loadModules(() => loadThirdPartyGlobals(controllers));
  const rows = rowsOfModules();
  await runQueue(startUpQueue(), (error) => showException("err.tq.bmod.model_init", error));
  dropPrefetched();
  controllers.register();
  app.iMain.fillRows(rows);
  const begun = new InputKeeper(app, await kept);
  // most people tap them first: they come while the list is being drawn
  app.askForRequests();
  viewport.show(app.iMain);
  await nextPaint();
  void startBackgroundWork(app, controllers, begun);
  void onPhone?.startBackgroundWork(app, controllers);
}

/** The list is on the screen and takes taps. Pages in the background draw nothing, and wait no longer for that. */
function nextPaint(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve)));
    setTimeout(resolve, 500);
  });
}

/** Who taps the list as soon as it shows has the processor for that view; the rest loads afterwards. */
function whenBrowserIdle(): Promise<void> {
  const whenIdle = globalThis.requestIdleCallback ?? ((run: () => void) => setTimeout(run));
  return new Promise((resolve) => setTimeout(() => whenIdle(() => resolve(), { timeout: 1000 }), 300));
}

async function startBackgroundWork(app: MainApp, controllers: Controllers, begun: InputKeeper): Promise<void> {
  // whoever taps first waits the least
  const requests = app.AdvanceLoadWorkFlowPnl();
  begun.keepLooking();
  controllers.todo.UpdateMainPanelTodoCount();
  void phone()?.writeLocal("qx_islogin", "true");
  const pushes = models().GetLpWaitMessageMgr();
  // the lists hold what was pushed before: it must not count twice
  pushes.last = models().GetAppMgr().GetLastEvent() || "0";
  pushes.StartLpWaitMsg();
  reconnectAfterSleep(() => pushes.ReStartLpWaitMsg());
  const views = new CTaskQueue();
  for (const task of GetViewportReadyCb()) views.AppendTask(task as never);
  const report = (error: unknown) => showException(failed, error);
  // whoever was typing something waits for it
  const calm = begun.returns ? requests : requests.then(whenBrowserIdle);
  void calm.then(() => retryLoadingUntilDone(app.AdvanceLoadMsgPnl));
  // browsers take long to tell the zone first
  void calm.then(() => reloadOnTimeZoneChange(() => app.canRestoreView));
  const moduleTapped = new Promise<void>((resolve) => RegistMainNavListClickCb(() => resolve()));
  const turn = Promise.race([calm, moduleTapped]);
  const shared = turn.then(loadViews).catch(() => {});
  controllers.workflow.loadMissingTypes = async () => (await retryFailedViews()).bOk;
  // tasks of others ask for scripts with types in them, and go on at once
  controllers.workflow.typesLoaded = shared.then(() => runQueue(views, report)).then(whenScriptsLoaded);
  // they show news
  void controllers.workflow.typesLoaded.then(() => retryUntilDone(retryFailedViews));
  void controllers.workflow.typesLoaded.then(() => retryLoadingUntilDone(() => loadThirdPartyGlobals(controllers)));
  // request types of modules come with their views
  await begun.bringBack(Promise.all([requests, controllers.workflow.typesLoaded]));
  pageNav().update();
}
