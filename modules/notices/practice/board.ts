/** Notices on the practice server: their audience, and who has read them. */
import { type CConfig, ReadTime, readColumns } from "#records";
import { type Call, type Push, Refusal } from "../../../server/area.ts";
import type { Company, Person } from "../../../server/company.ts";
import { Thread } from "../../../server/discussions.ts";
import type { PracticeList } from "../../../server/practice-list.ts";
import { values } from "../../../server/trees.ts";
import { type CInfo, draftColumns } from "../records.ts";
import { noticeState } from "../states.ts";

export class NoticeBoard {
  readonly threads = new Map<string, Thread>();
  private readonly company: Company;
  private readonly notices: PracticeList<CInfo>;
  private readonly readBy = new Map<string, Set<number>>();

  constructor(company: Company, notices: PracticeList<CInfo>) {
    this.company = company;
    this.notices = notices;
  }

  // ---- readers ----

  /** Everybody in the chosen departments, or in the whole company if none is chosen. */
  private audienceOf({ stTargetAudienceGrdData: rows }: CInfo): Person[] {
    const wanted = rows.map(([department]) => String(department));
    const isIn = (department: string): boolean =>
      department !== "" && (wanted.includes(department) || isIn(this.company.group(department).parent));
    return [...this.company.people.values()].filter(({ department }) => wanted.length === 0 || isIn(department));
  }

  readersOf(id: string): Person[] {
    const notice = this.notices.get(id);
    return notice.stSubmitTime === "" ? [] : this.audienceOf(notice);
  }

  /** Authors can read their drafts; all others only published notices. */
  mayRead(notice: CInfo, user: Person): boolean {
    return notice.nAuthor === user.id || (notice.stSubmitTime !== "" && this.audienceOf(notice).includes(user));
  }

  stateFor({ stId, nAuthor, stSubmitTime }: CInfo, { id }: Person): number {
    if (stSubmitTime === "") return noticeState.authoring;
    return nAuthor === id || this.readBy.get(stId)?.has(id) ? noticeState.read : noticeState.unread;
  }

  /** Marks a notice as read. Tells the reader's other devices, so that they update their lists. */
  markRead(id: string, { user, push, session }: Call): void {
    if (this.stateFor(this.notices.get(id), user) !== noticeState.unread) return;
    this.readBy.set(id, new Set([...(this.readBy.get(id) ?? []), user.id]));
    push(user.id, "IPubMsg.Status", id, session);
  }

  markUnread(id: string, push: Push): void {
    this.readBy.delete(id);
    for (const reader of this.readersOf(id)) push(reader.id, "IPubMsg.Status", id);
  }

  // ---- authors ----

  /** Adds a sample notice. */
  addSample(notice: Partial<CInfo>, time: number, { hasThread = false, isReadByAll = false } = {}): string {
    const id = this.notices.add({ stSubmitTime: ReadTime(String(time * 1000)), ...notice }, time);
    if (hasThread) this.openThread(id);
    if (isReadByAll) this.readBy.set(id, new Set(this.company.people.keys()));
    return id;
  }

  private openThread(id: string): void {
    this.threads.set(id, new Thread((user) => this.notices.mayRead(id, user)));
  }

  createDraft(body: CConfig, { id: nAuthor }: Person): string {
    const id = this.notices.add({ nAuthor });
    this.edit(id, body);
    return id;
  }

  edit(id: string, body: CConfig): void {
    const { stTitle, stContent, stTargetAudienceGrdData = [], bWithDiz } = readColumns(draftColumns, body);
    this.notices.change(id, (notice) => void Object.assign(notice, { stTitle, stContent, stTargetAudienceGrdData }));
    if (!bWithDiz) this.threads.delete(id);
    else if (!this.threads.has(id)) this.openThread(id);
  }

  publish(id: string, stSubmitTime: string, push: Push): void {
    const audience = this.audienceOf(this.notices.get(id));
    if (audience.length === 0) throw new Refusal("err.gen.ipub.msg.no_valid_audience", "", 409);
    const stAudienceList = audience.map(({ name }) => name).join(", ");
    const notice = this.notices.change(id, (one) => void Object.assign(one, { stSubmitTime, stAudienceList }));
    const { stTitle: Title, nAuthor: Author } = notice;
    const row = values({ ID: BigInt(id), Title, Author, PendingState: noticeState.unread });
    for (const reader of audience) if (reader.id !== notice.nAuthor) push(reader.id, "IPubMsg.Add", row);
    // the author has the notice already; only its state changes
    push(notice.nAuthor, "IPubMsg.Status", id);
  }
}
