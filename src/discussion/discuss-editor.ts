import { shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { uploadedRow } from "../attachments/attachments.ts";
import type { FileUpload, UploadAnswer } from "../attachments/file-upload.ts";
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
  /** The view over which the choice of people opens; without it "@" is a character like others. */
  owner?: unknown;
  fnGetDefaultAutoCmpData?: () => MiniUserRow[];
}

/** As its calls name it. */
function recordOf({ stUrl, fnBeforePost }: DizArguments): string {
  const names = new CConfig();
  fnBeforePost?.(names);
  return stUrl + names.SaveIni();
}

export class CDiscussEditor {
  readonly owner: unknown;
  readonly fnGetDefaultAutoCmpData: () => MiniUserRow[];
  /** What is shown: each record has its own, which other views of it share. */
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
    if (thread !== this.shown.thread) thread.editor.write();
    thread.load(data.iDiz);
    this.iDizArgData = data;
    this.shown.thread = thread;
  }

  /** Others may have written meanwhile: the record that shows is just being read once more. */
  async renew(now: ReturnType<NonNullable<DizArguments["read"]>>): Promise<void> {
    const { iDiz, read } = this.iDizArgData ?? {};
    if (iDiz && read) await this.shown.thread.renew({ iDiz, read, now });
  }

  SendFileSuccess(answer: UploadAnswer): void {
    this.shown.thread.addFile(uploadedRow(answer));
  }

  async removePending(nAttID: string): Promise<void> {
    const data = this.iDizArgData;
    if (!data) return;
    const { thread } = this.shown;
    const { stDelAttUrl: stUrl, fnBeforeDelAtt } = data;
    const answer = await models().GetDiscussMgr().DelWorkFlowDizAtt({ nAttID, stUrl, fnBeforeDelAtt });
    if (answer.bOk) thread.takeFiles([nAttID]);
    else showFailure("Unable to accomplish the specified operation", answer);
  }

  /** Clears only what was posted: text and files that came meanwhile stay. */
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
    const answer = await models().GetDiscussMgr().PostDizMsg(message);
    state.busy = false;
    if (!answer.bOk) {
      showFailure("err.diz.post", answer);
      return;
    }
    Object.assign(thread.attempt, { content: "", text: "" });
    thread.addPost((nSeq) => this.CreateDizItem(stContent, sent, nSeq), stContent);
    thread.takeFiles(gstAttID);
    editor.write();
    editor.takeStart(stContent);
    // others may have answered before
    if (read) await thread.renew({ iDiz, read });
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

  /** The character before the caret asks for a name. */
  CheckIsNeedPopAtTa(key: string): boolean {
    const ignored = ["Backspace", "Enter", "ArrowUp", "ArrowDown", "End", "Home", "Control"];
    const { value, selectionStart } = this.editor.GetDomTxt();
    return !!this.owner && !ignored.includes(key) && value[selectionStart - 1] === "@";
  }

  LoadMiniUser = loadMiniUsers;

  /** Takes the place of the nearest "@" and of what was typed after it. */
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
