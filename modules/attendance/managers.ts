import { models } from "#client";
import type { CHRAMModelMgr } from "./model-mgr.ts";

/** Returns the module's managers. They exist once view.ts has loaded. */
export const attendanceModel = (): CHRAMModelMgr => models().mdlHRAMMgr!;
