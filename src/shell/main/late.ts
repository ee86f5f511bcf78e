/** What `late-names.ts` publishes. */
import "vant/lib/index.css";
import * as vant from "vant";
import enUS from "vant/es/locale/lang/en-US";
import { GetLocale, SetExtLocale } from "../../app/context.ts";
import { mainPage } from "../../app/main-page.ts";
import { beginMessages } from "../../messaging/begin.ts";
import { CInstantMessagerCtl } from "../../messaging/controller.ts";
import { CConJ, CImMsg } from "../../messaging/conversation.ts";
import { IMsgReplaceEmj, IMsgReplaceImgToEmj } from "../../messaging/emoji.ts";
import { CInstantMessageMgr } from "../../messaging/message-mgr.ts";
import { BASE_IMSG_BASETYPE } from "../../messaging/records.ts";
import { publishPageNames } from "../../public/by-name/page-names.ts";
import { takeRegistrations } from "../../public/by-name/registrations.ts";
import * as forms from "../../public/forms.ts";
import { publish } from "../../public/names.ts";
import * as vue from "../../public/vue.ts";
import { loadBoxes } from "../../ui/first-box.ts";
import { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs } from "../boot/loaders.ts";
import { CheckIsInMobile } from "../boot/small-screen.ts";
import { GetAppVersion } from "../boot/version.ts";
import type { Controllers } from "./controllers.ts";
import { readLanguages } from "./languages.ts";
import type { MainApp } from "./main-app.ts";
import { CMobileUserCtl } from "./user-ctl.ts";
import "../../workflow/default-form.ts";

/** Vant's own texts: Chinese comes with it, and English stands in for languages that it is not given. */
async function chooseVantTexts(): Promise<void> {
  const own = (await readLanguages()).find(({ locale }) => locale === GetLocale())?.vant ?? "en-US";
  SetExtLocale(own);
  if (own !== "zh-CN") vant.Locale.use(own, enUS);
}

/** Boxes must be at hand when the network is not. */
void loadBoxes();

/** Classes by which pages of others know the panels: their scripts come with the first tap, or now. */
async function publishPanels(): Promise<void> {
  const [{ CWorkFlowPanel }, { UserDetailPanel }] = await Promise.all([
    import("../../workflow/panel/workflow-panel.ts"),
    import("./user-detail.ts"),
  ]);
  // the card is a part of its panel here
  publish({ "QXMS.UI.MOBILE": { CWorkFlowPanel, UserDetailPanel, UserDetailForm: UserDetailPanel } });
}

/** All but the panel, which comes with its view. */
function publishMessages(): void {
  const { ctl } = beginMessages();
  publish({
    "app.IMPL.BASE": { ctlIMsg: ctl, GetInstantMessagerCtl: () => ctl, IMsgReplaceEmj, IMsgReplaceImgToEmj },
    QXMS: { BASE_IMSG_BASETYPE },
    "QXMS.MODEL": { CConJ, CImMsg, CInstantMessageMgr },
    "QXMS.CONTROLLER": { CInstantMessagerCtl },
  });
}

export function publishLate({ user, todo, schemes, workflow }: Controllers): void {
  takeRegistrations();
  publishMessages();
  // Vant's pickers and swipes listen to fingers only: on a desktop the mouse stands in for them
  if (!("ontouchstart" in globalThis)) void import("@vant/touch-emulator").catch(() => {});
  const loaders = { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs, CheckIsInMobile };
  const getters = {
    GetUserCtl: () => user,
    GetTodoTaskCtl: () => todo,
    GetWfsCtl: () => schemes,
    GetWorkflowCtl: () => workflow,
    GetWorkFlowMainPnl: () => (mainPage() as MainApp | null)?.pnlWorkFlow,
  };
  publishPageNames(loaders, getters);
  const { GetUserDetailPnl } = user;
  publish({
    QXMS: { GetAppVersion },
    "QXMS.CONTROLLER": { CMobileUserCtl },
    app: { GetUserDetailPnl, GetWorkFlowMainPnl: getters.GetWorkFlowMainPnl },
  });
  void publishPanels().catch(() => {});
  Object.assign(globalThis, { Vue: vue, vant, mobileForms: forms });
  // without the list the views still work
  void chooseVantTexts().catch(() => {});
}
