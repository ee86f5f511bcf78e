import { watchEffect } from "vue";
import { mainPage } from "../app/main-page.ts";
import { beginMessages } from "./begin.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import { IMsgIFramePanel } from "./panel.ts";

export interface Messages {
  ctl: CInstantMessagerCtl;
  panel: IMsgIFramePanel;
}

/** After the main list. Whoever wants to see the panel waits for its first list, good or bad. */
export function startMessages(): Messages {
  const { mdl, ctl } = beginMessages();
  const panel = new IMsgIFramePanel(mdl, ctl);
  ctl.panel = panel;
  watchEffect(() => mainPage()?.MarkHaveNewMsgTip(mdl.HasUnreadMsgForView()));
  void panel.lists.recent.load({ bShowLoadMask: false }).then(() => ctl.GetContainerStatus().arrive());
  return { ctl, panel };
}
