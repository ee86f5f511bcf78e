import { watchEffect } from "vue";
import { mainPage } from "../app/main-page.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import { getMessageServices } from "./message-services.ts";
import { IMsgIFramePanel } from "./panel.ts";

export interface MessagePanelAndController {
  controller: CInstantMessagerCtl;
  panel: IMsgIFramePanel;
}

/** Called after the main list has loaded. The panel can be opened once its first list has loaded or failed. */
export function createMessagePanel(): MessagePanelAndController {
  const { manager, controller } = getMessageServices();
  const panel = new IMsgIFramePanel(manager, controller);
  controller.panel = panel;
  watchEffect(() => mainPage()?.setMessageDot(manager.hasUnreadMessages()));
  void panel.conversationLists.recentConversationList
    .load({ bShowLoadMask: false })
    .then(() => controller.getPanelLoadingStatus().finishLoading());
  return { controller, panel };
}
