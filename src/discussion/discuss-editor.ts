import { reactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { LockOrientationP, UnLockOrientation } from "../app/notifications.ts";
import type { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { uploadedRow } from "./attachment-list.ts";
import { type CDiscuss, CDiscussMgr, type Post, postAttachments } from "./discuss.ts";
import { CFileUpload } from "./file-upload.ts";
import { CMarkDownEditor } from "./markdown-editor.ts";
import { type AttachmentRow, ShowAttDetail } from "./show-attachment.ts";
import { replaceRange, SelectText } from "./text-edit.ts";

export interface DizArguments {
  stUrl: string;
  stAddAttUrl: string;
  stDelAttUrl: string;
  fnBeforePost(tree: CConfig): void;
  fnBeforeDelAtt(tree: CConfig): void;
  iDiz: CDiscuss;
}

/** id, id, shown name, alias, site, its path, department, its path, search phrase, number. */
export type MiniUserRow = (string | number)[];

export class CDiscussEditor {
  readonly editor: CMarkDownEditor;
  readonly upload: CFileUpload;
  readonly state = reactive({ posts: [] as Post[], pending: [] as AttachmentRow[], busy: false });
  private iDizArgData: DizArguments | null = null;
  private readonly mdlDiscuss = new CDiscussMgr();
  private hasUsers = false;
  readonly fnGetDefaultAutoCmpData: () => MiniUserRow[];

  constructor({ fnGetDefaultAutoCmpData = () => [] }: { fnGetDefaultAutoCmpData?: () => MiniUserRow[] } = {}) {
    this.fnGetDefaultAutoCmpData = fnGetDefaultAutoCmpData;
    this.editor = new CMarkDownEditor({
      fnLoadPic: () =>
        this.state.pending
          .filter(([, , type]) => type.startsWith("image/"))
          .map(([id, name]) => ({ src: attachmentUrl(id), text: name })),
    });
    let target: DizArguments | null = null;
    this.upload = new CFileUpload({
      fnBeforeChangeCb: (queue) => {
        target = this.iDizArgData;
        if (!target) return;
        this.upload.SetUrl(target.stAddAttUrl);
        queue.GoNext();
      },
      fnSuccessCb: ({ result }) => {
        // an attachment belongs to the record for which it was sent
        target?.iDiz.gPendingAtt.push(uploadedRow(result));
        this.showPending();
      },
    });
  }

  LoadData(data: DizArguments): void {
    this.iDizArgData = data;
    this.state.posts = [...data.iDiz.gDizData];
    this.showPending();
    this.editor.val("");
  }

  private showPending(): void {
    this.state.pending = [...(this.iDizArgData?.iDiz.gPendingAtt ?? [])];
  }

  showAttachment(id: string, name: string, type: string): void {
    const picture = { fnPicShowCb: UnLockOrientation, fnPicHideCb: LockOrientationP };
    setTimeout(() => ShowAttDetail({ stAttType: type, stAttId: id, fileName: name, ...picture }));
  }

  async removePending(id: string): Promise<void> {
    const data = this.iDizArgData;
    if (!data) return;
    const { stDelAttUrl: stUrl, fnBeforeDelAtt, iDiz } = data;
    const answer = await this.mdlDiscuss.DelWorkFlowDizAtt({ nAttID: id, stUrl, fnBeforeDelAtt });
    if (answer.bOk) {
      iDiz.gPendingAtt = iDiz.gPendingAtt.filter((row) => row[0] !== id);
      this.showPending();
    } else {
      showFailure("Unable to accomplish the specified operation", answer);
    }
  }

  /** Clears only what was posted: text and files that came meanwhile stay, and so does another record's thread. */
  async post(): Promise<void> {
    const data = this.iDizArgData;
    const stContent = this.editor.GetValue();
    if (!data || this.state.busy || (stContent === "" && data.iDiz.gPendingAtt.length === 0)) return;
    const sent = [...data.iDiz.gPendingAtt];
    this.state.busy = true;
    const { stUrl, fnBeforePost, iDiz } = data;
    const answer = await this.mdlDiscuss.PostDizMsg({ stTitle: "", stContent, stUrl, fnBeforePost });
    this.state.busy = false;
    if (!answer.bOk) {
      showFailure("err.diz.post", answer);
      return;
    }
    iDiz.gDizData.push(this.ownPost(stContent, sent, iDiz.gDizData.length));
    iDiz.gPendingAtt = iDiz.gPendingAtt.filter((row) => !sent.includes(row));
    if (this.iDizArgData !== data) return;
    this.state.posts = [...iDiz.gDizData];
    this.showPending();
    const text = this.editor.GetValue();
    this.editor.val(text.startsWith(stContent) ? text.slice(stContent.length) : text);
  }

  private ownPost(stContent: string, files: AttachmentRow[], nSeq: number): Post {
    const userId = models().GetAppMgr().GetLoginUserId();
    return {
      nSeq,
      stTitle: "",
      stContent,
      _stPostedBy: models().GetUserMgr().GetUserNameById(userId),
      _nAuthorUID: userId,
      _stTimestamp: GetNowDateTime({ stFormat: TimeFormat.YMDHM }),
      gAtt: postAttachments(files, nSeq),
    };
  }

  // ---- mentions ----

  /** The character before the caret is the sign that asks for a name. */
  CheckIsNeedPopAtTa(key: string): boolean {
    const box = this.editor.GetDomTxt();
    if (!box || ["Backspace", "Enter", "ArrowUp", "ArrowDown", "End", "Home", "Control"].includes(key)) return false;
    return box.selectionStart > 0 && box.value[box.selectionStart - 1] === "@";
  }

  async LoadMiniUser(): Promise<MiniUserRow[]> {
    const users = models().GetUserMgr();
    if (!this.hasUsers) {
      const answer = await users.RetriveMinInfoList();
      if (!answer.bOk) {
        showFailure("err.basic.user.loadcfg", answer);
        return [];
      }
      this.hasUsers = true;
    }
    return users.GetMiniUserInfo();
  }

  DizAtSomeBody(userId: number): void {
    const box = this.editor.GetDomTxt();
    if (!box) return;
    const user = models().GetUserMgr().GetUserEntityById(userId);
    const mention = `@[${user?.stNumber ?? ""}] ${user?.stName ?? ""}: `;
    const caret = box.selectionStart;
    const sign = caret > 0 ? box.value.lastIndexOf("@", caret - 1) : -1;
    const start = sign < 0 ? caret : sign;
    replaceRange(box, start, caret, mention);
    SelectText(box, start + mention.length, start + mention.length);
  }
}
