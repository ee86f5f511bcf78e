import { shallowReactive } from "vue";
import { models, showFailure } from "#client";
import { CDiscussEditor, markComponentRaw, openWhenLoaded, PageList, type Panel, threadCalls } from "#forms";
import { withNumber } from "#records";
import { noticeModel } from "../managers.ts";
import type { CInfo, CPartInfo } from "../records.ts";
import { noticeState } from "../states.ts";
import NoticesView from "./NoticesView.vue";

const loadErrorTextKey = "gen_ipub.err.set.msg.loadcfg";

/** The list of notices, the latest first, and the open notice. */
export class NoticesPanel implements Panel {
  readonly name = "InfoPubMain";
  readonly component = markComponentRaw(NoticesView);
  readonly state = shallowReactive({ notice: null as CInfo | null, author: "", tab: "text" as "text" | "thread" });
  readonly thread = new CDiscussEditor({ owner: this, fnGetDefaultAutoCmpData: () => this.suggestAuthorToMention() });
  private isThreadLoaded = false;
  /** Ids of the notices that were opened in this view, in order. */
  private readonly idsOfReadNotices: string[] = [];

  readonly notices = new PageList<CPartInfo>({
    load: async (page) => {
      const openedNoticeCountBeforeRequest = this.idsOfReadNotices.length;
      const result = await noticeModel().getNoticeMgr().loadNotices(page);
      if (!result.bOk) return result;
      await noticeModel().getNoticeMgr().loadAuthorNames(result.value);
      // the response may still have notices as unread that were opened after the request
      for (const row of result.value)
        if (this.idsOfReadNotices.includes(row.stId, openedNoticeCountBeforeRequest))
          row.nPendingState = noticeState.read;
      return result;
    },
    id: ({ stId }) => stId,
    failed: (result) => showFailure(loadErrorTextKey, result),
  });

  /** Has an unread notice if there is one: the main list then shows a mark. `notices` may not have loaded it yet. */
  private readonly unreadNotices = new PageList<CPartInfo>({
    load: () => noticeModel().getNoticeMgr().loadUnreadNotices({ nLimit: 1 }, null, null, { bShowLoadMask: false }),
    id: ({ stId }) => stId,
    failed: () => {},
  });
  get hasUnread(): boolean {
    return this.unreadNotices.rows.length > 0;
  }

  /** Loads the view's first data: a page of notices, and one unread notice. */
  LoadFirst(): Promise<boolean> {
    void this.unreadNotices.load();
    return this.notices.load({ bShowLoadMask: false });
  }
  reload = () => this.notices.refresh();
  markAsStale(): void {
    this.notices.invalidate();
    this.unreadNotices.invalidate();
  }

  /** Opens a notice, even if the list doesn't contain it. The server marks it as read. */
  openNotice(stId: string): Promise<void> {
    return openWhenLoaded(this.loadNoticeWithAuthor(stId), ({ result, author }) => {
      if (result.bOk) this.showNotice(result.value, author);
      else showFailure(loadErrorTextKey, result);
    });
  }

  private async loadNoticeWithAuthor(stId: string) {
    const result = await noticeModel().getNoticeMgr().read(stId);
    const author = result.bOk ? await models().GetUserMgr().fetchName(result.value.nAuthor) : "";
    return { result, author };
  }

  private showNotice(notice: CInfo, author: string): void {
    const { stId } = notice;
    const isDiscussionOpen = this.state.notice?.stId === stId && this.state.tab === "thread";
    this.isThreadLoaded = false;
    Object.assign(this.state, { notice, author, tab: "text" });
    // the open notice was opened again, by its notification: stay in the discussion, where a reply may be unsent
    if (isDiscussionOpen && this.hasTabs) this.showDiscussion();
    // drafts are never unread
    if (notice.stSubmitTime !== "") this.markAsRead(stId);
  }

  markAsRead(stId: string): void {
    this.idsOfReadNotices.push(stId);
    noticeModel().getNoticeMgr().setReadState({ stId, nPendingState: noticeState.read });
    this.notices.updateRows((row) =>
      row.stId === stId ? Object.assign(row, { nPendingState: noticeState.read }) : row,
    );
    this.unreadNotices.invalidate();
  }

  get hasTabs(): boolean {
    const { notice } = this.state;
    return notice?.bEnableDiscuss === true && notice.stSubmitTime !== "";
  }

  showText(): void {
    this.state.tab = "text";
  }

  showDiscussion(): void {
    const { notice } = this.state;
    if (!notice) return;
    this.state.tab = "thread";
    if (this.isThreadLoaded) return;
    this.isThreadLoaded = true;
    const discussionApiPath = "/KVB/DAPI/GEN/IPUB/SVO/Msg/DIZ";
    const { stId: id, iDiz } = notice;
    const reloadNotice = () => noticeModel().getNoticeMgr().read(id, null, null, { bShowLoadMask: false });
    this.thread.showDiscussion(
      threadCalls({ path: discussionApiPath, key: "MsgID", query: "msg_id", id, iDiz, read: reloadNotice }),
    );
  }

  /** The author, suggested first when the user mentions somebody. */
  private suggestAuthorToMention() {
    const { nAuthor = 0 } = this.state.notice ?? {};
    const user = models().GetUserMgr().GetUserEntityById(nAuthor);
    if (!user) return [];
    const { stName, stNumber, stSp } = user;
    return [[nAuthor, nAuthor, withNumber(stName, stNumber), "", "", "", "", "", stSp, stNumber]];
  }

  closeNotice(): void {
    this.state.notice = null;
  }
}
