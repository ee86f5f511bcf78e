/** The global `app`, from which third-party code gets the controllers, the managers and the user's settings. */

import * as boxes from "../../app/boxes.ts";
import * as ownContext from "../../app/context.ts";
import * as locale from "../../app/locale.ts";
import { mainPage } from "../../app/main-page.ts";
import { models, setModels } from "../../app/models.ts";
import {
  CancelNotification,
  eventCountByType,
  NotificationType,
  OnNotificationClick,
  RegistNotificationClickCb,
} from "../../app/notifications.ts";
import { lockPortrait, unlockOrientation } from "../../app/orientation.ts";
import { pageUi } from "../../app/page-ui.ts";
import { getStartUpQueue } from "../../app/start-up.ts";
import { openCommentAttachment } from "../../attachments/show-attachment.ts";
import { ggDAYS_IN_MONTH, oneDayMicroseconds } from "../../core/date-time.ts";
import { CTaskQueue } from "../../core/task-queue.ts";
import { layers } from "../../ui/layers.ts";
import { getPageNav } from "../../ui/page-nav.ts";
import { getPicViewer } from "../../ui/pic-viewer.ts";
import { defaultSound } from "../../ui/sound.ts";
import { viewport } from "../../ui/viewport.ts";
import { describeApproverCode, nameOfGroupRoleOrPerson } from "../../workflow/model/approve-path.ts";
import { nOneHourMs, nOneMinMs } from "./dates.ts";
import { thirdPartyHooks } from "./desktop-hooks.ts";
import { hideMessageTip, infoPageTip } from "./page-tip.ts";
import * as precursor from "./precursor.ts";
import { thirdPartyMessageDispatcher } from "./registrations.ts";
import * as themeIcons from "./theme-icons.ts";
import { ctlWidgetCreator } from "./widget-creator.ts";

type ValuesByName = Record<string, unknown>;

/**
 * Spread into all three objects below, so third-party code finds these functions at each level. Of
 * two equal names in this list, the later one wins.
 */
const pageStateFunctions = {
  ...ownContext,
  SetAddFlag: ownContext.setFlag,
  GetEnableGeoPosTrackingKey: ownContext.getTrackingSettingSection,
  GetEnableGeoPosTrackingName: ownContext.getTrackingSettingName,
  SetInstallBModName: ownContext.addInstalledModule,
  ...locale,
  ...themeIcons,
};

export const notificationGlobals = {
  NotificationType,
  tblScheduleCount: eventCountByType,
  CancelNotification,
  RegistNotificationClickCb,
  OnNotificationClick,
  LockOrientationP: lockPortrait,
  UnLockOrientation: unlockOrientation,
};

/** Creates `GetX` and `SetX`. `GetX` returns the client's own value until third-party code has set another. */
function makeGetterAndSetter(name: string, ownValue: () => unknown): ValuesByName {
  // Each pair has its own variable, which only its two functions can reach.
  let storedValue: unknown;
  return {
    // Setting null or undefined brings back the client's own value, while 0, false and an empty
    // text count as set. The own value is computed at each call, so it can change later.
    [`Get${name}`]: () => storedValue ?? ownValue(),
    [`Set${name}`]: (next: unknown) => {
      storedValue = next;
    },
  };
}

export class CMobileAppCtl {
  constructor() {
    // These members are assigned at run time, so TypeScript doesn't know them on this class.
    Object.assign(this, notificationGlobals, { ShowToPcProcess: boxes.showDesktopVersionNeeded });
  }
}

export class CWfsCtl {
  /** Returns the text for the code of an approval step. */
  TranslateApprovePath = describeApproverCode;
  /** Returns the name of the group, role or person in the code of an approval step. */
  TranslateApprovePathScope = nameOfGroupRoleOrPerson;
}

const ignoredReloadFlags: Record<string, unknown> = {}; // third-party code sets these flags, this client ignores them
function SetReloadAllWfeFlag(flag: unknown): void {
  // Sets only flags whose names are already in the object. It starts empty, so third-party code
  // has to add a name through gbReLoadWfe first.
  for (const name of Object.keys(ignoredReloadFlags)) ignoredReloadFlags[name] = flag;
}

/** `controllers` has functions that return the controllers. */
export function makeAppGlobals(controllers: Record<string, () => unknown>): Record<string, ValuesByName> {
  // A side effect beyond building the objects: from this call on, code that only knows pageUi can
  // hide the tip.
  pageUi.hideInfoTip = () => infoPageTip.Hide();
  // Values such as giAllGeoLocation are taken once, when this object is built. The arrow functions
  // look up their target at each call, so they also use a mask or login function that pageUi gets
  // later.
  const membersOfGlobalApp = {
    ...pageStateFunctions,
    nOneDayMs: oneDayMicroseconds,
    nOneHourMs,
    nOneMinMs,
    bIsLowerTrident: false,
    giAllGeoLocation: ownContext.GetAllGeoLocation(),
    iSound: defaultSound,
    GlobalErrorHandler: boxes.GlobalErrorHandler,
    ShowMask: () => pageUi.loadMask.Show(),
    HideMask: () => pageUi.loadMask.Hide(),
    GetMainPage: mainPage,
    JumpToLogin: () => pageUi.goToLogin(),
    CurActiveIsMainPanel: () => viewport.active?.name === "Main",
    IsShowMenu: () => layers.isOpen("PopMenu"),
    HideMenu: () => void layers.closeTop("PopMenu"),
  };
  // Created once per call of makeAppGlobals, so that the getters return the same object each time
  // and members that third-party code adds to it are kept.
  const [advancedOptions, schemeCtl] = [{}, new CWfsCtl()];
  const membersOfGlobalAppImpl = {
    // third-party code reads these members from `app.IMPL`
    ...pageStateFunctions,
    ggDAYS_IN_MONTH,
    GetPageNav: getPageNav,
    GetInfoPageTip: () => infoPageTip,
    GetPicViewer: getPicViewer,
    ctlMobileApp: new CMobileAppCtl(),
    ...makeGetterAndSetter("CtlBmodWinMgr", () => thirdPartyHooks),
    ...makeGetterAndSetter("TblCodeMapping", () => null),
    ...makeGetterAndSetter("IAdvCfgOpt", () => advancedOptions),
  };
  // The order matters: functions of precursor and the controllers replace page state functions of
  // the same name, and the entries after them replace theirs.
  const membersOfGlobalAppImplBase = {
    ...pageStateFunctions,
    // evaluated at each call, because modules register their request types later
    ...makeGetterAndSetter("WfsType", () => thirdPartyHooks.listRequestTypes({ bSecondEleForDisplay: true })),
    ...precursor,
    ...controllers,
    ...makeGetterAndSetter("AppCtl", () => thirdPartyMessageDispatcher),
    ...makeGetterAndSetter("WfsCtl", () => schemeCtl),
    GetMdlMgr: models,
    SetMdlMgr: setModels,
    tqInitModel: getStartUpQueue(),
    tqInitModelCb: new CTaskQueue(),
    gbReLoadWfe: ignoredReloadFlags,
    SetReloadAllWfeFlag,
    ctlWidgetCreator,
    fnDiscussShowAtt: openCommentAttachment,
    IMsgShowWinForPageTipClick: hideMessageTip,
  };
  // Has to run after the object is built, because it replaces the plain getters that came with the
  // controllers. GetTodoCtl, for example, would become a new GetTodoCtl and a SetTodoCtl, so
  // third-party code can put its own controller in place. The given function is only called when
  // the new getter is, and only while no other value is set.
  for (const [name, get] of Object.entries(controllers)) {
    // Other functions in controllers keep their plain form and get no setter.
    if (/^Get\w+Ctl$/.test(name))
      Object.assign(membersOfGlobalAppImplBase, makeGetterAndSetter(name.slice("Get".length), get));
  }
  // The keys are dotted paths, from the outer object to the inner ones.
  return { app: membersOfGlobalApp, "app.IMPL": membersOfGlobalAppImpl, "app.IMPL.BASE": membersOfGlobalAppImplBase };
}
