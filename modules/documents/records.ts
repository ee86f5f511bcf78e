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
  /** Returns the names of the folders on the path, from the top folder to this one. */
  GetPathName(): string[] {
    return pathSegments(this.stName);
  }
}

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
  /** Returns the names of the folders on the path, from the top folder to this one. */
  GetPathName(): string[] {
    return pathSegments(this.stName);
  }

  GetDisplayName(): string {
    return this.GetPathName().at(-1) ?? "";
  }

  setPathSegments(segments: readonly string[]): void {
    if (segments.length > 0) this.stName = joinSegments(segments);
  }

  /** Folders are sorted by this sequence first, then by name. */
  ReadCustSequence(): string {
    return text.readAt(this.cfgCust, "", "Sequence");
  }
}

addAliases(CDocTree, {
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
  GetAttInfo() {
    return this.iAttInfo.GetAttInfo();
  }
}
