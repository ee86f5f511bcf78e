/** "Instant Messager": the lists of conversations, one conversation, and its history. */
import { shallowReactive, watch } from "vue";
import { holdInput } from "../app/begun.ts";
import { ShowInfo, showFailure } from "../app/boxes.ts";
import { lpkMarkup } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import { LockOrientationP, UnLockOrientation } from "../app/orientation.ts";
import { refreshWithRetry } from "../app/retry.ts";
import { escapeHtml } from "../core/text.ts";
import { ShowAttDetail } from "../discussion/show-attachment.ts";
import { layers } from "../ui/layers.ts";
import { answerTap } from "../ui/lazy-view.ts";
import { ShowPic } from "../ui/pic-viewer.ts";
import { type CardPanel, panelComponent, viewport } from "../ui/viewport.ts";
import { cancelNavigation } from "../ui/pending-navigation.ts";
import { isAway } from "./away.ts";
import type { CInstantMessagerCtl, MessageScreen } from "./controller.ts";
import { CConJ, type CImMsg, type ConJId } from "./conversation.ts";
import type { NameOptions, NewConJ } from "./conversation-store.ts";
import { loadEmoji } from "./emoji.ts";
import { Groups } from "./groups.ts";
import { History } from "./history.ts";
import MessagePanel from "./MessagePanel.vue";
import { MemberPick } from "./member-pick.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { fileName, fileType } from "./message-text.ts";
import { PanelLists } from "./panel-lists.ts";
import { Reading } from "./reading.ts";
import { type Draft, Talk } from "./talk.ts";
import { VoicePlayer } from "./voice-player.ts";

type Queue = { GoNext(): void } | null;
interface LoadOptions {
  bLoadMore?: boolean;
  bShowLoadMask?: boolean;
}

/** `to`: the conversation that its user has left in the middle of something. */
export type BegunMessages = Partial<Draft> & { to?: string };
export interface GroupPage {
  kind: "rename" | "leader" | "members";
  conj: CConJ;
}

export class IMsgIFramePanel implements CardPanel, MessageScreen {
  readonly name = "IMsgMain";
  readonly component = panelComponent(MessagePanel);
  readonly state = shallowReactive({
    card: "lists" as "lists" | "talk" | "history",
    /** A page of one's group over the conversation. */
    page: null as GroupPage | null,
    pick: null as MemberPick | null,
    showsEmoji: false,
    emoji: [] as readonly string[],
  });
  readonly mdl: CInstantMessageMgr;
  readonly talk: Talk;
  readonly history: History;
  readonly groups: Groups;
  readonly player = new VoicePlayer();
  readonly lists: PanelLists;
  readonly userId = models().GetAppMgr().GetLoginUserId();
  readonly mayAudit = models().GetAppMgr().EntityCanRead("#instmsg.audit.");
  private readonly reading: Reading;
  private hasHistoryList = false;
  /** Where the user of the page before was writing. */
  private readonly leftAt: string;

  constructor(mdl: CInstantMessageMgr, ctl: CInstantMessagerCtl) {
    this.mdl = mdl;
    this.reading = new Reading(mdl, ctl);
    this.talk = new Talk(mdl);
    this.history = new History(mdl);
    this.groups = new Groups(mdl, this.talk.outbox);
    this.lists = new PanelLists(mdl, (id) => this.writeTo(id));
    mdl.lostGroup = (id) => this.lostGroup(id);
    const left = holdInput("message", () => this.begun);
    this.leftAt = left?.to ?? "";
    this.talk.bringBack({ ...left });
    this.groups.opened = (id) => void this.OnSessionConJItemClick(id);
    this.groups.left = (id) => this.ExitGroupSuccess(id);
    layers.open({ kind: "sheet", name: "IMsgEmoji", isOpen: this.IsIMsgShowEmoji, close: this.HideIMsgShowEmoji });
    models()
      .GetLpWaitMessageMgr()
      .RegistUpLimitCb(() => void this.LoadSessionConJ(null, { bShowLoadMask: false }));
    watch(
      () => viewport.state.active === this,
      (isShown) => (isShown ? ctl.CancelNotification() : this.player.StopPlayAudio()),
    );
    // what came while something else covered the conversation has been seen when one comes back
    const isSeen = (id: string) => !isAway() && this.isReading(id);
    const isBehind = (id: string) => isSeen(id) && !this.reading.isReady(id);
    const catchUp = refreshWithRetry((id: string) => this.reading.catchUp(id, () => isSeen(id)));
    watch(
      () => (isBehind(this.GetCurConJId()) ? this.talk.state.conj?.unread : null),
      (news) => news && void catchUp(this.GetCurConJId()),
    );
    void this.readEmoji();
  }

  /** Without the list people still write; whoever wants to choose from it asks for it again. */
  private async readEmoji(): Promise<void> {
    if (this.state.emoji.length === 0) this.state.emoji = await loadEmoji().catch(() => this.state.emoji);
  }

  // ---- what is on the screen ----

  get depth(): number {
    return Number(this.state.card !== "lists");
  }

  private isOnScreen = (card: string): boolean => viewport.active === this && this.state.card === card;
  isReading = (id: string): boolean =>
    this.isOnScreen("talk") && !this.state.pick && !this.state.page && this.IsConJActive(id);
  isListing = (): boolean => this.isOnScreen("lists");
  IsTalkPanelActive = (): boolean => this.state.card === "talk";
  IsConJPanelActive = (): boolean => this.state.card === "lists";
  IsConJActive = (id: ConJId): boolean => this.GetCurConJId() === String(id);
  GetCurConJId = (): string => this.talk.conJId;
  DisabledSearchField = (isDisabled: boolean): void => {
    for (const { field } of [this.lists.contacts, this.lists.audits]) field.DisabledTxt(isDisabled);
  };
  GetConJName = (id: ConJId, o?: NameOptions): string =>
    this.mdl.GetConJName({ ...(this.mdl.GetConJById(id) ?? new CConJ(id)), ...o });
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
    Object.assign(this.state, { card, page: null, pick: null });
  }

  ActiveIMsgMain(): void {
    cancelNavigation();
    this.showLists();
  }

  showLists(): void {
    viewport.changeWithin(this);
    this.history.ClearHistoryMsg();
    this.state.card = "lists";
  }

  GoBack(): void {
    if (this.state.card === "lists") mainPage()?.ActiveMain();
    else this.showLists();
  }

  // ---- lists ----

  LoadSessionConJ = (queue?: Queue, o?: LoadOptions): Promise<void> => this.loadList("recent", queue, o);
  LoadAuditUserConJ = (queue?: Queue, o?: LoadOptions): Promise<void> => this.loadList("audit", queue, o);

  private async loadList(
    name: "recent" | "audit",
    queue?: Queue,
    { bLoadMore = false, bShowLoadMask = true }: LoadOptions = {},
  ): Promise<void> {
    await this.lists[name].load({ bIsBottomLoad: bLoadMore, bShowLoadMask });
    queue?.GoNext();
  }

  AddSessionConJIfNotExist(given: NewConJ): void {
    this.mdl.list(given);
    this.mdl.ToTop(given.stConJId);
  }

  private get begun(): BegunMessages {
    const { draft, isBegun } = this.talk;
    const held = Object.entries(draft).filter(([, some]) => Object.keys(some).length > 0);
    const to = isBegun && this.isOnScreen("talk") && { to: this.GetCurConJId() };
    return { ...Object.fromEntries(held), ...to };
  }

  /** The user was taken out of it, perhaps in the middle of a sentence: nobody but them has that text. */
  lostGroup(id: ConJId): void {
    const isReading = this.isOnScreen("talk") && this.IsConJActive(id);
    const [title, unsent] = [this.GetConJName(id), this.talk.unsentTo(String(id))];
    this.ExitGroupSuccess(id);
    if (!isReading && unsent === "") return;
    const reason = lpkMarkup("im.You are no longer in this group");
    const text = unsent && `<br/><br/>${lpkMarkup("im.Not sent:")}<br/>${escapeHtml(unsent)}`;
    ShowInfo(title, reason + text);
  }

  ExitGroupSuccess(id: ConJId): void {
    const isOpen = this.IsConJActive(id);
    this.talk.leave(String(id));
    this.mdl.RemoveTblConJById(id);
    if (!isOpen) return;
    Object.assign(this.state, { page: null, pick: null });
    if (this.state.card === "talk") this.showLists();
  }

  // ---- a conversation ----

  /** With somebody to whom one may not have written yet. */
  writeTo(stConJId: string): Promise<void> {
    this.lists.contacts.clear();
    this.AddSessionConJIfNotExist({ stConJId });
    return this.OnSessionConJItemClick(stConJId);
  }

  /** Shown when it is there: until then the one before stays, whole. */
  OnSessionConJItemClick = (id: ConJId): Promise<void> =>
    answerTap((isWanted) => this.openTalk(String(id), isWanted, showFailure));

  /** For who still waits for it after a start; what can't be read now waits in its place. */
  async openAgain(isWanted: () => boolean): Promise<void> {
    if (this.leftAt === "" || !isWanted()) return;
    this.mdl.KeepListed(this.leftAt);
    await this.openTalk(this.leftAt, isWanted);
  }

  private async openTalk(id: string, isWanted: () => boolean, tell?: typeof showFailure): Promise<void> {
    const { bOk } = await this.reading.prepare(id, isWanted, tell);
    const conj = this.mdl.GetConJById(id);
    if (!bOk || !isWanted() || !conj) return;
    this.reading.seen(id);
    this.talk.show(conj);
    this.enter("talk");
  }

  clearScreen(): void {
    this.player.StopPlayAudio();
    if (this.state.card === "history") this.history.ClearHistoryMsg();
    else this.talk.ClearSessionMsg();
  }

  // ---- history ----

  async ViewHistory(): Promise<void> {
    const { conj } = this.talk.state;
    if (!conj) return;
    this.lists.state.shown = "recent";
    await answerTap((isWanted) => this.findHistory(conj, isWanted));
  }

  private async findHistory(conj: CConJ, isWanted: () => boolean): Promise<void> {
    if (!this.hasHistoryList) {
      const list = await this.mdl.inTurn(() => this.mdl.RetriveHistoryConJs());
      this.hasHistoryList = list.bOk;
      if (!list.bOk) showFailure("err.im.loadconj", list);
    }
    if (!isWanted()) return;
    const answer = await this.mdl.inTurn(() => this.mdl.IsConJExist({ stBuddy2: conj.stId }));
    if (!answer.bOk) showFailure("err.im.loadconj", answer);
    if (!answer.bOk || !answer.value.bExist || !isWanted()) return;
    this.mdl.AddHistoryConJ({ stConJId: conj.stId });
    await this.OnHistoryConJItemClick(conj.stId);
  }

  OnHistoryConJItemClick = (id: ConJId): Promise<void> => this.openHistory(this.mdl.GetConJById(id) ?? new CConJ(id));

  OnAuditUserConJItemClick = (id: ConJId): Promise<void> =>
    this.openHistory(
      this.mdl.tables.audit.find(({ stId }) => stId === String(id)) ?? new CConJ(id),
      this.lists.audited,
    );

  private openHistory(conj: CConJ, audited = 0): Promise<void> {
    return answerTap(async (isWanted) => {
      if (await this.history.open(conj, audited, isWanted)) this.enter("history");
    });
  }

  /** From the history back into the conversation. */
  StartTalk(): void {
    const { conj } = this.history.state;
    if (!conj) return;
    this.lists.state.shown = "recent";
    void this.writeTo(conj.stId);
  }

  // ---- messages ----

  openAttachment = (message: CImMsg): void =>
    this.fnIMsgShowMsgAtt(fileType(message), message.attachment, fileName(message), this.state.card === "history");

  /** A picture opens among those of its page; while it shows, the phone may be turned. */
  fnIMsgShowMsgAtt = (stAttType: string, stActiveAttId: string, name = "", isFromHistory: unknown = false): void => {
    if (!stAttType.startsWith("image/")) {
      ShowAttDetail({ stAttType, stAttId: stActiveAttId, fileName: name });
      return;
    }
    const wanted = { bIsFromHistory: Boolean(isFromHistory), stActiveAttId, stConJId: this.GetCurConJId() };
    const { giPics: gitems, nActiveIndex } = this.mdl.GetConJMsgPicsAndActivePicIndex(wanted);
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

  pickMembers(conj: CConJ | null, members: readonly number[]): void {
    this.state.pick = new MemberPick(this.groups, conj, members);
    void this.state.pick.load();
  }
}
