/** The global `app`, from which third-party code gets the controllers, the managers and the user's settings. */
import * as boxes from "../../app/boxes.ts";
import * as ownContext from "../../app/context.ts";
import * as locale from "../../app/locale.ts";
import { mainPage } from "../../app/main-page.ts";
import { models, setModels } from "../../app/models.ts";
import * as notifications from "../../app/notifications.ts";
import * as orientation from "../../app/orientation.ts";
import { screens } from "../../app/screens.ts";
import { startUpQueue } from "../../app/start-up.ts";
import { fnDiscussShowAtt } from "../../attachments/show-attachment.ts";
import { ggDAYS_IN_MONTH, nOneDayMs } from "../../core/date-time.ts";
import { CTaskQueue } from "../../core/task-queue.ts";
import { layers } from "../../ui/layers.ts";
import { pageNav } from "../../ui/page-nav.ts";
import { picViewer } from "../../ui/pic-viewer.ts";
import { viewport } from "../../ui/viewport.ts";
import { TranslateApprovePath, TranslateApprovePathScope } from "../../workflow/model/approve-path.ts";
import { nOneHourMs, nOneMinMs } from "./dates.ts";
import { allHooks } from "./desktop-hooks.ts";
import { CPageTip } from "./page-tip.ts";
import * as precursor from "./precursor.ts";
import { appCtl } from "./registrations.ts";
import * as themeIcons from "./theme-icons.ts";
import { ctlWidgetCreator } from "./widget-creator.ts";

type Members = Record<string, unknown>;

const context = { ...ownContext, ...locale, ...themeIcons };

/** Creates `GetX` and `SetX`. `GetX` returns the client's own value until third-party code has set another. */
function getterAndSetter(name: string, ownValue: () => unknown): Members {
  let stored: unknown;
  return {
    [`Get${name}`]: () => stored ?? ownValue(),
    [`Set${name}`]: (next: unknown) => {
      stored = next;
    },
  };
}

export class CMobileAppCtl {
  constructor() {
    Object.assign(this, notifications, orientation, { ShowToPcProcess: boxes.ShowToPcProcess });
  }
}

export class CWfsCtl {
  TranslateApprovePath = TranslateApprovePath;
  TranslateApprovePathScope = TranslateApprovePathScope;
}

/** Third-party code sets these flags; this client doesn't read them. */
const gbReLoadWfe: Record<string, unknown> = {};
function SetReloadAllWfeFlag(flag: unknown): void {
  for (const name of Object.keys(gbReLoadWfe)) gbReLoadWfe[name] = flag;
}

/** `controllers` has functions that return the controllers. */
export function contextGlobals(controllers: Record<string, () => unknown>): Record<string, Members> {
  const tip = new CPageTip({ stMsgDomId: "idInfoTopMsg" });
  screens.hideInfoTip = () => tip.Hide();
  const app = {
    ...context,
    nOneDayMs,
    nOneHourMs,
    nOneMinMs,
    bIsLowerTrident: false,
    giAllGeoLocation: context.GetAllGeoLocation(),
    iSound: { stReceiveMsgSrc: "/sounds/beep.mp3" },
    GlobalErrorHandler: boxes.GlobalErrorHandler,
    ShowMask: () => screens.loadMask.Show(),
    HideMask: () => screens.loadMask.Hide(),
    GetMainPage: mainPage,
    JumpToLogin: () => screens.goToLogin(),
    CurActiveIsMainPanel: () => viewport.active?.name === "Main",
    IsShowMenu: () => layers.isOpen("PopMenu"),
    HideMenu: () => void layers.closeTop("PopMenu"),
  };
  const [options, schemes] = [{}, new CWfsCtl()];
  const implementation = {
    ...context,
    ggDAYS_IN_MONTH,
    GetPageNav: pageNav,
    GetInfoPageTip: () => tip,
    GetPicViewer: picViewer,
    ctlMobileApp: new CMobileAppCtl(),
    ...getterAndSetter("CtlBmodWinMgr", () => allHooks),
    ...getterAndSetter("TblCodeMapping", () => null),
    ...getterAndSetter("IAdvCfgOpt", () => options),
  };
  const base = {
    ...context,
    // evaluated at each call, because modules register their request types later
    ...getterAndSetter("WfsType", () => allHooks.GetWft({ bSecondEleForDisplay: true })),
    ...precursor,
    ...controllers,
    ...getterAndSetter("AppCtl", () => appCtl),
    ...getterAndSetter("WfsCtl", () => schemes),
    GetMdlMgr: models,
    SetMdlMgr: setModels,
    tqInitModel: startUpQueue(),
    tqInitModelCb: new CTaskQueue(),
    gbReLoadWfe,
    SetReloadAllWfeFlag,
    ctlWidgetCreator,
    fnDiscussShowAtt,
  };
  for (const [name, get] of Object.entries(controllers)) {
    if (/^Get\w+Ctl$/.test(name)) Object.assign(base, getterAndSetter(name.slice("Get".length), get));
  }
  return { app, "app.IMPL": implementation, "app.IMPL.BASE": base };
}
