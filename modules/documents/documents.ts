/*
 * Lists, reads and changes documents through requests under one API path. A list request leaves
 * its rows in `page`, which the grid methods turn into arrays. Creating and updating both send the
 * record being edited, exported as a tree. Folder names are not part of a document row, so they
 * are looked up in the folder manager.
 */
import { PagedService } from "#client";
import { addAliases, BIT_MANAGE, BITS_READ, BITS_WRITE, dword, type Id, qword, sentIfNonZero } from "#records";
import { documentModel } from "./managers.ts";
import { CDoc, CPartDoc } from "./records.ts";

type DocumentGridRow = [id: string, folder: number, title: string, time: string, isFolder: false];

/** The documents of a folder, loaded in pages. */
export class CDocMgr extends PagedService<CPartDoc, CDoc> {
  apiPath = "GEN/DMGR/SVO/Doc";
  rowClass = CPartDoc;
  recordClass = CDoc;

  loadDocuments = this.defineListRequest({ nTreeNode: sentIfNonZero(dword("Tree Node")) });
  AdvQuery = this.query();

  /**
   * The second lookup runs only if the first gives null or undefined.
   */
  private readonly getEditedDocument = () => this.getCurrent() ?? this.getCurrent(true)!;
  private readonly convertEditedDocumentToTree = () => this.getEditedDocument().Export();
  /**
   * The id in the server's answer is written into the current record, which had none of its own
   * until then.
   */
  Create = this.currentRecord.updateWith((update) =>
    this.defineRequest("POST Create", this.convertEditedDocumentToTree, (response) =>
      update((document) => {
        document.nId = response.ReadQWord("", "ID");
      }),
    ),
  );
  Update = this.defineRequest("POST Update", this.convertEditedDocumentToTree);
  DelAtt = this.defineRequest("DELETE ATT/RemoveFrom", { nAttID: qword("AttID"), DocID: qword("DocID") });

  /** Passes the page that was loaded last to the callback, and clears it. */
  GetMobileListInfoByTreeNode({ fnCb }: { fnCb(rows: DocumentGridRow[]): void }): void {
    // The page is emptied before the callback runs, so rows that the callback puts there are not
    // wiped afterwards. A second call without a load in between passes an empty array.
    const page = this.page;
    this.page = [];
    fnCb(page.map(({ nId, nTreeNode, stTitle, stTimestamp }) => [nId, nTreeNode, stTitle, stTimestamp, false]));
  }

  /** Returns the latest page as rows for a grid. */
  GetListInfo() {
    const folderMgr = documentModel().getFolderMgr();
    return this.page.map(({ nId, nTreeNode, nAuthor, stTitle, stTimestamp }) => [
      nId,
      nTreeNode,
      nAuthor,
      stTitle,
      stTimestamp,
      folderMgr.GetNameById(nTreeNode),
    ]);
  }

  /** Returns a document of the latest page. */
  GetEntityById = (id: Id) => this.find(id) ?? undefined;

  DocCanManage = () => this.HasPermission("#gen.dmgr.doc.", BIT_MANAGE);
  DocCanEdit = () => this.HasPermission("#gen.dmgr.doc.", BITS_WRITE);
  DocCanQuery = () => this.HasPermission("#gen.dmgr.doc.query.", BITS_READ);
}

addAliases(CDocMgr, {
  RemoveById: "remove",
  RemoveTblById: "removeListRow",
  GetCurDoc: "getCurrent",
  AddOrUpdateTbl: "updateListRow",
  RetriveList: "loadDocuments",
});
