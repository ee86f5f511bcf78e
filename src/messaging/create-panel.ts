import { watchEffect } from "vue";
import { mainPage } from "../app/main-page.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import { getMessageServices } from "./message-services.ts";
import { IMsgIFramePanel } from "./panel.ts";

export interface MessagePanelParts {
  ctl: CInstantMessagerCtl;
  panel: IMsgIFramePanel;
}

/** Called after the main list has loaded. The panel can be opened once its first list has loaded or failed. */
export function createMessagePanel(): MessagePanelParts {
  const { mdl, ctl } = getMessageServices();
  const panel = new IMsgIFramePanel(mdl, ctl);
  ctl.panel = panel;
  watchEffect(() => mainPage()?.MarkHaveNewMsgTip(mdl.HasUnreadMsgForView()));
  void panel.lists.recent.load({ bShowLoadMask: false }).then(() => ctl.GetContainerStatus().complete());
  return { ctl, panel };
}
