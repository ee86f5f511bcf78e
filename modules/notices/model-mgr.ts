import { asStartUpTask, showFailure } from "#client";
import type { CInfoPubMgr } from "./notices.ts";

declare global {
  interface ModuleModels {
    mdlInfoPubModelMgr: CInfoPubModelMgr;
  }
}

export class CInfoPubModelMgr {
  /** Created by view.ts, so undefined until the view has loaded. */
  declare mdlInfoPubMgr: CInfoPubMgr;
  GetInfoPubMgr = () => this.mdlInfoPubMgr; // manager of notices

  RefreshAll = asStartUpTask(async () => {
    // undefined during start-up: the panel then loads the first page itself
    const result = await this.mdlInfoPubMgr?.RetriveList();
    if (result?.bOk === false) showFailure("gen_ipub.err.set.msg.loadcfg", result);
  });
}
