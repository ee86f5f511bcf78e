import { models } from "#client";
import type { CInfoPubModelMgr } from "./model-mgr.ts";

/** Returns the module's managers. entry.ts creates them. */
export const noticeModel = (): CInfoPubModelMgr => models().mdlInfoPubModelMgr!;
