import { CHREMUserExtMgr } from "./extensions.ts";

declare global {
  interface ModuleModels {
    mdlHREMMgr: CHREMModelMgr;
  }
}

export class CHREMModelMgr {
  private readonly userExtensionMgr = new CHREMUserExtMgr();
  GetExtUserMgr = () => this.userExtensionMgr; // users' data of this module
}
