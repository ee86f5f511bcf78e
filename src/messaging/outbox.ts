/** Own messages on their way. Each belongs to the conversation in which it was begun, whatever shows by the time it has arrived. */
import { shallowReactive } from "vue";
import { ShowAppDownloadTips } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { PendingUploads } from "../app/pending-uploads.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime } from "../core/date-time.ts";
import { makeToken } from "../core/text.ts";
import { FileUpload, type SendFile, type UploadAnswer, uploadUrl } from "../discussion/file-upload.ts";
import { CImMsg } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { BASE_IMSG_BASETYPE } from "./records.ts";
import { type MessageUpload, recordClip, senderOf } from "./voice.ts";

const safeTip = "The chat connection is guarded by SSL/TLS strong encryption";

/** The file as the server has it; the answer to an upload may tell the message's time. */
function readSent({ result }: UploadAnswer): Pick<CImMsg, "cfgArgs" | "stSent"> {
  const cfgArgs = new CConfig();
  cfgArgs.OpenCsv(result);
  return { cfgArgs, stSent: cfgArgs.IsValueExist("", "Time") ? cfgArgs.ReadQWord("", "Time") : "" };
}

/** A text that may not have arrived; with its token a second try is no second message. */
export type Unsent = Pick<CImMsg, "stTo" | "stBody" | "stToken" | "stKnown"> & Partial<Pick<CImMsg, "stErrId">>;

const uploadTo = (stConJId: string): string => uploadUrl(`/KVB/GEN/IM/SendAtt?to_id=${stConJId}`);

export class Outbox {
  readonly state = shallowReactive({
    /** The text or file on its way: there is one at a time. A file has no text. */
    leaving: null as Unsent | null,
    retrying: shallowReactive(new Set<CImMsg>()),
  });
  private readonly mdl: CInstantMessageMgr;
  private readonly userId = models().GetAppMgr().GetLoginUserId();
  /** Those that have yet to arrive, also after a failure. */
  readonly files = new PendingUploads<MessageUpload>();
  private readonly tries = new Map<CImMsg, SendFile>();

  constructor(mdl: CInstantMessageMgr) {
    this.mdl = mdl;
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
    this.mdl.Contacted(stConJId, stSent);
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
  bringBack({ stTo, ...text }: Unsent): void {
    this.file(Object.assign(this.makeMessage(stTo, BASE_IMSG_BASETYPE.TXT), { ...text, bSendFailure: true }));
  }
  async bringBackFile(leaving: MessageUpload): Promise<void> {
    const way = await this.wayOf(leaving);
    const message = this.SendFileFailed(way?.file ?? new File([], leaving.name), way?.send, leaving.stTo);
    // the page before ended in the moment in which it was chosen
    if (!way) message.stErrId = "err.att.no_file";
  }

  async sendText(stTo: string, stBody: string): Promise<void> {
    const stKnown = String(this.mdl.GetConJById(stTo)?.latest ?? 0);
    const text = { stTo, stBody, stToken: makeToken(), stKnown };
    this.state.leaving = text;
    const { iMsg, answer } = await this.deliver(text);
    this.state.leaving = null;
    if (!answer.bOk) Object.assign(iMsg, { stKnown, bSendFailure: true, stErrId: answer.stErrId });
    // the server's own message of it may have been quicker
    if (!this.mdl.FindConJMsg(stTo, iMsg.stId)) this.file(iMsg);
  }

  private deliver({ stTo: stConJId, stBody: stMsg, stToken }: Unsent) {
    return this.mdl.inTurn(() => this.mdl.SendTxt({ nFrom: this.userId, stConJId, stMsg, stToken }));
  }

  // ---- files and voice ----

  /** Files that people choose in a conversation. */
  uploadFrom(stTo: string): FileUpload {
    const { state } = this;
    return new FileUpload({
      sendInstead: async (file) => {
        if (state.leaving) return false;
        const leaving = { stTo, stToken: makeToken(), name: file.name };
        state.leaving = { ...leaving, stBody: "", stKnown: "" };
        this.files.start(leaving, file);
        try {
          return await this.sendFile(leaving, file);
        } finally {
          state.leaving = null;
        }
      },
    });
  }

  SendFileSuccess(answer: UploadAnswer, stConJId: string): void {
    const { cfgArgs, stSent } = readSent(answer);
    const message = Object.assign(this.makeMessage(stConJId, BASE_IMSG_BASETYPE.ATT, cfgArgs), { stSent });
    // the server's own message of it may have been quicker
    if (!this.mdl.FindConJAtt(stConJId, message.attachment)) this.file(message);
  }

  private SendFileFailed({ type, name }: File, again: SendFile | undefined, stConJId: string): CImMsg {
    const cfgArgs = new CConfig();
    cfgArgs.WriteQWord("", "ID", String(Math.floor(Math.random() * 1e9)));
    cfgArgs.WriteString("", "Type", type || "file");
    cfgArgs.WriteString("", "Name", name || "temp.file");
    const message = this.makeMessage(stConJId, BASE_IMSG_BASETYPE.ATT, cfgArgs);
    message.bSendFailure = true;
    if (again) this.tries.set(message, again);
    this.file(message);
    return message;
  }

  /** Recorded in the phone app only. It may go out beside a text or a file. */
  async StartRecording(stConJId: string): Promise<void> {
    if (!phone()?.record) {
      ShowAppDownloadTips();
      return;
    }
    const clip = await recordClip(stConJId);
    if (clip && !this.files.has(clip)) await this.sendFile(clip);
  }

  private async sendFile(leaving: MessageUpload, chosen?: File): Promise<boolean> {
    const way = await this.wayOf(leaving, chosen);
    if (!way) return false;
    const answer = await way.send();
    if (answer) this.SendFileSuccess(answer, leaving.stTo);
    else this.SendFileFailed(way.file, way.send, leaving.stTo);
    return answer !== null;
  }

  /** It is kept until it has arrived. */
  private async wayOf(leaving: MessageUpload, chosen?: File): Promise<{ file: File; send: SendFile } | null> {
    const file = chosen ?? (await this.files.resume(leaving));
    if (!file) return null;
    const post = senderOf(file, uploadTo(leaving.stTo), leaving);
    const send = async () => {
      const answer = await post();
      if (answer) this.files.finish(leaving);
      return answer;
    };
    return { file, send };
  }

  /** Nobody can send there any more. */
  leave(stConJId: string): void {
    for (const file of this.files) if (file.stTo === stConJId) this.files.finish(file);
  }

  // ---- once more ----

  async retry(message: CImMsg): Promise<void> {
    if (!message.bSendFailure || this.state.retrying.has(message)) return;
    this.state.retrying.add(message);
    const isSent = await (message.stType === BASE_IMSG_BASETYPE.ATT
      ? this.resendFile(message)
      : this.resendText(message));
    this.state.retrying.delete(message);
    if (!isSent) return;
    message.stTime = GetNowDateTime();
    message.bSendFailure = false;
    this.sent(message);
  }

  private async resendText(message: CImMsg): Promise<boolean> {
    const { iMsg, answer } = await this.deliver(message);
    message.stErrId = answer.bOk ? "" : answer.stErrId;
    if (!answer.bOk || this.isThere(message, this.mdl.FindConJMsg(message.stTo, iMsg.stId))) return false;
    Object.assign(message, { stId: iMsg.stId, stSent: iMsg.stSent });
    this.mdl.AddMsgToTbl(message);
    return true;
  }

  private async resendFile(message: CImMsg): Promise<boolean> {
    const send = this.tries.get(message);
    if (!send) this.mdl.RemoveConJMsg({ stConJId: message.stTo, iMsg: message });
    const answer = await send?.();
    if (!answer) return false;
    this.tries.delete(message);
    const sent = readSent(answer);
    if (this.isThere(message, this.mdl.FindConJAtt(message.stTo, sent.cfgArgs.ReadQWord("", "ID")))) return false;
    Object.assign(message, sent);
    return true;
  }

  /** It had arrived the first time, and has been shown since: one of the two is enough. */
  private isThere(iMsg: CImMsg, arrived?: CImMsg): boolean {
    if (arrived) this.mdl.RemoveConJMsg({ stConJId: iMsg.stTo, iMsg });
    return arrived !== undefined;
  }
}
