import type { CModelMgr } from "../model/model-mgr.ts";
import type { WorkflowManagers } from "../workflow/model/workflow-models.ts";

declare global {
  /** Each business module declares its model manager here. It is undefined if the module isn't installed. */
  interface ModuleModels {}
}

export interface Models extends CModelMgr, WorkflowManagers, Partial<ModuleModels> {}

let rootManager: Models | null = null;

/** The root model manager. Throws if called before the main page has started, for example while a module loads. */
export function models(): Models {
  if (!rootManager) throw new Error("The root model manager is made when the main page starts");
  return rootManager;
}

/** Like `models`, but returns null before the main page has started, for example on the login page. */
export const modelsOrNull = (): Models | null => rootManager;

/** Sets what `models()` returns. */
export function setModels(manager: CModelMgr | null): void {
  rootManager = manager as Models | null;
}
