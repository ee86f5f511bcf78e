import { asStartUpTask, showFailure } from "#client";
import type { CInfoPubMgr } from "./notices.ts";

declare global {
  interface ModuleModels {
    mdlInfoPubModelMgr: CInfoPubModelMgr;
  }
}

export class CInfoPubModelMgr {
  /** Comes with the view. */
  declare mdlInfoPubMgr: CInfoPubMgr;
  GetInfoPubMgr = () => this.mdlInfoPubMgr;

  RefreshAll = asStartUpTask(async () => {
    // at the start there is no manager yet: the panel will load the first page
    const answer = await this.mdlInfoPubMgr?.RetriveList();
    if (answer?.bOk === false) showFailure("gen_ipub.err.set.msg.loadcfg", answer);
  });
}
