/** The open conversation: what is written, attached and recorded belongs to it, whatever shows by the time it has arrived. */
import { shallowReactive } from "vue";
import { ShowAppDownloadTips } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime } from "../core/date-time.ts";
import { makeToken } from "../core/text.ts";
import { CFileUpload, type FailedUpload, type UploadAnswer } from "../discussion/file-upload.ts";
import { type CConJ, CImMsg } from "./conversation.ts";
import { typedText } from "./emoji.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { type ReadFlag, readFlags } from "./message-text.ts";
import { BASE_IMSG_BASETYPE } from "./records.ts";
import { recordClip, sendClip } from "./voice.ts";

const safeTip = "The chat connection is guarded by SSL/TLS strong encryption";

export class Talk {
  readonly state = shallowReactive({
    conj: null as CConJ | null,
    /** What stands in the field, as markup: it may hold emoji. */
    typed: "",
    /** Texts and files on their way. */
    sending: 0,
    /** "Clear screen" hides messages from the view alone. */
    cleared: new Set<CImMsg>() as ReadonlySet<CImMsg>,
    retrying: new Set<CImMsg>() as ReadonlySet<CImMsg>,
  });
  readonly upload: CFileUpload;
  private readonly mdl: CInstantMessageMgr;
  private readonly userId = models().GetAppMgr().GetLoginUserId();
  private readonly tblResendUpload = new Map<CImMsg, FailedUpload["fnUpload"]>();
  /** Where a file that is being chosen will go, and where the one on its way goes. */
  private chosenFor = "";
  private sentTo = "";

  constructor(mdl: CInstantMessageMgr) {
    this.mdl = mdl;
    this.upload = new CFileUpload({
      fnBeforeClickCb: () => {
        this.chosenFor = this.state.conj?.stId ?? "";
      },
      fnBeforeChangeCb: (queue) => {
        if (this.state.sending > 0 || this.chosenFor === "") return;
        this.state.sending += 1;
        this.sentTo = this.chosenFor;
        this.upload.SetUrl(`/KVB/GEN/IM/SendAtt?to_id=${this.sentTo}`);
        queue.GoNext();
      },
      fnSuccessCb: ({ result }) => {
        this.state.sending -= 1;
        this.SendFileSuccess({ result }, this.sentTo);
      },
      fnFailureCb: (failure) => {
        this.state.sending -= 1;
        this.SendFileFailed(failure, this.sentTo);
      },
    });
  }

  // ---- what the view shows ----

  show(conj: CConJ): void {
    if (this.state.conj?.stId !== conj.stId) this.state.typed = "";
    this.state.conj = conj;
    this.state.cleared = new Set();
    this.mdl.stOpenConJId = conj.stId;
  }

  leave(): void {
    Object.assign(this.state, { conj: null, typed: "" });
    this.mdl.stOpenConJId = "";
  }

  get messages(): CImMsg[] {
    return (this.state.conj?.giMsgs ?? []).filter((message) => !this.state.cleared.has(message));
  }

  get flags(): Map<CImMsg, ReadFlag> {
    const { conj } = this.state;
    return readFlags(conj?.giMsgs ?? [], conj?.nDstUnread ?? 0, this.userId);
  }

  ClearSessionMsg(): void {
    this.state.cleared = new Set(this.state.conj?.giMsgs);
  }

  // ---- texts ----

  /** The text is taken at the tap; what is typed from now on is the next one. */
  async SendTxt(): Promise<void> {
    const { conj, typed, sending } = this.state;
    if (sending > 0 || !conj) return;
    this.state.typed = "";
    const text = typedText(typed);
    if (text === "") return;
    const { iMsg, answer } = await this.deliver(conj.stId, text);
    if (answer.bOk) {
      if (!this.mdl.IsMsgExist(iMsg.stId)) this.file(iMsg);
    } else {
      iMsg.bSendFailure = true;
      iMsg.stErrorIdMsg = lpk(answer.stErrId);
      this.file(iMsg);
    }
  }

  private async deliver(stConJId: string, stMsg: string, stToken?: string) {
    this.state.sending += 1;
    try {
      return await this.mdl.AppendTask(() => this.mdl.SendTxt({ nFrom: this.userId, stConJId, stMsg, stToken }));
    } finally {
      this.state.sending -= 1;
    }
  }

  /** Puts an own message where it belongs; the view follows when that is open. */
  private file(iMsg: CImMsg): void {
    const stConJId = iMsg.stTo;
    iMsg.bIsSendTxtSyn = true;
    this.AddSessionTempSysMsgIfNeeded(stConJId);
    this.mdl.AddConJMsg({ stConJId, iMsg });
    if (!iMsg.bSendFailure) this.sent(stConJId);
  }

  private sent(stConJId: string): void {
    this.mdl.AddOneConJDstUnReadCount({ stConJId });
    this.mdl.Contacted(stConJId);
  }

  /** Once a conversation, on a page that came encrypted. */
  AddSessionTempSysMsgIfNeeded(stConJId: string): void {
    if (globalThis.location?.protocol !== "https:" || !this.mdl.IsShowSafeTip(stConJId)) return;
    this.mdl.SetConJSafeTipShown(stConJId, true);
    const tip = this.makeMessage(stConJId, BASE_IMSG_BASETYPE.TEMPSYS);
    tip.AssignFrom({ stTime: "0", stBody: lpk(safeTip) });
    this.mdl.AddConJMsg({ stConJId, iMsg: tip });
  }

  makeMessage(stTo: string, stType: string, cfgArgs = new CConfig()): CImMsg {
    const given = { nFrom: this.userId, stTo, stType, stTime: GetNowDateTime(), cfgArgs };
    return new CImMsg(makeToken(), cfgArgs).AssignFrom(given);
  }

  // ---- files and voice ----

  SendFileSuccess({ result }: { result: UploadAnswer }, stConJId: string): void {
    const cfgArgs = new CConfig();
    cfgArgs.OpenCsv(result.result);
    const message = this.makeMessage(stConJId, BASE_IMSG_BASETYPE.ATT, cfgArgs);
    // the server's own message of it may have been quicker
    if (!this.mdl.FindConJAtt(stConJId, message.attachment)) this.file(message);
  }

  SendFileFailed({ fnUpload, iFile }: FailedUpload, stConJId: string): void {
    const cfgArgs = new CConfig();
    cfgArgs.WriteQWord("", "ID", String(Math.floor(Math.random() * 1e9)));
    cfgArgs.WriteString("", "Type", iFile.type || "file");
    cfgArgs.WriteString("", "Name", iFile.name || "temp.file");
    const message = this.makeMessage(stConJId, BASE_IMSG_BASETYPE.ATT, cfgArgs);
    message.bSendFailure = true;
    this.tblResendUpload.set(message, fnUpload);
    this.file(message);
  }

  /** Recorded in the phone app only. It may go out beside a text or a file, and stays on the phone until it has arrived. */
  async StartRecording(): Promise<void> {
    const stConJId = this.state.conj?.stId;
    if (stConJId === undefined) return;
    if (!phone()?.record) {
      ShowAppDownloadTips();
      return;
    }
    const clip = await recordClip();
    if (!clip) return;
    const arrived = () => void phone()?.deleteClip?.(clip.path);
    sendClip(clip, stConJId, {
      fnSuccessCb: ({ result }) => {
        arrived();
        this.SendFileSuccess({ result }, stConJId);
      },
      fnFailureCb: ({ fnUpload, iFile }) => {
        const again: FailedUpload["fnUpload"] = ({ bIsReupload, fnUploadSuccess }) =>
          fnUpload({
            bIsReupload,
            fnUploadSuccess: (result) => {
              arrived();
              fnUploadSuccess?.(result);
            },
          });
        this.SendFileFailed({ fnUpload: again, iFile }, stConJId);
      },
    });
  }

  // ---- once more ----

  async retry(message: CImMsg): Promise<void> {
    if (!message.bSendFailure || this.state.retrying.has(message)) return;
    this.state.retrying = new Set([...this.state.retrying, message]);
    const isSent = await (message.stType === BASE_IMSG_BASETYPE.ATT
      ? this.resendFile(message)
      : this.resendText(message));
    this.state.retrying = new Set([...this.state.retrying].filter((one) => one !== message));
    if (!isSent) return;
    message.stTime = GetNowDateTime();
    message.bSendFailure = false;
    this.sent(message.stTo);
  }

  private async resendText(message: CImMsg): Promise<boolean> {
    const { stTo, stBody, stToken } = message;
    const { iMsg, answer } = await this.deliver(stTo, stBody, stToken);
    if (!answer.bOk) return false;
    if (this.isThere(message, this.mdl.GetMsgEntityById(iMsg.stId))) return false;
    message.stId = iMsg.stId;
    this.mdl.AddMsgToTbl(message);
    return true;
  }

  private async resendFile(message: CImMsg): Promise<boolean> {
    let answer: UploadAnswer | undefined;
    const fnUploadSuccess = (result: UploadAnswer) => {
      answer = result;
    };
    await this.tblResendUpload.get(message)?.({ bIsReupload: true, fnUploadSuccess });
    if (!answer) return false;
    const cfgArgs = new CConfig();
    cfgArgs.OpenCsv(answer.result);
    if (this.isThere(message, this.mdl.FindConJAtt(message.stTo, cfgArgs.ReadQWord("", "ID")))) return false;
    message.cfgArgs = cfgArgs;
    return true;
  }

  /** It had arrived the first time, and has been shown since: one of the two is enough. */
  private isThere(iMsg: CImMsg, arrived?: CImMsg): boolean {
    if (arrived) this.mdl.RemoveConJMsg({ stConJId: iMsg.stTo, iMsg });
    return arrived !== undefined;
  }
}
