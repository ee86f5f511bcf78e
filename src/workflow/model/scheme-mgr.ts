/*
 * Holds the schemes under which requests are filed: a table by id with the names of approval
 * steps, the list offered to an applicant, and the one scheme last fetched in full. A refill
 * replaces the table and the step names together, while the offered list and the full scheme
 * change only when their own requests are answered. Lookups read what is held and fetch nothing,
 * so before that they give empty results or null.
 */
import type { CConfig } from "../../core/config.ts";
import { dword, type Fields, readColumns } from "../../core/record.ts";
import { Service } from "../../model/service.ts";
import { openListMarker, schemeColumns, schemeList } from "./records.ts";

/** The scheme under which a new request is filed. */
export class CWfs {
  private readonly data: Fields<typeof schemeColumns>;

  constructor(answer: CConfig) {
    // The columns are read once, here; the getters then hand out the same trees on every call, not
    // copies.
    this.data = readColumns(schemeColumns, answer);
  }

  get nType(): number {
    return this.data.nType;
  }
  get bExtension(): boolean {
    return this.data.bExtension;
  }
  get cfgCust(): CConfig {
    return this.data.cfgCust;
  }
  get cfgAp(): CConfig {
    return this.data.cfgAp;
  }
  GetColFields(): CConfig {
    return this.data.cfgColumns;
  }

  /** The arguments of the approval step that has this argument. */
  GetApArgsCfgByName(name: string): CConfig | null {
    for (const step of this.cfgAp.GetAllSubkeys(false)) {
      const args = this.cfgAp.ObtainSubkeyIfExist(`${step}\\Args`);
      // The first matching step wins. A name that is a subkey also gives the whole "Args" tree,
      // not the subkey.
      if (args.IsValueExist("", name) || args.IsSubkeyExist(name)) return args;
    }
    return null;
  }
}

type Scheme = Fields<typeof schemeList>["gSchemes"][number];

export class CWfsMgr extends Service {
  path = "/KVB/LCore/WFS";
  private schemes = new Map<number, Scheme>();
  private paths: Fields<typeof schemeList>["gPaths"] = [];
  private offered: Scheme[] = [];
  private own: CWfs | null = null;

  refill(list: CConfig): void {
    const { gSchemes, gPaths } = readColumns(schemeList, list);
    // Ids become numbers because the lookups take numbers. If an id occurs twice, the later row
    // wins.
    this.schemes = new Map(gSchemes.map((scheme) => [Number(scheme.stId), scheme]));
    this.paths = gPaths;
  }

  GetNameById(id: number): string {
    return this.schemes.get(id)?.stName ?? "";
  }
  GetTypeById(id: number): number {
    return this.schemes.get(id)?.nType ?? 0;
  }
  GetWfsComboInfo(_all = true): [id: number, name: string][] {
    return [...this.schemes].map(([id, { stName }]) => [id, stName]);
  }

  RetriveListForApplicant = this.request("GET RetriveListForApplicant", undefined, (answer) => {
    this.offered = readColumns(schemeList, answer).gSchemes;
  });

  GetMobileSelectFieldSchemeInfo(
    _all = false,
    exceptTypes: readonly number[] = [],
  ): [id: number, name: string, sp: string][] {
    return this.offered
      .filter(({ nType }) => !exceptTypes.includes(nType))
      .map(({ stId, stName, stSp }) => [Number(stId), stName, stSp]);
  }

  GetWfsById = this.request("POST Get", dword("ID"), (answer) => {
    // A new object replaces the old one, so a scheme that a caller already holds keeps its data.
    this.own = new CWfs(answer);
    return this.own;
  });

  GetCurWfs(): CWfs | null {
    return this.own;
  }

  /**
   * The marker is looked for as an entry of the choices, by exact match.
   */
  JudgeCustStringSetFieldCanEdit = (choices: readonly string[]): boolean => choices.includes(openListMarker);
  GetJudgeCustStringSetFieldCanEditFlag = (): string => openListMarker;

  GetWfsAp(): [code: string, name: string][] {
    return this.paths.map(({ stCode, stName }) => [stCode, stName]);
  }
}
