/** Sends the user's messages. Each stays in the conversation where it was written, even if the user opens another one. */
import { shallowReactive } from "vue";
import { offerAppDownload } from "../app/boxes.ts";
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
import { messageTypes } from "./records.ts";
import { type MessageUpload, makeMessageFileSender, recordVoiceMessage } from "./voice.ts";

const encryptionTipKey = "The chat connection is guarded by SSL/TLS strong encryption";

/** Reads the file's data from the response to an upload. Not every server returns the time. */
function readUploadedFileDetails({ result }: UploadResult): Pick<CImMsg, "cfgArgs" | "stSent"> {
  const cfgArgs = new CConfig();
  cfgArgs.fillFromCsv(result);
  return { cfgArgs, stSent: cfgArgs.IsValueExist("", "Time") ? cfgArgs.ReadQWord("", "Time") : "" };
}

/** A text that may not have arrived. */
export type UnsentText = Pick<CImMsg, "stTo" | "stBody" | "stToken" | "stKnown"> & Partial<Pick<CImMsg, "stErrId">>;

const uploadUrlOf = (conversationId: string): string => uploadUrl(`/KVB/GEN/IM/SendAtt?to_id=${conversationId}`);

export class Outbox {
  readonly state = shallowReactive({
    /** The text or file that is being sent, one at a time. `stBody` is "" for a file. */
    sending: null as UnsentText | null,
    retrying: shallowReactive(new Set<CImMsg>()),
  });
  private readonly messageMgr: CInstantMessageMgr;
  private readonly userId = models().getLoggedInUserMgr().GetLoginUserId();
  /** Files that haven't arrived yet, including failed ones. */
  readonly pendingFiles = new PendingUploads<MessageUpload>();
  private readonly retriesOfFailedFiles = new Map<CImMsg, SendFile>();

  constructor(messageMgr: CInstantMessageMgr) {
    this.messageMgr = messageMgr;
  }

  makeMessage(stTo: string, stType: string, cfgArgs = new CConfig()): CImMsg {
    const messageValues = { nFrom: this.userId, stTo, stType, stTime: GetNowDateTime(), cfgArgs };
    return new CImMsg(makeToken(), cfgArgs).AssignFrom(messageValues);
  }

  /** Adds a message of the user to its conversation. */
  private appendMessage(iMsg: CImMsg): void {
    const conversationId = iMsg.stTo;
    iMsg.bIsSendTxtSyn = true;
    this.messageMgr.ensureListedUnlessLeft(conversationId);
    this.addEncryptionTipOnce(conversationId);
    this.messageMgr.AddConJMsg({ stConJId: conversationId, iMsg });
    if (!iMsg.bSendFailure) this.updateConversationAfterSending(iMsg);
  }

  private updateConversationAfterSending({ stTo: stConJId, stSent }: CImMsg): void {
    this.messageMgr.addToCountUnreadByOthers({ stConJId, stSent });
    this.messageMgr.updateLastContact(stConJId, stSent);
  }

  /** Adds a note about encryption, once per conversation and only with HTTPS. */
  addEncryptionTipOnce(conversationId: string): void {
    if (globalThis.location?.protocol !== "https:" || !this.messageMgr.shouldShowEncryptionTip(conversationId)) return;
    this.messageMgr.setEncryptionTipShown(conversationId, true);
    const tipMessage = this.makeMessage(conversationId, messageTypes.TEMPSYS);
    tipMessage.AssignFrom({ stTime: "0", stBody: lpk(encryptionTipKey) });
    this.messageMgr.AddConJMsg({ stConJId: conversationId, iMsg: tipMessage });
  }

  // ---- texts ----

  /** Restores an unsent text of the previous page as a failed message, with "Retry". */
  restoreUnsentText({ stTo, ...text }: UnsentText): void {
    this.appendMessage(Object.assign(this.makeMessage(stTo, messageTypes.TXT), { ...text, bSendFailure: true }));
  }
  async restoreUnsentFile(upload: MessageUpload): Promise<void> {
    const preparedUpload = await this.prepareUpload(upload);
    const failedMessage = this.addFailedFile(
      preparedUpload?.file ?? new File([], upload.name),
      preparedUpload?.sendFile,
      upload.stTo,
    );
    // the file is missing, because the previous page was closed before it was stored
    if (!preparedUpload) failedMessage.stErrId = "err.att.no_file";
  }

  async sendText(stTo: string, stBody: string): Promise<void> {
    const timeOfLatestKnownMessage = String(this.messageMgr.GetConJById(stTo)?.latestTime ?? 0);
    const unsentText = { stTo, stBody, stToken: makeToken(), stKnown: timeOfLatestKnownMessage };
    this.state.sending = unsentText;
    const { iMsg, response } = await this.enqueueText(unsentText);
    this.state.sending = null;
    if (!response.bOk)
      Object.assign(iMsg, { stKnown: timeOfLatestKnownMessage, bSendFailure: true, stErrId: response.stErrId });
    // the message is already listed if the server has pushed it before the response
    if (!this.messageMgr.findMessage(stTo, iMsg.stId)) this.appendMessage(iMsg);
  }

  private enqueueText({ stTo: stConJId, stBody: stMsg, stToken }: UnsentText) {
    return this.messageMgr.enqueueRequest(() =>
      this.messageMgr.SendTxt({ nFrom: this.userId, stConJId, stMsg, stToken }),
    );
  }

  // ---- files and voice ----

  /** Returns the upload that the file button of a conversation starts. */
  makeFileUpload(stTo: string): FileUpload {
    const { state } = this;
    return new FileUpload({
      customSend: async (file) => {
        if (state.sending) return false;
        const messageUpload = { stTo, stToken: makeToken(), name: file.name };
        state.sending = { ...messageUpload, stBody: "", stKnown: "" };
        this.pendingFiles.addAndStore(messageUpload, file);
        try {
          return await this.sendFile(messageUpload, file);
        } finally {
          state.sending = null;
        }
      },
    });
  }

  addSentFile(response: UploadResult, stConJId: string): void {
    const { cfgArgs, stSent } = readUploadedFileDetails(response);
    const message = Object.assign(this.makeMessage(stConJId, messageTypes.ATT, cfgArgs), { stSent });
    // the message is already listed if the server has pushed it before the response
    if (!this.messageMgr.findFileMessage(stConJId, message.attachmentId)) this.appendMessage(message);
  }

  private addFailedFile({ type, name }: File, retry: SendFile | undefined, stConJId: string): CImMsg {
    const cfgArgs = new CConfig();
    cfgArgs.WriteQWord("", "ID", String(Math.floor(Math.random() * 1e9)));
    cfgArgs.WriteString("", "Type", type || "file");
    cfgArgs.WriteString("", "Name", name || "temp.file");
    const message = this.makeMessage(stConJId, messageTypes.ATT, cfgArgs);
    message.bSendFailure = true;
    if (retry) this.retriesOfFailedFiles.set(message, retry);
    this.appendMessage(message);
    return message;
  }

  /** Records and sends a voice message, in the phone app only. */
  async recordAndSendVoice(stConJId: string): Promise<void> {
    if (!phone()?.record) {
      offerAppDownload();
      return;
    }
    const voiceMessage = await recordVoiceMessage(stConJId);
    if (voiceMessage && !this.pendingFiles.has(voiceMessage)) await this.sendFile(voiceMessage);
  }

  private async sendFile(upload: MessageUpload, chosen?: File): Promise<boolean> {
    const preparedUpload = await this.prepareUpload(upload, chosen);
    if (!preparedUpload) return false;
    const response = await preparedUpload.sendFile();
    if (response) this.addSentFile(response, upload.stTo);
    else this.addFailedFile(preparedUpload.file, preparedUpload.sendFile, upload.stTo);
    return response !== null;
  }

  /** Returns the file and a function that sends it. The file stays stored until it has arrived. */
  private async prepareUpload(
    upload: MessageUpload,
    chosen?: File,
  ): Promise<{ file: File; sendFile: SendFile } | null> {
    const file = chosen ?? (await this.pendingFiles.restoreFile(upload));
    if (!file) return null;
    const uploadFile = makeMessageFileSender(file, uploadUrlOf(upload.stTo), upload);
    const sendFile = async () => {
      const response = await uploadFile();
      if (response) this.pendingFiles.forget(upload);
      return response;
    };
    return { file, sendFile };
  }

  /** Deletes the pending files of a conversation that the user has left. */
  deletePendingFiles(stConJId: string): void {
    for (const upload of this.pendingFiles) if (upload.stTo === stConJId) this.pendingFiles.forget(upload);
  }

  // ---- retry ----

  async retryMessage(message: CImMsg): Promise<void> {
    if (!message.bSendFailure || this.state.retrying.has(message)) return;
    this.state.retrying.add(message);
    const isSent = await (message.stType === messageTypes.ATT ? this.resendFile(message) : this.resendText(message));
    this.state.retrying.delete(message);
    if (!isSent) return;
    message.stTime = GetNowDateTime();
    message.bSendFailure = false;
    this.updateConversationAfterSending(message);
  }

  private async resendText(message: CImMsg): Promise<boolean> {
    const { iMsg, response } = await this.enqueueText(message);
    message.stErrId = response.bOk ? "" : response.stErrId;
    if (!response.bOk || this.removeDuplicate(message, this.messageMgr.findMessage(message.stTo, iMsg.stId)))
      return false;
    Object.assign(message, { stId: iMsg.stId, stSent: iMsg.stSent });
    this.messageMgr.AddMsgToTbl(message);
    return true;
  }

  private async resendFile(message: CImMsg): Promise<boolean> {
    const sendFile = this.retriesOfFailedFiles.get(message);
    if (!sendFile) this.messageMgr.removeMessage({ stConJId: message.stTo, iMsg: message });
    const response = await sendFile?.();
    if (!response) return false;
    this.retriesOfFailedFiles.delete(message);
    const uploadedFileDetails = readUploadedFileDetails(response);
    const arrivedMessage = this.messageMgr.findFileMessage(
      message.stTo,
      uploadedFileDetails.cfgArgs.ReadQWord("", "ID"),
    );
    if (this.removeDuplicate(message, arrivedMessage)) return false;
    Object.assign(message, uploadedFileDetails);
    return true;
  }

  /** Removes a failed message if its first attempt has arrived and is already listed. */
  private removeDuplicate(iMsg: CImMsg, arrivedMessage?: CImMsg): boolean {
    if (arrivedMessage) this.messageMgr.removeMessage({ stConJId: iMsg.stTo, iMsg });
    return arrivedMessage !== undefined;
  }
}
