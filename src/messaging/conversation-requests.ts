/** Requests for the lists of conversations: recent ones, those with a history, and those of an audited user. */
import { type RetryResult, refreshWithRetry, retryUntilDone } from "../app/retry.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { bool, qword, readColumns, time, type ValuesOf } from "../core/record.ts";
import { shareInFlight, wrapPerKey } from "../core/shared-work.ts";
import type { Callback, Operation, RequestOptions } from "../model/service.ts";
import { CConJ, ConJIDIsGrpID, type ConversationId } from "./conversation.ts";
import { type ConversationListRow, makeListRow } from "./conversation-rows.ts";
import { ConversationStore, type GroupUpdate, type NewConversation } from "./conversation-store.ts";
import {
  conversationColumns,
  conversationPageColumns,
  GroupAction,
  type GroupChange,
  requestColumns,
} from "./records.ts";

const pageSize = 20;
const noRight = "err.websvo.no_right";
const existence = { bExist: bool("Exist"), stTime: time("Time") };
type ListName = "recent" | "history" | "audit";
type LoadedPage = ValuesOf<typeof conversationPageColumns>;

/** Paging state of one list. */
class Paging {
  /** Number of rows that the server has returned. */
  offset = 0;
  /** Number of rows that were added locally and don't count for the server's offset. */
  addedLocally = 0;
  hasMore = false;
  /** True if the next response replaces the list. */
  startsOver = true;
  private readonly resets = new LatestOnly();
  /** Returns false after the next `startOver`: responses to earlier requests are ignored. */
  isLatest = this.resets.start();

  startOver(): void {
    this.startsOver = true;
    this.isLatest = this.resets.start();
  }
}

export abstract class ConversationRequests extends ConversationStore {
  private readonly paging: Record<ListName, Paging> = {
    recent: new Paging(),
    history: new Paging(),
    audit: new Paging(),
  };
  private readonly lastPage: Record<ListName, readonly CConJ[]> = { recent: [], history: [], audit: [] };

  ClearSessionConJCache = (): void => this.paging.recent.startOver();

  ClearAuditConJCache = (): void => {
    this.paging.audit.startOver();
    this.lists.audit = [];
  };

  /**
   * Returns an operation that loads the next page of a list. A reload requests as many rows as are loaded, so that users who
   * have scrolled down keep them.
   */
  private ask(call: string, table: ListName): Operation<[o: RequestOptions & { nAsUID?: number }]> {
    const paging = this.paging[table];
    const { isLatest, startsOver } = paging;
    const nOffset = startsOver ? 0 : paging.offset;
    paging.startsOver = false;
    const { groupChangeCount } = this;
    const loadedCount = startsOver ? this.lists[table].length - paging.addedLocally : 0;
    const ask = this.request(call, requestColumns.conversations, (response) => {
      if (!isLatest()) return;
      const { rows, bMore: hasMore } = readColumns(conversationPageColumns, response);
      this.fill(table, rows, nOffset === 0, groupChangeCount);
      const offset = nOffset + rows.length;
      Object.assign(paging, { offset, addedLocally: this.lists[table].length - offset, hasMore });
    });
    return (o, ...rest) => ask({ nOffset, nLimit: Math.max(pageSize, loadedCount), ...o }, ...rest);
  }

  private fill(table: ListName, rows: LoadedPage["rows"], isFirstPage: boolean, changesThen: number): void {
    const current = this.lists[table];
    const page = rows.flatMap((row) => {
      const known = current.find(({ stId }) => stId === row.stConJId);
      if (table === "recent" && !known && (this.changeCountsAtRemoval.get(row.stConJId) ?? 0) > changesThen) return [];
      const conversation = this.applyServerRow(row, known, changesThen);
      // events may have been missed before this refresh, so the conversation must load its messages again
      if (isFirstPage) conversation.bNeedRetrive = true;
      return conversation;
    });
    this.lists[table] = isFirstPage
      ? this.withKeptRows(page, rows, table)
      : [...current, ...page.filter((conversation) => !current.includes(conversation))];
    this.lastPage[table] = page;
  }

  /** Returns a new first page, together with older rows that it lacks but that must stay in the list. */
  private withKeptRows(page: readonly CConJ[], rows: LoadedPage["rows"], table: ListName): readonly CConJ[] {
    if (table !== "recent") return page;
    const others = this.lists.recent.filter((conversation) => !page.includes(conversation));
    for (const conversation of others) conversation.bNeedRetrive = true;
    // true if the conversation has a message that is newer than the response
    const isNewer = ({ latestTime }: CConJ) => rows.every(({ stLast }) => latestTime > BigInt(stLast));
    const above = others.filter((conversation) => this.mustStayListed(conversation) || isNewer(conversation));
    const below = others.filter(
      (conversation) => !above.includes(conversation) && conversation.unreadCount.isOnlyKnownHere,
    );
    return [...above, ...page, ...below];
  }

  RetriveConJs: Operation<[o?: RequestOptions]> = (o = {}, ...rest) => this.ask("POST GetConJs", "recent")(o, ...rest);
  RetriveAuditUserConJs: Operation<[RequestOptions & { nAsUID: number }]> = (o, ...rest) =>
    this.ask("POST GetConJs", "audit")(o, ...rest);
  RetriveHistoryConJs: Operation<[o?: RequestOptions & { nOffset?: number }]> = (o = {}, ...rest) => {
    this.paging.history.startOver();
    return this.ask("POST GetHistoryConJs", "history")(o, ...rest);
  };

  CanLoadSessionConJ = (): boolean => this.paging.recent.hasMore;
  CanLoadAuditConJ = (): boolean => this.paging.audit.hasMore;

  private rowsOf = (table: ListName): ConversationListRow[] =>
    this.lastPage[table].map((conversation) => makeListRow(conversation, this));
  GetSessionConjsArrayListInfo = (): ConversationListRow[] => this.rowsOf("recent");
  GetHistoryConjsArrayListInfo = (): ConversationListRow[] => this.rowsOf("history");
  GetAuditUserConjsArrayListInfo = (): ConversationListRow[] => this.rowsOf("audit");
  GetConJListUserPortraitHtml = (id: ConversationId): string =>
    makeListRow(this.GetConJById(id) ?? new CConJ(id), this)[4];

  /** Also corrects the offset of the next page, because the following rows move up. */
  override RemoveTblConJById(id: ConversationId): void {
    const { recent } = this.paging;
    if (this.IsConJModelExist(id)) recent.offset = Math.max(1, recent.offset - 1);
    super.RemoveTblConJById(id);
  }

  AddHistoryConJ({ stConJId }: { stConJId: ConversationId }): void {
    const isKnown = this.lists.history.some(({ stId }) => stId === String(stConJId));
    if (!isKnown) this.lists.history = [...this.lists.history, this.GetConJById(stConJId) ?? new CConJ(stConJId)];
  }

  private readonly askExistence = this.request(
    "POST IsConJExist",
    requestColumns.existence,
    (response) => readColumns(existence, response),
    { bExist: false, stTime: "" },
  );
  /** Asks whether the user has a conversation with a person or group. The callback gets (value, bOk, …). */
  IsConJExist = (
    o: RequestOptions & { stBuddy2: ConversationId; nAsUID?: number },
    fnCb?: Callback | null,
    scope?: unknown,
  ) => this.askExistence({ ...o, stBuddy2: String(o.stBuddy2) }, fnCb, scope);

  /** Loads the unread counts of the newest conversations. Used when a message arrives in one that wasn't listed. */
  readonly RecountNewest = refreshWithRetry(() => {
    const { groupChangeCount } = this;
    const ask = this.request("POST GetConJs", requestColumns.conversations, (response) => {
      for (const row of readColumns(conversationPageColumns, response).rows) {
        const held = this.findRecent(row.stConJId);
        if (held) this.applyServerRow(row, held, groupChangeCount);
      }
    });
    return ask({ nOffset: 0, nLimit: pageSize, bShowLoadMask: false });
  });

  /** Called when the server reports that the user is no longer a member. The panel replaces this function. */
  lostGroup = (id: string): void => this.RemoveTblConJById(id);
  private readonly askGroup = this.request("POST GetGroup", { stGID: qword("GID") }, conversationColumns);

  /** Loads a group's name, members and unread count, unless its members are known. */
  async RetriveGroupConJ(wanted: { stBuddy2: ConversationId; bRetrive?: boolean }): Promise<void> {
    const stGID = String(wanted.stBuddy2);
    wanted.bRetrive = !this.findRecent(stGID)?.gnMembers.length;
    if (wanted.bRetrive) await this.refreshGroup(stGID);
  }

  /** Applies the change of a group that a system message reports. */
  changeGroup(stConJId: string, { nAction = -1, stMembers, stName: stGrpName, nLeader }: GroupChange): void {
    const { created, added, removed, left, renamed, newLeader } = GroupAction;
    const changes: Record<number, GroupUpdate> = {
      [created]: { nLeader, stGrpName, stMembers },
      [added]: { stAddMembers: stMembers },
      [removed]: { stRemoveMembers: stMembers },
      [left]: { stRemoveMembers: stMembers },
      [renamed]: { stGrpName },
      [newLeader]: { nLeader },
    };
    this.UpdateConJInfo({ stConJId, ...changes[nAction] });
    if (nAction === renamed || nAction === newLeader) void this.refreshGroup(stConJId);
  }

  /** Loads the current state of a group: after overlapping changes the order of events isn't reliable. */
  readonly refreshGroup = wrapPerKey(shareInFlight, (stGID: string) =>
    retryUntilDone(
      () => this.loadGroup(stGID),
      () => this.IsConJModelExist(stGID),
    ),
  );

  private async loadGroup(stGID: string): Promise<RetryResult> {
    const { groupChangeCount } = this;
    const response = await this.askGroup({ stGID, bShowLoadMask: false });
    const held = this.findRecent(stGID);
    if (held && !response.bOk && response.stErrId === noRight) this.lostGroup(stGID);
    if (!response.bOk || !held) return response;
    // the group has changed while the request was in flight, so the response may be outdated
    if (held.lastGroupChange > groupChangeCount) return this.loadGroup(stGID);
    this.applyServerRow(response.value, held);
    return response;
  }

  /** Adds the conversation to the recent ones if necessary, and loads the group's data. */
  ensureListed(given: NewConversation): void {
    const stBuddy2 = given.stConJId;
    if (!this.IsConJModelExist(stBuddy2)) {
      this.AddConJ(given);
      if (this.IsConJOverFlow()) this.RemoveTblConJById(this.GetFarContactConJ());
    }
    if (ConJIDIsGrpID(stBuddy2)) void this.RetriveGroupConJ({ stBuddy2 });
  }

  /** Like `ensureListed`, but doesn't bring back a group that the user has left. */
  KeepListed(id: ConversationId): void {
    if (!ConJIDIsGrpID(id) || !this.changeCountsAtRemoval.has(String(id))) this.ensureListed({ stConJId: id });
  }
}
