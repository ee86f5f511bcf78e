import { models } from "#client";
import type { CPayRollModelMgr } from "./model-mgr.ts";

/** Returns the module's managers. view.ts creates them first. */
export const payrollModel = (): CPayRollModelMgr => models().mdlPayRollModelMgr!;
