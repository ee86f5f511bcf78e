import { shallowRef } from "vue";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { uploadedRow } from "../attachments/attachments.ts";
import type { FileUpload, UploadResult } from "../attachments/file-upload.ts";
import type { AttachmentRow } from "../attachments/show-attachment.ts";
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { escapeHtml, makeToken } from "../core/text.ts";
import type { Result } from "../model/service.ts";
import type { CMarkDownEditor } from "../ui/markdown-editor.ts";
import { loadUserSummaryRows, type UserSummaryRow } from "../ui/mini-users.ts";
import { replaceRange, SelectText } from "../ui/text-edit.ts";
import { type CDiscuss, type Post, toPostAttachments } from "./discuss.ts";
import { getOrCreateThread, RecordThread } from "./record-thread.ts";

export interface RecordDiscussion {
  stUrl: string;
  stAddAttUrl: string;
  stDelAttUrl: string;
  fnBeforePost?(tree: CConfig): void;
  fnBeforeDelAtt(tree: CConfig): void;
  iDiz: CDiscuss;
  read?(): Promise<Result<{ iDiz: CDiscuss }>>;
}

export type { UserSummaryRow } from "../ui/mini-users.ts";

interface DiscussEditorOptions {
  /** View over which "@" opens the list of people. If it isn't set, "@" opens no list. */
  owner?: unknown;
  fnGetDefaultAutoCmpData?: () => UserSummaryRow[];
}

/** Returns a key for the record. It consists of the address and the content of the record's requests. */
function recordKeyOf({ stUrl, fnBeforePost }: RecordDiscussion): string {
  const requestTree = new CConfig();
  fnBeforePost?.(requestTree);
  return stUrl + requestTree.toIni();
}

export class CDiscussEditor {
  private readonly canMentionPeople: boolean;
  /** Returns the people who can be mentioned. */
  readonly suggestPeople: () => UserSummaryRow[];
  /** All views of one record share its thread. */
  private readonly shownThread = shallowRef(new RecordThread(""));
  private recordDiscussion: RecordDiscussion | null = null;

  constructor({ owner, fnGetDefaultAutoCmpData = () => [] }: DiscussEditorOptions = {}) {
    this.canMentionPeople = Boolean(owner);
    this.suggestPeople = fnGetDefaultAutoCmpData;
  }

  get recordKey(): string {
    return this.shownThread.value.recordKey;
  }
  get editor(): CMarkDownEditor {
    return this.shownThread.value.editor;
  }
  get state(): RecordThread["state"] {
    return this.shownThread.value.state;
  }
  get upload(): FileUpload {
    return this.shownThread.value.upload;
  }

  showDiscussion(source: RecordDiscussion): void {
    const thread = getOrCreateThread(recordKeyOf(source), source.stAddAttUrl);
    if (thread !== this.shownThread.value) thread.editor.closePreview();
    thread.showDiscussion(source.iDiz);
    this.recordDiscussion = source;
    this.shownThread.value = thread;
  }

  /** Shows new posts of other users. `requestInFlight` is a request for the record that has already been sent. */
  async refresh(requestInFlight: ReturnType<NonNullable<RecordDiscussion["read"]>>): Promise<void> {
    const { iDiz, read } = this.recordDiscussion ?? {};
    if (iDiz && read) await this.shownThread.value.refresh({ iDiz, read, requestInFlight });
  }

  /** Adds an uploaded file to the comment that the user is writing. */
  SendFileSuccess(result: UploadResult): void {
    this.shownThread.value.addPendingFile(uploadedRow(result));
  }

  async removePendingFile(nAttID: string): Promise<void> {
    const { recordDiscussion } = this;
    if (!recordDiscussion) return;
    const thread = this.shownThread.value;
    const { stDelAttUrl: stUrl, fnBeforeDelAtt } = recordDiscussion;
    const removalResult = await models().GetDiscussMgr().DelWorkFlowDizAtt({ nAttID, stUrl, fnBeforeDelAtt });
    if (removalResult.bOk) thread.removePendingFiles([nAttID]);
    else showFailure("Unable to accomplish the specified operation", removalResult);
  }

  /**
   * Posts the comment. Then removes only the posted text and files, because the user may have added more in the
   * meantime.
   */
  async postComment(): Promise<void> {
    const thread = this.shownThread.value;
    const { state, editor } = thread;
    if (!this.recordDiscussion || state.isPosting) return;
    const { stUrl, fnBeforePost, iDiz, read } = this.recordDiscussion;
    const [stContent, sent] = [editor.GetValue(), [...state.pendingFiles]];
    if (stContent === "" && sent.length === 0) return;
    state.isPosting = true;
    const fileIds = sent.map(([id]) => id);
    const idsAndText = [...fileIds, stContent].join();
    if (thread.lastPostAttempt.content !== idsAndText) {
      thread.lastPostAttempt = {
        content: idsAndText,
        stToken: makeToken(),
        text: stContent,
        nPosts: state.posts.length,
      };
    }
    const { stToken } = thread.lastPostAttempt;
    const newPost = { stTitle: "", stContent, gstAttID: fileIds, stToken, stUrl, fnBeforePost };
    const postResult = await models().GetDiscussMgr().PostDizMsg(newPost);
    state.isPosting = false;
    if (!postResult.bOk) {
      showFailure("err.diz.post", postResult);
      return;
    }
    Object.assign(thread.lastPostAttempt, { content: "", text: "" });
    thread.addPost((nSeq) => this.CreateDizItem(stContent, sent, nSeq), stContent);
    thread.removePendingFiles(fileIds);
    editor.closePreview();
    editor.removePrefix(stContent);
    // show posts that other users have written in the meantime
    if (read) await thread.refresh({ iDiz, read });
  }

  /** Makes a comment of the user, as the list shows it. */
  CreateDizItem(stContent: string, files: AttachmentRow[], nSeq: number): Post {
    const userId = models().getLoggedInUserMgr().GetLoginUserId();
    return {
      nSeq,
      stTitle: "",
      stContent: escapeHtml(stContent),
      bIsEscaped: true,
      _stPostedBy: models().GetUserMgr().GetUserNameById(userId),
      _nAuthorUID: userId,
      _stTimestamp: GetNowDateTime({ stFormat: TimeFormat.YMDHM }),
      gAtt: toPostAttachments(files, nSeq),
    };
  }

  // ---- mentions ----

  hasJustTypedAtSign(key: string): boolean {
    const keysThatTypeNoAtSign = ["Backspace", "Enter", "ArrowUp", "ArrowDown", "End", "Home", "Control"];
    const { value, selectionStart } = this.editor.getTextBox();
    return this.canMentionPeople && !keysThatTypeNoAtSign.includes(key) && value[selectionStart - 1] === "@";
  }

  /** Loads the people who can be mentioned. */
  LoadMiniUser = loadUserSummaryRows;

  /** Inserts a mention in place of the last "@" and the text after it. */
  insertMention(userId: number, { bIsCoverAtTa = true } = {}): void {
    const textArea = this.editor.getTextBox();
    const user = models().GetUserMgr().GetUserEntityById(userId);
    const mention = `@[${user?.stNumber ?? ""}] ${user?.stName ?? ""}: `;
    const cursorPosition = textArea.selectionStart;
    const atSignPosition =
      bIsCoverAtTa && cursorPosition > 0 ? textArea.value.lastIndexOf("@", cursorPosition - 1) : -1;
    const mentionStart = atSignPosition < 0 ? cursorPosition : atSignPosition;
    replaceRange(textArea, mentionStart, cursorPosition, mention);
    SelectText(textArea, mentionStart + mention.length, mentionStart + mention.length);
  }
}

addAliases(CDiscussEditor, {
  fnGetDefaultAutoCmpData: "suggestPeople",
  LoadData: "showDiscussion",
  CheckIsNeedPopAtTa: "hasJustTypedAtSign",
  DizAtSomeBody: "insertMention",
});
