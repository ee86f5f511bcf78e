/** What the server pushes of messages, and how each comes to the user: on the screen, as a count, a sound, a notification. */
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
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { readColumns } from "../core/record.ts";
import type { Result } from "../model/service.ts";
import { CContainerStatus } from "../ui/lazy-view.ts";
import { PlaySound } from "../ui/sound.ts";
import { isAway } from "./away.ts";
import { CImMsg, ConJIDIsGrpID } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { fileName, messageText } from "./message-text.ts";
import { BASE_IMSG_BASETYPE, GroupAction, groupChange, messageColumns } from "./records.ts";

/** The payload; for what has been read also the time up to which. */
type Event = readonly (string | undefined)[];

/** What the panel tells of itself. */
export interface MessageScreen {
  /** The conversation can be read right now. */
  isReading(id: string): boolean;
  /** The lists can be seen right now. */
  isListing(): boolean;
  lostGroup(id: string): void;
  /** By the user's own wish, here or elsewhere. */
  ExitGroupSuccess(id: string): void;
}

export class CInstantMessagerCtl {
  panel: MessageScreen | null = null;
  private readonly mdl: CInstantMessageMgr;
  private readonly status = new CContainerStatus();
  private readonly userId = models().GetAppMgr().GetLoginUserId();
  /** Read on the screen while nobody looked at it. */
  private needAckLater = "";
  /** What waits to be asked. */
  private readonly due = new Set<string>();
  /** The conversations behind the notification. */
  private readonly behind = new Set<string>();

  constructor(mdl: CInstantMessageMgr) {
    this.mdl = mdl;
    this.RegistLoingPollingMsgCb();
    RegistNotificationClickCb({ mixType: NotificationType.MSG, fnCb: ({ data }) => this.openNotified(data) });
    globalThis.document?.addEventListener("visibilitychange", () => {
      if (!isAway()) void this.AppBackToFrontSendAck();
    });
  }

  /** Whoever wants to show the panel waits for it here. */
  GetContainerStatus = (): CContainerStatus => this.status;

  RegistLoingPollingMsgCb(): void {
    const events = models().GetLpWaitMessageMgr();
    events.RegistLpCallback({ stKey: "IM.Msg", fnCallback: (event) => this.LongPollingImMsg(event) });
    events.RegistLpCallback({ stKey: "IM.Read", fnCallback: (event) => this.LoingPollingImRead(event) });
    events.RegistLpCallback({ stKey: "IM.DstRead", fnCallback: (event) => this.LoingPollingDstRead(event) });
  }

  // ---- a new message ----

  LongPollingImMsg([, payload = ""]: Event): void {
    const tree = new CConfig();
    tree.OpenIni(payload);
    const read = CImMsg.read(readColumns(messageColumns, tree));
    const message = this.mdl.GetMsgEntityById(read.stId) ?? read;
    const isOwn = message.nFrom === this.userId;
    const id = isOwn || ConJIDIsGrpID(message.stTo) ? message.stTo : String(message.nFrom);
    // a page of the history may have been quicker, which is no delivery
    if (message.bIsSendTxtSyn) return;
    // what this client sent itself may come back
    if (isOwn && this.mdl.FindConJAtt(id, message.attachment)) return;
    const isFetched = this.mdl.FindConJMsg(id, message.stId) !== undefined;
    message.bIsSendTxtSyn = true;
    const isLine = message.stType === BASE_IMSG_BASETYPE.GRP;
    // who has the line already hasn't got what it changes
    if (isLine && !this.changeGroup(id, message)) return;
    if (isFetched) {
      // it was fetched for a reader who has gone on: nobody has counted it when its conversation was new to the list
      if (!isOwn) this.mdl.AddOneConJUnReadCount(id, message.stSent);
      return;
    }
    const isReading = this.panel?.isReading(id) ?? false;
    if (this.panel) this.file(id, message, { isOwn, isReading });
    else this.mdl.AddMsgToTbl(message);
    if (!isOwn && !isLine) this.announce(id, message, isReading);
  }

  /** false: the user is no longer in the group. */
  private changeGroup(stConJId: string, { cfgArgs }: CImMsg): boolean {
    const change = readColumns(groupChange, cfgArgs);
    const { nAction, stMembers } = change;
    const isOut = stMembers === "" && (nAction === GroupAction.removed || nAction === GroupAction.left);
    if (!isOut) this.mdl.changeGroup(stConJId, change);
    else if (nAction === GroupAction.removed) this.panel?.lostGroup(stConJId);
    else this.panel?.ExitGroupSuccess(stConJId);
    return !isOut;
  }

  private file(stConJId: string, iMsg: CImMsg, { isOwn = false, isReading = false }): void {
    const { mdl } = this;
    mdl.list({ stConJId });
    const isCounted = mdl.GetConJById(stConJId)!.latest > 0n;
    if (!isCounted && mdl.CanLoadSessionConJ()) this.soon("recount", () => mdl.RecountNewest());
    mdl.AddConJMsg({ stConJId, iMsg });
    mdl.Contacted(stConJId, iMsg.stSent);
    if (isOwn) mdl.AddOneConJDstUnReadCount({ stConJId, stSent: iMsg.stSent });
    else mdl.AddOneConJUnReadCount(stConJId, iMsg.stSent);
    if (!isReading) {
      if (!isOwn) mdl.MarkNeedSendAck(stConJId, true);
      return;
    }
    mdl.ClearConJUnReadCount({ stConJId, stUpTo: iMsg.stSent });
    if (isAway()) this.needAckLater = stConJId;
    else this.soon(stConJId, () => this.acknowledge(stConJId));
  }

  /** Once, however many messages come in one answer. */
  private soon(name: string, ask: () => Promise<unknown>): void {
    if (this.due.has(name)) return;
    this.due.add(name);
    void this.mdl.inTurn(() => {
      this.due.delete(name);
      return ask();
    });
  }

  /** Tells the server that the user has read a conversation; after a failure, with the next news from there. */
  async acknowledge(stConJId: string): Promise<Result<unknown>> {
    const answer = await this.mdl.AckConj({ stConJId });
    if (!answer.bOk) this.mdl.MarkNeedSendAck(stConJId, true);
    return answer;
  }

  async AppBackToFrontSendAck(): Promise<void> {
    const id = this.needAckLater;
    if (id === "") return;
    // a notification that also stands for other conversations has yet to be tapped
    this.behind.delete(id);
    if (this.behind.size === 0) this.CancelNotification();
    await this.acknowledge(id);
    if (this.needAckLater === id) this.needAckLater = "";
  }

  // ---- sounds and notifications ----

  private announce(id: string, message: CImMsg, isReading: boolean): void {
    const isSeen = isReading || this.panel?.isListing();
    if (phone() && (isAway() || !isSeen)) this.notify(id, message);
    else if (!isReading || isAway()) PlaySound();
  }

  private notify(id: string, message: CImMsg): void {
    this.behind.add(id);
    const several = (COUNT: number) => lpk("im.'{COUNT}' unread messages", { COUNT });
    const text = (count: number) => (count > 1 ? several(count) : this.notificationText(message));
    raiseNotification(NotificationType.MSG, "", text, id);
  }

  private async notificationText(message: CImMsg): Promise<string> {
    const { nFrom, stType, stBody, cfgArgs } = message;
    const BUDDY = (await models().GetUserMgr().fetchName(nFrom)) || String(nFrom);
    if (stType === BASE_IMSG_BASETYPE.TXT) return lpk("im.{BUDDY}: '{MSG}'", { BUDDY, MSG: stBody });
    if (stType !== BASE_IMSG_BASETYPE.ATT) return messageText(message);
    const isVoice = cfgArgs.ObtainSubkeyIfExist("Supplements").GetAllValues().length > 0;
    if (isVoice) return lpk("im.{BUDDY}: Sent a voice message to you", { BUDDY });
    return lpk("im.{BUDDY}: Sent a file '{FILENAME}'", { BUDDY, FILENAME: fileName(message) });
  }

  /** The conversations behind it are forgotten with it: the next tap opens those of the next one. */
  CancelNotification(): void {
    this.behind.clear();
    CancelNotification(NotificationType.MSG);
  }

  /** false: its messages have been seen, and the tap reaches nobody else. */
  private openNotified(data?: string): boolean {
    const isSeen = notificationCount(NotificationType.MSG) === 0;
    // its data names the last one, which may have been seen on the way back; one of an earlier run has nothing else
    const [only = data, ...others] = this.behind;
    this.CancelNotification();
    if (!isSeen) mainPage()?.ActiveMsgPnl(others.length === 0 ? only : undefined);
    return !isSeen;
  }

  // ---- somebody has read ----

  /** The user, on another device. */
  LoingPollingImRead([, stConJId = "", stUpTo]: Event): void {
    this.mdl.ClearConJUnReadCount({ stConJId, stUpTo, isTold: true });
    this.mdl.MarkNeedSendAck(stConJId, this.mdl.GetConJUnReadCount(stConJId) > 0);
    this.CancelNotification();
  }

  /** The other side. */
  LoingPollingDstRead([, stConJId = "", stUpTo]: Event): void {
    this.mdl.ClearConJDstUnReadCount({ stConJId, stUpTo });
  }
}
