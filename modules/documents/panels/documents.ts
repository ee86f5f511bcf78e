import { shallowReactive } from "vue";
import { lpk, type RequestOptions, type Result, showFailure } from "#client";
import { markComponentRaw, PageList, type Panel } from "#forms";
import { type Id, LocaleCompare } from "#records";
import type { FolderRow } from "../folders.ts";
import { documentModel } from "../managers.ts";
import type { CPartDoc } from "../records.ts";
import DocumentsView from "./DocumentsView.vue";
import { DocumentPanel } from "./document.ts";

const withoutLoadMask = { bShowLoadMask: false };

/**
 * Lists the content of a folder or of the top level. Subfolders and documents open on top of the list, so that "back" shows
 * it unchanged.
 */
export class FolderPanel implements Panel {
  readonly name = "DocMgrMain";
  readonly component = markComponentRaw(DocumentsView);
  readonly nTreeNode: number;
  readonly title: string;
  readonly state = shallowReactive({
    folders: [] as FolderRow[],
    folder: null as FolderPanel | null,
    document: null as DocumentPanel | null,
  });
  private isClosed = false;

  /** The documents of the folder. `state` has the subfolders, because a `PageList` keeps at most 100 rows. */
  readonly documents = new PageList<CPartDoc>({
    load: async (page) => {
      // the top level has no documents, only folders
      const result = await (this.isTopLevel ? this.loadFoldersIfMissing(page) : this.loadDocuments(page));
      if (result.bOk) this.showSubfolders();
      return result;
    },
    id: ({ nId }) => nId,
    failed: (result) => {
      if (!this.isClosed) showFailure("gen_dmgr.err.set.doc.loadcfg", result);
    },
  });

  constructor(nTreeNode = 0, name = "") {
    this.nTreeNode = nTreeNode;
    this.title = name || lpk("gen_dmgr.Document Management");
    if (this.isTopLevel) return;
    this.showSubfolders();
    void this.documents.load(withoutLoadMask);
  }

  private get isTopLevel(): boolean {
    return this.nTreeNode === 0;
  }

  /** False if the folder has only subfolders: below them, the empty list of documents would say "None". */
  get shouldShowDocuments(): boolean {
    return this.state.folders.length === 0 || !this.documents.ready || this.documents.rows.length > 0;
  }

  /** Loads the view's first data. */
  LoadFirst = () => this.documents.load(withoutLoadMask);

  reload(): Promise<boolean> {
    if (this.isTopLevel) documentModel().getFolderMgr().isLoaded = false;
    return this.documents.refresh();
  }

  private loadDocuments(page: { nOffset: number; nLimit: number } & RequestOptions): Promise<Result<CPartDoc[]>> {
    return documentModel()
      .getDocumentMgr()
      .loadDocuments({ ...page, nTreeNode: this.nTreeNode });
  }

  /** Loads the folders if that failed at start-up. Returns no documents, because the top level has only folders. */
  private async loadFoldersIfMissing({ bShowLoadMask }: RequestOptions): Promise<Result<CPartDoc[]>> {
    const folderMgr = documentModel().getFolderMgr();
    if (!folderMgr.isLoaded) {
      const result = await folderMgr.RetriveList(null, { bShowLoadMask });
      if (!result.bOk) return result;
    }
    return { bOk: true, value: [] };
  }

  private showSubfolders(): void {
    const folderMgr = documentModel().getFolderMgr();
    const sortTextOf = ([id, , name]: FolderRow) => `${folderMgr.GetEntityById(id)?._stSeq ?? ""}${name}`;
    const subfolders = folderMgr.listSubfolders(this.nTreeNode);
    this.state.folders = subfolders.sort((a, b) => LocaleCompare(sortTextOf(a), sortTextOf(b)));
  }

  /** Called when the view is left, so that it opens at the top level next time. */
  returnToTopLevel(): void {
    Object.assign(this.state, { folder: null, document: null });
  }

  /** Called when the user closes the folder. Requests that fail later show no error. */
  close(): void {
    this.isClosed = true;
  }

  openFolder(nTreeNode: number, name: string): void {
    this.state.folder ??= new FolderPanel(nTreeNode, name);
  }

  openDocument(nDocId: Id, title = ""): void {
    this.state.document ??= new DocumentPanel(String(nDocId), title);
  }
}
