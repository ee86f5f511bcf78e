import { type Args, lpk, lpkList, models, type Operation, PagedService } from "#client";
import { BIT_MANAGE, BITS_READ, BITS_WRITE, type CConfig, dword, sentIfGiven, type Id, withDefault, qword } from "#records";
import { CInfo, CPartInfo, written } from "./records.ts";
import { noticeState } from "./states.ts";

const changed = { stId: qword("ID"), ...written };

type ShownRow = [
  id: string,
  changed: string,
  author: number,
  published: string,
  title: string,
  state: number,
  authorName: string,
];

/** What the company tells its people. The manager keeps the last page and the notice that was opened last. */
export class CInfoPubMgr extends PagedService<CPartInfo, CInfo> {
  path = "GEN/IPUB/SVO/Msg";
  row = CPartInfo;
  record = CInfo;
  private isFirstPage = true;

  RetriveList = this.list({ nPendingState: sentIfGiven(dword("PendingState")) });
  /** Beside the page, which stays. */
  FindUnread = this.list({ nPendingState: withDefault(dword("PendingState"), noticeState.unread) }, { take: () => {} });
  AdvQuery = this.query();

  // ---- writing ----

  Create: Operation<[notice: Args<typeof written>]> = this.own.updateWith((tell) =>
    this.request("POST Create", written, (answer) =>
      tell((notice) => {
        notice.stId = answer.ReadQWord("", "ID");
      }),
    ),
  );
  SaveDraft = this.request("POST SaveDraft", changed);
  Submit = this.request("POST Submit", changed);
  RemoveById = this.remove;
  CloseDiz = this.request("POST DIZ/Close", qword("ID"));
  ResetPendingStatus = this.request("DELETE ResetPendingStatus", qword("ID"));
  DelAtt = this.request("DELETE ATT/RemoveFrom", { nAttID: qword("AttID"), MsgID: qword("MsgID") });

  // ---- the page ----

  /** Without the places that were emptied. */
  private get rows(): CPartInfo[] {
    return this.page.filter((row) => row);
  }

  private readonly shown = (row: CPartInfo): ShownRow => {
    const { stId, stTimestamp, nAuthor, stSubmitTime, stTitle, nPendingState } = row;
    const author = models().GetUserMgr().GetUserNameById(nAuthor);
    return [stId, stTimestamp, nAuthor, stSubmitTime, stTitle, nPendingState, author];
  };
  GetListInfo = (): ShownRow[] => this.rows.map(this.shown);

  /** With the names of authors whom the client doesn't know yet. */
  async GetMobileListInfo({ fnCb }: { fnCb(rows: ShownRow[]): void }): Promise<void> {
    const page = this.rows;
    if (page.length > 0) await this.loadAuthors(page);
    fnCb(page.map(this.shown));
  }

  async loadAuthors(page: readonly CPartInfo[]): Promise<void> {
    const authors = new Set(page.map(({ nAuthor }) => nAuthor));
    await Promise.all([...authors].map((id) => models().GetUserMgr().fetchName(id)));
  }

  GetWaitReadMsgCount = (): number => this.rows.filter((row) => row.nPendingState === noticeState.unread).length;

  UpdatePendingState({ stId = "", nPendingState = noticeState.none as number } = {}): void {
    if (stId === "") return;
    for (const row of this.rows.filter((one) => one.stId === stId)) row.nPendingState = nPendingState;
  }

  UpdateMsgState(stId: string, nPendingState: number): void {
    const row = this.find(stId);
    if (row) row.nPendingState = nPendingState;
  }

  GetCurInfo = (bNew?: boolean) => this.current(bNew);
  AddOrUpdateCConfig = () => this.updateListRow();

  /** Its place stays empty: the others keep theirs. */
  RemoveCConfigById(position: number): void {
    delete this.page[position];
  }

  protected override find(id: Id): CPartInfo | null {
    return this.rows.find((row) => row.stId === String(id)) ?? null;
  }

  GetInfoStatus({ bAddAny = false } = {}): [state: number, title: string][] {
    const states = lpkList("gen_ipub.set.status_list", 3);
    return bAddAny ? [...states, [noticeState.none, lpk("<Any>")]] : states;
  }

  // ---- the first page, kept as the server's own by what it pushes ----

  private get pageSize(): number {
    return models().GetBrowserMgr().GetDefaultItemsPerPage();
  }

  IsPageCacheValid = (): boolean => this.isFirstPage;
  SetPageCacheValid(bValid: boolean): void {
    this.isFirstPage = bValid;
  }

  AddMsg(tree: CConfig): void {
    const known = this.find(tree.ReadQWord("", "ID"));
    if (known) {
      known.Import(0, tree);
      return;
    }
    this.page.unshift(new CPartInfo(0, tree));
    if (this.page.length === this.pageSize) this.isFirstPage = true;
  }

  RemoveMsgById(stId: string): void {
    const row = this.find(stId);
    if (!row) return;
    this.page.splice(this.page.indexOf(row), 1);
    if (this.page.length === this.pageSize - 1) this.isFirstPage = false;
  }

  GetCacheInfo = (): ShownRow[] => this.GetListInfo().slice(0, this.pageSize);

  MsgCanManage = () => this.HasPermission("#gen.ipub.msg.", BIT_MANAGE);
  MsgCanWrite = () => this.HasPermission("#gen.ipub.msg.", BITS_WRITE);
  InfoCanQuery = () => this.HasPermission("#gen.ipub.msg.query.", BITS_READ);
}
