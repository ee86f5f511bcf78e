import { showFailure } from "../app/boxes.ts";
import { onceTextsAreHere } from "../app/lpk.ts";
import { CLpWaitMessageMgr } from "../net/long-poll.ts";
import { CAppMgr } from "./app-mgr.ts";
import { CBrowserMgr } from "./browser-mgr.ts";
import { CCostCenterMgr, CRacePartyMgr, CRoleMgr, CSiteGeoMgr, CTzTpMgr } from "./small-mgrs.ts";
import { type Parts, TablesMgr } from "./tables-mgr.ts";
import { CUserMgr } from "./user-mgr.ts";

/** Owns the core managers for the whole run; business modules add theirs beside them. */
export class CModelMgr extends TablesMgr {
  path = "/KVB/LCore";
  private readonly managers = {
    app: new CAppMgr(),
    browser: new CBrowserMgr(),
    user: new CUserMgr(),
    site: new CSiteGeoMgr(),
    costCenter: new CCostCenterMgr(),
    role: new CRoleMgr(),
    raceParty: new CRacePartyMgr(),
    timeZone: new CTzTpMgr(),
    longPoll: new CLpWaitMessageMgr(),
  };

  GetAppMgr = () => this.managers.app;
  GetBrowserMgr = () => this.managers.browser;
  GetUserMgr = () => this.managers.user;
  GetSiteGeoMgr = () => this.managers.site;
  GetCostCenterMgr = () => this.managers.costCenter;
  GetRoleMgr = () => this.managers.role;
  GetRacePartyMgr = () => this.managers.raceParty;
  GetTzTpMgr = () => this.managers.timeZone;
  GetLpWaitMessageMgr = () => this.managers.longPoll;

  /** Others may take a part, too. */
  readonly lists: Parts = {
    User: (list) => this.managers.user.refillUsers(list),
    Group: (list) => this.managers.user.refillGroups(list),
    UserType: (list) => this.managers.user.refillTypes(list),
    Site: (list) => this.managers.site.refillSites(list),
    Place: (list) => this.managers.site.refillPlaces(list),
    CostCenter: (list) => this.managers.costCenter.refill(list),
    Role: (list) => this.managers.role.refill(list),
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
