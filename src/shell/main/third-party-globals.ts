/** Creates the globals by which third-party pages and modules use the client. */

import { mainPage } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { addPrototypeGetters, addPrototypeMethods } from "../../core/add-to-prototype.ts";
import { addAliases } from "../../core/aliases.ts";
import { CInstantMessagerCtl } from "../../messaging/controller.ts";
import { CConJ, CImMsg } from "../../messaging/conversation.ts";
import { replaceEmojiCodesWithPictures, replaceEmojiPicturesWithCodes } from "../../messaging/emoji.ts";
import { CInstantMessageMgr } from "../../messaging/message-mgr.ts";
import { getMessageServices } from "../../messaging/message-services.ts";
import { messageTypes } from "../../messaging/records.ts";
import { exposeGlobals } from "../../public/expose-globals.ts";
import { exposeAllGlobals } from "../../public/globals/all-globals.ts";
import { doNothing } from "../../public/globals/do-nothing.ts";
import { hideMessageTip } from "../../public/globals/page-tip.ts";
import { acceptThirdPartyHooks } from "../../public/globals/registrations.ts";
import { CheckIsInMobile } from "../../public/globals/small-screen.ts";
import { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs } from "../boot/loaders.ts";
import { GetAppVersion } from "../boot/version.ts";
import type { Controllers } from "./controllers.ts";
import { MainApp } from "./main-app.ts";
import { CMobileUserCtl } from "./user-ctl.ts";
import { UserDetailPanel } from "./user-detail.ts";

/** `messages.ts` adds the panel when it loads. */
function exposeMessageGlobals(): void {
  const { controller } = getMessageServices();
  // `exposeThirdPartyGlobals` later adds to "app.IMPL.BASE" and "QXMS.CONTROLLER" again, so this
  // relies on `exposeGlobals` extending existing objects instead of replacing them.
  exposeGlobals({
    "app.IMPL.BASE": {
      ctlIMsg: controller,
      // Returns the same instance as `ctlIMsg`, so both ways of access share one state.
      GetInstantMessagerCtl: () => controller,
      IMsgReplaceEmj: replaceEmojiCodesWithPictures,
      IMsgReplaceImgToEmj: replaceEmojiPicturesWithCodes,
    },
    QXMS: { BASE_IMSG_BASETYPE: messageTypes },
    "QXMS.MODEL": { CConJ, CImMsg, CInstantMessageMgr },
    "QXMS.CONTROLLER": { CInstantMessagerCtl },
  });
  // Methods on the prototype also reach the controller that already exists, not only instances
  // created later.
  addPrototypeMethods(CInstantMessagerCtl.prototype, {
    HidePageTip: hideMessageTip,
    IMsgShowUnReadToolTip: doNothing,
  });
}

/**
 * First extends the client's own classes with the names that third-party code calls, then
 * publishes classes, functions and controllers as globals. The controllers are the client's live
 * objects, so calls from outside act on the same state as the client's own views.
 */
export function exposeThirdPartyGlobals({ user, todo, workflow }: Controllers): void {
  acceptThirdPartyHooks();
  // The left side is the name for third-party code, the right side the member of `MainApp`:
  // calling `ActiveMsgPnl` runs `openMessages`. The members are given as strings, so renaming one
  // means changing it here too.
  addAliases(MainApp, {
    iMain: "mainPanel",
    ActiveMain: "showMainList",
    AdvanceLoadMsgPnl: "loadMessagePanel",
    ActiveMsgPnl: "openMessages",
    ActiveWorkFlowPnl: "openRequestLists",
    AdvanceLoadWorkFlowPnl: "loadRequestsPanel",
    UpdateWorkFlow: "onRequestsChangedOnServer",
    MarkHaveNewMsgTip: "setMessageDot",
    iMsgPnl: "messagePanel",
    IsMsgPlnActive: "isMessagePanelActive",
  });
  // These calls have no effect, but the methods must exist, or third-party code that calls them
  // would throw.
  addPrototypeMethods(MainApp.prototype, {
    GoView: doNothing,
    // the client looks for updates by itself
    LoadBModListAndReadyUpdate: doNothing,
    LoadAllManifestAndUpdate: doNothing,
    ShowUpdateTips: doNothing,
    ProcessError: doNothing,
  });
  // Getters run at each access, so third-party code gets the current managers even if it holds on
  // to the app for long.
  addPrototypeGetters(MainApp.prototype, {
    mdlUserMgr: () => models().GetUserMgr(),
    mdlAppMgr: () => models().getLoggedInUserMgr(),
    mdlBroswerMgr: () => models().getUserSettingsMgr(),
    mdlTodoMgr: () => models().GetTodoMgr(),
    mdlWorkFlow: () => models().GetWorkFlowMgr(),
    mdlImMgr: () => getMessageServices().manager,
    // The getter receives the app that it is read from. It gives null as long as there is no
    // settings panel.
    pnlAbout: (app: MainApp) => app.pnlSetting?.aboutPanel ?? null,
    // A new array for each access: code that sorts or empties it doesn't change the manager's
    // list, and two reads are never the same object.
    giBModList: () => [...models().getLoggedInUserMgr().getInstalledModules()],
  });
  // the panel itself changes the part that it shows
  addPrototypeMethods(UserDetailPanel.prototype, {
    ActiveSegBtn: doNothing,
    AddChildPnl: doNothing,
    HideAllPnl: doNothing,
  });
  addAliases(CMobileUserCtl, { RegistUserTodoCauseByTrans: "registerTodosAboutUsers" });
  exposeMessageGlobals();
  const pageFunctions = { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs, CheckIsInMobile };
  const getters = {
    GetUserCtl: () => user,
    GetTodoTaskCtl: () => todo,
    GetWorkflowCtl: () => workflow,
    // Looked up at each call, because the panel can appear later. Until then the result is
    // undefined, which callers have to expect.
    GetWorkFlowMainPnl: () => mainPage()?.pnlWorkFlow,
  };
  exposeAllGlobals(pageFunctions, getters);
  // Taken off its controller, so a call as `app.GetUserDetailPnl()` has `app` as `this`. The
  // function must therefore not depend on the caller's `this` to find the controller.
  const { GetUserDetailPnl } = user;
  exposeGlobals({
    QXMS: { GetAppVersion },
    "QXMS.CONTROLLER": { CMobileUserCtl },
    app: { GetUserDetailPnl, GetWorkFlowMainPnl: getters.GetWorkFlowMainPnl },
    "app.IMPL.BASE": { ctlWorkFlow: workflow },
  });
  // third-party code uses two classes, for the panel and its form. Here both are one class
  exposeGlobals({ "QXMS.UI.MOBILE": { CWorkFlowPanel, UserDetailPanel, UserDetailForm: UserDetailPanel } });
}
