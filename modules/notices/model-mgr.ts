import { asStartUpTask, showFailure } from "#client";
import { addAliases } from "#records";
import type { CInfoPubMgr } from "./notices.ts";

declare global {
  interface ModuleModels {
    mdlInfoPubModelMgr: CInfoPubModelMgr;
  }
}

export class CInfoPubModelMgr {
  /** Created by view.ts, so undefined until the view has loaded. */
  declare noticeMgr: CInfoPubMgr;
  getNoticeMgr = () => this.noticeMgr;

  RefreshAll = asStartUpTask(async () => {
    // undefined during start-up: the panel then loads the first page itself
    const result = await this.noticeMgr?.loadNotices();
    if (result?.bOk === false) showFailure("gen_ipub.err.set.msg.loadcfg", result);
  });
}

addAliases(CInfoPubModelMgr, {
  mdlInfoPubMgr: "noticeMgr",
  GetInfoPubMgr: "getNoticeMgr",
});
