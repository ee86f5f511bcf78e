import { shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { uploadedRow } from "../attachments/attachments.ts";
import type { FileUpload, UploadResult } from "../attachments/file-upload.ts";
import type { AttachmentRow } from "../attachments/show-attachment.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { escapeHtml, makeToken } from "../core/text.ts";
import type { Result } from "../model/service.ts";
import type { CMarkDownEditor } from "../ui/markdown-editor.ts";
import { loadMiniUsers, type MiniUserRow } from "../ui/mini-users.ts";
import { replaceRange, SelectText } from "../ui/text-edit.ts";
import { type CDiscuss, type Post, postAttachments } from "./discuss.ts";
import { RecordThread, threadOf } from "./record-thread.ts";

export interface DizArguments {
  stUrl: string;
  stAddAttUrl: string;
  stDelAttUrl: string;
  fnBeforePost?(tree: CConfig): void;
  fnBeforeDelAtt(tree: CConfig): void;
  iDiz: CDiscuss;
  read?(): Promise<Result<{ iDiz: CDiscuss }>>;
}

export type { MiniUserRow } from "../ui/mini-users.ts";

interface EditorOptions {
  /** View over which "@" opens the list of people. If it isn't set, "@" opens no list. */
  owner?: unknown;
  fnGetDefaultAutoCmpData?: () => MiniUserRow[];
}

/** Returns a key for the record. It consists of the address and the content of the record's requests. */
function recordOf({ stUrl, fnBeforePost }: DizArguments): string {
  const names = new CConfig();
  fnBeforePost?.(names);
  return stUrl + names.SaveIni();
}

export class CDiscussEditor {
  readonly owner: unknown;
  readonly fnGetDefaultAutoCmpData: () => MiniUserRow[];
  /** Holds the thread of the record that is shown. All views of one record share its thread. */
  private readonly shown = shallowReactive({ thread: new RecordThread("") });
  private iDizArgData: DizArguments | null = null;

  constructor({ owner, fnGetDefaultAutoCmpData = () => [] }: EditorOptions = {}) {
    this.owner = owner;
    this.fnGetDefaultAutoCmpData = fnGetDefaultAutoCmpData;
  }

  get record(): string {
    return this.shown.thread.record;
  }
  get editor(): CMarkDownEditor {
    return this.shown.thread.editor;
  }
  get state(): RecordThread["state"] {
    return this.shown.thread.state;
  }
  get upload(): FileUpload {
    return this.shown.thread.upload;
  }

  LoadData(data: DizArguments): void {
    const thread = threadOf(recordOf(data), data.stAddAttUrl);
    if (thread !== this.shown.thread) thread.editor.closePreview();
    thread.load(data.iDiz);
    this.iDizArgData = data;
    this.shown.thread = thread;
  }

  /** Shows new posts of other users. `inFlight` is a request for the record that has already been sent. */
  async refresh(inFlight: ReturnType<NonNullable<DizArguments["read"]>>): Promise<void> {
    const { iDiz, read } = this.iDizArgData ?? {};
    if (iDiz && read) await this.shown.thread.refresh({ iDiz, read, inFlight });
  }

  SendFileSuccess(result: UploadResult): void {
    this.shown.thread.addFile(uploadedRow(result));
  }

  async removePending(nAttID: string): Promise<void> {
    const data = this.iDizArgData;
    if (!data) return;
    const { thread } = this.shown;
    const { stDelAttUrl: stUrl, fnBeforeDelAtt } = data;
    const result = await models().GetDiscussMgr().DelWorkFlowDizAtt({ nAttID, stUrl, fnBeforeDelAtt });
    if (result.bOk) thread.removePendingFiles([nAttID]);
    else showFailure("Unable to accomplish the specified operation", result);
  }

  /**
   * Posts the comment. Then removes only the posted text and files, because the user may have added more in the
   * meantime.
   */
  async post(): Promise<void> {
    const { thread } = this.shown;
    const { state, editor } = thread;
    if (!this.iDizArgData || state.busy) return;
    const { stUrl, fnBeforePost, iDiz, read } = this.iDizArgData;
    const [stContent, sent] = [editor.GetValue(), [...state.pending]];
    if (stContent === "" && sent.length === 0) return;
    state.busy = true;
    const gstAttID = sent.map(([id]) => id);
    const content = [...gstAttID, stContent].join();
    if (thread.attempt.content !== content) {
      thread.attempt = { content, stToken: makeToken(), text: stContent, nPosts: state.posts.length };
    }
    const { stToken } = thread.attempt;
    const message = { stTitle: "", stContent, gstAttID, stToken, stUrl, fnBeforePost };
    const result = await models().GetDiscussMgr().PostDizMsg(message);
    state.busy = false;
    if (!result.bOk) {
      showFailure("err.diz.post", result);
      return;
    }
    Object.assign(thread.attempt, { content: "", text: "" });
    thread.addPost((nSeq) => this.CreateDizItem(stContent, sent, nSeq), stContent);
    thread.removePendingFiles(gstAttID);
    editor.closePreview();
    editor.removePrefix(stContent);
    // show posts that other users have written in the meantime
    if (read) await thread.refresh({ iDiz, read });
  }

  CreateDizItem(stContent: string, files: AttachmentRow[], nSeq: number): Post {
    const userId = models().GetAppMgr().GetLoginUserId();
    return {
      nSeq,
      stTitle: "",
      stContent: escapeHtml(stContent),
      bIsEscaped: true,
      _stPostedBy: models().GetUserMgr().GetUserNameById(userId),
      _nAuthorUID: userId,
      _stTimestamp: GetNowDateTime({ stFormat: TimeFormat.YMDHM }),
      gAtt: postAttachments(files, nSeq),
    };
  }

  // ---- mentions ----

  /** True if the user has just typed "@". */
  CheckIsNeedPopAtTa(key: string): boolean {
    const ignored = ["Backspace", "Enter", "ArrowUp", "ArrowDown", "End", "Home", "Control"];
    const { value, selectionStart } = this.editor.GetDomTxt();
    return !!this.owner && !ignored.includes(key) && value[selectionStart - 1] === "@";
  }

  LoadMiniUser = loadMiniUsers;

  /** Inserts a mention in place of the last "@" and the text after it. */
  DizAtSomeBody(userId: number, { bIsCoverAtTa = true } = {}): void {
    const box = this.editor.GetDomTxt();
    const user = models().GetUserMgr().GetUserEntityById(userId);
    const mention = `@[${user?.stNumber ?? ""}] ${user?.stName ?? ""}: `;
    const caret = box.selectionStart;
    const sign = bIsCoverAtTa && caret > 0 ? box.value.lastIndexOf("@", caret - 1) : -1;
    const start = sign < 0 ? caret : sign;
    replaceRange(box, start, caret, mention);
    SelectText(box, start + mention.length, start + mention.length);
  }
}
