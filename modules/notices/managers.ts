import { models } from "#client";
import type { CInfoPubModelMgr } from "./model-mgr.ts";

/** The module's managers. entry.ts creates them first. */
export const managers = (): CInfoPubModelMgr => models().mdlInfoPubModelMgr!;
