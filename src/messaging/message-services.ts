/** Manager and controller of messages. Third-party modules may need them before the panel is created. */
import { models } from "../app/models.ts";
import { CInstantMessagerCtl } from "./controller.ts";
import { CInstantMessageMgr } from "./message-mgr.ts";

let begun: { mdl: CInstantMessageMgr; ctl: CInstantMessagerCtl } | null = null;

/** Creates them at the first call. */
export function getMessageServices(): NonNullable<typeof begun> {
  if (!begun) {
    const mdl = new CInstantMessageMgr();
    mdl.SetConJMaxMsgCount(20);
    Object.assign(models(), { GetInstantMessageMgr: () => mdl });
    begun = { mdl, ctl: new CInstantMessagerCtl(mdl) };
  }
  return begun;
}
