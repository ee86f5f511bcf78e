/** The manager and the controller of messages. Third-party modules may need them before the panel exists. */
import { models } from "../app/models.ts";
import { CInstantMessagerCtl } from "./controller.ts";
import { CInstantMessageMgr } from "./message-mgr.ts";

let messageServices: { manager: CInstantMessageMgr; controller: CInstantMessagerCtl } | null = null;

/** Creates the services at the first call. */
export function getMessageServices(): NonNullable<typeof messageServices> {
  if (!messageServices) {
    const manager = new CInstantMessageMgr();
    manager.SetConJMaxMsgCount(20);
    Object.assign(models(), { GetInstantMessageMgr: () => manager });
    messageServices = { manager, controller: new CInstantMessagerCtl(manager) };
  }
  return messageServices;
}
