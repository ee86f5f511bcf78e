/** The names by which pages and modules of others reach the client. */
import { mainPage } from "../../app/main-page.ts";
import { CInstantMessagerCtl } from "../../messaging/controller.ts";
import { CConJ, CImMsg } from "../../messaging/conversation.ts";
import { IMsgReplaceEmj, IMsgReplaceImgToEmj } from "../../messaging/emoji.ts";
import { CInstantMessageMgr } from "../../messaging/message-mgr.ts";
import { getMessageServices } from "../../messaging/message-services.ts";
import { BASE_IMSG_BASETYPE } from "../../messaging/records.ts";
import { publishPageNames } from "../../public/globals/page-names.ts";
import { takeRegistrations } from "../../public/globals/registrations.ts";
import { CheckIsInMobile } from "../../public/globals/small-screen.ts";
import { exposeGlobals } from "../../public/names.ts";
import { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs } from "../boot/loaders.ts";
import { GetAppVersion } from "../boot/version.ts";
import type { Controllers } from "./controllers.ts";
import { CMobileUserCtl } from "./user-ctl.ts";
import { UserDetailPanel } from "./user-detail.ts";

/** All but the panel, which comes with its view. */
function publishMessages(): void {
  const { ctl } = getMessageServices();
  exposeGlobals({
    "app.IMPL.BASE": { ctlIMsg: ctl, GetInstantMessagerCtl: () => ctl, IMsgReplaceEmj, IMsgReplaceImgToEmj },
    QXMS: { BASE_IMSG_BASETYPE },
    "QXMS.MODEL": { CConJ, CImMsg, CInstantMessageMgr },
    "QXMS.CONTROLLER": { CInstantMessagerCtl },
  });
}

export function exposeThirdPartyGlobals({ user, todo, workflow }: Controllers): void {
  takeRegistrations();
  publishMessages();
  const loaders = { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs, CheckIsInMobile };
  const getters = {
    GetUserCtl: () => user,
    GetTodoTaskCtl: () => todo,
    GetWorkflowCtl: () => workflow,
    GetWorkFlowMainPnl: () => mainPage()?.pnlWorkFlow,
  };
  publishPageNames(loaders, getters);
  const { GetUserDetailPnl } = user;
  exposeGlobals({
    QXMS: { GetAppVersion },
    "QXMS.CONTROLLER": { CMobileUserCtl },
    app: { GetUserDetailPnl, GetWorkFlowMainPnl: getters.GetWorkFlowMainPnl },
  });
  // the card is a part of its panel here
  exposeGlobals({ "QXMS.UI.MOBILE": { CWorkFlowPanel, UserDetailPanel, UserDetailForm: UserDetailPanel } });
}
