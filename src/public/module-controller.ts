import type { CContainerStatus } from "../ui/container-status.ts";
import { viewOfModule } from "./module.ts";

/** A global such as `app.IMPL.BMOD.DOC.ctlDoc`. It tells third-party code whether the module's view has loaded. */
export abstract class ModuleController {
  abstract readonly moduleName: string;

  /** Does nothing, but third-party code calls it. */
  Init(): void {}
  GetContainerStatus = (): CContainerStatus => viewOfModule(this.moduleName).getLoadingStatus();
  get iStatus(): CContainerStatus {
    return this.GetContainerStatus();
  }
}
