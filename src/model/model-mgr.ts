import { showFailure } from "../app/boxes.ts";
import { onceTextsAreHere } from "../app/lpk.ts";
import type { CConfig } from "../core/config.ts";
import { CLpWaitMessageMgr } from "../net/long-poll.ts";
import { CAppMgr } from "./app-mgr.ts";
import { CBrowserMgr } from "./browser-mgr.ts";
import { Service } from "./service.ts";
import { CCostCenterMgr, CRacePartyMgr, CRoleMgr, CSiteGeoMgr, CTzTpMgr } from "./small-mgrs.ts";
import { CUserMgr } from "./user-mgr.ts";

/** Owns the core managers for the whole run; business modules add theirs beside them. */
export class CModelMgr extends Service {
  path = "/KVB/LCore";
  /** Who else takes a part of the lists that the client starts with, by its name. */
  readonly lists: Record<string, (list: CConfig) => void> = {};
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

  /** They did not come: whoever needs them asks again. */
  lacksLists = false;

  private readonly loadLists = this.request("GET BatchRetriveList", undefined, (answer) => {
    const list = (name: string) => answer.ObtainSubkeyIfExist(name);
    const { user, site, costCenter, role } = this.managers;
    user.refill(list("User"), list("Group"), list("UserType"));
    site.refill(list("Site"), list("Place"));
    costCenter.refill(list("CostCenter"));
    role.refill(list("Role"));
    for (const [name, refill] of Object.entries(this.lists)) refill(list(name));
  });

  /** Calls back in every case: without its lists the client still starts. */
  async BatchRetriveList(
    fnDone?: (() => void) | null,
    scope?: unknown,
    o?: { bShowLoadMask?: boolean },
  ): Promise<void> {
    const answer = await this.loadLists(null, null, o);
    this.lacksLists = !answer.bOk;
    if (!answer.bOk) onceTextsAreHere(() => showFailure("Unable to accomplish the specified operation", answer));
    fnDone?.call(scope ?? this);
  }
}
