/** The manager and the controller of messages: modules of others may ask for them long before the panel is there. */
import { models } from "../app/models.ts";
import { CInstantMessagerCtl } from "./controller.ts";
import { CInstantMessageMgr } from "./message-mgr.ts";

let begun: { mdl: CInstantMessageMgr; ctl: CInstantMessagerCtl } | null = null;

/** The same ones at every call. */
export function beginMessages(): NonNullable<typeof begun> {
  if (!begun) {
    const mdl = new CInstantMessageMgr();
    mdl.SetConJMaxMsgCount(20);
    Object.assign(models(), { GetInstantMessageMgr: () => mdl });
    begun = { mdl, ctl: new CInstantMessagerCtl(mdl) };
  }
  return begun;
}
