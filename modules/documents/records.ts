import {
  addAliases,
  attachments,
  type Column,
  defineFullRecord,
  defineListRow,
  defineRecord,
  dword,
  editorRows,
  joinSegments,
  ownId,
  pathSegments,
  sentIfGiven,
  subtree,
  text,
  time,
  withRights,
} from "#records";

// ---- folders: the name contains the whole path ----

const folderColumns = { stName: text("Name"), _stSeq: text("_SEQ") };

export class CPartDocTree extends defineListRow(folderColumns) {
  getPathSegments(): string[] {
    return pathSegments(this.stName);
  }
}

addAliases(CPartDocTree, {
  GetPathName: "getPathSegments",
});

const FolderRecord = defineFullRecord({
  ...folderColumns,
  cfgTargetAudience: subtree("Target Audience"),
  ggstTargetAudienceGrdData: editorRows("Target audience\\AdvOpt\\DocTree", "~TargetAudienceCsvDataExpr"),
});

export class CDocTree extends withRights(FolderRecord, {
  Cust: "#gen.dmgr.doctree.cust.",
  Basic: "#gen.dmgr.doctree.basic.",
  Further: "#gen.dmgr.doctree.further.",
}) {
  getPathSegments(): string[] {
    return pathSegments(this.stName);
  }

  GetDisplayName(): string {
    return this.getPathSegments().at(-1) ?? "";
  }

  setPathSegments(segments: readonly string[]): void {
    if (segments.length > 0) this.stName = joinSegments(segments);
  }

  /** Folders are sorted by this sequence first, then by name. */
  ReadCustSequence(): string {
    return this.cfgCust.ReadString("", "Sequence");
  }
}

addAliases(CDocTree, {
  GetPathName: "getPathSegments",
  SetName: "setPathSegments",
});

// ---- documents ----

/** The server sends the author's id as a number, but expects it as text. */
const authorColumn: Column<number> = {
  ...dword("Author"),
  write(tree, id, server) {
    if (server) tree.WriteDWord("", "Author", id);
    else tree.WriteString("", "Author", String(id));
  },
};

const documentColumns = {
  nId: ownId(),
  nTreeNode: dword("Tree Node"),
  nAuthor: authorColumn,
  stTitle: text("Title"),
  stTimestamp: time("Timestamp"),
};

export class CPartDoc extends defineRecord(documentColumns) {}

const DocumentRecord = defineRecord({
  ...documentColumns,
  stContent: text("Content"),
  /** Documents are sorted by this sequence, then by the latest change. */
  stSeq: text("Seq."),
  iAttInfo: attachments(),
  cfgCust: sentIfGiven(subtree("CUST")),
});

export class CDoc extends withRights(DocumentRecord, {
  Basic: "#gen.dmgr.doc.basic.",
}) {
  listAttachments() {
    return this.iAttInfo.getAttachmentRows();
  }
}

addAliases(CDoc, {
  GetAttInfo: "listAttachments",
});
