import { CancelNotification, defineModule, lpk, models, NotificationType } from "#client";
import { CConfig } from "#records";
import { announce } from "./announce.ts";
import { CInfoPubModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import type { InfoPubIFramePanel } from "./panels/notices.ts";
import { noticeState } from "./states.ts";

/** Somebody has answered in the discussion of a notice. */
function replyText(id: string): string {
  const message = models().GetInstantMessageMgr?.().GetMsgEntityById(id);
  const TITLE = message?.cfgArgs.ReadString("", "Title") ?? "";
  return lpk("gen_ipub.mob.I just replied to you in discussion forums of {TITLE}", { TITLE });
}

/** For pages of others. */
const ctlPubInfoCtl = {
  /** The module has registered for the pushed events itself. */
  Init(): void {},
  GetContainerStatus: () => view.GetContainerStatus(),
  get iStatus() {
    return view.GetContainerStatus();
  },
  /** Comes with the view. */
  get mdlPubInfoMgr() {
    return models().mdlInfoPubModelMgr?.GetInfoPubMgr();
  },
  mdlLpMgr: models().GetLpWaitMessageMgr(),
  mdlUserMgr: models().GetUserMgr(),
};

const view = defineModule<InfoPubIFramePanel>({
  ...module,
  names: {
    app: { ActiveInfoPubPnl: () => view.open() },
    "app.IMPL.BMOD.IPUB": { ctlPubInfoCtl },
  },
  models: () => ({ mdlInfoPubModelMgr: new CInfoPubModelMgr() }),
  mainRow: {
    id: "idListInfoPubItem",
    title: "gen_ipub.Information Publishing",
    glyph: "icon-infopub icon-xinwen",
    order: 900,
    window: "#gen.ipub.",
    hasNews: (panel) => panel.hasUnread,
  },
  messages: { "IPub/Msg/Diz": replyText },
  events: {
    "IPubMsg.Add"(payload, view) {
      const notice = new CConfig();
      notice.OpenIni(payload);
      if (notice.ReadDWord("", "PendingState") !== noticeState.unread) return;
      view.use((panel) => panel.renew());
      announce(notice);
    },
    "IPubMsg.Remove"(_, view) {
      view.use((panel) => panel.renew());
      CancelNotification(NotificationType.INFOPUB);
    },
    "IPubMsg.Status": (_, view) => view.use((panel) => panel.renew()),
  },
  notifications: { [NotificationType.INFOPUB]: (id, view) => view.open((panel) => panel.ShowInfoPubItem(id)) },
});

// events may have been lost
models()
  .GetLpWaitMessageMgr()
  .RegistUpLimitCb(() => view.use((panel) => panel.renew()));
