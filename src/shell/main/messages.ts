/** Creates the messages panel and its globals for third-party code. */

import { createMessagePanel, type MessagePanelAndController } from "../../messaging/create-panel.ts";
import { IMsgIFramePanel } from "../../messaging/panel.ts";
import { exposeGlobals } from "../../public/expose-globals.ts";
import "../../ui/style/parts.css";

/**
 * Builds a new panel with each call, so `MainApp.loadMessagePanel` wraps it in `once`. The three
 * functions are handed out detached from the panel and must work without `this`. The globals are
 * set before the caller gets the panel.
 */
export function createMessagePanelWithGlobals(): MessagePanelAndController {
  const messagePanelAndController = createMessagePanel();
  const { isEmojiPickerOpen, closeEmojiPicker, showAttachment } = messagePanelAndController.panel;
  exposeGlobals({
    app: { IsIMsgShowEmoji: isEmojiPickerOpen, HideIMsgShowEmoji: closeEmojiPicker },
    "app.IMPL.BASE": { fnIMsgShowMsgAtt: showAttachment },
    "QXMS.UI.MOBILE": { IMsgIFramePanel },
  });
  return messagePanelAndController;
}
