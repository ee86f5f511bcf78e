import { lpk } from "../../app/lpk.ts";
import { refreshWithRetry } from "../../app/retry.ts";
import { addAliases } from "../../core/aliases.ts";
import type { CConfig } from "../../core/config.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { dword, type Id } from "../../core/record.ts";
import { shareInFlight } from "../../core/shared-work.ts";
import { IdTable } from "../../model/id-table.ts";
import { trackNameLoad } from "../../model/name-loads.ts";
import { type Callback, type RequestOptions, type Result, Service } from "../../model/service.ts";
import type { ChoiceRow } from "../../ui/multi-content-select.ts";
import { approvalStepNamesColumn, CPartWfs, otherValuesAllowedMarker, SchemeRecord } from "./records.ts";
import { findApprovalStepArguments } from "./request-scheme.ts";

/** A scheme: the form of its requests and their approval path. */
export class CWfs extends SchemeRecord {
  declare nId: number;

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.nId = Number(id);
  }

  /** Returns a tree with one subkey for each section. */
  getFormColumns(): CConfig {
    return this.cfgColumns;
  }

  /** Returns the settings of an approval step. */
  GetApArgsCfgByName(name: string): CConfig | null {
    return findApprovalStepArguments(this.cfgAp, name);
  }
}

addAliases(CWfs, {
  GetColFields: "getFormColumns",
});

/** The schemes from which users create requests. */
export class CWfsMgr extends Service {
  apiPath = "/KVB/LCore/WFS";
  private readonly schemes = new IdTable(() => CPartWfs);
  private readonly schemesOfferedToUser = new IdTable(() => CPartWfs);
  private approvalStepNames: [code: string, name: string][] = [];
  private currentScheme: CWfs | undefined;
  private readonly schemeLoadTracker = new LatestOnly();
  /** Unknown ids for which the list was loaded again. It isn't loaded a second time for them. */
  private readonly idsSearchedOnServer = new Set<Id>();

  /** Takes the list from the start-up response. */
  readSchemes(list: CConfig): void {
    this.schemes.refill(list);
    this.approvalStepNames = approvalStepNamesColumn.read(list, "") as [string, string][];
  }

  RetriveList = this.defineRequest("GET RetriveList", undefined, (response) => this.readSchemes(response));

  /** If the scheme is newer than the page, the list is loaded again, and views update when it has arrived. */
  private findSchemeOrReloadList(id: Id): CPartWfs | undefined {
    const scheme = this.schemes.get(id);
    if (!scheme && Number(id) !== 0 && !this.idsSearchedOnServer.has(id)) void trackNameLoad(this.reloadSchemes(id));
    return scheme;
  }
  private readonly refreshSchemes = refreshWithRetry(() => this.RetriveList(null, null, { bShowLoadMask: false }));
  private readonly reloadSchemes = shareInFlight(async (id: Id) => {
    await this.refreshSchemes();
    this.idsSearchedOnServer.add(id);
  });

  GetNameById(id: Id): string {
    return this.findSchemeOrReloadList(id)?.stName ?? "";
  }

  /** 0 for an unknown scheme. */
  GetTypeById(id: Id): number {
    return this.findSchemeOrReloadList(id)?.nType ?? 0;
  }

  listSchemeIdsAndNames(bWithAny = false): [id: number, name: string][] {
    const idsAndNames = this.schemes.all.map(({ nId, stName }): [number, string] => [nId, stName]);
    return bWithAny ? [...idsAndNames, [0, lpk("<Any>")]] : idsAndNames;
  }

  loadSchemesOfferedToUser = this.defineRequest("GET RetriveListForApplicant", undefined, (response) =>
    this.schemesOfferedToUser.refill(response),
  );

  /** The schemes that the user may choose for a new request, or with `bAll` all schemes. */
  listSchemeChoices(bAll = false, exceptTypes: readonly number[] = []): ChoiceRow[] {
    return (bAll ? this.schemes : this.schemesOfferedToUser).all
      .filter(({ nType }) => !exceptTypes.includes(nType))
      .map(({ nId, stName, stSp }) => [nId, stName, stSp]);
  }

  /** Makes the scheme the current one, unless a newer call was made meanwhile. */
  loadAsCurrentScheme(
    id: Id,
    fnCb?: Callback | null,
    scope?: unknown,
    options?: RequestOptions,
  ): Promise<Result<CWfs>> {
    const isLatestLoad = this.schemeLoadTracker.start();
    const loadScheme = this.defineRequest("POST Get", dword("ID"), (response) => {
      const scheme = new CWfs(id, response);
      if (isLatestLoad()) this.currentScheme = scheme;
      return scheme;
    });
    return loadScheme(Number(id), fnCb, scope, options);
  }

  loadFormColumns = this.defineRequest("POST Get", dword("ID"), (response, id) =>
    new CWfs(id, response).getFormColumns(),
  );

  getCurrentScheme(): CWfs | undefined {
    return this.currentScheme;
  }

  /** True if users may also type a value that isn't among the choices. */
  JudgeCustStringSetFieldCanEdit(choices: readonly string[]): boolean {
    return choices.includes(otherValuesAllowedMarker);
  }

  /** Returns the choice that means "users may also type other values". */
  GetJudgeCustStringSetFieldCanEditFlag(): string {
    return otherValuesAllowedMarker;
  }

  getApproverCodesAndNames(): [code: string, name: string][] {
    return this.approvalStepNames;
  }
}

addAliases(CWfsMgr, {
  GetWfsComboInfo: "listSchemeIdsAndNames",
  RetriveListForApplicant: "loadSchemesOfferedToUser",
  GetMobileSelectFieldSchemeInfo: "listSchemeChoices",
  GetWfsById: "loadAsCurrentScheme",
  GetCurWfs: "getCurrentScheme",
  GetWfsAp: "getApproverCodesAndNames",
});
