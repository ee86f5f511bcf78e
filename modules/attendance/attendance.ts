import { models } from "#client";
import type { CHRAMModelMgr } from "./model-mgr.ts";

/** The module's managers. */
export const attendance = (): CHRAMModelMgr => models().mdlHRAMMgr!;
