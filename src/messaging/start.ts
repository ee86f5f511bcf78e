import { watchEffect } from "vue";
import { mainPage } from "../app/main-page.ts";
import { persist } from "../net/persist.ts";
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
  const { recent } = panel.lists;
  // whoever looks elsewhere still hears of what is unread
  void persist(async () => {
    const hasCome = recent.ready || (await recent.load({ bShowLoadMask: false }));
    ctl.GetContainerStatus().ChangeStatusToCompleted();
    return hasCome;
  });
  return { ctl, panel };
}
