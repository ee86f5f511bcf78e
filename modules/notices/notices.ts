import { lpk, lpkList, models, type Operation, PagedService, type RequestValues } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  BITS_WRITE,
  type CConfig,
  dword,
  type Id,
  qword,
  sentIfGiven,
  withDefault,
} from "#records";
import { CInfo, CPartInfo, draftColumns } from "./records.ts";
import { noticeState } from "./states.ts";

const noticeUpdateColumns = { stId: qword("ID"), ...draftColumns };

type NoticeGridRow = [
  id: string,
  changed: string,
  author: number,
  published: string,
  title: string,
  state: number,
  authorName: string,
];

/** Company notices. Keeps the page that was loaded last, and the notice that was opened last. */
export class CInfoPubMgr extends PagedService<CPartInfo, CInfo> {
  apiPath = "GEN/IPUB/SVO/Msg";
  rowClass = CPartInfo;
  recordClass = CInfo;
  private isFirstPageFullyLoaded = true;

  loadNotices = this.defineListRequest({ nPendingState: sentIfGiven(dword("PendingState")) });
  /** Returns unread notices without storing them as the latest page. */
  loadUnreadNotices = this.defineListRequest(
    { nPendingState: withDefault(dword("PendingState"), noticeState.unread) },
    { take: () => {} },
  );
  AdvQuery = this.query();

  // ---- writing ----

  Create: Operation<[notice: RequestValues<typeof draftColumns>]> = this.currentRecord.updateWith((update) =>
    this.defineRequest("POST Create", draftColumns, (response) =>
      update((notice) => {
        notice.stId = response.ReadQWord("", "ID");
      }),
    ),
  );
  SaveDraft = this.defineRequest("POST SaveDraft", noticeUpdateColumns);
  /** Publishes a notice. */
  Submit = this.defineRequest("POST Submit", noticeUpdateColumns);
  /** Closes the notice's discussion. */
  CloseDiz = this.defineRequest("POST DIZ/Close", qword("ID"));
  /** Marks a notice as unread for everybody. */
  ResetPendingStatus = this.defineRequest("DELETE ResetPendingStatus", qword("ID"));
  DelAtt = this.defineRequest("DELETE ATT/RemoveFrom", { nAttID: qword("AttID"), MsgID: qword("MsgID") });

  // ---- the latest page ----

  /** The latest page without the holes that removed rows leave. */
  private get rows(): CPartInfo[] {
    return this.page.filter((row) => row);
  }

  private readonly toGridRow = (row: CPartInfo): NoticeGridRow => {
    const { stId, stTimestamp, nAuthor, stSubmitTime, stTitle, nPendingState } = row;
    const authorName = models().GetUserMgr().GetUserNameById(nAuthor);
    return [stId, stTimestamp, nAuthor, stSubmitTime, stTitle, nPendingState, authorName];
  };
  listGridRows = (): NoticeGridRow[] => this.rows.map(this.toGridRow);

  /** Passes the latest page to the callback as soon as the authors' names have loaded. */
  async GetMobileListInfo({ fnCb }: { fnCb(rows: NoticeGridRow[]): void }): Promise<void> {
    const noticeRows = this.rows;
    if (noticeRows.length > 0) await this.loadAuthorNames(noticeRows);
    fnCb(noticeRows.map(this.toGridRow));
  }

  async loadAuthorNames(page: readonly CPartInfo[]): Promise<void> {
    const authorIds = new Set(page.map(({ nAuthor }) => nAuthor));
    await Promise.all([...authorIds].map((id) => models().GetUserMgr().fetchName(id)));
  }

  GetWaitReadMsgCount = (): number => this.rows.filter((row) => row.nPendingState === noticeState.unread).length;

  setReadState({ stId = "", nPendingState = noticeState.none as number } = {}): void {
    if (stId === "") return;
    for (const row of this.rows.filter((one) => one.stId === stId)) row.nPendingState = nPendingState;
  }

  UpdateMsgState(stId: string, nPendingState: number): void {
    const row = this.find(stId);
    if (row) row.nPendingState = nPendingState;
  }

  /** Removes a row, but leaves a hole in the page, so that the other rows keep their positions. */
  RemoveCConfigById(position: number): void {
    delete this.page[position];
  }

  override find = (id: Id): CPartInfo | null => this.rows.find((row) => row.stId === String(id)) ?? null;

  /** Returns the states of notices as choices. */
  GetInfoStatus({ bAddAny = false } = {}): [state: number, title: string][] {
    const stateTitles = lpkList("gen_ipub.set.status_list", 3);
    return bAddAny ? [...stateTitles, [noticeState.none, lpk("<Any>")]] : stateTitles;
  }

  // ---- updates of the first page by the server's events ----

  private get pageSize(): number {
    return models().getUserSettingsMgr().GetDefaultItemsPerPage();
  }

  /** True if all rows of the first page have been loaded. */
  IsPageCacheValid = (): boolean => this.isFirstPageFullyLoaded;
  SetPageCacheValid(isFullyLoaded: boolean): void {
    this.isFirstPageFullyLoaded = isFullyLoaded;
  }

  /** Updates a notice, or adds it at the top. */
  AddMsg(tree: CConfig): void {
    const knownNotice = this.find(tree.ReadQWord("", "ID"));
    if (knownNotice) {
      knownNotice.Import(0, tree);
      return;
    }
    this.page.unshift(new CPartInfo(0, tree));
    if (this.page.length === this.pageSize) this.isFirstPageFullyLoaded = true;
  }

  RemoveMsgById(stId: string): void {
    const row = this.find(stId);
    if (!row) return;
    this.page.splice(this.page.indexOf(row), 1);
    if (this.page.length === this.pageSize - 1) this.isFirstPageFullyLoaded = false;
  }

  /** Returns the first page as rows for a grid. */
  GetCacheInfo = (): NoticeGridRow[] => this.listGridRows().slice(0, this.pageSize);

  MsgCanManage = () => this.HasPermission("#gen.ipub.msg.", BIT_MANAGE);
  MsgCanWrite = () => this.HasPermission("#gen.ipub.msg.", BITS_WRITE);
  InfoCanQuery = () => this.HasPermission("#gen.ipub.msg.query.", BITS_READ);
}

addAliases(CInfoPubMgr, {
  RemoveById: "remove",
  GetCurInfo: "getCurrent",
  AddOrUpdateCConfig: "updateListRow",
  RetriveList: "loadNotices",
  GetListInfo: "listGridRows",
  UpdatePendingState: "setReadState",
});
