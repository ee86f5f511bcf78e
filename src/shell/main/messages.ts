/** Messages, and the names by which pages of others reach their panel. */
import { IMsgIFramePanel } from "../../messaging/panel.ts";
import { type Messages, startMessages } from "../../messaging/start.ts";
import { publish } from "../../public/names.ts";
import "../../ui/style/parts.css";

export function loadMessages(): Messages {
  const messages = startMessages();
  const { IsIMsgShowEmoji, HideIMsgShowEmoji, fnIMsgShowMsgAtt } = messages.panel;
  publish({
    app: { IsIMsgShowEmoji, HideIMsgShowEmoji },
    "app.IMPL.BASE": { fnIMsgShowMsgAtt },
    "QXMS.UI.MOBILE": { IMsgIFramePanel },
  });
  return messages;
}
