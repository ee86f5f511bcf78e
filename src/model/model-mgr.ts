import { showFailure } from "../app/boxes.ts";
import { onceTextsAreHere } from "../app/lpk.ts";
import { CLpWaitMessageMgr } from "../net/long-poll.ts";
import { CAppMgr } from "./app-mgr.ts";
import { CBrowserMgr } from "./browser-mgr.ts";
import { CCostCenterMgr, CRacePartyMgr, CRoleMgr, CSiteGeoMgr, CTzTpMgr } from "./small-mgrs.ts";
import { type Parts, TablesMgr } from "./tables-mgr.ts";
import { CUserMgr } from "./user-mgr.ts";

function always<T>(one: T): () => T {
  return () => one;
}

/** Owns the core managers for the whole run; business modules add theirs beside them. */
export class CModelMgr extends TablesMgr {
  path = "/KVB/LCore";
  GetAppMgr = always(new CAppMgr());
  GetBrowserMgr = always(new CBrowserMgr());
  GetUserMgr = always(new CUserMgr());
  GetSiteGeoMgr = always(new CSiteGeoMgr());
  GetCostCenterMgr = always(new CCostCenterMgr());
  GetRoleMgr = always(new CRoleMgr());
  GetRacePartyMgr = always(new CRacePartyMgr());
  GetTzTpMgr = always(new CTzTpMgr());
  GetLpWaitMessageMgr = always(new CLpWaitMessageMgr());

  /** Others may take a part, too. */
  readonly lists: Parts = {
    ...this.GetUserMgr().parts,
    ...this.GetSiteGeoMgr().parts,
    CostCenter: this.GetCostCenterMgr().refill,
    Role: this.GetRoleMgr().refill,
  };
  private readonly loadLists = this.together(this.lists);

  /** Calls back in every case: without its lists the client still starts. */
  async BatchRetriveList(
    fnDone?: (() => void) | null,
    scope?: unknown,
    o?: { bShowLoadMask?: boolean },
  ): Promise<void> {
    const answer = await this.loadLists(o);
    if (!answer.bOk) onceTextsAreHere(() => showFailure("Unable to accomplish the specified operation", answer));
    fnDone?.call(scope ?? this);
  }
}
