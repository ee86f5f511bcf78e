/** The panel "Instant Messager" with three pages: lists, conversation, history. */

import { shallowReactive, watch } from "vue";
import { ShowInfo, showFailure } from "../app/boxes.ts";
import { lpkMarkup } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import { lockPortrait, unlockOrientation } from "../app/orientation.ts";
import { isPageHidden } from "../app/page-visibility.ts";
import { refreshWithRetry } from "../app/retry.ts";
import { registerAndRestoreInput } from "../app/unsaved-input.ts";
import { openAttachment } from "../attachments/show-attachment.ts";
import { addAliases } from "../core/aliases.ts";
import { escapeHtml } from "../core/text.ts";
import { layers } from "../ui/layers.ts";
import { runCancellable } from "../ui/lazy-view.ts";
import { cancelNavigation } from "../ui/pending-navigation.ts";
import { ShowPic } from "../ui/pic-viewer.ts";
import { markComponentRaw, type ViewPanel, viewport } from "../ui/viewport.ts";
import { ActiveConversation, type UnsavedMessages } from "./active-conversation.ts";
import type { CInstantMessagerCtl, MessageScreen } from "./controller.ts";
import { CConJ, type CImMsg, type ConversationId } from "./conversation.ts";
import type { ConversationList } from "./conversation-list.ts";
import type { ConversationNameOptions, NewConversation } from "./conversation-store.ts";
import { loadEmojiNames } from "./emoji.ts";
import { GroupEditor } from "./groups.ts";
import { MessageHistory } from "./history.ts";
import MessagePanel from "./MessagePanel.vue";
import { MemberPick } from "./member-pick.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { fileNameOf, fileTypeOf } from "./message-text.ts";
import { PanelLists } from "./panel-lists.ts";
import { ReadReceipts } from "./read-receipts.ts";
import { VoicePlayer } from "./voice-player.ts";

/**
 * Moves the user between the lists, a conversation and a history by changing the shared `state`,
 * and leaves messages, drafts, groups and audio to the helper objects built in the constructor.
 * Opening is asynchronous: messages are loaded and acknowledged first, and `showPage` runs only if
 * that succeeded and the request is still the latest one. A watch does the same work for messages
 * that reach a conversation already on the screen. Leaving a group, by choice or by removal, ends
 * in `onGroupLeft`, which drops its data and closes it if open.
 */
type TaskQueue = { GoNext(): void } | null;
/**
 * Missing options are filled in by `loadList`: `bLoadMore` becomes false and `bShowLoadMask` true.
 */
interface ListLoadOptions {
  bLoadMore?: boolean;
  bShowLoadMask?: boolean;
}

/** Input that is restored after a reload. `to` is the id of the open conversation if it has unsaved input. */
export type UnsavedPanelInput = Partial<UnsavedMessages> & { to?: string };
/**
 * While such a page is set in `state.groupPage`, `isConversationVisible` is false, so messages
 * that arrive behind it are not loaded or acknowledged as read.
 */
export interface GroupSettingsPage {
  kind: "rename" | "leader" | "members";
  conversation: CConJ;
}

export class IMsgIFramePanel implements ViewPanel, MessageScreen {
  readonly name = "IMsgMain"; // names this view in the page's address
  readonly component = markComponentRaw(MessagePanel);
  /**
   * Only replacing a property notifies watchers, because the object is shallowly reactive. Assign
   * a new `emoji` array or `groupPage` object instead of changing the current one in place.
   */
  readonly state = shallowReactive({
    page: "lists" as "lists" | "talk" | "history",
    /** A settings page of the group that covers the conversation. */
    groupPage: null as GroupSettingsPage | null,
    memberPick: null as MemberPick | null,
    showsEmoji: false,
    emoji: [] as readonly string[],
  });
  readonly messageMgr: CInstantMessageMgr;
  readonly activeConversation: ActiveConversation;
  readonly history: MessageHistory;
  readonly groupEditor: GroupEditor;
  readonly voicePlayer = new VoicePlayer();
  readonly conversationLists: PanelLists;
  readonly userId = models().getLoggedInUserMgr().GetLoginUserId();
  readonly mayAudit = models().getLoggedInUserMgr().canReadRecordsOf("#instmsg.audit.");
  private readonly readReceipts: ReadReceipts;
  /**
   * Stays false after a failed load, so the next `ViewHistory` requests the list again. Once true,
   * it is never reset.
   */
  private isHistoryListLoaded = false;
  /** Id of the conversation that was open with unsaved input before the reload, or "". */
  private readonly restoredConversationId: string;

  constructor(messageMgr: CInstantMessageMgr, controller: CInstantMessagerCtl) {
    this.messageMgr = messageMgr;
    this.readReceipts = new ReadReceipts(messageMgr, controller);
    this.activeConversation = new ActiveConversation(messageMgr);
    this.history = new MessageHistory(messageMgr);
    // Needs the outbox of `activeConversation`, which therefore has to be created first.
    this.groupEditor = new GroupEditor(messageMgr, this.activeConversation.outbox);
    this.conversationLists = new PanelLists(messageMgr, (id) => this.openConversationWith(id));
    messageMgr.onRemovedFromGroup = (id) => this.onRemovedFromGroup(id);
    // Passes a function instead of a value, so the input is collected from the state at the time
    // of the call, not from the still empty panel.
    const restoredInput = registerAndRestoreInput("message", () => this.unsavedInput);
    this.restoredConversationId = restoredInput?.to ?? "";
    this.activeConversation.restoreUnsavedMessages({ ...restoredInput });
    this.groupEditor.onGroupCreated = (id) => void this.OnSessionConJItemClick(id);
    this.groupEditor.onGroupLeft = (id) => this.onGroupLeft(id);
    layers.open({ kind: "sheet", name: "IMsgEmoji", isOpen: this.isEmojiPickerOpen, close: this.closeEmojiPicker });
    // Events may have been missed, so the list is loaded anew in the background: without a mask,
    // and with null because no queue waits for it.
    models()
      .getServerEventMgr()
      .addLostEventsListener(() => void this.loadRecentConversations(null, { bShowLoadMask: false }));
    // Runs on changes only, not at construction. Showing the panel cancels the notification, and
    // switching to another view stops a voice message that is playing.
    watch(
      () => viewport.state.active === this,
      (isShown) => (isShown ? controller.CancelNotification() : this.voicePlayer.stop()),
    );
    // when the conversation becomes visible again, load and acknowledge the messages that have arrived since
    const isVisible = (id: string) => !isPageHidden() && this.isConversationVisible(id);
    const isVisibleButOutdated = (id: string) => isVisible(id) && !this.readReceipts.isConversationUpToDate(id);
    // Visibility is passed as a function because it is checked again between the requests. If the
    // user leaves meanwhile, the result is the cancelled one with `isFinal`, and the messages
    // aren't marked as seen.
    const loadMissedMessages = refreshWithRetry((id: string) =>
      this.readReceipts.loadMissedMessages(id, () => isVisible(id)),
    );
    // The source is null while the conversation is hidden or up to date, and its unread count
    // otherwise. With 2 unread messages behind a group page, closing that page changes the source
    // from null to 2 and starts a load; another message changes it to 3 and starts the next. Null
    // and 0 start nothing.
    watch(
      () =>
        isVisibleButOutdated(this.GetCurConJId()) ? this.activeConversation.state.conversation?.unreadCount : null,
      (unread) => unread && void loadMissedMessages(this.GetCurConJId()),
    );
    void this.loadEmojiNamesOnce();
  }

  /** Failures are ignored: opening the emoji panel loads the list again. */
  private async loadEmojiNamesOnce(): Promise<void> {
    // The fallback is read when the request fails, not when it starts. Calls can overlap while the
    // list is still empty, and a failed one must not overwrite names that another has loaded.
    if (this.state.emoji.length === 0) this.state.emoji = await loadEmojiNames().catch(() => this.state.emoji);
  }

  // ---- what is on the screen ----

  get depth(): number {
    // 0 for the lists, 1 for a conversation or a history. Group pages and the member pick don't
    // add a level.
    return Number(this.state.page !== "lists");
  }

  /**
   * Requires that the viewport shows this panel. `IsTalkPanelActive` and `IsConJPanelActive` test
   * just the page, so they can be true while another view is active.
   */
  private isPageVisible = (page: string): boolean => viewport.active === this && this.state.page === page;
  isConversationVisible = (id: string): boolean =>
    this.isPageVisible("talk") && !this.state.memberPick && !this.state.groupPage && this.IsConJActive(id);
  areListsVisible = (): boolean => this.isPageVisible("lists");
  IsTalkPanelActive = (): boolean => this.state.page === "talk";
  /** True if the lists are shown, and not a conversation. */
  IsConJPanelActive = (): boolean => this.state.page === "lists";
  /**
   * Compares ids as strings, so the number 5 matches the open conversation "5".
   */
  IsConJActive = (id: ConversationId): boolean => this.GetCurConJId() === String(id);
  GetCurConJId = (): string => this.activeConversation.conversationId;
  DisabledSearchField = (isDisabled: boolean): void => {
    for (const { field } of [this.conversationLists.contactSearch, this.conversationLists.auditedUserSearch])
      field.DisabledTxt(isDisabled);
  };
  /**
   * An unknown id gets a temporary `CConJ`, which is not added to any list here. `options` is
   * spread last and so overrides fields of the conversation with the same name.
   */
  GetConJName = (id: ConversationId, options?: ConversationNameOptions): string =>
    this.messageMgr.GetConJName({ ...(this.messageMgr.GetConJById(id) ?? new CConJ(id)), ...options });
  isEmojiPickerOpen = (): boolean => this.state.showsEmoji;
  closeEmojiPicker = (): void => {
    this.state.showsEmoji = false;
  };

  openEmojiPicker(): void {
    cancelNavigation();
    this.state.showsEmoji = true;
    void this.loadEmojiNamesOnce();
  }

  /**
   * Also removes a group page or member pick left from the previous conversation, which would
   * otherwise cover the new page.
   */
  private showPage(page: "talk" | "history"): void {
    cancelNavigation();
    viewport.show(this);
    Object.assign(this.state, { page, groupPage: null, memberPick: null });
  }

  /** Returns to the lists. */
  ActiveIMsgMain(): void {
    cancelNavigation();
    this.showConversationLists();
  }

  /**
   * Doesn't call `viewport.show`, so a panel in the background changes its page without coming to
   * the front. `onGroupLeft` relies on this when the user is elsewhere.
   */
  showConversationLists(): void {
    viewport.closeMenusOf(this);
    this.history.clearMessages();
    this.state.page = "lists";
  }

  GoBack(): void {
    if (this.state.page === "lists") mainPage()?.showMainList();
    else this.showConversationLists();
  }

  // ---- lists ----

  loadRecentConversations = (queue?: TaskQueue, options?: ListLoadOptions): Promise<void> =>
    this.loadList(this.conversationLists.recentConversationList, queue, options);
  /** Loads the conversations of the audited user. */
  LoadAuditUserConJ = (queue?: TaskQueue, options?: ListLoadOptions): Promise<void> =>
    this.loadList(this.conversationLists.auditedConversationList, queue, options);

  /**
   * The queue moves on only after the load has resolved. A null or missing queue is skipped.
   */
  private async loadList(
    list: ConversationList,
    queue?: TaskQueue,
    { bLoadMore = false, bShowLoadMask = true }: ListLoadOptions = {},
  ): Promise<void> {
    await list.load({ bIsBottomLoad: bLoadMore, bShowLoadMask });
    queue?.GoNext();
  }

  ensureListedOnTop(given: NewConversation): void {
    this.messageMgr.ensureListed(given);
    this.messageMgr.ToTop(given.stConJId);
  }

  /**
   * Kinds of input without entries are left out. `to` is added only if the talk page is visible
   * and has unsaved input; otherwise `conversationToRestore` is false, and spreading false adds
   * nothing.
   */
  private get unsavedInput(): UnsavedPanelInput {
    const { unsavedMessages, hasUnsavedInput } = this.activeConversation;
    const unsavedMessageEntries = Object.entries(unsavedMessages).filter(([, list]) => Object.keys(list).length > 0);
    const conversationToRestore = hasUnsavedInput && this.isPageVisible("talk") && { to: this.GetCurConJId() };
    return { ...Object.fromEntries(unsavedMessageEntries), ...conversationToRestore };
  }

  /** Called when the user was removed from a group. Shows their unsent text, which would be lost otherwise. */
  onRemovedFromGroup(id: ConversationId): void {
    // Visibility, name and unsent text must be read before `onGroupLeft`, which removes the
    // conversation and may switch to the lists.
    const isVisible = this.isPageVisible("talk") && this.IsConJActive(id);
    const [title, unsent] = [this.GetConJName(id), this.activeConversation.unsentTextOf(String(id))];
    this.onGroupLeft(id);
    // A group that wasn't on the screen and has no unsent text disappears without a message.
    if (!isVisible && unsent === "") return;
    const reasonMarkup = lpkMarkup("im.You are no longer in this group");
    // The user's text is escaped because it becomes part of markup. If it is empty, this is "" and
    // only the reason is shown.
    const unsentTextMarkup = unsent && `<br/><br/>${lpkMarkup("im.Not sent:")}<br/>${escapeHtml(unsent)}`;
    ShowInfo(title, reasonMarkup + unsentTextMarkup);
  }

  onGroupLeft(id: ConversationId): void {
    // Must be determined before the removal below. For any other group, only the stored data
    // changes and the current page stays.
    const isOpenConversation = this.IsConJActive(id);
    this.activeConversation.removeConversation(String(id));
    this.messageMgr.removeRecentConversation(id);
    if (!isOpenConversation) return;
    Object.assign(this.state, { groupPage: null, memberPick: null });
    if (this.state.page === "talk") this.showConversationLists();
  }

  // ---- a conversation ----

  /** Opens the conversation with a user, and creates it if necessary. */
  openConversationWith(conversationId: string): Promise<void> {
    this.conversationLists.contactSearch.clearSearch();
    // Has to precede the opening: `openConversation` gives up if the message manager doesn't know
    // the id.
    this.ensureListedOnTop({ stConJId: conversationId });
    return this.OnSessionConJItemClick(conversationId);
  }

  /** Opens a conversation after it has loaded. Until then, the current page stays. */
  OnSessionConJItemClick = (id: ConversationId): Promise<void> =>
    runCancellable((isLatest) => this.openConversation(String(id), isLatest, showFailure));

  /** Opens the conversation that was open before a reload. */
  async restoreConversation(isLatest: () => boolean): Promise<void> {
    if (this.restoredConversationId === "" || !isLatest()) return;
    this.messageMgr.ensureListedUnlessLeft(this.restoredConversationId);
    // Without `onFailure`, the load shows no mask and a failure no box; the user simply stays on
    // the current page.
    await this.openConversation(this.restoredConversationId, isLatest);
  }

  private async openConversation(id: string, isLatest: () => boolean, onFailure?: typeof showFailure): Promise<void> {
    const { bOk } = await this.readReceipts.loadMessagesBeforeOpening(id, isLatest, onFailure);
    // Looked up after the wait, since the conversation may have been removed while its messages
    // were loading.
    const conversation = this.messageMgr.GetConJById(id);
    if (!bOk || !isLatest() || !conversation) return;
    // Clears the flag that the messages must be reported as read. Otherwise the watch in the
    // constructor would find the conversation outdated as soon as it shows, and acknowledge it
    // again.
    this.readReceipts.markLoadedAsSeen(id);
    this.activeConversation.showConversation(conversation);
    this.showPage("talk");
  }

  clearScreen(): void {
    this.voicePlayer.stop();
    if (this.state.page === "history") this.history.clearMessages();
    else this.activeConversation.hideCurrentMessages();
  }

  // ---- history ----

  async ViewHistory(): Promise<void> {
    const { conversation } = this.activeConversation.state;
    if (!conversation) return;
    this.conversationLists.state.tab = "recent";
    await runCancellable((isLatest) => this.openHistoryIfAny(conversation, isLatest));
  }

  private async openHistoryIfAny(conversation: CConJ, isLatest: () => boolean): Promise<void> {
    // A failure is shown but doesn't end the method, because the check for this one conversation
    // below doesn't need the list.
    if (!this.isHistoryListLoaded) {
      const listResponse = await this.messageMgr.enqueueRequest(() => this.messageMgr.loadHistoryConversations());
      this.isHistoryListLoaded = listResponse.bOk;
      if (!listResponse.bOk) showFailure("err.im.loadconj", listResponse);
    }
    if (!isLatest()) return;
    const response = await this.messageMgr.enqueueRequest(() =>
      this.messageMgr.IsConJExist({ stBuddy2: conversation.stId }),
    );
    if (!response.bOk) showFailure("err.im.loadconj", response);
    // `value` is read only after `bOk` is known to be true. Without a history, nothing opens and
    // no message appears.
    if (!response.bOk || !response.value.bExist || !isLatest()) return;
    this.messageMgr.AddHistoryConJ({ stConJId: conversation.stId });
    await this.OnHistoryConJItemClick(conversation.stId);
  }

  OnHistoryConJItemClick = (id: ConversationId): Promise<void> =>
    this.openHistory(this.messageMgr.GetConJById(id) ?? new CConJ(id));

  /**
   * Searches the audited user's list instead of the user's own conversations, and passes that
   * user's id on. `OnHistoryConJItemClick` omits it, which gives 0.
   */
  OnAuditUserConJItemClick = (id: ConversationId): Promise<void> =>
    this.openHistory(
      this.messageMgr.lists.audit.find(({ stId }) => stId === String(id)) ?? new CConJ(id),
      this.conversationLists.auditedUserId,
    );

  private openHistory(conversation: CConJ, auditedUserId = 0): Promise<void> {
    return runCancellable(async (isLatest) => {
      // The page changes only if the history was opened; until then, and after a failure, the
      // previous page stays.
      if (await this.history.openHistoryOf(conversation, auditedUserId, isLatest)) this.showPage("history");
    });
  }

  openConversationOfHistory(): void {
    const { conversation } = this.history.state;
    if (!conversation) return;
    this.conversationLists.state.tab = "recent";
    void this.openConversationWith(conversation.stId);
  }

  // ---- messages ----

  openAttachment = (message: CImMsg): void =>
    this.showAttachment(fileTypeOf(message), message.attachmentId, fileNameOf(message), this.state.page === "history");

  /** Pictures open in a viewer with all pictures of the page. The screen may rotate while it is open. */
  showAttachment = (stAttType: string, stActiveAttId: string, name = "", isFromHistory: unknown = false): void => {
    // For example, "image/png" continues to the picture viewer, while "application/pdf" is handed
    // to `openAttachment`.
    if (!stAttType.startsWith("image/")) {
      openAttachment({ stAttType, stAttId: stActiveAttId, fileName: name });
      return;
    }
    const pictureRequest = { bIsFromHistory: Boolean(isFromHistory), stActiveAttId, stConJId: this.GetCurConJId() };
    const { giPics: gitems, nActiveIndex } = this.messageMgr.GetConJMsgPicsAndActivePicIndex(pictureRequest);
    ShowPic("", {
      gitems,
      nActiveIndex,
      bShowDot: false,
      fnPicShowCb: unlockOrientation,
      fnPicHideCb: lockPortrait,
    });
  };

  showSender(nUserId: number): void {
    // `state.page` isn't touched, so the user returns to the same conversation or history.
    const returnToPanel = () => viewport.show(this, "back");
    mainPage()?.showUserCard({ nUserId, bShowSendMsgBtn: true, fnBack: returnToPanel });
  }

  // ---- groups ----

  pickMembers(conversation: CConJ | null, memberIds: readonly number[]): void {
    // Set before the candidates are loaded, so the pick covers the conversation at once.
    this.state.memberPick = new MemberPick(this.groupEditor, conversation, memberIds);
    void this.state.memberPick.loadCandidates();
  }
}

// The values are member names in strings, so renaming a member means changing them here too. Some,
// such as `showAttachment`, are arrow functions in fields: they exist on each instance, not on the
// prototype.
addAliases(IMsgIFramePanel, {
  AddSessionConJIfNotExist: "ensureListedOnTop",
  ExitGroupSuccess: "onGroupLeft",
  fnIMsgShowMsgAtt: "showAttachment",
  LoadSessionConJ: "loadRecentConversations",
  IsIMsgShowEmoji: "isEmojiPickerOpen",
  HideIMsgShowEmoji: "closeEmojiPicker",
  StartTalk: "openConversationOfHistory",
});
