import { shallowReactive } from "vue";
import { models, showFailure } from "#client";
import { CDiscussEditor, openWhenLoaded, PageList, type Panel, panelComponent, threadCalls } from "#forms";
import { withNumber } from "#records";
import { managers } from "../managers.ts";
import type { CInfo, CPartInfo } from "../records.ts";
import { noticeState } from "../states.ts";
import NoticesView from "./NoticesView.vue";

const loadFailed = "gen_ipub.err.set.msg.loadcfg";

/** The list of notices, the latest first, and the open notice. */
export class InfoPubIFramePanel implements Panel {
  readonly name = "InfoPubMain";
  readonly component = panelComponent(NoticesView);
  readonly state = shallowReactive({ notice: null as CInfo | null, author: "", tab: "text" as "text" | "thread" });
  readonly thread = new CDiscussEditor({ owner: this, fnGetDefaultAutoCmpData: () => this.authorRow() });
  private isThreadLoaded = false;
  /** Ids of the notices that were opened in this view, in order. */
  private readonly readIds: string[] = [];

  readonly notices = new PageList<CPartInfo>({
    load: async (page) => {
      const readCountBefore = this.readIds.length;
      const result = await managers().GetInfoPubMgr().RetriveList(page);
      if (!result.bOk) return result;
      await managers().GetInfoPubMgr().loadAuthors(result.value);
      // the response may still have notices as unread that were opened after the request
      for (const row of result.value)
        if (this.readIds.includes(row.stId, readCountBefore)) row.nPendingState = noticeState.read;
      return result;
    },
    id: ({ stId }) => stId,
    failed: (result) => showFailure(loadFailed, result),
  });

  /** Has an unread notice if there is one: the main list then shows a mark. `notices` may not have loaded it yet. */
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
  refresh(): void {
    this.notices.invalidate();
    this.unread.invalidate();
  }

  /** Opens a notice, even if the list doesn't contain it. The server marks it as read. */
  ShowInfoPubItem(stId: string): Promise<void> {
    return openWhenLoaded(this.loadWithAuthor(stId), ({ result, author }) => {
      if (result.bOk) this.show(result.value, author);
      else showFailure(loadFailed, result);
    });
  }

  private async loadWithAuthor(stId: string) {
    const result = await managers().GetInfoPubMgr().read(stId);
    const author = result.bOk ? await models().GetUserMgr().fetchName(result.value.nAuthor) : "";
    return { result, author };
  }

  private show(notice: CInfo, author: string): void {
    const { stId } = notice;
    const isInThread = this.state.notice?.stId === stId && this.state.tab === "thread";
    this.isThreadLoaded = false;
    Object.assign(this.state, { notice, author, tab: "text" });
    // the open notice was opened again, by its notification: stay in the discussion, where a reply may be unsent
    if (isInThread && this.hasTabs) this.ActiveDiz();
    // drafts are never unread
    if (notice.stSubmitTime !== "") this.ChangeCurRecordReadStatus(stId);
  }

  ChangeCurRecordReadStatus(stId: string): void {
    const nPendingState = noticeState.read;
    this.readIds.push(stId);
    managers().GetInfoPubMgr().UpdatePendingState({ stId, nPendingState });
    this.notices.change((row) => (row.stId === stId ? Object.assign(row, { nPendingState }) : row));
    this.unread.invalidate();
  }

  get hasTabs(): boolean {
    const { notice } = this.state;
    return notice?.bEnableDiscuss === true && notice.stSubmitTime !== "";
  }

  ActiveBasicInfo(): void {
    this.state.tab = "text";
  }

  ActiveDiz(): void {
    const { notice } = this.state;
    if (!notice) return;
    this.state.tab = "thread";
    if (this.isThreadLoaded) return;
    this.isThreadLoaded = true;
    const path = "/KVB/DAPI/GEN/IPUB/SVO/Msg/DIZ";
    const { stId: id, iDiz } = notice;
    const read = () => managers().GetInfoPubMgr().read(id, null, null, { bShowLoadMask: false });
    this.thread.LoadData(threadCalls({ path, key: "MsgID", query: "msg_id", id, iDiz, read }));
  }

  /** The author, suggested first when the user mentions somebody. */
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
