/*
 * Builds a model manager and passes it through `withWorkflowModels`.
 */
import { CModelMgr } from "../../model/model-mgr.ts";
import { withWorkflowModels } from "../../workflow/model/workflow-models.ts";

/**
 * Nothing is kept here: each call constructs a new manager.
 */
export const makeModels = (): CModelMgr => withWorkflowModels(new CModelMgr());
