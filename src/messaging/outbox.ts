/** Sends the user's messages. Each stays in the conversation where it was written, even if the user opens another one. */
import { shallowReactive } from "vue";
import { ShowAppDownloadTips } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { PendingUploads } from "../app/pending-uploads.ts";
import { phone } from "../app/phone.ts";
import { FileUpload, type SendFile, type UploadResult, uploadUrl } from "../attachments/file-upload.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime } from "../core/date-time.ts";
import { makeToken } from "../core/text.ts";
import { CImMsg } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { BASE_IMSG_BASETYPE } from "./records.ts";
import { type MessageUpload, makeSendMessageFile, recordVoiceMessage } from "./voice.ts";

const safeTip = "The chat connection is guarded by SSL/TLS strong encryption";

/** Reads the file's data from the response to an upload. Not every server returns the time. */
function readSent({ result }: UploadResult): Pick<CImMsg, "cfgArgs" | "stSent"> {
  const cfgArgs = new CConfig();
  cfgArgs.OpenCsv(result);
  return { cfgArgs, stSent: cfgArgs.IsValueExist("", "Time") ? cfgArgs.ReadQWord("", "Time") : "" };
}

/** A text that may not have arrived. */
export type UnsentText = Pick<CImMsg, "stTo" | "stBody" | "stToken" | "stKnown"> & Partial<Pick<CImMsg, "stErrId">>;

const uploadTo = (stConJId: string): string => uploadUrl(`/KVB/GEN/IM/SendAtt?to_id=${stConJId}`);

export class Outbox {
  readonly state = shallowReactive({
    /** The text or file that is being sent, one at a time. `stBody` is "" for a file. */
    sending: null as UnsentText | null,
    retrying: shallowReactive(new Set<CImMsg>()),
  });
  private readonly manager: CInstantMessageMgr;
  private readonly userId = models().GetAppMgr().GetLoginUserId();
  /** Files that haven't arrived yet, including failed ones. */
  readonly files = new PendingUploads<MessageUpload>();
  private readonly failedUploads = new Map<CImMsg, SendFile>();

  constructor(manager: CInstantMessageMgr) {
    this.manager = manager;
  }

  makeMessage(stTo: string, stType: string, cfgArgs = new CConfig()): CImMsg {
    const given = { nFrom: this.userId, stTo, stType, stTime: GetNowDateTime(), cfgArgs };
    return new CImMsg(makeToken(), cfgArgs).AssignFrom(given);
  }

  /** Adds a message of the user to its conversation. */
  private appendMessage(iMsg: CImMsg): void {
    const stConJId = iMsg.stTo;
    iMsg.bIsSendTxtSyn = true;
    this.manager.keepListed(stConJId);
    this.AddSessionTempSysMsgIfNeeded(stConJId);
    this.manager.AddConJMsg({ stConJId, iMsg });
    if (!iMsg.bSendFailure) this.sent(iMsg);
  }

  private sent({ stTo: stConJId, stSent }: CImMsg): void {
    this.manager.AddOneConJDstUnReadCount({ stConJId, stSent });
    this.manager.updateLastContact(stConJId, stSent);
  }

  /** Adds a note about encryption, once per conversation and only with HTTPS. */
  AddSessionTempSysMsgIfNeeded(stConJId: string): void {
    if (globalThis.location?.protocol !== "https:" || !this.manager.IsShowSafeTip(stConJId)) return;
    this.manager.SetConJSafeTipShown(stConJId, true);
    const tip = this.makeMessage(stConJId, BASE_IMSG_BASETYPE.TEMPSYS);
    tip.AssignFrom({ stTime: "0", stBody: lpk(safeTip) });
    this.manager.AddConJMsg({ stConJId, iMsg: tip });
  }

  // ---- texts ----

  /** Restores an unsent text of the previous page as a failed message, with "Retry". */
  restoreText({ stTo, ...text }: UnsentText): void {
    this.appendMessage(Object.assign(this.makeMessage(stTo, BASE_IMSG_BASETYPE.TXT), { ...text, bSendFailure: true }));
  }
  async restoreFile(upload: MessageUpload): Promise<void> {
    const prepared = await this.prepareUpload(upload);
    const message = this.SendFileFailed(prepared?.file ?? new File([], upload.name), prepared?.send, upload.stTo);
    // the file is missing, because the previous page was closed before it was stored
    if (!prepared) message.stErrId = "err.att.no_file";
  }

  async sendText(stTo: string, stBody: string): Promise<void> {
    const stKnown = String(this.manager.GetConJById(stTo)?.latestTime ?? 0);
    const text = { stTo, stBody, stToken: makeToken(), stKnown };
    this.state.sending = text;
    const { iMsg, response } = await this.deliver(text);
    this.state.sending = null;
    if (!response.bOk) Object.assign(iMsg, { stKnown, bSendFailure: true, stErrId: response.stErrId });
    // the message is already listed if the server has pushed it before the response
    if (!this.manager.findMessage(stTo, iMsg.stId)) this.appendMessage(iMsg);
  }

  private deliver({ stTo: stConJId, stBody: stMsg, stToken }: UnsentText) {
    return this.manager.enqueue(() => this.manager.SendTxt({ nFrom: this.userId, stConJId, stMsg, stToken }));
  }

  // ---- files and voice ----

  /** Returns the upload that the file button of a conversation starts. */
  uploadFrom(stTo: string): FileUpload {
    const { state } = this;
    return new FileUpload({
      customSend: async (file) => {
        if (state.sending) return false;
        const upload = { stTo, stToken: makeToken(), name: file.name };
        state.sending = { ...upload, stBody: "", stKnown: "" };
        this.files.start(upload, file);
        try {
          return await this.sendFile(upload, file);
        } finally {
          state.sending = null;
        }
      },
    });
  }

  SendFileSuccess(response: UploadResult, stConJId: string): void {
    const { cfgArgs, stSent } = readSent(response);
    const message = Object.assign(this.makeMessage(stConJId, BASE_IMSG_BASETYPE.ATT, cfgArgs), { stSent });
    // the message is already listed if the server has pushed it before the response
    if (!this.manager.findFileMessage(stConJId, message.attachmentId)) this.appendMessage(message);
  }

  private SendFileFailed({ type, name }: File, again: SendFile | undefined, stConJId: string): CImMsg {
    const cfgArgs = new CConfig();
    cfgArgs.WriteQWord("", "ID", String(Math.floor(Math.random() * 1e9)));
    cfgArgs.WriteString("", "Type", type || "file");
    cfgArgs.WriteString("", "Name", name || "temp.file");
    const message = this.makeMessage(stConJId, BASE_IMSG_BASETYPE.ATT, cfgArgs);
    message.bSendFailure = true;
    if (again) this.failedUploads.set(message, again);
    this.appendMessage(message);
    return message;
  }

  /** Records and sends a voice message, in the phone app only. */
  async StartRecording(stConJId: string): Promise<void> {
    if (!phone()?.record) {
      ShowAppDownloadTips();
      return;
    }
    const clip = await recordVoiceMessage(stConJId);
    if (clip && !this.files.has(clip)) await this.sendFile(clip);
  }

  private async sendFile(upload: MessageUpload, chosen?: File): Promise<boolean> {
    const prepared = await this.prepareUpload(upload, chosen);
    if (!prepared) return false;
    const response = await prepared.send();
    if (response) this.SendFileSuccess(response, upload.stTo);
    else this.SendFileFailed(prepared.file, prepared.send, upload.stTo);
    return response !== null;
  }

  /** Returns the file and a function that sends it. The file stays stored until it has arrived. */
  private async prepareUpload(upload: MessageUpload, chosen?: File): Promise<{ file: File; send: SendFile } | null> {
    const file = chosen ?? (await this.files.resume(upload));
    if (!file) return null;
    const post = makeSendMessageFile(file, uploadTo(upload.stTo), upload);
    const send = async () => {
      const response = await post();
      if (response) this.files.finish(upload);
      return response;
    };
    return { file, send };
  }

  /** Deletes the pending files of a conversation that the user has left. */
  dropFiles(stConJId: string): void {
    for (const file of this.files) if (file.stTo === stConJId) this.files.finish(file);
  }

  // ---- retry ----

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
    const { iMsg, response } = await this.deliver(message);
    message.stErrId = response.bOk ? "" : response.stErrId;
    if (!response.bOk || this.removeDuplicate(message, this.manager.findMessage(message.stTo, iMsg.stId))) return false;
    Object.assign(message, { stId: iMsg.stId, stSent: iMsg.stSent });
    this.manager.AddMsgToTbl(message);
    return true;
  }

  private async resendFile(message: CImMsg): Promise<boolean> {
    const send = this.failedUploads.get(message);
    if (!send) this.manager.removeMessage({ stConJId: message.stTo, iMsg: message });
    const response = await send?.();
    if (!response) return false;
    this.failedUploads.delete(message);
    const sent = readSent(response);
    if (this.removeDuplicate(message, this.manager.findFileMessage(message.stTo, sent.cfgArgs.ReadQWord("", "ID"))))
      return false;
    Object.assign(message, sent);
    return true;
  }

  /** Removes a failed message if its first attempt has arrived and is already listed. */
  private removeDuplicate(iMsg: CImMsg, arrived?: CImMsg): boolean {
    if (arrived) this.manager.removeMessage({ stConJId: iMsg.stTo, iMsg });
    return arrived !== undefined;
  }
}
