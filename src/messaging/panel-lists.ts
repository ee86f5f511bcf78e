/** The panel's lists: the user's own conversations and those of an audited user. */
import { shallowReactive } from "vue";
import { lpk } from "../app/lpk.ts";
import type { RequestOptions, Result } from "../model/service.ts";
import { PeopleSearch } from "../ui/people-search.ts";
import { ConversationList } from "./conversation-list.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export class PanelLists {
  readonly state = shallowReactive({ tab: "recent" as "recent" | "audit" });
  readonly recentConversationList: ConversationList;
  readonly auditedConversationList: ConversationList;
  readonly contactSearch: PeopleSearch;
  readonly auditedUserSearch: PeopleSearch;
  /** Id of the audited user, or 0. */
  auditedUserId = 0;
  private readonly messageMgr: CInstantMessageMgr;

  /** @param openConversationWith opens the conversation with a user found by the search */
  constructor(messageMgr: CInstantMessageMgr, openConversationWith: (id: string) => void) {
    this.messageMgr = messageMgr;
    this.contactSearch = new PeopleSearch({
      placeHolder: lpk("im.Search Contact"),
      chosen: (userId) => openConversationWith(String(userId)),
    });
    this.auditedUserSearch = new PeopleSearch({
      placeHolder: lpk("Search the User you want to Audit"),
      chosen: (userId) => this.loadConversationsOfUser(userId),
    });
    this.recentConversationList = new ConversationList({
      rows: () => messageMgr.lists.recent,
      hasMore: messageMgr.hasMorePagesOfRecentConversations,
      startOver: messageMgr.invalidateRecentConversations,
      load: messageMgr.loadRecentConversations,
    });
    const auditedConversationSource = {
      rows: () => messageMgr.lists.audit,
      hasMore: messageMgr.hasMorePagesOfAuditedConversations,
      startOver: messageMgr.clearAuditedConversations,
      load: async (options: RequestOptions): Promise<Result<unknown>> =>
        // 0 if the user has cleared the search while a retry was pending: there is nothing to load
        this.auditedUserId === 0
          ? { bOk: true, value: null }
          : messageMgr.loadAuditedConversations({ ...options, nAsUID: this.auditedUserId }),
    };
    // the list starts empty and ready, because no user is selected yet
    this.auditedConversationList = new ConversationList(auditedConversationSource, true);
  }

  private loadConversationsOfUser(userId: number): void {
    this.auditedUserId = userId;
    void this.auditedConversationList.load();
  }

  clearAuditedUser(): void {
    this.auditedUserId = 0;
    this.auditedUserSearch.clearSearch();
    this.messageMgr.clearAuditedConversations();
  }

  showAndRefreshRecentList(): Promise<boolean> {
    this.state.tab = "recent";
    return this.recentConversationList.refresh();
  }
}
