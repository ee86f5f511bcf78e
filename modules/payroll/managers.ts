import { models } from "#client";
import type { CPayRollModelMgr } from "./model-mgr.ts";

/** The module's managers. The view's script creates them before it does anything else. */
export const managers = (): CPayRollModelMgr => models().mdlPayRollModelMgr!;
