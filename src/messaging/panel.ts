/** The panel "Instant Messager" with three pages: lists, conversation, history. */
import { shallowReactive, watch } from "vue";
import { ShowInfo, showFailure } from "../app/boxes.ts";
import { lpkMarkup } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import { LockOrientationP, UnLockOrientation } from "../app/orientation.ts";
import { isPageHidden } from "../app/page-visibility.ts";
import { refreshWithRetry } from "../app/retry.ts";
import { registerUnsavedInput } from "../app/unsaved-input.ts";
import { ShowAttDetail } from "../attachments/show-attachment.ts";
import { escapeHtml } from "../core/text.ts";
import { layers } from "../ui/layers.ts";
import { runCancellable } from "../ui/lazy-view.ts";
import { cancelNavigation } from "../ui/pending-navigation.ts";
import { ShowPic } from "../ui/pic-viewer.ts";
import { type CardPanel, panelComponent, viewport } from "../ui/viewport.ts";
import { ActiveConversation, type UnsavedMessages } from "./active-conversation.ts";
import type { CInstantMessagerCtl, MessageScreen } from "./controller.ts";
import { CConJ, type CImMsg, type ConversationId } from "./conversation.ts";
import type { ConversationList } from "./conversation-list.ts";
import type { NameOptions, NewConversation } from "./conversation-store.ts";
import { loadEmojiNames } from "./emoji.ts";
import { GroupEditor } from "./groups.ts";
import { History } from "./history.ts";
import MessagePanel from "./MessagePanel.vue";
import { MemberPick } from "./member-pick.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { fileNameOf, fileTypeOf } from "./message-text.ts";
import { PanelLists } from "./panel-lists.ts";
import { ReadReceipts } from "./read-receipts.ts";
import { VoicePlayer } from "./voice-player.ts";

type TaskQueue = { GoNext(): void } | null;
interface ListLoadOptions {
  bLoadMore?: boolean;
  bShowLoadMask?: boolean;
}

/** Input that is restored after a reload. `to` is the id of the open conversation if it has unsaved input. */
export type UnsavedPanelInput = Partial<UnsavedMessages> & { to?: string };
export interface GroupSettingsPage {
  kind: "rename" | "leader" | "members";
  conversation: CConJ;
}

export class IMsgIFramePanel implements CardPanel, MessageScreen {
  readonly name = "IMsgMain";
  readonly component = panelComponent(MessagePanel);
  readonly state = shallowReactive({
    card: "lists" as "lists" | "talk" | "history",
    /** A settings page of the group that covers the conversation. */
    groupPage: null as GroupSettingsPage | null,
    memberPick: null as MemberPick | null,
    showsEmoji: false,
    emoji: [] as readonly string[],
  });
  readonly manager: CInstantMessageMgr;
  readonly activeConversation: ActiveConversation;
  readonly history: History;
  readonly groups: GroupEditor;
  readonly player = new VoicePlayer();
  readonly lists: PanelLists;
  readonly userId = models().GetAppMgr().GetLoginUserId();
  readonly mayAudit = models().GetAppMgr().EntityCanRead("#instmsg.audit.");
  private readonly receipts: ReadReceipts;
  private hasHistoryList = false;
  /** Id of the conversation that was open with unsaved input before the reload, or "". */
  private readonly restoredId: string;

  constructor(manager: CInstantMessageMgr, controller: CInstantMessagerCtl) {
    this.manager = manager;
    this.receipts = new ReadReceipts(manager, controller);
    this.activeConversation = new ActiveConversation(manager);
    this.history = new History(manager);
    this.groups = new GroupEditor(manager, this.activeConversation.outbox);
    this.lists = new PanelLists(manager, (id) => this.writeTo(id));
    manager.onRemovedFromGroup = (id) => this.onRemovedFromGroup(id);
    const restored = registerUnsavedInput("message", () => this.unsavedInput);
    this.restoredId = restored?.to ?? "";
    this.activeConversation.restoreUnsaved({ ...restored });
    this.groups.onCreated = (id) => void this.OnSessionConJItemClick(id);
    this.groups.onLeft = (id) => this.ExitGroupSuccess(id);
    layers.open({ kind: "sheet", name: "IMsgEmoji", isOpen: this.IsIMsgShowEmoji, close: this.HideIMsgShowEmoji });
    models()
      .GetLpWaitMessageMgr()
      .RegistUpLimitCb(() => void this.LoadSessionConJ(null, { bShowLoadMask: false }));
    watch(
      () => viewport.state.active === this,
      (isShown) => (isShown ? controller.CancelNotification() : this.player.stop()),
    );
    // when the conversation becomes visible again, load and acknowledge the messages that have arrived since
    const isSeen = (id: string) => !isPageHidden() && this.isConversationVisible(id);
    const isBehind = (id: string) => isSeen(id) && !this.receipts.isReady(id);
    const catchUp = refreshWithRetry((id: string) => this.receipts.catchUp(id, () => isSeen(id)));
    watch(
      () => (isBehind(this.GetCurConJId()) ? this.activeConversation.state.conversation?.unreadCount : null),
      (unread) => unread && void catchUp(this.GetCurConJId()),
    );
    void this.readEmoji();
  }

  /** Failures are ignored: opening the emoji panel loads the list again. */
  private async readEmoji(): Promise<void> {
    if (this.state.emoji.length === 0) this.state.emoji = await loadEmojiNames().catch(() => this.state.emoji);
  }

  // ---- what is on the screen ----

  get depth(): number {
    return Number(this.state.card !== "lists");
  }

  private isOnScreen = (card: string): boolean => viewport.active === this && this.state.card === card;
  isConversationVisible = (id: string): boolean =>
    this.isOnScreen("talk") && !this.state.memberPick && !this.state.groupPage && this.IsConJActive(id);
  areListsVisible = (): boolean => this.isOnScreen("lists");
  IsTalkPanelActive = (): boolean => this.state.card === "talk";
  IsConJPanelActive = (): boolean => this.state.card === "lists";
  IsConJActive = (id: ConversationId): boolean => this.GetCurConJId() === String(id);
  GetCurConJId = (): string => this.activeConversation.conversationId;
  DisabledSearchField = (isDisabled: boolean): void => {
    for (const { field } of [this.lists.contacts, this.lists.audits]) field.DisabledTxt(isDisabled);
  };
  GetConJName = (id: ConversationId, o?: NameOptions): string =>
    this.manager.GetConJName({ ...(this.manager.GetConJById(id) ?? new CConJ(id)), ...o });
  IsIMsgShowEmoji = (): boolean => this.state.showsEmoji;
  HideIMsgShowEmoji = (): void => {
    this.state.showsEmoji = false;
  };

  ShowEmoji(): void {
    cancelNavigation();
    this.state.showsEmoji = true;
    void this.readEmoji();
  }

  private enter(card: "talk" | "history"): void {
    cancelNavigation();
    viewport.show(this);
    Object.assign(this.state, { card, groupPage: null, memberPick: null });
  }

  ActiveIMsgMain(): void {
    cancelNavigation();
    this.showLists();
  }

  showLists(): void {
    viewport.changeWithin(this);
    this.history.clearMessages();
    this.state.card = "lists";
  }

  GoBack(): void {
    if (this.state.card === "lists") mainPage()?.ActiveMain();
    else this.showLists();
  }

  // ---- lists ----

  LoadSessionConJ = (queue?: TaskQueue, o?: ListLoadOptions): Promise<void> =>
    this.loadList(this.lists.recent, queue, o);
  LoadAuditUserConJ = (queue?: TaskQueue, o?: ListLoadOptions): Promise<void> =>
    this.loadList(this.lists.audit, queue, o);

  private async loadList(
    list: ConversationList,
    queue?: TaskQueue,
    { bLoadMore = false, bShowLoadMask = true }: ListLoadOptions = {},
  ): Promise<void> {
    await list.load({ bIsBottomLoad: bLoadMore, bShowLoadMask });
    queue?.GoNext();
  }

  AddSessionConJIfNotExist(given: NewConversation): void {
    this.manager.ensureListed(given);
    this.manager.ToTop(given.stConJId);
  }

  private get unsavedInput(): UnsavedPanelInput {
    const { unsavedMessages, hasUnsavedInput } = this.activeConversation;
    const unsaved = Object.entries(unsavedMessages).filter(([, list]) => Object.keys(list).length > 0);
    const to = hasUnsavedInput && this.isOnScreen("talk") && { to: this.GetCurConJId() };
    return { ...Object.fromEntries(unsaved), ...to };
  }

  /** Called when the user was removed from a group. Shows their unsent text, which would be lost otherwise. */
  onRemovedFromGroup(id: ConversationId): void {
    const isReading = this.isOnScreen("talk") && this.IsConJActive(id);
    const [title, unsent] = [this.GetConJName(id), this.activeConversation.unsentTextOf(String(id))];
    this.ExitGroupSuccess(id);
    if (!isReading && unsent === "") return;
    const reason = lpkMarkup("im.You are no longer in this group");
    const text = unsent && `<br/><br/>${lpkMarkup("im.Not sent:")}<br/>${escapeHtml(unsent)}`;
    ShowInfo(title, reason + text);
  }

  ExitGroupSuccess(id: ConversationId): void {
    const isOpen = this.IsConJActive(id);
    this.activeConversation.removeConversation(String(id));
    this.manager.RemoveTblConJById(id);
    if (!isOpen) return;
    Object.assign(this.state, { groupPage: null, memberPick: null });
    if (this.state.card === "talk") this.showLists();
  }

  // ---- a conversation ----

  /** Opens the conversation with a user, and creates it if necessary. */
  writeTo(stConJId: string): Promise<void> {
    this.lists.contacts.clear();
    this.AddSessionConJIfNotExist({ stConJId });
    return this.OnSessionConJItemClick(stConJId);
  }

  /** Opens a conversation after it has loaded. Until then, the current page stays. */
  OnSessionConJItemClick = (id: ConversationId): Promise<void> =>
    runCancellable((isLatest) => this.openConversation(String(id), isLatest, showFailure));

  /** Opens the conversation that was open before a reload. */
  async restoreConversation(isLatest: () => boolean): Promise<void> {
    if (this.restoredId === "" || !isLatest()) return;
    this.manager.keepListed(this.restoredId);
    await this.openConversation(this.restoredId, isLatest);
  }

  private async openConversation(id: string, isLatest: () => boolean, onFailure?: typeof showFailure): Promise<void> {
    const { bOk } = await this.receipts.prepare(id, isLatest, onFailure);
    const conversation = this.manager.GetConJById(id);
    if (!bOk || !isLatest() || !conversation) return;
    this.receipts.markShown(id);
    this.activeConversation.showConversation(conversation);
    this.enter("talk");
  }

  clearScreen(): void {
    this.player.stop();
    if (this.state.card === "history") this.history.clearMessages();
    else this.activeConversation.hideMessages();
  }

  // ---- history ----

  async ViewHistory(): Promise<void> {
    const { conversation } = this.activeConversation.state;
    if (!conversation) return;
    this.lists.state.tab = "recent";
    await runCancellable((isLatest) => this.findHistory(conversation, isLatest));
  }

  private async findHistory(conversation: CConJ, isLatest: () => boolean): Promise<void> {
    if (!this.hasHistoryList) {
      const list = await this.manager.enqueue(() => this.manager.RetriveHistoryConJs());
      this.hasHistoryList = list.bOk;
      if (!list.bOk) showFailure("err.im.loadconj", list);
    }
    if (!isLatest()) return;
    const response = await this.manager.enqueue(() => this.manager.IsConJExist({ stBuddy2: conversation.stId }));
    if (!response.bOk) showFailure("err.im.loadconj", response);
    if (!response.bOk || !response.value.bExist || !isLatest()) return;
    this.manager.AddHistoryConJ({ stConJId: conversation.stId });
    await this.OnHistoryConJItemClick(conversation.stId);
  }

  OnHistoryConJItemClick = (id: ConversationId): Promise<void> =>
    this.openHistory(this.manager.GetConJById(id) ?? new CConJ(id));

  OnAuditUserConJItemClick = (id: ConversationId): Promise<void> =>
    this.openHistory(
      this.manager.lists.audit.find(({ stId }) => stId === String(id)) ?? new CConJ(id),
      this.lists.auditedUserId,
    );

  private openHistory(conversation: CConJ, auditedUserId = 0): Promise<void> {
    return runCancellable(async (isLatest) => {
      if (await this.history.open(conversation, auditedUserId, isLatest)) this.enter("history");
    });
  }

  /** Opens the conversation from its history. */
  StartTalk(): void {
    const { conversation } = this.history.state;
    if (!conversation) return;
    this.lists.state.tab = "recent";
    void this.writeTo(conversation.stId);
  }

  // ---- messages ----

  openAttachment = (message: CImMsg): void =>
    this.fnIMsgShowMsgAtt(
      fileTypeOf(message),
      message.attachmentId,
      fileNameOf(message),
      this.state.card === "history",
    );

  /** Pictures open in a viewer with all pictures of the page. The screen may rotate while it is open. */
  fnIMsgShowMsgAtt = (stAttType: string, stActiveAttId: string, name = "", isFromHistory: unknown = false): void => {
    if (!stAttType.startsWith("image/")) {
      ShowAttDetail({ stAttType, stAttId: stActiveAttId, fileName: name });
      return;
    }
    const wanted = { bIsFromHistory: Boolean(isFromHistory), stActiveAttId, stConJId: this.GetCurConJId() };
    const { giPics: gitems, nActiveIndex } = this.manager.GetConJMsgPicsAndActivePicIndex(wanted);
    ShowPic("", {
      gitems,
      nActiveIndex,
      bShowDot: false,
      fnPicShowCb: UnLockOrientation,
      fnPicHideCb: LockOrientationP,
    });
  };

  showSender(nUserId: number): void {
    const fnBack = () => viewport.show(this, "back");
    mainPage()?.showUser({ nUserId, bShowSendMsgBtn: true, fnBack });
  }

  // ---- groups ----

  pickMembers(conversation: CConJ | null, members: readonly number[]): void {
    this.state.memberPick = new MemberPick(this.groups, conversation, members);
    void this.state.memberPick.loadCandidates();
  }
}
