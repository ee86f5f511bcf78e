import { models } from "#client";
import type { CDocModelMgr } from "./model-mgr.ts";

/** Returns the module's managers. entry.ts creates them. */
export const documentModel = (): CDocModelMgr => models().mdlDocModelMgr!;
