import type { CModelMgr } from "../model/model-mgr.ts";
import type { WorkflowManagers } from "../workflow/model/workflow-models.ts";

declare global {
  /** Each business module declares its model manager here. It is undefined if the module isn't installed. */
  interface ModuleModels {}
}

export interface Models extends CModelMgr, WorkflowManagers, Partial<ModuleModels> {}

let root: Models | null = null;

/** The root model manager. Throws if called before the main page has started, for example while a module loads. */
export function models(): Models {
  if (!root) throw new Error("The root model manager is made when the main page starts");
  return root;
}

/** Like `models`, but returns null before the main page has started, for example on the login page. */
export const modelsIfAny = (): Models | null => root;

export function setModels(manager: CModelMgr | null): void {
  root = manager as Models | null;
}
