/** Handles pushed messages: shows them, counts them, plays a sound or raises a notification. */
import { lpk } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import {
  CancelNotification,
  NotificationType,
  notificationCount,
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
type PushedEvent = readonly (string | undefined)[];

/** What the controller needs from the panel. */
export interface MessageScreen {
  /** True if the conversation is on the screen. */
  isReading(id: string): boolean;
  /** True if the lists of conversations are on the screen. */
  isListing(): boolean;
  /** Called when the user was removed from a group. */
  lostGroup(id: string): void;
  /** Called when the user has left a group, on this or another device. */
  ExitGroupSuccess(id: string): void;
}

export class CInstantMessagerCtl {
  panel: MessageScreen | null = null;
  private readonly manager: CInstantMessageMgr;
  private readonly status = new CContainerStatus();
  private readonly userId = models().GetAppMgr().GetLoginUserId();
  /** Id of the open conversation if it got messages while the page was hidden. */
  private acknowledgeLater = "";
  /** Names of the requests that are waiting in the queue. */
  private readonly queued = new Set<string>();
  /** Ids of the conversations whose messages the notification reports. */
  private readonly notifiedIds = new Set<string>();

  constructor(manager: CInstantMessageMgr) {
    this.manager = manager;
    this.RegistLoingPollingMsgCb();
    RegistNotificationClickCb({ mixType: NotificationType.MSG, fnCb: ({ data }) => this.openNotified(data) });
    globalThis.document?.addEventListener("visibilitychange", () => {
      if (!isPageHidden()) void this.AppBackToFrontSendAck();
    });
  }

  /** The panel's loading state; its `open` shows the panel as soon as it is ready. */
  GetContainerStatus = (): CContainerStatus => this.status;

  RegistLoingPollingMsgCb(): void {
    const events = models().GetLpWaitMessageMgr();
    events.RegistLpCallback({ stKey: "IM.Msg", fnCallback: (event) => this.LongPollingImMsg(event) });
    events.RegistLpCallback({ stKey: "IM.Read", fnCallback: (event) => this.LoingPollingImRead(event) });
    events.RegistLpCallback({ stKey: "IM.DstRead", fnCallback: (event) => this.LoingPollingDstRead(event) });
  }

  // ---- a new message ----

  LongPollingImMsg([, payload = ""]: PushedEvent): void {
    const tree = new CConfig();
    tree.OpenIni(payload);
    const read = CImMsg.fromRecord(readColumns(messageColumns, tree));
    const message = this.manager.GetMsgEntityById(read.stId) ?? read;
    const isOwn = message.nFrom === this.userId;
    const id = isOwn || ConJIDIsGrpID(message.stTo) ? message.stTo : String(message.nFrom);
    // true if the message was already sent or received here; loading it from the server doesn't set this
    if (message.bIsSendTxtSyn) return;
    // this client has sent the file and already shows it
    if (isOwn && this.manager.findFileMessage(id, message.attachmentId)) return;
    const isFetched = this.manager.findMessage(id, message.stId) !== undefined;
    message.bIsSendTxtSyn = true;
    const isGroupChange = message.stType === BASE_IMSG_BASETYPE.GRP;
    // also change the group if the message was already fetched: fetching messages changes no group
    if (isGroupChange && !this.changeGroup(id, message)) return;
    if (isFetched) {
      // the message is already in the conversation, but the unread count may not include it
      if (!isOwn) this.manager.AddOneConJUnReadCount(id, message.stSent);
      return;
    }
    const isReading = this.panel?.isReading(id) ?? false;
    if (this.panel) this.appendMessage(id, message, { isOwn, isReading });
    else this.manager.AddMsgToTbl(message);
    if (!isOwn && !isGroupChange) this.notifyUser(id, message, isReading);
  }

  /** Applies the change that a message reports. Returns false if the user is no longer a member of the group. */
  private changeGroup(stConJId: string, { cfgArgs }: CImMsg): boolean {
    const change = readColumns(groupChangeColumns, cfgArgs);
    const { nAction, stMembers } = change;
    const isOut = stMembers === "" && (nAction === GroupAction.removed || nAction === GroupAction.left);
    if (!isOut) this.manager.applyGroupChange(stConJId, change);
    else if (nAction === GroupAction.removed) this.panel?.lostGroup(stConJId);
    else this.panel?.ExitGroupSuccess(stConJId);
    return !isOut;
  }

  private appendMessage(stConJId: string, iMsg: CImMsg, { isOwn = false, isReading = false }): void {
    const { manager } = this;
    manager.ensureListed({ stConJId });
    const isCounted = manager.GetConJById(stConJId)!.latestTime > 0n;
    if (!isCounted && manager.CanLoadSessionConJ()) this.queueOnce("recount", () => manager.refreshNewestCounts());
    manager.AddConJMsg({ stConJId, iMsg });
    manager.updateLastContact(stConJId, iMsg.stSent);
    if (isOwn) manager.AddOneConJDstUnReadCount({ stConJId, stSent: iMsg.stSent });
    else manager.AddOneConJUnReadCount(stConJId, iMsg.stSent);
    if (!isReading) {
      if (!isOwn) manager.MarkNeedSendAck(stConJId, true);
      return;
    }
    manager.ClearConJUnReadCount({ stConJId, stUpTo: iMsg.stSent });
    if (isPageHidden()) this.acknowledgeLater = stConJId;
    else this.queueOnce(stConJId, () => this.acknowledge(stConJId));
  }

  /** Queues a request, unless one with this name is already waiting: many messages may arrive together. */
  private queueOnce(name: string, request: () => Promise<unknown>): void {
    if (this.queued.has(name)) return;
    this.queued.add(name);
    void this.manager.enqueue(() => {
      this.queued.delete(name);
      return request();
    });
  }

  /**
   * Tells the server that the user has read a conversation. If this fails, it is repeated when the conversation opens or gets a
   * message.
   */
  async acknowledge(stConJId: string): Promise<Result<unknown>> {
    const response = await this.manager.AckConj({ stConJId });
    if (!response.bOk) this.manager.MarkNeedSendAck(stConJId, true);
    return response;
  }

  async AppBackToFrontSendAck(): Promise<void> {
    const id = this.acknowledgeLater;
    if (id === "") return;
    // keep the notification if it also reports messages of other conversations
    this.notifiedIds.delete(id);
    if (this.notifiedIds.size === 0) this.CancelNotification();
    await this.acknowledge(id);
    if (this.acknowledgeLater === id) this.acknowledgeLater = "";
  }

  // ---- sounds and notifications ----

  private notifyUser(id: string, message: CImMsg, isReading: boolean): void {
    const isSeen = isReading || this.panel?.isListing();
    if (phone() && (isPageHidden() || !isSeen)) this.showNotification(id, message);
    else if (!isReading || isPageHidden()) PlaySound();
  }

  private showNotification(id: string, message: CImMsg): void {
    this.notifiedIds.add(id);
    const several = (COUNT: number) => lpk("im.'{COUNT}' unread messages", { COUNT });
    const text = (count: number) => (count > 1 ? several(count) : this.notificationText(message));
    raiseNotification(NotificationType.MSG, "", text, id);
  }

  private async notificationText(message: CImMsg): Promise<string> {
    const { nFrom, stType, stBody, cfgArgs } = message;
    const BUDDY = (await models().GetUserMgr().fetchName(nFrom)) || String(nFrom);
    if (stType === BASE_IMSG_BASETYPE.TXT) return lpk("im.{BUDDY}: '{MSG}'", { BUDDY, MSG: stBody });
    if (stType !== BASE_IMSG_BASETYPE.ATT) return messageTextOf(message);
    const isVoice = cfgArgs.ObtainSubkeyIfExist("Supplements").GetAllValues().length > 0;
    if (isVoice) return lpk("im.{BUDDY}: Sent a voice message to you", { BUDDY });
    return lpk("im.{BUDDY}: Sent a file '{FILENAME}'", { BUDDY, FILENAME: fileNameOf(message) });
  }

  /** Also clears `notifiedIds`, so that the next notification opens only its own conversation. */
  CancelNotification(): void {
    this.notifiedIds.clear();
    CancelNotification(NotificationType.MSG);
  }

  /** Handles a tap on the notification. Returns false if its messages have already been seen. */
  private openNotified(data?: string): boolean {
    const isSeen = notificationCount(NotificationType.MSG) === 0;
    // after a restart of the app `notifiedIds` is empty; then `data`, the id of the last conversation, is used
    const [only = data, ...others] = this.notifiedIds;
    this.CancelNotification();
    if (!isSeen) mainPage()?.ActiveMsgPnl(others.length === 0 ? only : undefined);
    return !isSeen;
  }

  // ---- read events ----

  /** Handles the event that the user has read messages on another device. */
  LoingPollingImRead([, stConJId = "", stUpTo]: PushedEvent): void {
    this.manager.ClearConJUnReadCount({ stConJId, stUpTo, isTold: true });
    this.manager.MarkNeedSendAck(stConJId, this.manager.GetConJUnReadCount(stConJId) > 0);
    this.CancelNotification();
  }

  /** Handles the event that the other side has read the user's messages. */
  LoingPollingDstRead([, stConJId = "", stUpTo]: PushedEvent): void {
    this.manager.ClearConJDstUnReadCount({ stConJId, stUpTo });
  }
}
