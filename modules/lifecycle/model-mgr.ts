import { CHREMUserExtMgr } from "./extensions.ts";

declare global {
  interface ModuleModels {
    mdlHREMMgr: CHREMModelMgr;
  }
}

export class CHREMModelMgr {
  private readonly users = new CHREMUserExtMgr();
  GetExtUserMgr = () => this.users;
}
