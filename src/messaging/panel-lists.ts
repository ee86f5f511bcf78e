/** The lists of the panel: one's own conversations, and those of a user whom one may audit. */
import { shallowReactive } from "vue";
import type { Answer } from "../model/service.ts";
import { auditSearch, contactSearch } from "./contact-search.ts";
import { ConversationList } from "./conversation-list.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export class PanelLists {
  readonly state = shallowReactive({ shown: "recent" as "recent" | "audit" });
  readonly recent: ConversationList;
  readonly audit: ConversationList;
  readonly contacts;
  readonly audits = auditSearch((user) => this.auditUser(user));
  /** Whose conversations are audited; 0 for nobody. */
  audited = 0;
  private readonly mdl: CInstantMessageMgr;

  /** `writeTo` is what happens to somebody whom the search has found. */
  constructor(mdl: CInstantMessageMgr, writeTo: (id: string) => void) {
    this.mdl = mdl;
    this.contacts = contactSearch((user) => writeTo(String(user)));
    this.recent = new ConversationList({
      rows: () => mdl.tables.recent,
      hasMore: mdl.CanLoadSessionConJ,
      load: ({ isAnew, bShowLoadMask }) => {
        if (isAnew) mdl.ClearSessionConJCache();
        return mdl.RetriveConJs({ bShowLoadMask });
      },
    });
    const audits = {
      rows: () => mdl.tables.audit,
      hasMore: mdl.CanLoadAuditConJ,
      load: async ({ isAnew = false, bShowLoadMask = true }): Promise<Answer<unknown>> => {
        // the search was cleared while it was tried again
        if (this.audited === 0) return { bOk: true, value: null };
        if (isAnew) mdl.ClearAuditConJCache();
        return mdl.RetriveAuditUserConJs({ nAsUID: this.audited, bShowLoadMask });
      },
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
