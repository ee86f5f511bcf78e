/*
 * Connects company notices to the client: it registers the main row, the globals and the models,
 * and handles the server's events. An added notice that is unread marks the panel as stale and
 * triggers a notification; a removal also refreshes the panel and cancels the notification, while
 * a status change only refreshes. Panel updates go through runWhenLoaded, whereas tapping a
 * notification opens the view and then the notice.
 */
import { CancelNotification, defineModule, lpk, ModuleController, models, NotificationType } from "#client";
import { CConfig } from "#records";
import { CInfoPubModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { notifyAboutNotice } from "./notify.ts";
import type { NoticesPanel } from "./panels/notices.ts";
import { noticeState } from "./states.ts";

/** Text of a message about a reply in a notice's discussion. */
function formatReplyMessage(id: string): string {
  // The message manager or the message may be missing; the title is then empty and the reply text
  // is still returned.
  const message = models().GetInstantMessageMgr?.().GetMsgEntityById(id);
  const noticeTitle = message?.cfgArgs.ReadString("", "Title") ?? "";
  return lpk("gen_ipub.mob.I just replied to you in discussion forums of {TITLE}", { TITLE: noticeTitle });
}

class NoticesController extends ModuleController {
  moduleName = module.name;
  /** The manager of notices. Undefined until the view has loaded. */
  get mdlPubInfoMgr() {
    return models().mdlInfoPubModelMgr?.getNoticeMgr();
  }
  mdlLpMgr = models().getServerEventMgr();
  mdlUserMgr = models().GetUserMgr();
}

/**
 * The globals use noticesModule only inside a function, because the constant has no value until
 * defineModule returns.
 */
const noticesModule = defineModule<NoticesPanel>({
  ...module,
  globals: {
    app: { ActiveInfoPubPnl: () => noticesModule.open() },
    "app.IMPL.BMOD.IPUB": { ctlPubInfoCtl: new NoticesController() },
  },
  models: () => ({ mdlInfoPubModelMgr: new CInfoPubModelMgr() }),
  mainRow: {
    id: "idListInfoPubItem",
    title: "gen_ipub.Information Publishing",
    icon: "icon-infopub icon-xinwen",
    order: 900,
    window: "#gen.ipub.",
    hasNews: (panel) => panel.hasUnread,
  },
  messages: { "IPub/Msg/Diz": formatReplyMessage },
  events: {
    "IPubMsg.Add"(payload, view) {
      const notice = new CConfig();
      notice.fillFromIni(payload);
      // Drafts and notices that were already read stop here, before the refresh and the
      // notification.
      if (notice.ReadDWord("", "PendingState") !== noticeState.unread) return;
      view.runWhenLoaded((panel) => panel.markAsStale());
      notifyAboutNotice(notice);
    },
    "IPubMsg.Remove"(_, view) {
      view.runWhenLoaded((panel) => panel.markAsStale());
      CancelNotification(NotificationType.INFOPUB);
    },
    "IPubMsg.Status": (_, view) => view.runWhenLoaded((panel) => panel.markAsStale()),
  },
  notifications: { [NotificationType.INFOPUB]: (id, view) => view.open((panel) => panel.openNotice(id)) },
});

// refresh when the long poll may have missed events
models()
  .getServerEventMgr()
  .addLostEventsListener(() => noticesModule.runWhenLoaded((panel) => panel.markAsStale()));
