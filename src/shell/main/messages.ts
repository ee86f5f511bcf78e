/** Messages, and the names by which pages of others reach them. */
import { IMsgReplaceEmj, IMsgReplaceImgToEmj } from "../../messaging/emoji.ts";
import { type Messages, startMessages } from "../../messaging/start.ts";
import { publish } from "../../public/names.ts";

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
  });
  return messages;
}
