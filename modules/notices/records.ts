import {
  attachments,
  bool,
  type CAttMgr,
  CConfig,
  CDiscuss,
  type Column,
  computed,
  defineRecord,
  dword,
  editorRows,
  exists,
  ownId,
  qword,
  sentIf,
  sentIfGiven,
  subtree,
  text,
  time,
  withDefault,
  withRights,
} from "#records";
import { noticeState } from "./states.ts";

type AttachmentRow = ReturnType<CAttMgr["GetAttInfo"]>[number];

const { none } = noticeState;
const noticeStateColumn = sentIf(dword("PendingState", none) as Column<number>, (value) => value !== none);

const noticeColumns = {
  stTitle: text("Title"),
  stTimestamp: time("Timestamp"),
  nAuthor: dword("Author"),
  /** Empty for drafts. */
  stSubmitTime: time("SubmitTime"),
};

export class CPartInfo extends defineRecord({
  stId: qword("ID"),
  ...noticeColumns,
  nPendingState: noticeStateColumn,
}) {}

/** The audience, as rows of the desktop version's editor. */
const audienceColumn = editorRows(
  "Target audience\\AdvOpt\\PubInfo",
  "~TargetAudienceCsvDataExpr",
  "~TargetAudienceGrdDataExpr",
);

/** Columns that are sent when a notice is saved. */
export const draftColumns = {
  stTitle: text("Title"),
  stContent: text("Content"),
  cfgTargetAudience: sentIfGiven(subtree("Target Audience")),
  // must come after `cfgTargetAudience`, which replaces the subtree that contains these rows
  stTargetAudienceGrdData: withDefault(audienceColumn, []),
  bWithDiz: bool("With Diz"),
};

const NoticeRecord = defineRecord({
  stId: ownId(),
  ...noticeColumns,
  stContent: text("Content"),
  iAttInfo: attachments(),
  bEnableDiscuss: exists("Diz"),
  iDiz: computed((tree) => new CDiscuss(tree.getSubkeyOrEmpty("Diz"))),
  stTargetAudienceGrdData: audienceColumn,
  stAudienceList: text("Audience List"),
});

export class CInfo extends withRights(NoticeRecord, {
  Basic: "#gen.ipub.msg.basic.",
  Further: "#gen.ipub.msg.further.",
}) {
  /** Writes nothing, because notices are saved by requests with `draftColumns`. */
  override Export(tree = new CConfig()): CConfig {
    return tree;
  }

  GetAttInfo(): AttachmentRow[] {
    return this.iAttInfo.GetAttInfo();
  }

  /** `result` is the response to an upload. */
  AddTblAtt(result: string): void {
    this.iAttInfo.AddAtt(result);
  }

  RemoveTblAtt(id: string): void {
    this.iAttInfo.RemoveAtt(id);
  }

  /** Returns the files that were added since the notice was loaded. */
  GetCurAddAttInfo(): AttachmentRow[] {
    return this.iAttInfo.getUploadedRows();
  }

  /** Returns undefined if the attachment isn't a picture. */
  GetCurSelAttImg(id: string) {
    return this.iAttInfo.GetAttImg(id)[0];
  }

  GetAttItemById(id: string): AttachmentRow | undefined {
    return this.iAttInfo.GetItemById(id);
  }
}
