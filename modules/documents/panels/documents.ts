import { shallowReactive } from "vue";
import { lpk, type RequestOptions, type Result, showFailure } from "#client";
import { PageList, type Panel, panelComponent, viewport } from "#forms";
import { type Id, LocaleCompare } from "#records";
import type { FolderRow } from "../folders.ts";
import { managers } from "../managers.ts";
import type { CPartDoc } from "../records.ts";
import DocumentsView from "./DocumentsView.vue";
import { DocDetailPanel } from "./document.ts";

const [loadFailed, withoutLoadMask] = ["gen_dmgr.err.set.doc.loadcfg", { bShowLoadMask: false }];

/**
 * Lists the content of a folder or of the top level. Subfolders and documents open on top of the list, so that "back" shows
 * it unchanged.
 */
export class DocMgrFramePanel implements Panel {
  readonly name = "DocMgrMain";
  readonly component = panelComponent(DocumentsView);
  readonly nTreeNode: number;
  readonly title: string;
  readonly state = shallowReactive({
    folders: [] as FolderRow[],
    folder: null as DocMgrFramePanel | null,
    document: null as DocDetailPanel | null,
  });
  private isClosed = false;

  /** The documents of the folder. `state` has the subfolders, because a `PageList` keeps at most 100 rows. */
  readonly documents = new PageList<CPartDoc>({
    load: async (page) => {
      const result = await (this.isTop ? this.loadFolders(page) : this.loadDocuments(page));
      if (result.bOk) this.showFolders();
      return result;
    },
    id: ({ nId }) => nId,
    failed: (result) => {
      // report no error if the user hasn't opened the view yet or has closed it
      const isOpen = this.isTop ? viewport.active === this : !this.isClosed;
      if (isOpen) showFailure(loadFailed, result);
    },
  });

  constructor(nTreeNode = 0, name = "") {
    this.nTreeNode = nTreeNode;
    this.title = name || lpk("gen_dmgr.Document Management");
    if (this.isTop) return;
    this.showFolders();
    void this.documents.load(withoutLoadMask);
  }

  private get isTop(): boolean {
    return this.nTreeNode === 0;
  }

  /** False if the folder has only subfolders: below them, the empty list of documents would say "None". */
  get showsDocuments(): boolean {
    return this.state.folders.length === 0 || !this.documents.ready || this.documents.rows.length > 0;
  }

  LoadFirst = () => this.documents.load(withoutLoadMask);

  LoadDocListInfo(): Promise<boolean> {
    if (this.isTop) managers().GetDocTreeMgr().bIsLoaded = false;
    return this.documents.refresh();
  }

  private loadDocuments(page: { nOffset: number; nLimit: number } & RequestOptions): Promise<Result<CPartDoc[]>> {
    return managers()
      .GetDocMgr()
      .RetriveList({ ...page, nTreeNode: this.nTreeNode });
  }

  /** Loads the folders if that failed at start-up. */
  private async loadFolders({ bShowLoadMask }: RequestOptions): Promise<Result<CPartDoc[]>> {
    const folders = managers().GetDocTreeMgr();
    if (!folders.bIsLoaded) {
      const result = await folders.RetriveList(null, { bShowLoadMask });
      if (!result.bOk) return result;
    }
    return { bOk: true, value: [] };
  }

  private showFolders(): void {
    const folders = managers().GetDocTreeMgr();
    const sortText = ([id, , name]: FolderRow) => `${folders.GetEntityById(id)?._stSeq ?? ""}${name}`;
    const found = folders.GetDirectChildTreeNode(this.nTreeNode);
    this.state.folders = found.sort((a, b) => LocaleCompare(sortText(a), sortText(b)));
  }

  /** Called when the view is left, so that it opens at the top level next time. */
  returnToTop(): void {
    Object.assign(this.state, { folder: null, document: null });
  }

  /** Called when the user closes the folder. Requests that fail later show no error. */
  close(): void {
    this.isClosed = true;
  }

  ShowTreeNode(nTreeNode: number, name: string): void {
    this.state.folder ??= new DocMgrFramePanel(nTreeNode, name);
  }

  ShowDocDetail(nDocId: Id, title = ""): void {
    this.state.document ??= new DocDetailPanel(String(nDocId), title);
  }
}
