import { models } from "#client";
import type { CInfoPubModelMgr } from "./model-mgr.ts";

/** The module's own; the entry makes them before anything else of it runs. */
export const managers = (): CInfoPubModelMgr => models().mdlInfoPubModelMgr!;
