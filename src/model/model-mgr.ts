import { showFailure } from "../app/boxes.ts";
import { runWhenTextsLoaded } from "../app/lpk.ts";
import { addAliases } from "../core/aliases.ts";
import { CLpWaitMessageMgr } from "../net/long-poll.ts";
import { CAppMgr } from "./app-mgr.ts";
import { CBrowserMgr } from "./browser-mgr.ts";
import type { RequestOptions } from "./service.ts";
import { CCostCenterMgr, CRacePartyMgr, CRoleMgr, CSiteGeoMgr, CTzTpMgr } from "./small-mgrs.ts";
import { type TableFillers, TablesMgr } from "./tables-mgr.ts";
import { CUserMgr } from "./user-mgr.ts";

function makeGetter<T>(value: T): () => T {
  return () => value;
}

/** Creates and holds the managers of the shell. Business modules add their own as members. */
export class CModelMgr extends TablesMgr {
  apiPath = "/KVB/LCore";
  getLoggedInUserMgr = makeGetter(new CAppMgr());
  getUserSettingsMgr = makeGetter(new CBrowserMgr());
  GetUserMgr = makeGetter(new CUserMgr());
  getSiteAndPlaceMgr = makeGetter(new CSiteGeoMgr());
  GetCostCenterMgr = makeGetter(new CCostCenterMgr());
  GetRoleMgr = makeGetter(new CRoleMgr());
  getEthnicGroupAndPartyMgr = makeGetter(new CRacePartyMgr());
  /** Returns the manager of time zones. */
  GetTzTpMgr = makeGetter(new CTzTpMgr());
  getServerEventMgr = makeGetter(new CLpWaitMessageMgr());

  /** Functions that fill the tables from the response of `BatchRetriveList`. Third-party code may add entries. */
  readonly fillersByTable: TableFillers = {
    ...this.GetUserMgr().tableFillers,
    ...this.getSiteAndPlaceMgr().tableFillers,
    CostCenter: this.GetCostCenterMgr().refill,
    Role: this.GetRoleMgr().refill,
  };
  private readonly loadAllTablesAtOnce = this.loadAllInOneRequest(this.fillersByTable);

  /** Loads the company's lists. Calls `fnDone` even after a failure, because the client can start without them. */
  async BatchRetriveList(fnDone?: (() => void) | null, scope?: unknown, options?: RequestOptions): Promise<void> {
    const result = await this.loadAllTablesAtOnce(options);
    if (!result.bOk) runWhenTextsLoaded(() => showFailure("Unable to accomplish the specified operation", result));
    fnDone?.call(scope ?? this);
  }
}

addAliases(CModelMgr, {
  GetAppMgr: "getLoggedInUserMgr",
  GetBrowserMgr: "getUserSettingsMgr",
  GetSiteGeoMgr: "getSiteAndPlaceMgr",
  GetRacePartyMgr: "getEthnicGroupAndPartyMgr",
  GetLpWaitMessageMgr: "getServerEventMgr",
});
