/** The lists of the panel: one's own conversations, and those of a user whom one may audit. */
import { shallowReactive } from "vue";
import { lpk } from "../app/lpk.ts";
import { PeopleSearch } from "../discussion/people-search.ts";
import type { Result, RequestOptions } from "../model/service.ts";
import { ConversationList } from "./conversation-list.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export class PanelLists {
  readonly state = shallowReactive({ shown: "recent" as "recent" | "audit" });
  readonly recent: ConversationList;
  readonly audit: ConversationList;
  readonly contacts: PeopleSearch;
  readonly audits: PeopleSearch;
  /** Whose conversations are audited; 0 for nobody. */
  audited = 0;
  private readonly mdl: CInstantMessageMgr;

  /** `writeTo` is what happens to somebody whom the search has found. */
  constructor(mdl: CInstantMessageMgr, writeTo: (id: string) => void) {
    this.mdl = mdl;
    this.contacts = new PeopleSearch({
      placeHolder: lpk("im.Search Contact"),
      chosen: (user) => writeTo(String(user)),
    });
    this.audits = new PeopleSearch({
      placeHolder: lpk("Search the User you want to Audit"),
      chosen: (user) => this.auditUser(user),
    });
    this.recent = new ConversationList({
      rows: () => mdl.tables.recent,
      hasMore: mdl.CanLoadSessionConJ,
      begin: mdl.ClearSessionConJCache,
      load: mdl.RetriveConJs,
    });
    const audits = {
      rows: () => mdl.tables.audit,
      hasMore: mdl.CanLoadAuditConJ,
      begin: mdl.ClearAuditConJCache,
      load: async (o: RequestOptions): Promise<Result<unknown>> =>
        // the search may be cleared while it is tried again
        this.audited === 0 ? { bOk: true, value: null } : mdl.RetriveAuditUserConJs({ ...o, nAsUID: this.audited }),
    };
    // without a user there is nothing to wait for
    this.audit = new ConversationList(audits, true);
  }

  private auditUser(user: number): void {
    this.audited = user;
    void this.audit.load();
  }

  clearAudit(): void {
    this.audited = 0;
    this.audits.clear();
    this.mdl.ClearAuditConJCache();
  }

  refresh(): Promise<boolean> {
    this.state.shown = "recent";
    return this.recent.refresh();
  }
}
