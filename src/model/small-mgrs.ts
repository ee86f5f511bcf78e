import { addAliases } from "../core/aliases.ts";
import type { CConfig } from "../core/config.ts";
import { dword } from "../core/record.ts";
import { NamedTable, type PathRow } from "./named-table.ts";
import { CSite } from "./records/company.ts";
import { idWithRights, Service } from "./service.ts";
import type { TableFillers } from "./tables-mgr.ts";

/** Sites and geographic places. No site has the same id as a place. */
export class CSiteGeoMgr extends Service {
  apiPath = "/KVB/LCore/Site";
  private readonly companySites = new NamedTable();
  private readonly places = new NamedTable();
  private lastLoadedSite = new CSite();

  readonly tableFillers: TableFillers = {
    Site: (list) => this.companySites.refill(list),
    Place: (list) => this.places.refill(list),
  };

  getSiteOrPlaceName(id: number): string {
    return this.companySites.nameOf(id) || this.places.nameOf(id);
  }

  GetSitePathById(id: number): string {
    return this.companySites.pathOf(id);
  }

  /** Returns a path, such as "中国\广州". */
  getSiteOrPlacePath(id: number): string {
    return this.companySites.pathOf(id) || this.places.pathOf(id);
  }

  GetSiteEntityById(id: number): { stName: string } | undefined {
    return this.companySites.get(id);
  }

  loadSite = this.defineRequest("POST Get", idWithRights(dword("ID")), (response, id) => {
    this.lastLoadedSite = new CSite(id, response);
    return this.lastLoadedSite;
  });

  /** Returns the site that was loaded last. */
  GetCurSite(): CSite {
    return this.lastLoadedSite;
  }

  ExportCurrentSite(): CSite {
    return this.lastLoadedSite;
  }

  listSiteChoices(): PathRow[] {
    return this.companySites.makeRowsWithPaths();
  }

  listPlaceChoices(): PathRow[] {
    return this.places.makeRowsWithPaths();
  }
}

addAliases(CSiteGeoMgr, {
  GetCityNameById: "getSiteOrPlaceName",
  GetSiteById: "loadSite",
  GetMobileSiteInfo: "listSiteChoices",
  GetMobileSiteGeoComboInfo: "listPlaceChoices",
});

class NamedTableMgr extends Service {
  apiPath = "/KVB/LCore";
  protected readonly recordNames = new NamedTable(); // of roles or cost centres

  refill = (list: CConfig): void => this.recordNames.refill(list);

  GetNameById(id: number): string {
    return this.recordNames.nameOf(id);
  }
}

export class CRoleMgr extends NamedTableMgr {}

export class CCostCenterMgr extends NamedTableMgr {
  listCostCenterChoices(): [value: number, text: string, sp: string][] {
    return this.recordNames.all.map((row) => [row.nId, row.stName, row.stSp]);
  }
}

addAliases(CCostCenterMgr, {
  GetCostCenterInfoForWfeCombo: "listCostCenterChoices",
});

type ChoiceRows = [value: number, text: string][];

/** Its lists are empty, because only the desktop client loads them. */
export class CRacePartyMgr extends Service {
  apiPath = "/KVB/LCore/RaceParty";
  /** Returns nothing, because only the desktop client has the list. */
  listEthnicGroupChoices = (): ChoiceRows => [];
  /** Returns nothing, because only the desktop client has the list. */
  listPoliticalPartyChoices = (): ChoiceRows => [];
}

addAliases(CRacePartyMgr, {
  GetRaceForComboInfo: "listEthnicGroupChoices",
  GetPartyForComboInfo: "listPoliticalPartyChoices",
});

export class CTzTpMgr extends Service {
  apiPath = "/KVB/LCore/TzTp";
}
