/** Notices on the practice server: their audience, and who has read them. */
import { type CConfig, formatStoredTime, readColumns } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { DiscussionThread } from "../../../server/discussions.ts";
import type { PracticeList } from "../../../server/practice-list.ts";
import { type ApiCall, type Push, Refusal } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { type CInfo, draftColumns } from "../records.ts";
import { noticeState } from "../states.ts";

/**
 * Keeps what the notice records don't hold: threads and readers, both by notice id. An empty
 * `stSubmitTime` marks a draft throughout: it has no permitted readers, and its state is
 * `authoring` for whoever asks.
 */
export class NoticeBoard {
  /**
   * An entry exists only while the discussion is enabled; deleting it also drops the posts.
   */
  readonly discussionByNotice = new Map<string, DiscussionThread>();
  private readonly company: Company;
  private readonly notices: PracticeList<CInfo>;
  /**
   * A notice without an entry is unread for everybody but its author, who needs no entry.
   */
  private readonly readerIdsByNotice = new Map<string, Set<number>>();

  constructor(company: Company, notices: PracticeList<CInfo>) {
    this.company = company;
    this.notices = notices;
  }

  // ---- readers ----

  /** Everybody in the chosen departments, or in the whole company if none is chosen. */
  private listAudience({ stTargetAudienceGrdData: rows }: CInfo): Person[] {
    // The first cell of each row is the department. It becomes a string because `includes`
    // compares strictly with the string ids of people's departments.
    const departmentIds = rows.map(([department]) => String(department));
    // Climbs from a person's department to the top. If "4" is chosen and "7" lies below it,
    // someone in "7" isn't found at first, but the parent "4" matches. The empty parent of a top
    // department ends the search, so people without a department belong only if no department is
    // chosen.
    const isInAudience = (department: string): boolean =>
      department !== "" &&
      (departmentIds.includes(department) || isInAudience(this.company.findDepartment(department).parentId));
    return [...this.company.people.values()].filter(
      ({ departmentId }) => departmentIds.length === 0 || isInAudience(departmentId),
    );
  }

  listPermittedReaders(id: string): Person[] {
    const notice = this.notices.get(id);
    return notice.stSubmitTime === "" ? [] : this.listAudience(notice);
  }

  /** Authors can read their drafts; all others only published notices. */
  mayRead(notice: CInfo, user: Person): boolean {
    // `includes` compares objects, so `user` must be the very object that `company.people` holds,
    // not a copy.
    return notice.nAuthor === user.id || (notice.stSubmitTime !== "" && this.listAudience(notice).includes(user));
  }

  stateOf({ stId, nAuthor, stSubmitTime }: CInfo, { id }: Person): number {
    if (stSubmitTime === "") return noticeState.authoring;
    return nAuthor === id || this.readerIdsByNotice.get(stId)?.has(id) ? noticeState.read : noticeState.unread;
  }

  /** Marks a notice as read. Tells the reader's other devices, so that they update their lists. */
  markRead(id: string, { user, push, session }: ApiCall): void {
    // Stops for drafts, for the author, and when the notice was read before, so opening it again
    // sends no push.
    if (this.stateOf(this.notices.get(id), user) !== noticeState.unread) return;
    this.readerIdsByNotice.set(id, new Set([...(this.readerIdsByNotice.get(id) ?? []), user.id]));
    push(user.id, "IPubMsg.Status", id, session);
  }

  markUnread(id: string, push: Push): void {
    // Forgets all readers at once. The push then goes to the whole audience, and the author's own
    // state stays `read`.
    this.readerIdsByNotice.delete(id);
    for (const reader of this.listPermittedReaders(id)) push(reader.id, "IPubMsg.Status", id);
  }

  // ---- authors ----

  addSampleNotice(notice: Partial<CInfo>, time: number, { hasThread = false, isReadByAll = false } = {}): string {
    // The time is in milliseconds and is stored in microseconds, hence the factor of 1000.
    // `notice` is spread last, so an empty `stSubmitTime` in it wins over the default and makes a
    // draft.
    const id = this.notices.add({ stSubmitTime: formatStoredTime(String(time * 1000)), ...notice }, time);
    if (hasThread) this.startDiscussion(id);
    if (isReadByAll) this.readerIdsByNotice.set(id, new Set(this.company.people.keys()));
    return id;
  }

  private startDiscussion(id: string): void {
    // The thread gets a check instead of a list of people. The check goes by the notice's id, so
    // it follows later changes of the audience.
    this.discussionByNotice.set(id, new DiscussionThread((user) => this.notices.mayRead(id, user)));
  }

  /**
   * Adds a notice that has only its author, then fills it as any later save does, so that the
   * thread is handled in one place.
   */
  createDraft(body: CConfig, { id: nAuthor }: Person): string {
    const id = this.notices.add({ nAuthor });
    this.editNotice(id, body);
    return id;
  }

  editNotice(id: string, body: CConfig): void {
    // A missing audience becomes an empty list, which means the whole company.
    const { stTitle, stContent, stTargetAudienceGrdData = [], bWithDiz } = readColumns(draftColumns, body);
    this.notices.change(id, (notice) => void Object.assign(notice, { stTitle, stContent, stTargetAudienceGrdData }));
    // Saving with the discussion switched off deletes the thread and its posts. Saving with it on
    // keeps an existing thread, so repeated saves lose nothing.
    if (!bWithDiz) this.discussionByNotice.delete(id);
    else if (!this.discussionByNotice.has(id)) this.startDiscussion(id);
  }

  publishNotice(id: string, stSubmitTime: string, push: Push): void {
    // The audience is checked before the notice changes, so a refused one remains a draft. It is
    // empty if departments are chosen but nobody works in them or below them.
    const audience = this.listAudience(this.notices.get(id));
    if (audience.length === 0) throw new Refusal("err.gen.ipub.msg.no_valid_audience", "", 409);
    // The names are stored as they are at publication; people who join a department later aren't
    // added to this text.
    const stAudienceList = audience.map(({ name }) => name).join(", ");
    const notice = this.notices.change(id, (one) => void Object.assign(one, { stSubmitTime, stAudienceList }));
    const { stTitle: Title, nAuthor: Author } = notice;
    const pushedNotice = makeTree({ ID: BigInt(id), Title, Author, PendingState: noticeState.unread });
    for (const reader of audience) if (reader.id !== notice.nAuthor) push(reader.id, "IPubMsg.Add", pushedNotice);
    // the author has the notice already; only its state changes
    push(notice.nAuthor, "IPubMsg.Status", id);
  }
}
