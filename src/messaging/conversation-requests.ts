/** Requests for the lists of conversations: recent ones, those with a history, and those of an audited user. */

import { type RetryResult, refreshWithRetry, retryUntilDone } from "../app/retry.ts";
import { addAliases } from "../core/aliases.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { bool, qword, readColumns, time, type ValuesOf } from "../core/record.ts";
import { shareInFlight, shareWorkPerKey } from "../core/shared-work.ts";
import type { Callback, Operation, RequestOptions } from "../model/service.ts";
import { CConJ, type ConversationId, isGroupId } from "./conversation.ts";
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
const noRightErrorId = "err.websvo.no_right";
const conversationExistenceColumns = { bExist: bool("Exist"), stTime: time("Time") };
type ConversationListName = "recent" | "history" | "audit";
type ConversationPageResponse = ValuesOf<typeof conversationPageColumns>;

/** Paging state of one list. */
class ListPaging {
  /** Number of rows that the server has returned. */
  nextOffset = 0;
  /** Number of rows that were added locally and don't count for the server's offset. */
  locallyAddedRowCount = 0;
  hasMorePages = false;
  /** True if the next response replaces the list. */
  shouldLoadFirstPage = true;
  private readonly restartTracker = new LatestOnly();
  /** Returns false after the next `restartFromFirstPage`: responses to earlier requests are ignored. */
  mayApplyResponse = this.restartTracker.start();

  restartFromFirstPage(): void {
    this.shouldLoadFirstPage = true;
    this.mayApplyResponse = this.restartTracker.start();
  }
}

export abstract class ConversationRequests extends ConversationStore {
  private readonly pagingByList: Record<ConversationListName, ListPaging> = {
    recent: new ListPaging(),
    history: new ListPaging(),
    audit: new ListPaging(),
  };
  private readonly lastLoadedPages: Record<ConversationListName, readonly CConJ[]> = {
    recent: [],
    history: [],
    audit: [],
  };

  /** Starts again with the first page. The rows stay until the next response. */
  invalidateRecentConversations = (): void => this.pagingByList.recent.restartFromFirstPage();

  clearAuditedConversations = (): void => {
    this.pagingByList.audit.restartFromFirstPage();
    this.lists.audit = [];
  };

  /**
   * Returns an operation that loads the next page of a list. A reload requests as many rows as are loaded, so that users who
   * have scrolled down keep them.
   */
  private makeListRequest(
    call: string,
    listName: ConversationListName,
  ): Operation<[options: RequestOptions & { nAsUID?: number }]> {
    const listPaging = this.pagingByList[listName];
    const { mayApplyResponse, shouldLoadFirstPage } = listPaging;
    const nOffset = shouldLoadFirstPage ? 0 : listPaging.nextOffset;
    listPaging.shouldLoadFirstPage = false;
    const { groupChangeCount } = this;
    const loadedConversationCount = shouldLoadFirstPage
      ? this.lists[listName].length - listPaging.locallyAddedRowCount
      : 0;
    const requestPage = this.defineRequest(call, requestColumns.conversations, (response) => {
      if (!mayApplyResponse()) return;
      const { rows, bMore: hasMore } = readColumns(conversationPageColumns, response);
      this.applyConversationPage(listName, rows, nOffset === 0, groupChangeCount);
      listPaging.hasMorePages = hasMore;
      listPaging.nextOffset = nOffset + rows.length;
      listPaging.locallyAddedRowCount = this.lists[listName].length - listPaging.nextOffset;
    });
    return (options, ...rest) =>
      requestPage({ nOffset, nLimit: Math.max(pageSize, loadedConversationCount), ...options }, ...rest);
  }

  private applyConversationPage(
    listName: ConversationListName,
    rows: ConversationPageResponse["rows"],
    isFirstPage: boolean,
    changeCountAtRequest: number,
  ): void {
    const currentConversations = this.lists[listName];
    const conversationsOnPage = rows.flatMap((row) => {
      const knownConversation = currentConversations.find(({ stId }) => stId === row.stConJId);
      const isRemovedSince = (this.groupChangeCountByRemovedId.get(row.stConJId) ?? 0) > changeCountAtRequest;
      if (listName === "recent" && !knownConversation && isRemovedSince) return [];
      const conversation = this.applyServerRow(row, knownConversation, changeCountAtRequest);
      // events may have been missed before this refresh, so the conversation must load its messages again
      if (isFirstPage) conversation.bNeedRetrive = true;
      return conversation;
    });
    this.lists[listName] = isFirstPage
      ? this.mergeFirstPageIntoList(conversationsOnPage, rows, listName)
      : [
          ...currentConversations,
          ...conversationsOnPage.filter((conversation) => !currentConversations.includes(conversation)),
        ];
    this.lastLoadedPages[listName] = conversationsOnPage;
  }

  /** Returns a new first page, together with older rows that it lacks but that must stay in the list. */
  private mergeFirstPageIntoList(
    conversationsOnPage: readonly CConJ[],
    rows: ConversationPageResponse["rows"],
    listName: ConversationListName,
  ): readonly CConJ[] {
    if (listName !== "recent") return conversationsOnPage;
    const otherConversations = this.lists.recent.filter((conversation) => !conversationsOnPage.includes(conversation));
    for (const conversation of otherConversations) conversation.bNeedRetrive = true;
    // true if the conversation has a message that is newer than the response
    const isNewerThanPage = ({ latestTime }: CConJ) => rows.every(({ stLast }) => latestTime > BigInt(stLast));
    const conversationsAbove = otherConversations.filter(
      (conversation) => this.mustStayListed(conversation) || isNewerThanPage(conversation),
    );
    const conversationsBelow = otherConversations.filter(
      (conversation) => !conversationsAbove.includes(conversation) && conversation.unreadCount.isOnlyKnownHere,
    );
    return [...conversationsAbove, ...conversationsOnPage, ...conversationsBelow];
  }

  loadRecentConversations: Operation<[options?: RequestOptions]> = (options = {}, ...rest) =>
    this.makeListRequest("POST GetConJs", "recent")(options, ...rest);
  loadAuditedConversations: Operation<[RequestOptions & { nAsUID: number }]> = (options, ...rest) =>
    this.makeListRequest("POST GetConJs", "audit")(options, ...rest);
  loadHistoryConversations: Operation<[options?: RequestOptions & { nOffset?: number }]> = (options = {}, ...rest) => {
    this.pagingByList.history.restartFromFirstPage();
    return this.makeListRequest("POST GetHistoryConJs", "history")(options, ...rest);
  };

  hasMorePagesOfRecentConversations = (): boolean => this.pagingByList.recent.hasMorePages;
  hasMorePagesOfAuditedConversations = (): boolean => this.pagingByList.audit.hasMorePages;

  private makeListRows = (listName: ConversationListName): ConversationListRow[] =>
    this.lastLoadedPages[listName].map((conversation) => makeListRow(conversation, this));
  /** Returns the recent conversations as rows. */
  GetSessionConjsArrayListInfo = (): ConversationListRow[] => this.makeListRows("recent");
  /** Returns the conversations with a history as rows. */
  GetHistoryConjsArrayListInfo = (): ConversationListRow[] => this.makeListRows("history");
  /** Returns the conversations of the audited user as rows. */
  GetAuditUserConjsArrayListInfo = (): ConversationListRow[] => this.makeListRows("audit");
  GetConJListUserPortraitHtml = (id: ConversationId): string =>
    makeListRow(this.GetConJById(id) ?? new CConJ(id), this)[4];

  /** Also corrects the offset of the next page, because the following rows move up. */
  override removeRecentConversation(id: ConversationId): void {
    const { recent } = this.pagingByList;
    if (this.isRecentConversation(id)) recent.nextOffset = Math.max(1, recent.nextOffset - 1);
    super.removeRecentConversation(id);
  }

  AddHistoryConJ({ stConJId }: { stConJId: ConversationId }): void {
    const isListed = this.lists.history.some(({ stId }) => stId === String(stConJId));
    if (!isListed) this.lists.history = [...this.lists.history, this.GetConJById(stConJId) ?? new CConJ(stConJId)];
  }

  private readonly requestConversationExistence = this.defineRequest(
    "POST IsConJExist",
    requestColumns.existence,
    (response) => readColumns(conversationExistenceColumns, response),
    { bExist: false, stTime: "" },
  );
  /** Asks whether the user has a conversation with a person or group. The callback gets (value, bOk, …). */
  IsConJExist = (
    options: RequestOptions & { stBuddy2: ConversationId; nAsUID?: number },
    fnCb?: Callback | null,
    scope?: unknown,
  ) => this.requestConversationExistence({ ...options, stBuddy2: String(options.stBuddy2) }, fnCb, scope);

  /** Loads the unread counts of the newest conversations. Used when a message arrives in one that wasn't listed. */
  readonly refreshNewestUnreadCounts = refreshWithRetry(() => {
    const { groupChangeCount } = this;
    const requestNewestPage = this.defineRequest("POST GetConJs", requestColumns.conversations, (response) => {
      for (const row of readColumns(conversationPageColumns, response).rows) {
        const listedConversation = this.findRecentConversation(row.stConJId);
        if (listedConversation) this.applyServerRow(row, listedConversation, groupChangeCount);
      }
    });
    return requestNewestPage({ nOffset: 0, nLimit: pageSize, bShowLoadMask: false });
  });

  /** Called when the server reports that the user is no longer a member. The panel replaces this function. */
  onRemovedFromGroup = (id: string): void => this.removeRecentConversation(id);
  private readonly requestGroup = this.defineRequest("POST GetGroup", { stGID: qword("GID") }, conversationColumns);

  /** Loads a group's name, members and unread count, unless its members are known. */
  async refreshGroupIfMembersMissing(group: { stBuddy2: ConversationId; bRetrive?: boolean }): Promise<void> {
    const groupId = String(group.stBuddy2);
    group.bRetrive = !this.findRecentConversation(groupId)?.gnMembers.length;
    if (group.bRetrive) await this.refreshGroup(groupId);
  }

  /** Applies the change of a group that a system message reports. */
  applyGroupChange(groupId: string, { nAction = -1, stMembers, stName: stGrpName, nLeader }: GroupChange): void {
    const { created, added, removed, left, renamed, newLeader } = GroupAction;
    const groupUpdatesByAction: Record<number, GroupUpdate> = {
      [created]: { nLeader, stGrpName, stMembers },
      [added]: { stAddMembers: stMembers },
      [removed]: { stRemoveMembers: stMembers },
      [left]: { stRemoveMembers: stMembers },
      [renamed]: { stGrpName },
      [newLeader]: { nLeader },
    };
    this.UpdateConJInfo({ stConJId: groupId, ...groupUpdatesByAction[nAction] });
    if (nAction === renamed || nAction === newLeader) void this.refreshGroup(groupId);
  }

  /** Loads the current state of a group: after overlapping changes the order of events isn't reliable. */
  readonly refreshGroup = shareWorkPerKey(shareInFlight, (groupId: string) =>
    retryUntilDone(
      () => this.loadGroup(groupId),
      () => this.isRecentConversation(groupId),
    ),
  );

  private async loadGroup(groupId: string): Promise<RetryResult> {
    const { groupChangeCount } = this;
    const response = await this.requestGroup({ stGID: groupId, bShowLoadMask: false });
    const group = this.findRecentConversation(groupId);
    if (group && !response.bOk && response.stErrId === noRightErrorId) this.onRemovedFromGroup(groupId);
    if (!response.bOk || !group) return response;
    // the group has changed while the request was in flight, so the response may be outdated
    if (group.lastGroupChangeNumber > groupChangeCount) return this.loadGroup(groupId);
    this.applyServerRow(response.value, group);
    return response;
  }

  /** Adds the conversation to the recent ones if necessary, and loads the group's data. */
  ensureListed(conversation: NewConversation): void {
    const conversationId = conversation.stConJId;
    if (!this.isRecentConversation(conversationId)) {
      this.AddConJ(conversation);
      if (this.hasTooManyConversations()) this.removeRecentConversation(this.findLeastRecentConversationId());
    }
    if (isGroupId(conversationId)) void this.refreshGroupIfMembersMissing({ stBuddy2: conversationId });
  }

  /** Like `ensureListed`, but doesn't bring back a group that the user has left. */
  ensureListedUnlessLeft(id: ConversationId): void {
    if (!isGroupId(id) || !this.groupChangeCountByRemovedId.has(String(id))) this.ensureListed({ stConJId: id });
  }
}

addAliases(ConversationRequests, {
  ClearSessionConJCache: "invalidateRecentConversations",
  ClearAuditConJCache: "clearAuditedConversations",
  RetriveConJs: "loadRecentConversations",
  RetriveAuditUserConJs: "loadAuditedConversations",
  RetriveHistoryConJs: "loadHistoryConversations",
  CanLoadSessionConJ: "hasMorePagesOfRecentConversations",
  CanLoadAuditConJ: "hasMorePagesOfAuditedConversations",
  RetriveGroupConJ: "refreshGroupIfMembersMissing",
});
