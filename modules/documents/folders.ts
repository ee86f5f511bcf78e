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

/** Row of a folder. In rows of documents, the last member is false. */
export type FolderRow = [id: number, parent: number, name: string, time: string, isFolder: true];

interface FolderFilter {
  bIncDeprecated?: boolean;
  /** True for the folders of a past time, which must have been loaded before. */
  bIsRev?: boolean;
}

export interface FolderNode {
  stId: number | "";
  /** Contains markup for deprecated folders, which are grey. */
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

/** The folders of documents. All of them are loaded at start-up. */
export class CDocTreeMgr extends SettingTable<CPartDocTree, CDocTree> {
  path = "GEN/DMGR/DocTree";
  row = CPartDocTree;
  record = CDocTree;
  /** True once the folders have loaded, even if the company has none. */
  bIsLoaded = false;

  protected override refill(tree: CConfig, bWithContent?: boolean): void {
    super.refill(tree, bWithContent);
    this.bIsLoaded = true;
  }

  private readonly loadAll = this.request("GET RetriveList", undefined, (response) => this.refill(response));
  /** Other operations have a parameter for the callback's `this`. Here it is the option `iScope`. */
  override RetriveList: Operation<[]> = (fnCb, options) => {
    const { iScope, ...o } = (options ?? {}) as RequestOptions & { iScope?: unknown };
    return this.loadAll(fnCb, iScope, o);
  };

  private filtered({ bIncDeprecated = false, bIsRev = false }: FolderFilter): CPartDocTree[] {
    return this.all(bIsRev).filter((folder) => bIncDeprecated || !folder.bIsDeprecated);
  }

  /** Returns the direct subfolders of a folder, or the top folders if no folder has this id. */
  GetDirectChildTreeNode(nId: Id, chosen: FolderFilter = {}): FolderRow[] {
    const folder = this.GetEntityById(nId);
    const above = folder?.GetPathName() ?? [];
    if (folder && above.length === 0) return [];
    return this.filtered(chosen).flatMap((one): FolderRow[] => {
      const steps = one.GetPathName();
      const name = steps.pop();
      if (name === undefined || !samePath(steps, above)) return [];
      return [[one.nId, folder?.nId ?? 0, name, one.stTimestampDisValue, true]];
    });
  }

  GetTreeData({ bAddNone, ...chosen }: FolderFilter & { bAddNone?: boolean } = {}): FolderNode[] {
    const byPath = new Map(this.all().map((folder) => [joinSegments(folder.GetPathName()), folder]));
    const top = treeFromPaths(
      this.filtered(chosen),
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
  GetCurDocTree = (bNew?: boolean) => this.getCurrent(bNew);
  Add = this.add;
  Reset = this.save;
  private readonly rename = this.request("PUT Reset", () => this.getCurrent().Export());
  ResetNameByTreeNode: Operation<[steps: readonly string[]]> = (steps, ...rest) => {
    this.getCurrent().SetName(steps);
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
