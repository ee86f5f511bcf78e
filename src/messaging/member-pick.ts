/** The page on which the members of a new or existing group are selected. */
import { shallowReactive } from "vue";
import { ShowError, showFailure } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { makeToken } from "../core/text.ts";
import type { CConJ } from "./conversation.ts";
import type { Groups } from "./groups.ts";

const minMembers = 3;

export interface Candidate {
  id: number;
  name: string;
  /** True if the user can't add or remove this person. */
  isLocked: boolean;
  /** Texts in which the search looks, such as the name. */
  texts: string[];
}

export const withLeaderMark = (Name: string, isLeader: boolean): string =>
  isLeader ? lpk("im.{Name} - [LEADER]", { Name }) : Name;

export class MemberPick {
  /** null for a new group. */
  readonly conversation: CConJ | null;
  readonly state = shallowReactive({
    candidates: [] as readonly Candidate[],
    ticked: shallowReactive(new Set<number>()),
    search: "",
    busy: false,
  });
  readonly leader: number;
  private initial: readonly number[];
  private readonly groups: Groups;
  /** Sent with each attempt, so that the server creates only one group. */
  private readonly token = makeToken();

  constructor(groups: Groups, conversation: CConJ | null, members: readonly number[]) {
    this.groups = groups;
    this.conversation = conversation;
    this.initial = [...members];
    this.leader = conversation?.nGrpLeader ?? groups.userId;
    for (const id of members) this.state.ticked.add(id);
  }

  /** Loads all employees. */
  async load(): Promise<void> {
    const users = models().GetUserMgr();
    if (users.GetUserInfo().length === 0) {
      const response = await users.RetriveUserList();
      if (!response.bOk) showFailure("err.basic.user.loadcfg", response);
    }
    const all = users.GetUserInfo().map((row) => this.asCandidate(row));
    this.state.candidates = all.sort((a, b) => Number(b.id === this.leader) - Number(a.id === this.leader));
  }

  private asCandidate(row: readonly (string | number)[]): Candidate {
    const id = Number(row[0]);
    const name = withLeaderMark(String(row[2]), id === this.leader);
    return { id, name, isLocked: this.isLocked(id), texts: [row[2], row[9], row[21]].map(String) };
  }

  private isLocked(id: number): boolean {
    const { userId, isSuper } = this.groups;
    const isInitial = this.initial.includes(id);
    if (!this.conversation) return id === userId || isInitial;
    if (isSuper) return id === this.leader;
    return id === userId || (userId !== this.leader && isInitial);
  }

  toggle({ id, isLocked }: Candidate): void {
    const { ticked } = this.state;
    if (!isLocked && !ticked.delete(id)) ticked.add(id);
  }

  get selected(): Candidate[] {
    return this.state.candidates.filter(({ id }) => this.state.ticked.has(id));
  }

  /** Returns true if all changes were saved. */
  async ok(): Promise<boolean> {
    if (this.state.candidates.length === 0 || this.state.busy) return false;
    this.state.busy = true;
    try {
      return await (this.conversation ? this.change(this.conversation) : this.create());
    } finally {
      this.state.busy = false;
    }
  }

  private async create(): Promise<boolean> {
    const members = this.selected.map(({ id }) => id);
    if (members.length < minMembers) {
      ShowError(lpk("Error"), lpk("im.Select at least 3 members to create a group"));
      return false;
    }
    return this.groups.create(members, this.token);
  }

  /** Removes and adds members. If one step fails, the next "OK" repeats only the steps that have not succeeded. */
  private async change(conversation: CConJ): Promise<boolean> {
    const { ticked } = this.state;
    const removed = this.initial.filter((id) => !ticked.has(id));
    const added = [...ticked].filter((id) => !this.initial.includes(id));
    const steps = [() => this.remove(conversation, removed), () => this.add(conversation, added)];
    // add members first if the user leaves the group, because that is impossible afterwards
    if (removed.includes(this.groups.userId)) steps.reverse();
    for (const step of steps) if (!(await step())) return false;
    return true;
  }

  private async remove(conversation: CConJ, members: readonly number[]): Promise<boolean> {
    if (members.length > 0 && !(await this.groups.removeMembers(conversation, members))) return false;
    this.initial = this.initial.filter((id) => !members.includes(id));
    return true;
  }

  private async add(conversation: CConJ, members: readonly number[]): Promise<boolean> {
    if (members.length > 0 && !(await this.groups.addMembers(conversation, members))) return false;
    this.initial = [...this.initial, ...members];
    return true;
  }
}
