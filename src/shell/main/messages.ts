/** Messages, and the names by which pages of others reach their panel. */
import { IMsgIFramePanel } from "../../messaging/panel.ts";
import { type MessagePanelParts, createMessagePanel } from "../../messaging/create-panel.ts";
import { publish } from "../../public/names.ts";
import "../../ui/style/parts.css";

export function loadMessages(): MessagePanelParts {
  const messages = createMessagePanel();
  const { IsIMsgShowEmoji, HideIMsgShowEmoji, fnIMsgShowMsgAtt } = messages.panel;
  publish({
    app: { IsIMsgShowEmoji, HideIMsgShowEmoji },
    "app.IMPL.BASE": { fnIMsgShowMsgAtt },
    "QXMS.UI.MOBILE": { IMsgIFramePanel },
  });
  return messages;
}
