import {
  attachments,
  type Column,
  dword,
  editorRows,
  fullRecord,
  sentIfGiven,
  joinSegments,
  listRow,
  ownId,
  record,
  pathSegments,
  subtree,
  text,
  time,
  withRights,
} from "#records";

// ---- folders: their names are the steps to them ----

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

  /** Comes before the name where folders beside each other are sorted. */
  ReadCustSequence(): string {
    return this.cfgCust.ReadString("", "Sequence");
  }
}

// ---- documents ----

/** Comes as a number and is sent as text. */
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
  /** Documents of a folder go by it, then the last changed comes first. */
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
