/** "Instant Messager": the lists of conversations, one conversation, and its history. */
import { shallowReactive, watch } from "vue";
import { showFailure } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import { LockOrientationP, UnLockOrientation } from "../app/notifications.ts";
import { ShowAttDetail } from "../discussion/show-attachment.ts";
import { pageNav } from "../ui/page-nav.ts";
import { ShowPic } from "../ui/pic-viewer.ts";
import { type CardPanel, panelComponent, viewport } from "../ui/viewport.ts";
import { auditSearch, contactSearch } from "./contact-search.ts";
import type { CInstantMessagerCtl, MessageScreen } from "./controller.ts";
import { CConJ, type CImMsg, type ConJId } from "./conversation.ts";
import { ConversationList } from "./conversation-list.ts";
import { loadEmoji } from "./emoji.ts";
import { Groups, MemberPick } from "./groups.ts";
import { History } from "./history.ts";
import MessagePanel from "./MessagePanel.vue";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { fileName, fileType } from "./message-text.ts";
import { Talk } from "./talk.ts";
import { VoicePlayer } from "./voice-player.ts";

type Queue = { GoNext(): void } | null;
interface LoadOptions {
  bLoadMore?: boolean;
  bShowLoadMask?: boolean;
}

export class IMsgIFramePanel implements CardPanel, MessageScreen {
  readonly name = "IMsgMain";
  readonly component = panelComponent(MessagePanel);
  readonly state = shallowReactive({
    card: "lists" as "lists" | "talk" | "history",
    list: "recent" as "recent" | "audit",
    /** A page of one's group over the conversation. */
    page: "" as "" | "rename" | "leader" | "members",
    pick: null as MemberPick | null,
    showsEmoji: false,
    emoji: [] as readonly string[],
  });
  readonly mdl: CInstantMessageMgr;
  readonly talk: Talk;
  readonly history: History;
  readonly groups: Groups;
  readonly player = new VoicePlayer();
  readonly recent = new ConversationList({
    rows: () => this.mdl.tables.recent,
    hasMore: () => this.mdl.CanLoadSessionConJ(),
    load: ({ isAnew, bShowLoadMask }) => {
      if (isAnew) this.mdl.ClearSessionConJCache();
      return this.mdl.RetriveConJs({ bShowLoadMask });
    },
  });
  /** Of the user whose messages are read; nobody at first. */
  readonly audit = new ConversationList(
    {
      rows: () => this.mdl.tables.audit,
      hasMore: () => this.mdl.CanLoadAuditConJ(),
      load: ({ isAnew, bShowLoadMask }) => {
        if (isAnew) this.mdl.ClearAuditConJCache();
        return this.mdl.RetriveAuditUserConJs({ nAsUID: this.audited, bShowLoadMask });
      },
    },
    true,
  );
  readonly contacts = contactSearch((user) => this.writeTo(String(user)));
  readonly audits = auditSearch((user) => this.auditUser(user));
  readonly userId = models().GetAppMgr().GetLoginUserId();
  readonly mayAudit = models().GetAppMgr().EntityCanRead("#instmsg.audit.");
  private readonly ctl: CInstantMessagerCtl;
  /** Each conversation that somebody asks to see has a number: the last one counts. */
  private wanted = 0;
  private audited = 0;
  private hasHistoryList = false;

  constructor(mdl: CInstantMessageMgr, ctl: CInstantMessagerCtl) {
    this.mdl = mdl;
    this.ctl = ctl;
    this.talk = new Talk(mdl);
    this.history = new History(mdl);
    this.groups = new Groups(mdl, this.talk);
    this.groups.opened = (id) => void this.OnSessionConJItemClick(id);
    this.groups.left = (id) => this.ExitGroupSuccess(id);
    pageNav().setLayer("emoji", { isOpen: this.IsIMsgShowEmoji, close: this.HideIMsgShowEmoji });
    models()
      .GetLpWaitMessageMgr()
      .RegistUpLimitCb(() => void this.readAnew());
    watch(
      () => viewport.state.active === this,
      (isShown) => (isShown ? this.ctl.CancelNotification() : this.player.StopPlayAudio()),
    );
    // what came while something else covered the conversation has been seen when one comes back
    watch(
      () => this.isReading(this.GetCurConJId()),
      (isReading) => isReading && void this.catchUp(this.GetCurConJId()),
    );
    // without the list people still write
    void loadEmoji().then(
      (names) => {
        this.state.emoji = names;
      },
      () => {},
    );
  }

  // ---- what is on the screen ----

  private isOnScreen = (card: string): boolean => viewport.active === this && this.state.card === card;
  isReading = (id: string): boolean =>
    this.isOnScreen("talk") && !this.state.pick && !this.state.page && this.IsConJActive(id);
  isListing = (): boolean => this.isOnScreen("lists");
  IsTalkPanelActive = (): boolean => this.state.card === "talk";
  IsConJPanelActive = (): boolean => this.state.card === "lists";
  IsConJActive = (id: ConJId): boolean => this.GetCurConJId() === String(id);
  GetCurConJId = (): string => this.talk.state.conj?.stId ?? "";
  DisabledSearchField = (isDisabled: boolean): void => this.contacts.field.DisabledTxt(isDisabled);
  GetConJName = (id: ConJId): string => this.mdl.GetConJName(this.mdl.GetConJById(id) ?? new CConJ(id));
  IsIMsgShowEmoji = (): boolean => this.state.showsEmoji;
  HideIMsgShowEmoji = (): void => {
    this.state.showsEmoji = false;
  };

  ShowEmoji(): void {
    this.state.showsEmoji = true;
    pageNav().PushState({ title: "IMsgEmoji", query: "IMsgEmoji", prepage: "IMsgTalk" });
  }

  private async catchUp(id: string): Promise<void> {
    if (this.mdl.IsConJNeedSendAck(id) && (await this.mdl.AppendTask(() => this.ctl.acknowledge(id)))) this.seen(id);
  }

  private seen(stConJId: string): void {
    this.mdl.ClearConJUnReadCount({ stConJId });
    this.mdl.MarkNeedSendAck(stConJId, false);
  }

  private enter(card: "talk" | "history", query: string): void {
    this.HideIMsgShowEmoji();
    if (viewport.active !== this) viewport.show(this);
    this.state.card = card;
    this.state.page = "";
    this.state.pick = null;
    pageNav().PushState({ title: query, query, prepage: "IMsgMain" });
  }

  ActiveIMsgMain(prepage?: string): void {
    this.showLists();
    pageNav().PushState({ title: "IMsgMain", query: "IMsgMain", prepage });
  }

  showLists(): void {
    // who goes back no longer waits for what was on its way
    this.wanted += 1;
    this.HideIMsgShowEmoji();
    this.player.StopPlayAudio();
    this.history.ClearHistoryMsg();
    this.state.card = "lists";
  }

  GoBack(): void {
    if (this.state.card === "lists") mainPage()?.ActiveMain({ stPrePage: "IMsgMain" });
    else this.showLists();
  }

  // ---- lists ----

  async LoadSessionConJ(queue?: Queue, { bLoadMore = false, bShowLoadMask = true }: LoadOptions = {}): Promise<void> {
    await this.recent.load({ bIsBottomLoad: bLoadMore, bShowLoadMask });
    queue?.GoNext();
  }

  async LoadAuditUserConJ(queue?: Queue, { bLoadMore = false, bShowLoadMask = true }: LoadOptions = {}): Promise<void> {
    await this.audit.load({ bIsBottomLoad: bLoadMore, bShowLoadMask });
    queue?.GoNext();
  }

  Refresh(): Promise<void> {
    this.state.list = "recent";
    return this.LoadSessionConJ();
  }

  /** Events have been lost. */
  private async readAnew(): Promise<void> {
    await this.LoadSessionConJ(null, { bShowLoadMask: false });
    const id = this.GetCurConJId();
    if (this.isReading(id) && (await this.mdl.AppendTask(() => this.prepare(id)))) this.seen(id);
  }

  private auditUser(user: number): void {
    this.audited = user;
    void this.LoadAuditUserConJ();
  }

  clearAudit(): void {
    this.audited = 0;
    this.audits.clear();
    this.mdl.ClearAuditConJCache();
  }

  AddSessionConJIfNotExist(given: { stConJId: ConJId; nLeader?: number; stMembers?: string; stTime?: string }): void {
    const id = given.stConJId;
    if (this.mdl.IsConJModelExist(id)) {
      this.mdl.ToTop(id);
      return;
    }
    if (this.mdl.ConJIDIsGrpID(id) && given.stMembers === undefined) void this.mdl.RetriveGroupConJ({ stBuddy2: id });
    this.mdl.AddConJ(given);
    this.mdl.DropFarContact();
  }

  ExitGroupSuccess(id: ConJId): void {
    const isOpen = this.IsConJActive(id);
    if (isOpen) this.talk.leave();
    this.mdl.RemoveTblConJById(id);
    if (!isOpen) return;
    Object.assign(this.state, { page: "", pick: null });
    if (this.state.card === "talk") this.showLists();
  }

  // ---- a conversation ----

  /** With somebody to whom one may not have written yet. */
  writeTo(stConJId: string): void {
    this.contacts.clear();
    this.AddSessionConJIfNotExist({ stConJId });
    void this.OnSessionConJItemClick(stConJId);
  }

  /** Shown when it is there: until then the one before stays, whole. */
  async OnSessionConJItemClick(given: ConJId): Promise<void> {
    const id = String(given);
    this.wanted += 1;
    const own = this.wanted;
    const isHere = !this.mdl.IsConJNeedRetrive(id) && !this.mdl.IsConJNeedSendAck(id);
    const isReady = isHere || (await this.mdl.AppendTask(() => own === this.wanted && this.prepare(id)));
    const conj = this.mdl.GetConJById(id);
    if (!isReady || own !== this.wanted || !conj) return;
    this.seen(id);
    this.talk.show(conj);
    this.enter("talk", "IMsgTalk");
  }

  /** Its latest messages are here, and the server knows that they have been read. */
  private async prepare(stConJId: string): Promise<boolean> {
    if (this.mdl.IsConJNeedRetrive(stConJId)) {
      const answer = await this.mdl.RetriveMsgs({ stConJId });
      if (!answer.bOk) {
        showFailure("err.im.loadlist", answer);
        return false;
      }
    }
    return !this.mdl.IsConJNeedSendAck(stConJId) || this.ctl.acknowledge(stConJId);
  }

  // ---- history ----

  async ViewHistory(): Promise<void> {
    const { conj } = this.talk.state;
    if (!conj) return;
    this.state.list = "recent";
    const own = this.wanted;
    if (!this.hasHistoryList) {
      const list = await this.mdl.AppendTask(() => this.mdl.RetriveHistoryConJs());
      this.hasHistoryList = list.bOk;
      if (!list.bOk) showFailure("err.im.loadconj", list);
    }
    const answer = await this.mdl.AppendTask(() => this.mdl.IsConJExist({ stBuddy2: conj.stId }));
    if (!answer.bOk) showFailure("err.im.loadconj", answer);
    if (!answer.bOk || !answer.value.bExist || own !== this.wanted) return;
    this.mdl.AddHistoryConJ({ stConJId: conj.stId });
    await this.OnHistoryConJItemClick(conj.stId);
  }

  OnHistoryConJItemClick = (id: ConJId): Promise<void> => this.openHistory(this.mdl.GetConJById(id) ?? new CConJ(id));

  OnAuditUserConJItemClick = (id: ConJId): Promise<void> =>
    this.openHistory(this.mdl.tables.audit.find(({ stId }) => stId === String(id)) ?? new CConJ(id), this.audited);

  private async openHistory(conj: CConJ, audited = 0): Promise<void> {
    this.wanted += 1;
    const own = this.wanted;
    if ((await this.history.open(conj, audited)) && own === this.wanted) this.enter("history", "IMsgHistoryTalk");
  }

  /** From the history back into the conversation. */
  StartTalk(): void {
    const { conj } = this.history.state;
    if (!conj) return;
    this.state.list = "recent";
    this.writeTo(conj.stId);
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
    mainPage()?.showUser({ nUserId, stPrepage: "IMsgTalk", bShowSendMsgBtn: true, fnBack });
  }

  // ---- groups ----

  pickMembers(conj: CConJ | null, members: readonly number[]): void {
    this.state.pick = new MemberPick(this.groups, conj, members);
    void this.state.pick.load();
  }

  get talkMenu(): { value: () => unknown; text: string }[] {
    const { conj } = this.talk.state;
    if (!conj) return [];
    const page = (name: "rename" | "leader" | "members") => () => {
      this.state.page = name;
    };
    const { nGrpLeader, gnMembers, stId, isGroup } = conj;
    const mayManage = this.groups.mayManage(conj);
    const members = lpk(mayManage ? "im.Management Group Member..." : "im.Add New Member...");
    const ofGroup = [
      { value: () => this.pickMembers(conj, gnMembers), text: members, isShown: true },
      { value: page("rename"), text: lpk("im.Change Group Name..."), isShown: true },
      { value: page("leader"), text: lpk("im.Change Leader..."), isShown: mayManage },
      { value: page("members"), text: lpk("im.View Members..."), isShown: true },
      { value: () => this.groups.exit(conj), text: lpk("im.Exit The Group"), isShown: nGrpLeader !== this.userId },
    ].filter(({ isShown }) => isShown);
    const peer = {
      value: () => this.pickMembers(null, [this.userId, Number(stId)]),
      text: lpk("im.Start a group chat..."),
    };
    return [
      { value: () => this.ViewHistory(), text: lpk("History...") },
      ...(isGroup ? ofGroup : [peer]),
      { value: () => this.talk.ClearSessionMsg(), text: lpk("Clear screen") },
    ];
  }
}
