import { lpk } from "../../app/lpk.ts";
import { retryUntilDone } from "../../app/retry.ts";
import type { CConfig } from "../../core/config.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { dword, type Id } from "../../core/record.ts";
import { shareInFlight } from "../../core/shared-work.ts";
import { IdTable } from "../../model/id-table.ts";
import { type Callback, type RequestOptions, type Result, Service } from "../../model/service.ts";
import type { PickRow } from "../../ui/multi-content-select.ts";
import { CPartWfs, openListMarker, pathNames, SchemeRecord } from "./records.ts";
import { stepArguments } from "./request-scheme.ts";

/** A scheme in full: what requests of one kind ask, and who decides on them. */
export class CWfs extends SchemeRecord {
  declare nId: number;

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.nId = Number(id);
  }

  /** The columns of the request form, one subkey a section. */
  GetColFields(): CConfig {
    return this.cfgColumns;
  }

  GetApArgsCfgByName(name: string): CConfig | null {
    return stepArguments(this.cfgAp, name);
  }
}

/** The schemes under which requests are filed. */
export class CWfsMgr extends Service {
  path = "/KVB/LCore/WFS";
  private readonly schemes = new IdTable(() => CPartWfs);
  private readonly forApplicant = new IdTable(() => CPartWfs);
  private paths: [code: string, name: string][] = [];
  private scheme: CWfs | undefined;
  private readonly asked = new LatestOnly();
  /** Missing in the newest list, too. */
  private readonly unknown = new Set<Id>();

  /** From the lists that the client starts with. */
  refill(list: CConfig): void {
    this.schemes.refill(list);
    this.paths = pathNames.read(list, "") as [string, string][];
  }

  RetriveList = this.request("GET RetriveList", undefined, (answer) => this.refill(answer));

  /** A scheme may be newer than the page: then the list is asked for again, and its name shows when it has come. */
  private find(id: Id): CPartWfs | undefined {
    const found = this.schemes.get(id);
    if (!found && Number(id) !== 0 && !this.unknown.has(id)) void this.search(id);
    return found;
  }
  private readonly search = shareInFlight(async (id: Id) => {
    this.unknown.add(id);
    await retryUntilDone(() => this.RetriveList(null, null, { bShowLoadMask: false }));
  });

  GetNameById(id: Id): string {
    return this.find(id)?.stName ?? "";
  }

  /** 0 for a scheme that the server does not have. */
  GetTypeById(id: Id): number {
    return this.find(id)?.nType ?? 0;
  }

  GetWfsComboInfo(bWithAny = false): [id: number, name: string][] {
    const rows = this.schemes.all.map(({ nId, stName }): [number, string] => [nId, stName]);
    return bWithAny ? [...rows, [0, lpk("<Any>")]] : rows;
  }

  RetriveListForApplicant = this.request("GET RetriveListForApplicant", undefined, (answer) =>
    this.forApplicant.refill(answer),
  );

  /** The schemes that the user may file under, or all, without those of some types. */
  GetMobileSelectFieldSchemeInfo(bAll = false, exceptTypes: readonly number[] = []): PickRow[] {
    return (bAll ? this.schemes : this.forApplicant).all
      .filter(({ nType }) => !exceptTypes.includes(nType))
      .map(({ nId, stName, stSp }) => [nId, stName, stSp]);
  }

  /** Loads a scheme and makes it the current one, unless another has been asked for since. */
  GetWfsById(id: Id, fnCb?: Callback | null, scope?: unknown, o?: RequestOptions): Promise<Result<CWfs>> {
    const isWanted = this.asked.start();
    const load = this.request("POST Get", dword("ID"), (answer) => {
      const scheme = new CWfs(id, answer);
      if (isWanted()) this.scheme = scheme;
      return scheme;
    });
    return load(Number(id), fnCb, scope, o);
  }

  GetCurWfs(): CWfs | undefined {
    return this.scheme;
  }

  JudgeCustStringSetFieldCanEdit(choices: readonly string[]): boolean {
    return choices.includes(openListMarker);
  }

  GetJudgeCustStringSetFieldCanEditFlag(): string {
    return openListMarker;
  }

  GetWfsAp(): [code: string, name: string][] {
    return this.paths;
  }
}
