import { shallowReactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { escapeMarkup, makeToken } from "../core/text.ts";
import { uploadedRow } from "./attachment-list.ts";
import { addReplies, takeReply } from "./begun-replies.ts";
import { type CDiscuss, type Post, postAttachments } from "./discuss.ts";
import { CFileUpload, type UploadAnswer } from "./file-upload.ts";
import { CMarkDownEditor } from "./markdown-editor.ts";
import { loadMiniUsers, type MiniUserRow } from "./mini-users.ts";
import type { AttachmentRow } from "./show-attachment.ts";
import { replaceRange, SelectText } from "./text-edit.ts";

export interface DizArguments {
  stUrl: string;
  stAddAttUrl: string;
  stDelAttUrl: string;
  fnBeforePost?(tree: CConfig): void;
  fnBeforeDelAtt(tree: CConfig): void;
  iDiz: CDiscuss;
}

export type { MiniUserRow } from "./mini-users.ts";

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

/** Entities keep the characters of markdown as text; code shows what it holds as it is. */
const asText = (markdown: string): string =>
  markdown
    .split(/(```[\s\S]*?(?:```|$)|`[^`\n]+`)/)
    .map((part, index) => (index % 2 === 0 ? escapeMarkup(part) : part))
    .join("");

export class CDiscussEditor {
  readonly editor: CMarkDownEditor;
  readonly owner: unknown;
  readonly state = shallowReactive({
    posts: [] as Post[],
    pending: [] as AttachmentRow[],
    busy: false,
    upload: new CFileUpload({}),
  });
  private iDizArgData: DizArguments | null = null;
  private record = "";
  /** Replies that were begun and left, by their records. */
  private readonly begun = new Map<string, string>();
  /** The post on its way. After a failure it may have arrived all the same: unchanged, it is tried again as the same one. */
  private attempt = { content: "", stToken: "" };
  readonly fnGetDefaultAutoCmpData: () => MiniUserRow[];

  constructor({ owner, fnGetDefaultAutoCmpData = () => [] }: EditorOptions = {}) {
    this.owner = owner;
    this.fnGetDefaultAutoCmpData = fnGetDefaultAutoCmpData;
    this.editor = new CMarkDownEditor({
      fnLoadPic: () =>
        this.state.pending
          .filter(([, , type]) => type.startsWith("image/"))
          .map(([id, name]) => ({ src: attachmentUrl(id), text: name })),
    });
    addReplies(() => this.replies);
  }

  private get replies(): Record<string, string> {
    const all = new Map(this.begun).set(this.record, this.editor.GetValue());
    return Object.fromEntries([...all].filter(([record, text]) => record !== "" && text !== ""));
  }

  /** A reply that was begun belongs to its record: it waits there while the user reads others. */
  LoadData(data: DizArguments): void {
    const record = recordOf(data);
    this.iDizArgData = data;
    this.showThread();
    this.state.upload = this.uploadTo(data);
    if (record === this.record) return;
    this.begun.set(this.record, this.editor.GetValue());
    this.record = record;
    this.state.busy = false;
    if (this.editor.bIsPreview) this.editor.Preview();
    this.editor.val(this.begun.get(record) || takeReply(record));
  }

  private showThread(): void {
    const { gDizData = [], gPendingAtt = [] } = this.iDizArgData?.iDiz ?? {};
    this.state.posts = [...gDizData];
    this.state.pending = [...gPendingAtt];
  }

  private uploadTo(data: DizArguments): CFileUpload {
    const upload: CFileUpload = new CFileUpload({
      fnBeforeChangeCb: (queue) => {
        upload.SetUrl(data.stAddAttUrl);
        queue.GoNext();
      },
      fnSuccessCb: ({ result }) => this.SendFileSuccess(result, data.iDiz),
    });
    return upload;
  }

  SendFileSuccess(answer: UploadAnswer, iDiz = this.iDizArgData?.iDiz): void {
    iDiz?.gPendingAtt.push(uploadedRow(answer));
    this.showThread();
  }

  async removePending(nAttID: string): Promise<void> {
    const data = this.iDizArgData;
    if (!data) return;
    const { stDelAttUrl: stUrl, fnBeforeDelAtt, iDiz } = data;
    const answer = await models().GetDiscussMgr().DelWorkFlowDizAtt({ nAttID, stUrl, fnBeforeDelAtt });
    if (answer.bOk) {
      iDiz.gPendingAtt = iDiz.gPendingAtt.filter((row) => row[0] !== nAttID);
      this.showThread();
    } else {
      showFailure("Unable to accomplish the specified operation", answer);
    }
  }

  /** Clears only what was posted: text and files that came meanwhile stay, and so does another record's thread. */
  async post(): Promise<void> {
    const data = this.iDizArgData;
    if (!data || this.state.busy) return;
    const { stUrl, fnBeforePost, iDiz } = data;
    const { record } = this;
    const [stContent, sent] = [this.editor.GetValue(), [...iDiz.gPendingAtt]];
    if (stContent === "" && sent.length === 0) return;
    this.state.busy = true;
    const gstAttID = sent.map(([id]) => id);
    const content = [record, ...gstAttID, stContent].join();
    if (this.attempt.content !== content) this.attempt = { content, stToken: makeToken() };
    const { stToken } = this.attempt;
    const message = { stTitle: "", stContent, gstAttID, stToken, stUrl, fnBeforePost };
    const answer = await models().GetDiscussMgr().PostDizMsg(message);
    const isShown = record === this.record;
    if (isShown) this.state.busy = false;
    if (!answer.bOk) {
      showFailure("err.diz.post", answer);
      return;
    }
    if (this.attempt.stToken === stToken) this.attempt.content = "";
    iDiz.gDizData.push(this.CreateDizItem(stContent, sent, iDiz.gDizData.length));
    iDiz.gPendingAtt = iDiz.gPendingAtt.filter(([id]) => !gstAttID.includes(id));
    this.showThread();
    const text = isShown ? this.editor.GetValue() : (this.begun.get(record) ?? "");
    const rest = text.startsWith(stContent) ? text.slice(stContent.length) : text;
    if (isShown) this.editor.val(rest);
    else this.begun.set(record, rest);
  }

  private CreateDizItem(stContent: string, files: AttachmentRow[], nSeq: number): Post {
    const userId = models().GetAppMgr().GetLoginUserId();
    return {
      nSeq,
      stTitle: "",
      stContent: asText(stContent),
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
