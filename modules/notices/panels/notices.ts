import { shallowReactive } from "vue";
import { models, showFailure } from "#client";
import { CDiscussEditor, openWhenLoaded, PageList, type Panel, panelComponent, threadCalls } from "#forms";
import { withNumber } from "#records";
import { managers } from "../managers.ts";
import type { CInfo, CPartInfo } from "../records.ts";
import { noticeState } from "../states.ts";
import NoticesView from "./NoticesView.vue";

const loadFailed = "gen_ipub.err.set.msg.loadcfg";

/** The notices for the user, the newest first, and the one that is open. */
export class InfoPubIFramePanel implements Panel {
  readonly name = "InfoPubMain";
  readonly component = panelComponent(NoticesView);
  readonly state = shallowReactive({ notice: null as CInfo | null, author: "", tab: "text" as "text" | "thread" });
  readonly thread = new CDiscussEditor({ owner: this, fnGetDefaultAutoCmpData: () => this.authorRow() });
  /** The editor holds the thread of the open notice. */
  private hasThread = false;
  /** The ids of notices that were read here, one after the other. */
  private readonly read: string[] = [];

  readonly notices = new PageList<CPartInfo>({
    load: async (page) => {
      const before = this.read.length;
      const answer = await managers().GetInfoPubMgr().RetriveList(page);
      if (!answer.bOk) return answer;
      await managers().GetInfoPubMgr().loadAuthors(answer.value);
      // what was read meanwhile may be unread in this answer
      for (const row of answer.value) if (this.read.includes(row.stId, before)) row.nPendingState = noticeState.read;
      return answer;
    },
    id: ({ stId }) => stId,
    failed: (answer) => showFailure(loadFailed, answer),
  });

  /** One is enough for the mark on the main list; it may be further down than the list has come. */
  private readonly unread = new PageList<CPartInfo>({
    load: () => managers().GetInfoPubMgr().FindUnread({ nLimit: 1 }, null, null, { bShowLoadMask: false }),
    id: ({ stId }) => stId,
    failed: () => {},
  });
  get hasUnread(): boolean {
    return this.unread.rows.length > 0;
  }

  LoadFirst(): Promise<boolean> {
    void this.unread.load();
    return this.notices.load({ bShowLoadMask: false });
  }
  LoadInfoPubInfo = () => this.notices.refresh();
  renew(): void {
    this.notices.renew();
    this.unread.renew();
  }

  /** Also one that the list doesn't have. The server takes it as read. */
  ShowInfoPubItem(stId: string): Promise<void> {
    return openWhenLoaded(this.readWithAuthor(stId), ({ answer, author }) => {
      if (answer.bOk) this.show(answer.value, author);
      else showFailure(loadFailed, answer);
    });
  }

  private async readWithAuthor(stId: string) {
    const answer = await managers().GetInfoPubMgr().read(stId);
    const author = answer.bOk ? await models().GetUserMgr().fetchName(answer.value.nAuthor) : "";
    return { answer, author };
  }

  private show(notice: CInfo, author: string): void {
    const { stId } = notice;
    const isInThread = this.state.notice?.stId === stId && this.state.tab === "thread";
    this.hasThread = false;
    Object.assign(this.state, { notice, author, tab: "text" });
    // the notification of the open one was tapped: it has come anew, and a reply that was begun stays
    if (isInThread && this.hasTabs) this.ActiveDiz();
    // one's own draft has nothing to be read yet
    if (notice.stSubmitTime !== "") this.ChangeCurRecordReadStatus(stId);
  }

  ChangeCurRecordReadStatus(stId: string): void {
    const nPendingState = noticeState.read;
    this.read.push(stId);
    managers().GetInfoPubMgr().UpdatePendingState({ stId, nPendingState });
    this.notices.change((row) => (row.stId === stId ? Object.assign(row, { nPendingState }) : row));
    this.unread.renew();
  }

  get hasTabs(): boolean {
    const { notice } = this.state;
    return notice?.bEnableDiscuss === true && notice.stSubmitTime !== "";
  }

  ActiveBasicInfo(): void {
    this.state.tab = "text";
  }

  /** The editor gets the thread once for each notice that is opened. */
  ActiveDiz(): void {
    const { notice } = this.state;
    if (!notice) return;
    this.state.tab = "thread";
    if (this.hasThread) return;
    this.hasThread = true;
    const path = "/KVB/DAPI/GEN/IPUB/SVO/Msg/DIZ";
    const { stId: id, iDiz } = notice;
    const read = () => managers().GetInfoPubMgr().read(id, null, null, { bShowLoadMask: false });
    this.thread.LoadData(threadCalls({ path, key: "MsgID", query: "msg_id", id, iDiz, read }));
  }

  /** Whom one most likely wants to mention. */
  private authorRow() {
    const { nAuthor = 0 } = this.state.notice ?? {};
    const user = models().GetUserMgr().GetUserEntityById(nAuthor);
    if (!user) return [];
    const { stName, stNumber, stSp } = user;
    return [[nAuthor, nAuthor, withNumber(stName, stNumber), "", "", "", "", "", stSp, stNumber]];
  }

  close(): void {
    this.state.notice = null;
  }
}
