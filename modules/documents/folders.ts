import { lpk, type Operation, type RequestOptions, SettingTable } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  colourText,
  type Id,
  joinSegments,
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

export interface FolderTreeNode {
  stId: number | "";
  /** Contains markup for deprecated folders, which are grey. */
  text: string;
  stNormalText: string;
  sorttext: string;
  stSp: string;
  expanded: boolean;
  leaf?: boolean;
  readonly iconCls: string;
  children: FolderTreeNode[];
}

function makeTreeNode(name: string, folder: CPartDocTree | undefined, isFolder: boolean): FolderTreeNode {
  return {
    stId: folder?.nId ?? "",
    text: folder?.bIsDeprecated ? colourText(name) : name,
    stNormalText: name,
    sorttext: (folder?._stSeq ?? "") + name,
    stSp: folder?.stSp ?? "",
    expanded: isFolder,
    ...(isFolder && { leaf: false }),
    get iconCls() {
      return this.expanded && this.children.length > 0 ? "treefolderopen" : "treefolder";
    },
    children: [],
  };
}

/** The folders of documents. All of them are loaded at start-up. */
export class CDocTreeMgr extends SettingTable<CPartDocTree, CDocTree> {
  apiPath = "GEN/DMGR/DocTree";
  rowClass = CPartDocTree;
  recordClass = CDocTree;
  /** True once the folders have loaded, even if the company has none. */
  isLoaded = false;

  protected override onRefill(): void {
    this.isLoaded = true;
  }

  private readonly loadFolders = this.defineRequest("GET RetriveList", undefined, (response) => this.refill(response));
  /** Other operations have a parameter for the callback's `this`. Here it is the option `iScope`. */
  override RetriveList: Operation<[]> = (fnCb, options) => {
    const { iScope, ...requestOptions } = (options ?? {}) as RequestOptions & { iScope?: unknown };
    return this.loadFolders(fnCb, iScope, requestOptions);
  };

  private listFolders({ bIncDeprecated = false, bIsRev = false }: FolderFilter): CPartDocTree[] {
    return this.listAllRows(bIsRev).filter((folder) => bIncDeprecated || !folder.bIsDeprecated);
  }

  /** Returns the direct subfolders of a folder, or the top folders if no folder has this id. */
  listSubfolders(nId: Id, filter: FolderFilter = {}): FolderRow[] {
    const parentFolder = this.GetEntityById(nId);
    const parentPath = parentFolder?.GetPathName() ?? [];
    if (parentFolder && parentPath.length === 0) return [];
    return this.listFolders(filter).flatMap((one): FolderRow[] => {
      const segments = one.GetPathName();
      const name = segments.pop();
      if (name === undefined || !samePath(segments, parentPath)) return [];
      return [[one.nId, parentFolder?.nId ?? 0, name, one.stTimestampDisValue, true]];
    });
  }

  makeTreeNodes({ bAddNone, ...filter }: FolderFilter & { bAddNone?: boolean } = {}): FolderTreeNode[] {
    const foldersByPath = new Map(this.listAllRows().map((folder) => [joinSegments(folder.GetPathName()), folder]));
    const topNodes = treeFromPaths(
      this.listFolders(filter),
      (folder) => folder.GetPathName(),
      (steps, own) => makeTreeNode(steps.at(-1)!, foldersByPath.get(joinSegments(steps)) ?? own, own !== undefined),
    );
    if (bAddNone) topNodes.push({ ...makeTreeNode(lpk("<None>"), undefined, false), stId: 0, leaf: true });
    return topNodes;
  }

  listChoices({ bAddNone = false } = {}): [id: number, path: string, phrase: string, sorttext?: string][] {
    const rows = this.listActiveRows().map((folder): [number, string, string, string] => {
      const { nId, stName, stSp, _stSeq } = folder;
      return [nId, folder.GetPathName().join("\\"), stSp, _stSeq + stName];
    });
    return bAddNone ? [...rows, [0, lpk("<None>"), ""]] : rows;
  }

  private readonly requestFolderRename = this.defineRequest("PUT Reset", () => this.getCurrent().Export());
  /** Renames or moves the current folder. `steps` is its new path. */
  ResetNameByTreeNode: Operation<[steps: readonly string[]]> = (steps, ...rest) => {
    this.getCurrent().setPathSegments(steps);
    return this.requestFolderRename(...rest);
  };
  GetDefaultCust = this.loadDefaultOptions(module.name, "doc_tree");
  RecalcAllSp = this.RecalAllSp;
  DocTreeCanManage = () => this.HasPermission("#gen.dmgr.doctree.", BIT_MANAGE);
  DocTreeCanExport = () => this.HasPermission("#gen.dmgr.doctree.etl.", BITS_READ);

  /** Loads the folders as they were at a past time. */
  RetriveDocTreeListRev: Operation<[at?: { nToPoint?: string }]> = ({ nToPoint } = {}, ...rest) =>
    this.loadListAtTime({ stToPoint: nToPoint }, ...rest);
}

addAliases(CDocTreeMgr, {
  GetDocTreeNameByIdRev: "loadNameAtTime",
  GetById: "load",
  GetCurDocTree: "getCurrent",
  RemoveById: "remove",
  RemoveTblById: "removeListRow",
  AddOrUpdateTbl: "updateListRow",
  GetDocTreeRev: "loadRevision",
  GetDocTreeRevLst: "listRevisions",
  GetDocTreeDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  GetTreeData: "makeTreeNodes",
  GetComboInfo: "listChoices",
  GetDirectChildTreeNode: "listSubfolders",
});
