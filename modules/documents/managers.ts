import { models } from "#client";
import type { CDocModelMgr } from "./model-mgr.ts";

/** The module's managers. entry.ts creates them first. */
export const managers = (): CDocModelMgr => models().mdlDocModelMgr!;
