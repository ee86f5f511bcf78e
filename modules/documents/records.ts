import {
  attachments,
  type Column,
  dword,
  editorRows,
  fullRecord,
  joinSegments,
  listRow,
  ownId,
  pathSegments,
  record,
  sentIfGiven,
  subtree,
  text,
  time,
  withRights,
} from "#records";

// ---- folders: the name contains the whole path ----

const folder = { stName: text("Name"), _stSeq: text("_SEQ") };

export class CPartDocTree extends listRow(folder) {
  GetPathName(): string[] {
    return pathSegments(this.stName);
  }
}

const wholeFolder = fullRecord({
  ...folder,
  cfgTargetAudience: subtree("Target Audience"),
  ggstTargetAudienceGrdData: editorRows("Target audience\\AdvOpt\\DocTree", "~TargetAudienceCsvDataExpr"),
});

export class CDocTree extends withRights(wholeFolder, {
  Cust: "#gen.dmgr.doctree.cust.",
  Basic: "#gen.dmgr.doctree.basic.",
  Further: "#gen.dmgr.doctree.further.",
}) {
  GetPathName(): string[] {
    return pathSegments(this.stName);
  }

  GetDisplayName(): string {
    return this.GetPathName().at(-1) ?? "";
  }

  SetName(steps: readonly string[]): void {
    if (steps.length > 0) this.stName = joinSegments(steps);
  }

  /** Folders are sorted by this sequence first, then by name. */
  ReadCustSequence(): string {
    return this.cfgCust.ReadString("", "Sequence");
  }
}

// ---- documents ----

/** The server sends the author's id as a number, but expects it as text. */
const author: Column<number> = {
  ...dword("Author"),
  write(tree, id, server) {
    if (server) tree.WriteDWord("", "Author", id);
    else tree.WriteString("", "Author", String(id));
  },
};

const document = {
  nId: ownId(),
  nTreeNode: dword("Tree Node"),
  nAuthor: author,
  stTitle: text("Title"),
  stTimestamp: time("Timestamp"),
};

export class CPartDoc extends record(document) {}

const wholeDocument = record({
  ...document,
  stContent: text("Content"),
  /** Documents are sorted by this sequence, then by the latest change. */
  stSeq: text("Seq."),
  iAttInfo: attachments(),
  cfgCust: sentIfGiven(subtree("CUST")),
});

export class CDoc extends withRights(wholeDocument, {
  Basic: "#gen.dmgr.doc.basic.",
}) {
  GetAttInfo() {
    return this.iAttInfo.GetAttInfo();
  }
}
