import { models } from "#client";
import type { CPayRollModelMgr } from "./model-mgr.ts";

/** The module's own; the view makes them before anything else of it runs. */
export const managers = (): CPayRollModelMgr => models().mdlPayRollModelMgr!;
