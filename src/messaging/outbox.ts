/** Own messages on their way. Each belongs to the conversation in which it was begun, whatever shows by the time it has arrived. */
import { shallowReactive } from "vue";
import { ShowAppDownloadTips } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime } from "../core/date-time.ts";
import { makeToken } from "../core/text.ts";
import { CFileUpload, type FailedUpload, type UploadAnswer } from "../discussion/file-upload.ts";
import { CImMsg } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { BASE_IMSG_BASETYPE } from "./records.ts";
import { recordClip, sendClip, sendUrl } from "./voice.ts";

const safeTip = "The chat connection is guarded by SSL/TLS strong encryption";

/** The answer to an upload may tell the message's time. */
const sentAt = (answer: CConfig): string => (answer.IsValueExist("", "Time") ? answer.ReadQWord("", "Time") : "");

/** A text that may not have arrived; with its token a second try is no second message. */
export type Unsent = Pick<CImMsg, "stTo" | "stBody" | "stToken">;

export class Outbox {
  readonly state = shallowReactive({
    /** Texts and files on their way. */
    sending: 0,
    retrying: new Set<CImMsg>() as ReadonlySet<CImMsg>,
  });
  /** Files that people choose. */
  readonly upload: CFileUpload;
  private readonly mdl: CInstantMessageMgr;
  private readonly userId = models().GetAppMgr().GetLoginUserId();
  private isRecording = false;
  private readonly tblResendUpload = new Map<CImMsg, FailedUpload["fnUpload"]>();
  /** Where a file that is being chosen will go, and where the one on its way goes. */
  private chosenFor = "";
  private sentTo = "";

  /** `openConJId` names the conversation that shows. */
  constructor(mdl: CInstantMessageMgr, openConJId: () => string) {
    this.mdl = mdl;
    this.upload = new CFileUpload({
      fnBeforeClickCb: () => {
        this.chosenFor = openConJId();
      },
      fnBeforeChangeCb: (queue) => {
        if (this.state.sending > 0 || this.chosenFor === "") return;
        this.state.sending += 1;
        this.sentTo = this.chosenFor;
        this.upload.SetUrl(sendUrl(this.sentTo));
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

  makeMessage(stTo: string, stType: string, cfgArgs = new CConfig()): CImMsg {
    const given = { nFrom: this.userId, stTo, stType, stTime: GetNowDateTime(), cfgArgs };
    return new CImMsg(makeToken(), cfgArgs).AssignFrom(given);
  }

  /** Puts an own message where it belongs; the view follows when that is open. */
  private file(iMsg: CImMsg): void {
    const stConJId = iMsg.stTo;
    iMsg.bIsSendTxtSyn = true;
    this.mdl.KeepListed(stConJId);
    this.AddSessionTempSysMsgIfNeeded(stConJId);
    this.mdl.AddConJMsg({ stConJId, iMsg });
    if (!iMsg.bSendFailure) this.sent(iMsg);
  }

  private sent({ stTo: stConJId, stSent }: CImMsg): void {
    this.mdl.AddOneConJDstUnReadCount({ stConJId, stSent });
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

  // ---- texts ----

  /** What the page before could not send waits in its conversation, where it can be tried again. */
  bringBack({ stTo, stBody, stToken }: Unsent): void {
    this.file(Object.assign(this.makeMessage(stTo, BASE_IMSG_BASETYPE.TXT), { stBody, stToken, bSendFailure: true }));
  }

  async sendText(stConJId: string, text: string, stToken?: string): Promise<void> {
    const { iMsg, answer } = await this.deliver(stConJId, text, stToken);
    if (!answer.bOk) {
      iMsg.bSendFailure = true;
      iMsg.stErrorIdMsg = lpk(answer.stErrId);
    }
    // the server's own message of it may have been quicker
    if (!this.mdl.FindConJMsg(stConJId, iMsg.stId)) this.file(iMsg);
  }

  private async deliver(stConJId: string, stMsg: string, stToken?: string) {
    this.state.sending += 1;
    try {
      return await this.mdl.AppendTask(() => this.mdl.SendTxt({ nFrom: this.userId, stConJId, stMsg, stToken }));
    } finally {
      this.state.sending -= 1;
    }
  }

  // ---- files and voice ----

  SendFileSuccess({ result }: { result: UploadAnswer }, stConJId: string): void {
    const cfgArgs = new CConfig();
    cfgArgs.OpenCsv(result.result);
    const message = this.makeMessage(stConJId, BASE_IMSG_BASETYPE.ATT, cfgArgs);
    message.stSent = sentAt(cfgArgs);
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
  async StartRecording(stConJId: string): Promise<void> {
    if (!phone()?.record) {
      ShowAppDownloadTips();
      return;
    }
    // the phone has one microphone
    if (this.isRecording) return;
    this.isRecording = true;
    const clip = await recordClip().finally(() => {
      this.isRecording = false;
    });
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
    this.sent(message);
  }

  private async resendText(message: CImMsg): Promise<boolean> {
    const { stTo, stBody, stToken } = message;
    const { iMsg, answer } = await this.deliver(stTo, stBody, stToken);
    if (!answer.bOk) return false;
    if (this.isThere(message, this.mdl.FindConJMsg(stTo, iMsg.stId))) return false;
    Object.assign(message, { stId: iMsg.stId, stSent: iMsg.stSent });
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
    Object.assign(message, { cfgArgs, stSent: sentAt(cfgArgs) });
    return true;
  }

  /** It had arrived the first time, and has been shown since: one of the two is enough. */
  private isThere(iMsg: CImMsg, arrived?: CImMsg): boolean {
    if (arrived) this.mdl.RemoveConJMsg({ stConJId: iMsg.stTo, iMsg });
    return arrived !== undefined;
  }
}
