/** The requests for lists of conversations: recent ones, those of the history, and another user's. */
import { retryUntilDone, refreshWithRetry, type Tried } from "../app/retry.ts";
import { bool, type Fields, qword, readColumns, time } from "../core/record.ts";
import { perKey, shareInFlight } from "../core/shared-work.ts";
import { LatestOnly } from "../core/latest-only.ts";
import type { Callback, Operation, RequestOptions } from "../model/service.ts";
import { CConJ, ConJIDIsGrpID, type ConJId } from "./conversation.ts";
import { type ConJListRow, listRow } from "./conversation-rows.ts";
import { ConversationStore, type GroupInfo, type NewConJ } from "./conversation-store.ts";
import { asked, conversationColumns, conversationPage, GroupAction, type GroupChange } from "./records.ts";

const pageSize = 20;
const noRight = "err.websvo.no_right";
const existence = { bExist: bool("Exist"), stTime: time("Time") };
type Table = "recent" | "history" | "audit";
type Page = Fields<typeof conversationPage>;

/** How many rows the server has given, and whether there are more. */
class Paging {
  offset = 0;
  /** So many rows are there that it has not given. */
  own = 0;
  hasMore = false;
  /** The next page takes the place of what is held, when it has come. */
  isAnew = true;
  private readonly beginnings = new LatestOnly();
  /** What was asked before the last new beginning comes too late. */
  isCurrent = this.beginnings.start();

  begin(): void {
    this.isAnew = true;
    this.isCurrent = this.beginnings.start();
  }
}

export abstract class ConversationLists extends ConversationStore {
  private readonly paging: Record<Table, Paging> = { recent: new Paging(), history: new Paging(), audit: new Paging() };
  private readonly lastPage: Record<Table, readonly CConJ[]> = { recent: [], history: [], audit: [] };

  ClearSessionConJCache = (): void => this.paging.recent.begin();

  ClearAuditConJCache = (): void => {
    this.paging.audit.begin();
    this.tables.audit = [];
  };

  /** Anew come as many rows as there were: who reads further down keeps them. */
  private ask(call: string, table: Table): Operation<[o: RequestOptions & { nAsUID?: number }]> {
    const paging = this.paging[table];
    const { isCurrent, isAnew } = paging;
    const nOffset = isAnew ? 0 : paging.offset;
    paging.isAnew = false;
    const { groupChanges } = this;
    const held = isAnew ? this.tables[table].length - paging.own : 0;
    const ask = this.request(call, asked.conversations, (answer) => {
      if (!isCurrent()) return;
      const { rows, bMore: hasMore } = readColumns(conversationPage, answer);
      this.fill(table, rows, nOffset === 0, groupChanges);
      const offset = nOffset + rows.length;
      Object.assign(paging, { offset, own: this.tables[table].length - offset, hasMore });
    });
    return (o, ...rest) => ask({ nOffset, nLimit: Math.max(pageSize, held), ...o }, ...rest);
  }

  private fill(table: Table, rows: Page["rows"], isAnew: boolean, changesThen: number): void {
    const held = this.tables[table];
    const page = rows.flatMap((row) => {
      const known = held.find(({ stId }) => stId === row.stConJId);
      if (table === "recent" && !known && (this.gone.get(row.stConJId) ?? 0) > changesThen) return [];
      const conj = this.take(row, known, changesThen);
      // messages may have been missed
      if (isAnew) conj.bNeedRetrive = true;
      return conj;
    });
    this.tables[table] = isAnew
      ? this.around(page, rows, table)
      : [...held, ...page.filter((conj) => !held.includes(conj))];
    this.lastPage[table] = page;
  }

  /** A new first page, and what must not go although it is not there. */
  private around(page: readonly CConJ[], rows: Page["rows"], table: Table): readonly CConJ[] {
    if (table !== "recent") return page;
    const others = this.tables.recent.filter((conj) => !page.includes(conj));
    for (const conj of others) conj.bNeedRetrive = true;
    // somebody has written there since the server made the page
    const isNewer = ({ latest }: CConJ) => rows.every(({ stLast }) => latest > BigInt(stLast));
    const above = others.filter((conj) => this.mustStay(conj) || isNewer(conj));
    const below = others.filter((conj) => !above.includes(conj) && conj.unread.isHeld);
    return [...above, ...page, ...below];
  }

  RetriveConJs: Operation<[o?: RequestOptions]> = (o = {}, ...rest) => this.ask("POST GetConJs", "recent")(o, ...rest);
  RetriveAuditUserConJs: Operation<[RequestOptions & { nAsUID: number }]> = (o, ...rest) =>
    this.ask("POST GetConJs", "audit")(o, ...rest);
  RetriveHistoryConJs: Operation<[o?: RequestOptions & { nOffset?: number }]> = (o = {}, ...rest) => {
    this.paging.history.begin();
    return this.ask("POST GetHistoryConJs", "history")(o, ...rest);
  };

  CanLoadSessionConJ = (): boolean => this.paging.recent.hasMore;
  CanLoadAuditConJ = (): boolean => this.paging.audit.hasMore;

  private rowsOf = (table: Table): ConJListRow[] => this.lastPage[table].map((conj) => listRow(conj, this));
  GetSessionConjsArrayListInfo = (): ConJListRow[] => this.rowsOf("recent");
  GetHistoryConjsArrayListInfo = (): ConJListRow[] => this.rowsOf("history");
  GetAuditUserConjsArrayListInfo = (): ConJListRow[] => this.rowsOf("audit");
  GetConJListUserPortraitHtml = (id: ConJId): string => listRow(this.GetConJById(id) ?? new CConJ(id), this)[4];

  /** A row that has gone moves those behind it up, and the next page with them. */
  override RemoveTblConJById(id: ConJId): void {
    const { recent } = this.paging;
    if (this.IsConJModelExist(id)) recent.offset = Math.max(1, recent.offset - 1);
    super.RemoveTblConJById(id);
  }

  AddHistoryConJ({ stConJId }: { stConJId: ConJId }): void {
    const isKnown = this.tables.history.some(({ stId }) => stId === String(stConJId));
    if (!isKnown) this.tables.history = [...this.tables.history, this.GetConJById(stConJId) ?? new CConJ(stConJId)];
  }

  private readonly askExistence = this.request(
    "POST IsConJExist",
    asked.existence,
    (answer) => readColumns(existence, answer),
    { bExist: false, stTime: "" },
  );
  /** The callback gets what was found first. */
  IsConJExist = (o: RequestOptions & { stBuddy2: ConJId; nAsUID?: number }, fnCb?: Callback | null, scope?: unknown) =>
    this.askExistence({ ...o, stBuddy2: String(o.stBuddy2) }, fnCb, scope);

  /** Somebody has written whose conversation was not listed yet: only the server knows what else is unread there. */
  readonly RecountNewest = refreshWithRetry(() => {
    const { groupChanges } = this;
    const ask = this.request("POST GetConJs", asked.conversations, (answer) => {
      for (const row of readColumns(conversationPage, answer).rows) {
        const held = this.recent(row.stConJId);
        if (held) this.take(row, held, groupChanges);
      }
    });
    return ask({ nOffset: 0, nLimit: pageSize, bShowLoadMask: false });
  });

  /** The user was taken out of it while this client didn't run, or didn't hear of it. */
  lostGroup = (id: string): void => this.RemoveTblConJById(id);
  private readonly askGroup = this.request("POST GetGroup", { stGID: qword("GID") }, conversationColumns);

  /** Of a group whose people nobody here knows yet: its name, its members and what is unread. */
  async RetriveGroupConJ(wanted: { stBuddy2: ConJId; bRetrive?: boolean }): Promise<void> {
    const stGID = String(wanted.stBuddy2);
    wanted.bRetrive = !this.recent(stGID)?.gnMembers.length;
    if (wanted.bRetrive) await this.readGroup(stGID);
  }

  /** As a line about the group tells it. */
  changeGroup(stConJId: string, { nAction = -1, stMembers, stName: stGrpName, nLeader }: GroupChange): void {
    const { created, added, removed, left, renamed, newLeader } = GroupAction;
    const changes: Record<number, GroupInfo> = {
      [created]: { nLeader, stGrpName, stMembers },
      [added]: { stAddMembers: stMembers },
      [removed]: { stRemoveMembers: stMembers },
      [left]: { stRemoveMembers: stMembers },
      [renamed]: { stGrpName },
      [newLeader]: { nLeader },
    };
    this.UpdateConJInfo({ stConJId, ...changes[nAction] });
    if (nAction === renamed || nAction === newLeader) void this.readGroup(stConJId);
  }

  /** For whoever can't tell what holds there now, such as after two new names that have crossed. Many messages may ask at once. */
  readonly readGroup = perKey(shareInFlight, (stGID: string) =>
    retryUntilDone(
      () => this.takeGroup(stGID),
      () => this.IsConJModelExist(stGID),
    ),
  );

  private async takeGroup(stGID: string): Promise<Tried> {
    const { groupChanges } = this;
    const answer = await this.askGroup({ stGID, bShowLoadMask: false });
    const held = this.recent(stGID);
    if (held && !answer.bOk && answer.stErrId === noRight) this.lostGroup(stGID);
    if (!answer.bOk || !held) return answer;
    // the answer may not know of what has changed meanwhile
    if (held.lastChange > groupChanges) return this.takeGroup(stGID);
    this.take(answer.value, held);
    return answer;
  }

  /** Somebody is about to write there, or has: it stands in the list, with all that is known of a group. */
  list(given: NewConJ): void {
    const stBuddy2 = given.stConJId;
    if (!this.IsConJModelExist(stBuddy2)) {
      this.AddConJ(given);
      if (this.IsConJOverFlow()) this.RemoveTblConJById(this.GetFarContactConJ());
    }
    if (ConJIDIsGrpID(stBuddy2)) void this.RetriveGroupConJ({ stBuddy2 });
  }

  /** The same for what the user has written, also when a new list has dropped it meanwhile. A group that one has left stays gone. */
  KeepListed(id: ConJId): void {
    if (!ConJIDIsGrpID(id) || !this.gone.has(String(id))) this.list({ stConJId: id });
  }
}
