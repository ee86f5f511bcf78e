/** Handles pushed messages: shows them, counts them, plays a sound or raises a notification. */
import { lpk } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import {
  CancelNotification,
  NotificationType,
  notificationCountOf,
  RegistNotificationClickCb,
  raiseNotification,
} from "../app/notifications.ts";
import { isPageHidden } from "../app/page-visibility.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { readColumns } from "../core/record.ts";
import type { Result } from "../model/service.ts";
import { CContainerStatus } from "../ui/container-status.ts";
import { PlaySound } from "../ui/sound.ts";
import { CImMsg, ConJIDIsGrpID } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { fileNameOf, messageTextOf } from "./message-text.ts";
import { BASE_IMSG_BASETYPE, GroupAction, groupChangeColumns, messageColumns } from "./records.ts";

/** Arguments of a pushed event: its type, the payload or conversation id, and for "read" events a time. */
type PushedEventFields = readonly (string | undefined)[];

/** What the controller needs from the panel. */
export interface MessageScreen {
  isConversationVisible(id: string): boolean;
  areListsVisible(): boolean;
  onRemovedFromGroup(id: string): void;
  /** Called when the user has left a group, on this or another device. */
  ExitGroupSuccess(id: string): void;
}

export class CInstantMessagerCtl {
  panel: MessageScreen | null = null;
  private readonly manager: CInstantMessageMgr;
  private readonly panelLoadingStatus = new CContainerStatus();
  private readonly userId = models().GetAppMgr().GetLoginUserId();
  /** Id of the open conversation if it got messages while the page was hidden. */
  private unacknowledgedConversationId = "";
  private readonly queuedRequestNames = new Set<string>();
  private readonly notifiedConversationIds = new Set<string>();

  constructor(manager: CInstantMessageMgr) {
    this.manager = manager;
    this.RegistLoingPollingMsgCb();
    RegistNotificationClickCb({ mixType: NotificationType.MSG, fnCb: ({ data }) => this.onNotificationTap(data) });
    globalThis.document?.addEventListener("visibilitychange", () => {
      if (!isPageHidden()) void this.AppBackToFrontSendAck();
    });
  }

  /** The panel's loading state; its `runWhenLoaded` shows the panel as soon as it is ready. */
  GetContainerStatus = (): CContainerStatus => this.panelLoadingStatus;

  RegistLoingPollingMsgCb(): void {
    const eventMgr = models().GetLpWaitMessageMgr();
    eventMgr.RegistLpCallback({ stKey: "IM.Msg", fnCallback: (event) => this.LongPollingImMsg(event) });
    eventMgr.RegistLpCallback({ stKey: "IM.Read", fnCallback: (event) => this.LoingPollingImRead(event) });
    eventMgr.RegistLpCallback({ stKey: "IM.DstRead", fnCallback: (event) => this.LoingPollingDstRead(event) });
  }

  // ---- a new message ----

  LongPollingImMsg([, payload = ""]: PushedEventFields): void {
    // the server has pushed a new message
    const messageTree = new CConfig();
    messageTree.fillFromIni(payload);
    const receivedMessage = CImMsg.fromRecord(readColumns(messageColumns, messageTree));
    const message = this.manager.GetMsgEntityById(receivedMessage.stId) ?? receivedMessage;
    const isOwn = message.nFrom === this.userId;
    const conversationId = isOwn || ConJIDIsGrpID(message.stTo) ? message.stTo : String(message.nFrom);
    // true if the message was already sent or received here; loading it from the server doesn't set this
    if (message.bIsSendTxtSyn) return;
    // this client has sent the file and already shows it
    if (isOwn && this.manager.findFileMessage(conversationId, message.attachmentId)) return;
    const isAlreadyFetched = this.manager.findMessage(conversationId, message.stId) !== undefined;
    message.bIsSendTxtSyn = true;
    const isGroupChange = message.stType === BASE_IMSG_BASETYPE.GRP;
    // also change the group if the message was already fetched: fetching messages changes no group
    if (isGroupChange && !this.applyGroupChangeMessage(conversationId, message)) return;
    if (isAlreadyFetched) {
      // the message is already in the conversation, but the unread count may not include it
      if (!isOwn) this.manager.AddOneConJUnReadCount(conversationId, message.stSent);
      return;
    }
    const isVisible = this.panel?.isConversationVisible(conversationId) ?? false;
    if (this.panel) this.appendMessage(conversationId, message, { isOwn, isVisible });
    else this.manager.AddMsgToTbl(message);
    if (!isOwn && !isGroupChange) this.notifyUser(conversationId, message, isVisible);
  }

  /** Applies the change that a message reports. Returns false if the user is no longer a member of the group. */
  private applyGroupChangeMessage(groupId: string, { cfgArgs }: CImMsg): boolean {
    const groupChange = readColumns(groupChangeColumns, cfgArgs);
    const { nAction, stMembers } = groupChange;
    const isNoLongerMember = stMembers === "" && (nAction === GroupAction.removed || nAction === GroupAction.left);
    if (!isNoLongerMember) this.manager.applyGroupChange(groupId, groupChange);
    else if (nAction === GroupAction.removed) this.panel?.onRemovedFromGroup(groupId);
    else this.panel?.ExitGroupSuccess(groupId);
    return !isNoLongerMember;
  }

  private appendMessage(stConJId: string, iMsg: CImMsg, { isOwn = false, isVisible = false }): void {
    const { manager } = this;
    manager.ensureListed({ stConJId });
    const isServerCountLoaded = manager.GetConJById(stConJId)!.latestTime > 0n;
    if (!isServerCountLoaded && manager.CanLoadSessionConJ())
      this.enqueueOnce("recount", () => manager.refreshNewestCounts());
    manager.AddConJMsg({ stConJId, iMsg });
    manager.updateLastContact(stConJId, iMsg.stSent);
    if (isOwn) manager.AddOneConJDstUnReadCount({ stConJId, stSent: iMsg.stSent });
    else manager.AddOneConJUnReadCount(stConJId, iMsg.stSent);
    if (!isVisible) {
      if (!isOwn) manager.MarkNeedSendAck(stConJId, true);
      return;
    }
    manager.ClearConJUnReadCount({ stConJId, stUpTo: iMsg.stSent });
    if (isPageHidden()) this.unacknowledgedConversationId = stConJId;
    else this.enqueueOnce(stConJId, () => this.acknowledgeConversation(stConJId));
  }

  /** Queues a request, unless one with this name is already waiting: many messages may arrive together. */
  private enqueueOnce(name: string, request: () => Promise<unknown>): void {
    if (this.queuedRequestNames.has(name)) return;
    this.queuedRequestNames.add(name);
    void this.manager.enqueueRequest(() => {
      this.queuedRequestNames.delete(name);
      return request();
    });
  }

  /**
   * Tells the server that the user has read a conversation. If this fails, it is repeated when the conversation opens or gets a
   * message.
   */
  async acknowledgeConversation(stConJId: string): Promise<Result<unknown>> {
    const response = await this.manager.AckConj({ stConJId });
    if (!response.bOk) this.manager.MarkNeedSendAck(stConJId, true);
    return response;
  }

  async AppBackToFrontSendAck(): Promise<void> {
    // the user sees the messages that arrived while the app was in the background
    const conversationId = this.unacknowledgedConversationId;
    if (conversationId === "") return;
    // keep the notification if it also reports messages of other conversations
    this.notifiedConversationIds.delete(conversationId);
    if (this.notifiedConversationIds.size === 0) this.CancelNotification();
    await this.acknowledgeConversation(conversationId);
    if (this.unacknowledgedConversationId === conversationId) this.unacknowledgedConversationId = "";
  }

  // ---- sounds and notifications ----

  private notifyUser(conversationId: string, message: CImMsg, isVisible: boolean): void {
    const isSeen = isVisible || this.panel?.areListsVisible();
    if (phone() && (isPageHidden() || !isSeen)) this.showNotification(conversationId, message);
    else if (!isVisible || isPageHidden()) PlaySound();
  }

  private showNotification(conversationId: string, message: CImMsg): void {
    this.notifiedConversationIds.add(conversationId);
    const makeCountText = (messageCount: number) => lpk("im.'{COUNT}' unread messages", { COUNT: messageCount });
    const makeTextForCount = (messageCount: number) =>
      messageCount > 1 ? makeCountText(messageCount) : this.makeNotificationText(message);
    raiseNotification(NotificationType.MSG, "", makeTextForCount, conversationId);
  }

  private async makeNotificationText(message: CImMsg): Promise<string> {
    const { nFrom, stType, stBody, cfgArgs } = message;
    const senderName = (await models().GetUserMgr().fetchName(nFrom)) || String(nFrom);
    if (stType === BASE_IMSG_BASETYPE.TXT) return lpk("im.{BUDDY}: '{MSG}'", { BUDDY: senderName, MSG: stBody });
    if (stType !== BASE_IMSG_BASETYPE.ATT) return messageTextOf(message);
    const isVoice = cfgArgs.getSubkeyOrEmpty("Supplements").listValueNames().length > 0;
    if (isVoice) return lpk("im.{BUDDY}: Sent a voice message to you", { BUDDY: senderName });
    return lpk("im.{BUDDY}: Sent a file '{FILENAME}'", { BUDDY: senderName, FILENAME: fileNameOf(message) });
  }

  /** Also clears `notifiedConversationIds`, so that the next notification opens only its own conversation. */
  CancelNotification(): void {
    this.notifiedConversationIds.clear();
    CancelNotification(NotificationType.MSG);
  }

  /** Handles a tap on the notification. Returns false if its messages have already been seen. */
  private onNotificationTap(data?: string): boolean {
    const wasAlreadySeen = notificationCountOf(NotificationType.MSG) === 0;
    // after a restart of the app `notifiedConversationIds` is empty; then `data`, the id of the last conversation, is used
    const [only = data, ...others] = this.notifiedConversationIds;
    this.CancelNotification();
    if (!wasAlreadySeen) mainPage()?.ActiveMsgPnl(others.length === 0 ? only : undefined);
    return !wasAlreadySeen;
  }

  // ---- read events ----

  LoingPollingImRead([, stConJId = "", stUpTo]: PushedEventFields): void {
    // the user has read messages on another device
    this.manager.ClearConJUnReadCount({ stConJId, stUpTo, isTold: true });
    this.manager.MarkNeedSendAck(stConJId, this.manager.GetConJUnReadCount(stConJId) > 0);
    this.CancelNotification();
  }

  LoingPollingDstRead([, stConJId = "", stUpTo]: PushedEventFields): void {
    // the other side has read the user's messages
    this.manager.ClearConJDstUnReadCount({ stConJId, stUpTo });
  }
}
