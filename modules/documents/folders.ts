import { lpk, type Operation, type RequestOptions, SettingTable } from "#client";
import {
  BIT_MANAGE,
  BITS_READ,
  type CConfig,
  type Id,
  joinSegments,
  MarkGridColumnBg,
  samePath,
  treeFromPaths,
} from "#records";
import module from "./module.json";
import { CDocTree, CPartDocTree } from "./records.ts";

/** The last member tells a folder from a document. */
export type FolderRow = [id: number, parent: number, name: string, time: string, isFolder: true];

interface Chosen {
  bIncDeprecated?: boolean;
  /** The folders of the past that was asked for last. */
  bIsRev?: boolean;
}

export interface FolderNode {
  stId: number | "";
  /** Grey for a folder out of service. */
  text: string;
  stNormalText: string;
  sorttext: string;
  stSp: string;
  expanded: boolean;
  leaf?: boolean;
  readonly iconCls: string;
  children: FolderNode[];
}

function nodeOf(name: string, folder: CPartDocTree | undefined, isWhole: boolean): FolderNode {
  return {
    stId: folder?.nId ?? "",
    text: folder?.bIsDeprecated ? MarkGridColumnBg(name) : name,
    stNormalText: name,
    sorttext: (folder?._stSeq ?? "") + name,
    stSp: folder?.stSp ?? "",
    expanded: isWhole,
    ...(isWhole && { leaf: false }),
    get iconCls() {
      return this.expanded && this.children.length > 0 ? "treefolderopen" : "treefolder";
    },
    children: [],
  };
}

/** The folders of the company's documents: all of them come when the client starts. */
export class CDocTreeMgr extends SettingTable<CPartDocTree, CDocTree> {
  path = "GEN/DMGR/DocTree";
  row = CPartDocTree;
  record = CDocTree;
  /** Without it, an empty table says nothing. */
  bIsLoaded = false;

  protected override refill(tree: CConfig, bWithContent?: boolean): void {
    super.refill(tree, bWithContent);
    this.bIsLoaded = true;
  }

  private readonly loadAll = this.request("GET RetriveList", undefined, (answer) => this.refill(answer));
  /** The callback's scope comes with the options. */
  override RetriveList: Operation<[]> = (fnCb, options) => {
    const { iScope, ...o } = (options ?? {}) as RequestOptions & { iScope?: unknown };
    return this.loadAll(fnCb, iScope, o);
  };

  private chosen({ bIncDeprecated = false, bIsRev = false }: Chosen): CPartDocTree[] {
    return this.all(bIsRev).filter((folder) => bIncDeprecated || !folder.bIsDeprecated);
  }

  /** The folders in one folder; those at the top for an id that no folder has. */
  GetDirectChildTreeNode(nId: Id, chosen: Chosen = {}): FolderRow[] {
    const folder = this.GetEntityById(nId);
    const above = folder?.GetPathName() ?? [];
    if (folder && above.length === 0) return [];
    return this.chosen(chosen).flatMap((one): FolderRow[] => {
      const steps = one.GetPathName();
      const name = steps.pop();
      if (name === undefined || !samePath(steps, above)) return [];
      return [[one.nId, folder?.nId ?? 0, name, one.stTimestampDisValue, true]];
    });
  }

  GetTreeData({ bAddNone, ...chosen }: Chosen & { bAddNone?: boolean } = {}): FolderNode[] {
    const byPath = new Map(this.all().map((folder) => [joinSegments(folder.GetPathName()), folder]));
    const top = treeFromPaths(
      this.chosen(chosen),
      (folder) => folder.GetPathName(),
      (steps, own) => nodeOf(steps.at(-1)!, byPath.get(joinSegments(steps)) ?? own, own !== undefined),
    );
    if (bAddNone) top.push({ ...nodeOf(lpk("<None>"), undefined, false), stId: 0, leaf: true });
    return top;
  }

  GetComboInfo({ bAddNone = false } = {}): [id: number, path: string, phrase: string, sorttext?: string][] {
    const rows = this.live().map((folder): [number, string, string, string] => {
      const { nId, stName, stSp, _stSeq } = folder;
      return [nId, folder.GetPathName().join("\\"), stSp, _stSeq + stName];
    });
    return bAddNone ? [...rows, [0, lpk("<None>"), ""]] : rows;
  }

  GetById = this.load;
  GetCurDocTree = (bNew?: boolean) => this.current(bNew);
  Add = this.add;
  Reset = this.save;
  private readonly rename = this.request("PUT Reset", () => this.current().Export());
  ResetNameByTreeNode: Operation<[steps: readonly string[]]> = (steps, ...rest) => {
    this.current().SetName(steps);
    return this.rename(...rest);
  };
  RemoveById = this.remove;
  RecalcAllSp = this.RecalAllSp;
  RemoveTblById = (nId: Id) => this.drop(nId);
  AddOrUpdateTbl = () => this.updateListRow();
  GetDefaultCust = this.defaults(module.name, "doc_tree");
  DocTreeCanManage = () => this.HasPermission("#gen.dmgr.doctree.", BIT_MANAGE);
  DocTreeCanExport = () => this.HasPermission("#gen.dmgr.doctree.etl.", BITS_READ);

  RetriveDocTreeListRev: Operation<[at?: { nToPoint?: string }]> = ({ nToPoint } = {}, ...rest) =>
    this.listAt({ stToPoint: nToPoint }, ...rest);
  GetDocTreeRev = this.loadAt;
  GetDocTreeRevLst = this.revisions;
  GetDocTreeDiffBrief = this.diffBrief;
  GetDocTreeNameByIdRev = this.nameAt;
}
