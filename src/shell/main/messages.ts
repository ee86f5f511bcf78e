/** Messages, and the names by which pages of others reach them. */
import { CInstantMessagerCtl } from "../../messaging/controller.ts";
import { CConJ, CImMsg } from "../../messaging/conversation.ts";
import { IMsgReplaceEmj, IMsgReplaceImgToEmj } from "../../messaging/emoji.ts";
import { CInstantMessageMgr } from "../../messaging/message-mgr.ts";
import { IMsgIFramePanel } from "../../messaging/panel.ts";
import { BASE_IMSG_BASETYPE } from "../../messaging/records.ts";
import { type Messages, startMessages } from "../../messaging/start.ts";
import { publish } from "../../public/names.ts";
import "../../ui/style/parts.css";

export function loadMessages(): Messages {
  const messages = startMessages();
  const { ctl, panel } = messages;
  const { IsIMsgShowEmoji, HideIMsgShowEmoji, fnIMsgShowMsgAtt } = panel;
  publish({
    app: { IsIMsgShowEmoji, HideIMsgShowEmoji },
    "app.IMPL.BASE": {
      ctlIMsg: ctl,
      GetInstantMessagerCtl: () => ctl,
      IMsgReplaceEmj,
      IMsgReplaceImgToEmj,
      fnIMsgShowMsgAtt,
    },
    QXMS: { BASE_IMSG_BASETYPE },
    "QXMS.MODEL": { CConJ, CImMsg, CInstantMessageMgr },
    "QXMS.CONTROLLER": { CInstantMessagerCtl },
    "QXMS.UI.MOBILE": { IMsgIFramePanel },
  });
  return messages;
}
