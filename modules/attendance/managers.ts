import { models } from "#client";
import type { CHRAMModelMgr } from "./model-mgr.ts";

/** Returns the module's managers. view.ts creates them first. */
export const managers = (): CHRAMModelMgr => models().mdlHRAMMgr!;
