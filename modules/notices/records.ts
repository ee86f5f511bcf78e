import {
  attachments,
  bool,
  type CAttMgr,
  CConfig,
  CDiscuss,
  type Column,
  computed,
  dword,
  editorRows,
  exists,
  sentIfGiven,
  withDefault,
  ownId,
  qword,
  record,
  sentIf,
  subtree,
  text,
  time,
  withRights,
} from "#records";
import { noticeState } from "./states.ts";

type AttachmentRow = ReturnType<CAttMgr["GetAttInfo"]>[number];

const { none } = noticeState;
const state = sentIf(dword("PendingState", none) as Column<number>, (value) => value !== none);

const notice = {
  stTitle: text("Title"),
  stTimestamp: time("Timestamp"),
  nAuthor: dword("Author"),
  /** Empty until it is published. */
  stSubmitTime: time("SubmitTime"),
};

export class CPartInfo extends record({ stId: qword("ID"), ...notice, nPendingState: state }) {}

/** For whom a notice is: the rows of the editor that chose them. */
const audienceRows = editorRows(
  "Target audience\\AdvOpt\\PubInfo",
  "~TargetAudienceCsvDataExpr",
  "~TargetAudienceGrdDataExpr",
);

/** What its author sends. */
export const written = {
  stTitle: text("Title"),
  stContent: text("Content"),
  cfgTargetAudience: sentIfGiven(subtree("Target Audience")),
  // lies in the audience, and so comes after it
  stTargetAudienceGrdData: withDefault(audienceRows, []),
  bWithDiz: bool("With Diz"),
};

const wholeNotice = record({
  stId: ownId(),
  ...notice,
  stContent: text("Content"),
  iAttInfo: attachments(),
  bEnableDiscuss: exists("Diz"),
  iDiz: computed((tree) => new CDiscuss(tree.ObtainSubkeyIfExist("Diz"))),
  stTargetAudienceGrdData: audienceRows,
  stAudienceList: text("Audience List"),
});

export class CInfo extends withRights(wholeNotice, {
  Basic: "#gen.ipub.msg.basic.",
  Further: "#gen.ipub.msg.further.",
}) {
  /** Notices are sent by calls with values of their own. */
  override Export(tree = new CConfig()): CConfig {
    return tree;
  }

  GetAttInfo(): AttachmentRow[] {
    return this.iAttInfo.GetAttInfo();
  }

  /** Of an upload's answer. */
  AddTblAtt(result: string): void {
    this.iAttInfo.AddAtt(result);
  }

  RemoveTblAtt(id: string): void {
    this.iAttInfo.RemoveAtt(id);
  }

  GetCurAddAttInfo(): AttachmentRow[] {
    return this.iAttInfo.GetCurAddAttInfo();
  }

  /** The picture that an attachment is, if it is one. */
  GetCurSelAttImg(id: string) {
    return this.iAttInfo.GetAttImg(id)[0];
  }

  GetAttItemById(id: string): AttachmentRow | undefined {
    return this.iAttInfo.GetItemById(id);
  }
}
