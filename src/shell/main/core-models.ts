import { CModelMgr } from "../../model/model-mgr.ts";

export const makeModels = (): CModelMgr => new CModelMgr();
