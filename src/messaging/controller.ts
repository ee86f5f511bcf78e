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
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { readColumns } from "../core/record.ts";
import { makeTextWithAllNames } from "../model/name-loads.ts";
import type { Result } from "../model/service.ts";
import { userNameOrIdOf } from "../model/user-names.ts";
import { CContainerStatus } from "../ui/container-status.ts";
import { PlaySound } from "../ui/sound.ts";
import { CImMsg, isGroupId } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { fileNameOf, messageTextOf } from "./message-text.ts";
import { GroupAction, groupChangeColumns, messageColumns, messageTypes } from "./records.ts";

/** Arguments of a pushed event: its type, the payload or conversation id, and for "read" events a time. */
type PushedEventFields = readonly (string | undefined)[];

/** What the controller needs from the panel. */
export interface MessageScreen {
  isConversationVisible(id: string): boolean;
  areListsVisible(): boolean;
  onRemovedFromGroup(id: string): void;
  /** Called when the user has left a group, on this or another device. */
  onGroupLeft(id: string): void;
}

export class CInstantMessagerCtl {
  panel: MessageScreen | null = null;
  private readonly messageMgr: CInstantMessageMgr;
  private readonly panelLoadingStatus = new CContainerStatus();
  private readonly userId = models().getLoggedInUserMgr().GetLoginUserId();
  /** Id of the open conversation if it got messages while the page was hidden. */
  private conversationIdToMarkAsRead = "";
  private readonly queuedRequestNames = new Set<string>();
  private readonly notifiedConversationIds = new Set<string>();

  constructor(messageMgr: CInstantMessageMgr) {
    this.messageMgr = messageMgr;
    this.listenToServerEvents();
    RegistNotificationClickCb({ mixType: NotificationType.MSG, fnCb: ({ data }) => this.onNotificationTap(data) });
    globalThis.document?.addEventListener("visibilitychange", () => {
      if (!isPageHidden()) void this.markAsReadOnReturn();
    });
  }

  /** The panel's loading state; its `runWhenLoaded` shows the panel as soon as it is ready. */
  getPanelLoadingStatus = (): CContainerStatus => this.panelLoadingStatus;

  listenToServerEvents(): void {
    const eventMgr = models().getServerEventMgr();
    eventMgr.setEventCallback({ stKey: "IM.Msg", fnCallback: (event) => this.onNewMessage(event) });
    eventMgr.setEventCallback({ stKey: "IM.Read", fnCallback: (event) => this.onReadOnOtherDevice(event) });
    eventMgr.setEventCallback({ stKey: "IM.DstRead", fnCallback: (event) => this.onReadByOthers(event) });
  }

  // ---- a new message ----

  onNewMessage([, payload = ""]: PushedEventFields): void {
    const messageTree = new CConfig();
    messageTree.fillFromIni(payload);
    const receivedMessage = CImMsg.fromRecord(readColumns(messageColumns, messageTree));
    const message = this.messageMgr.GetMsgEntityById(receivedMessage.stId) ?? receivedMessage;
    const isOwn = message.nFrom === this.userId;
    const conversationId = isOwn || isGroupId(message.stTo) ? message.stTo : String(message.nFrom);
    // true if the message was already sent or received here; loading it from the server doesn't set this
    if (message.bIsSendTxtSyn) return;
    // this client has sent the file and already shows it
    if (isOwn && this.messageMgr.findFileMessage(conversationId, message.attachmentId)) return;
    const isAlreadyFetched = this.messageMgr.findMessage(conversationId, message.stId) !== undefined;
    message.bIsSendTxtSyn = true;
    const isGroupChange = message.stType === messageTypes.GRP;
    // also change the group if the message was already fetched: fetching messages changes no group
    if (isGroupChange && !this.applyGroupChangeMessage(conversationId, message)) return;
    if (isAlreadyFetched) {
      // the message is already in the conversation, but the unread count may not include it
      if (!isOwn) this.messageMgr.addToUnreadCount(conversationId, message.stSent);
      return;
    }
    const isVisible = this.panel?.isConversationVisible(conversationId) ?? false;
    if (this.panel) this.appendMessage(conversationId, message, { isOwn, isVisible });
    else this.messageMgr.AddMsgToTbl(message);
    if (!isOwn && !isGroupChange) this.notifyUser(conversationId, message, isVisible);
  }

  /** Applies the change that a message reports. Returns false if the user is no longer a member of the group. */
  private applyGroupChangeMessage(groupId: string, { cfgArgs }: CImMsg): boolean {
    const groupChange = readColumns(groupChangeColumns, cfgArgs);
    const { nAction, stMembers } = groupChange;
    const isNoLongerMember = stMembers === "" && (nAction === GroupAction.removed || nAction === GroupAction.left);
    if (!isNoLongerMember) this.messageMgr.applyGroupChange(groupId, groupChange);
    else if (nAction === GroupAction.removed) this.panel?.onRemovedFromGroup(groupId);
    else this.panel?.onGroupLeft(groupId);
    return !isNoLongerMember;
  }

  private appendMessage(stConJId: string, iMsg: CImMsg, { isOwn = false, isVisible = false }): void {
    const { messageMgr } = this;
    messageMgr.ensureListed({ stConJId });
    const isUnreadCountLoaded = messageMgr.GetConJById(stConJId)!.latestTime > 0n;
    if (!isUnreadCountLoaded && messageMgr.hasMorePagesOfRecentConversations())
      this.enqueueOnce("recount", () => messageMgr.refreshNewestUnreadCounts());
    messageMgr.AddConJMsg({ stConJId, iMsg });
    messageMgr.updateLastContact(stConJId, iMsg.stSent);
    if (isOwn) messageMgr.addToCountUnreadByOthers({ stConJId, stSent: iMsg.stSent });
    else messageMgr.addToUnreadCount(stConJId, iMsg.stSent);
    if (!isVisible) {
      if (!isOwn) messageMgr.setMustReportAsRead(stConJId, true);
      return;
    }
    messageMgr.markAsRead({ stConJId, stUpTo: iMsg.stSent });
    if (isPageHidden()) this.conversationIdToMarkAsRead = stConJId;
    else this.enqueueOnce(stConJId, () => this.acknowledgeConversation(stConJId));
  }

  /** Queues a request, unless one with this name is already waiting: many messages may arrive together. */
  private enqueueOnce(name: string, request: () => Promise<unknown>): void {
    if (this.queuedRequestNames.has(name)) return;
    this.queuedRequestNames.add(name);
    void this.messageMgr.enqueueRequest(() => {
      this.queuedRequestNames.delete(name);
      return request();
    });
  }

  /**
   * Tells the server that the user has read a conversation. If this fails, it is repeated when the conversation opens or gets a
   * message.
   */
  async acknowledgeConversation(stConJId: string): Promise<Result<unknown>> {
    const response = await this.messageMgr.markConversationAsRead({ stConJId });
    if (!response.bOk) this.messageMgr.setMustReportAsRead(stConJId, true);
    return response;
  }

  /** Marks messages as read if they arrived while the app was in the background. The user sees them now. */
  async markAsReadOnReturn(): Promise<void> {
    const conversationId = this.conversationIdToMarkAsRead;
    if (conversationId === "") return;
    // keep the notification if it also reports messages of other conversations
    this.notifiedConversationIds.delete(conversationId);
    if (this.notifiedConversationIds.size === 0) this.CancelNotification();
    await this.acknowledgeConversation(conversationId);
    if (this.conversationIdToMarkAsRead === conversationId) this.conversationIdToMarkAsRead = "";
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
      messageCount > 1 ? makeCountText(messageCount) : makeTextWithAllNames(() => this.makeNotificationText(message));
    raiseNotification(NotificationType.MSG, "", makeTextForCount, conversationId);
  }

  private makeNotificationText(message: CImMsg): string {
    const { nFrom, stType, stBody, cfgArgs } = message;
    const senderName = userNameOrIdOf(nFrom);
    if (stType === messageTypes.TXT) return lpk("im.{BUDDY}: '{MSG}'", { BUDDY: senderName, MSG: stBody });
    if (stType !== messageTypes.ATT) return messageTextOf(message);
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
    const wereMessagesSeen = notificationCountOf(NotificationType.MSG) === 0;
    // after a restart of the app `notifiedConversationIds` is empty; then `data`, the id of the last conversation, is used
    const [only = data, ...others] = this.notifiedConversationIds;
    this.CancelNotification();
    if (!wereMessagesSeen) mainPage()?.openMessages(others.length === 0 ? only : undefined);
    return !wereMessagesSeen;
  }

  // ---- read events ----

  onReadOnOtherDevice([, stConJId = "", stUpTo]: PushedEventFields): void {
    this.messageMgr.markAsRead({ stConJId, stUpTo, isTold: true });
    this.messageMgr.setMustReportAsRead(stConJId, this.messageMgr.getUnreadCount(stConJId) > 0);
    this.CancelNotification();
  }

  onReadByOthers([, stConJId = "", stUpTo]: PushedEventFields): void {
    this.messageMgr.markAsReadByOthers({ stConJId, stUpTo });
  }
}

addAliases(CInstantMessagerCtl, {
  GetContainerStatus: "getPanelLoadingStatus",
  RegistLoingPollingMsgCb: "listenToServerEvents",
  LongPollingImMsg: "onNewMessage",
  AppBackToFrontSendAck: "markAsReadOnReturn",
  LoingPollingImRead: "onReadOnOtherDevice",
  LoingPollingDstRead: "onReadByOthers",
});
