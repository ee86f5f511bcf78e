/** The page on which the members of a new or existing group are selected. */
import { shallowReactive } from "vue";
import { ShowError, showFailure } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { makeToken } from "../core/text.ts";
import type { CConJ } from "./conversation.ts";
import type { GroupEditor } from "./groups.ts";

/**
 * Compared with the length of the selection in `createGroup`, so it applies only to new groups;
 * changes to an existing group aren't checked against it.
 */
const minMembers = 3;

export interface MemberCandidate {
  id: number;
  name: string;
  /** True if the user can't add or remove this person. */
  isLocked: boolean;
  /** Texts in which the search looks, such as the name. */
  texts: string[];
}

export const addLeaderMark = (Name: string, isLeader: boolean): string =>
  isLeader ? lpk("im.{Name} - [LEADER]", { Name }) : Name;

export class MemberPick {
  /** null for a new group. */
  readonly conversation: CConJ | null;
  /**
   * The outer object is shallow, so the set of ticked ids is made reactive itself: adding or
   * deleting an id updates the view. The candidates are a plain array and have to be replaced as a
   * whole to be noticed.
   */
  readonly state = shallowReactive({
    candidates: [] as readonly MemberCandidate[],
    tickedIds: shallowReactive(new Set<number>()),
    search: "",
    isSaving: false,
  });
  /**
   * For a new group the current user counts as the leader.
   */
  readonly leaderId: number;
  /**
   * The members as last saved, against which `changeMembers` compares the ticks. It moves forward
   * after each successful step, and it is a copy, so the caller's array stays untouched.
   */
  private initialMemberIds: readonly number[];
  private readonly groupEditor: GroupEditor;
  /** Sent with each attempt, so that the server creates only one group. */
  private readonly groupCreationToken = makeToken();

  constructor(groupEditor: GroupEditor, conversation: CConJ | null, members: readonly number[]) {
    this.groupEditor = groupEditor;
    this.conversation = conversation;
    this.initialMemberIds = [...members];
    this.leaderId = conversation?.nGrpLeader ?? groupEditor.userId;
    for (const id of members) this.state.tickedIds.add(id);
  }

  /** Loads all employees. */
  async loadCandidates(): Promise<void> {
    const userMgr = models().GetUserMgr();
    // The details are requested only while there are no rows. After a failure the list stays
    // empty, and `saveMembers` then refuses to run.
    if (userMgr.listDetailedUserRows().length === 0) {
      const response = await userMgr.loadUserDetails();
      if (!response.bOk) showFailure("err.basic.user.loadcfg", response);
    }
    const candidates = userMgr.listDetailedUserRows().map((row) => this.toCandidate(row));
    // Puts the leader first: if only `a` is the leader, the result is 0 - 1 = -1. All others
    // compare as 0 and keep their order, because the sort is stable.
    this.state.candidates = candidates.sort((a, b) => Number(b.id === this.leaderId) - Number(a.id === this.leaderId));
  }

  private toCandidate(row: readonly (string | number)[]): MemberCandidate {
    const id = Number(row[0]);
    const name = addLeaderMark(String(row[2]), id === this.leaderId);
    // The search gets the name from the row, without the leader mark that `name` may carry. The
    // lock is computed once here, from the members known at loading.
    return { id, name, isLocked: this.isMemberLocked(id), texts: [row[2], row[9], row[21]].map(String) };
  }

  private isMemberLocked(id: number): boolean {
    const { userId, isSuperUser } = this.groupEditor;
    const isInitialMember = this.initialMemberIds.includes(id);
    // In a new group, the user and the members it was opened with stay ticked.
    if (!this.conversation) return id === userId || isInitialMember;
    // A super user may untick anyone but the leader, even themselves; `changeMembers` has to
    // handle that case.
    if (isSuperUser) return id === this.leaderId;
    // The leader can remove others, while ordinary members can only add people and untick those
    // they have just added.
    return id === userId || (userId !== this.leaderId && isInitialMember);
  }

  toggleCandidate({ id, isLocked }: MemberCandidate): void {
    const { tickedIds } = this.state;
    // `delete` returns true if the id was ticked, so one call both tests and unticks; only if it
    // returns false is the id added.
    if (!isLocked && !tickedIds.delete(id)) tickedIds.add(id);
  }

  get selected(): MemberCandidate[] {
    return this.state.candidates.filter(({ id }) => this.state.tickedIds.has(id));
  }

  /** Returns true if all changes were saved. */
  async saveMembers(): Promise<boolean> {
    // Without candidates nothing could have been chosen, and a second tap during saving must not
    // send the same changes twice.
    if (this.state.candidates.length === 0 || this.state.isSaving) return false;
    this.state.isSaving = true;
    try {
      return await (this.conversation ? this.changeMembers(this.conversation) : this.createGroup());
    } finally {
      this.state.isSaving = false;
    }
  }

  private async createGroup(): Promise<boolean> {
    // Takes the ids from the loaded candidates, so a ticked id without a candidate is neither
    // counted nor sent.
    const memberIds = this.selected.map(({ id }) => id);
    if (memberIds.length < minMembers) {
      ShowError(lpk("Error"), lpk("im.Select at least 3 members to create a group"));
      return false;
    }
    return this.groupEditor.createGroup(memberIds, this.groupCreationToken);
  }

  /** Removes and adds members. If one step fails, the next "OK" repeats only the steps that have not succeeded. */
  private async changeMembers(conversation: CConJ): Promise<boolean> {
    const { tickedIds } = this.state;
    // With initial members 1, 2, 3 and ticks on 1, 2, 4, member 3 is removed and 4 is added. If
    // only the removal succeeds, the initial members become 1, 2, and the next attempt just adds
    // 4.
    const removedMemberIds = this.initialMemberIds.filter((id) => !tickedIds.has(id));
    const addedMemberIds = [...tickedIds].filter((id) => !this.initialMemberIds.includes(id));
    const changeSteps = [
      () => this.removeMembers(conversation, removedMemberIds),
      () => this.addMembers(conversation, addedMemberIds),
    ];
    // add members first if the user leaves the group, because that is impossible afterwards
    if (removedMemberIds.includes(this.groupEditor.userId)) changeSteps.reverse();
    // The steps are functions, so the second request starts only after the first has succeeded.
    for (const step of changeSteps) if (!(await step())) return false;
    return true;
  }

  private async removeMembers(conversation: CConJ, memberIds: readonly number[]): Promise<boolean> {
    if (memberIds.length > 0 && !(await this.groupEditor.removeMembers(conversation, memberIds))) return false;
    // Reached only after success or with nothing to remove, so a failed removal is still found as
    // a difference next time.
    this.initialMemberIds = this.initialMemberIds.filter((id) => !memberIds.includes(id));
    return true;
  }

  private async addMembers(conversation: CConJ, memberIds: readonly number[]): Promise<boolean> {
    if (memberIds.length > 0 && !(await this.groupEditor.addMembers(conversation, memberIds))) return false;
    this.initialMemberIds = [...this.initialMemberIds, ...memberIds];
    return true;
  }
}
