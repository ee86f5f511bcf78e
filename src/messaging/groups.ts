/** Who is in a group, who leads it and what it is called. */
import { shallowReactive } from "vue";
import { confirmed, ShowError, showFailure } from "../app/boxes.ts";
import { lpk, lpkTip } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime } from "../core/date-time.ts";
import { CTaskQueue } from "../net/task-queue.ts";
import type { CConJ } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { userName } from "./names.ts";
import { BASE_IMSG_BASETYPE, GroupAction } from "./records.ts";
import type { Talk } from "./talk.ts";

const leastMembers = 3;

export interface Candidate {
  id: number;
  name: string;
  /** Nobody here may tick or untick them. */
  isLocked: boolean;
  /** By what people search. */
  texts: string[];
}

/** One request on a queue of its own. */
const outcomeOf = (ask: (queue: CTaskQueue) => void): Promise<CTaskQueue> =>
  new Promise((done) => ask(new CTaskQueue(done as never)));

const withMark = (Name: string, isLeader: boolean): string => (isLeader ? lpk("im.{Name} - [LEADER]", { Name }) : Name);

export const leaderFirst = ({ gnMembers, nGrpLeader }: CConJ): string[] =>
  gnMembers.map((id) => withMark(userName(id), id === nGrpLeader));

/** Creates a group, or changes who is in one. */
export class MemberPick {
  /** null: a new group. */
  readonly conj: CConJ | null;
  readonly state = shallowReactive({
    candidates: [] as readonly Candidate[],
    ticked: new Set<number>() as ReadonlySet<number>,
    search: "",
    busy: false,
  });
  readonly leader: number;
  private initial: readonly number[];
  private readonly groups: Groups;

  constructor(groups: Groups, conj: CConJ | null, members: readonly number[]) {
    this.groups = groups;
    this.conj = conj;
    this.initial = [...members];
    this.leader = conj?.nGrpLeader ?? groups.userId;
    this.state.ticked = new Set(members);
  }

  /** Everybody in the company; without them there is nothing to choose from, and "OK" does nothing. */
  async load(): Promise<void> {
    const users = models().GetUserMgr();
    if (users.GetUserInfo().length === 0) {
      const answer = await users.RetriveUserList();
      if (!answer.bOk) showFailure("err.basic.user.loadcfg", answer);
    }
    const all = users.GetUserInfo().map((row) => this.asCandidate(row));
    this.state.candidates = all.sort((a, b) => Number(b.id === this.leader) - Number(a.id === this.leader));
  }

  private asCandidate(row: readonly (string | number)[]): Candidate {
    const id = Number(row[0]);
    const name = withMark(String(row[2]), id === this.leader);
    return { id, name, isLocked: this.isLocked(id), texts: [row[2], row[9], row[21]].map(String) };
  }

  private isLocked(id: number): boolean {
    const { userId, isSuper } = this.groups;
    const isInitial = this.initial.includes(id);
    if (!this.conj) return id === userId || isInitial;
    if (isSuper) return id === this.leader;
    return id === userId || (userId !== this.leader && isInitial);
  }

  toggle({ id, isLocked }: Candidate): void {
    if (isLocked) return;
    const ticked = new Set(this.state.ticked);
    if (!ticked.delete(id)) ticked.add(id);
    this.state.ticked = ticked;
  }

  get selected(): Candidate[] {
    return this.state.candidates.filter(({ id }) => this.state.ticked.has(id));
  }

  /** Whether all is done. */
  async ok(): Promise<boolean> {
    if (this.state.candidates.length === 0 || this.state.busy) return false;
    this.state.busy = true;
    try {
      return await (this.conj ? this.change(this.conj) : this.create());
    } finally {
      this.state.busy = false;
    }
  }

  private async create(): Promise<boolean> {
    const members = this.selected.map(({ id }) => id);
    if (members.length < leastMembers) {
      ShowError(lpk("Error"), lpk("im.Select at least 3 members to create a group"));
      return false;
    }
    return this.groups.create(members);
  }

  /** Each step that succeeded counts at once: the next try only does the rest. */
  private async change(conj: CConJ): Promise<boolean> {
    const { ticked } = this.state;
    const removed = this.initial.filter((id) => !ticked.has(id));
    const added = [...ticked].filter((id) => !this.initial.includes(id));
    if (removed.length > 0 && !(await this.groups.removeMembers(conj, removed))) return false;
    this.initial = this.initial.filter((id) => !removed.includes(id));
    if (added.length > 0 && !(await this.groups.addMembers(conj, added))) return false;
    this.initial = [...this.initial, ...added];
    return true;
  }
}

export class Groups {
  readonly userId = models().GetAppMgr().GetLoginUserId();
  readonly isSuper = models().GetAppMgr().LoginUserIsSuperUser();
  /** A new group is there. */
  opened: (id: string) => void = () => {};
  /** The user is in a group no more. */
  left: (id: string) => void = () => {};
  private readonly mdl: CInstantMessageMgr;
  private readonly talk: Talk;

  constructor(mdl: CInstantMessageMgr, talk: Talk) {
    this.mdl = mdl;
    this.talk = talk;
  }

  mayManage = ({ nGrpLeader }: CConJ): boolean => nGrpLeader === this.userId || this.isSuper;

  private async succeeds(failure: string, ask: (queue: CTaskQueue) => void): Promise<CTaskQueue | null> {
    const queue = await outcomeOf(ask);
    if (queue.IsAjaxOk()) return queue;
    const [stErrId, stErrMsg] = [queue.GetVar("stErrorId", ""), queue.GetVar("stErrorInfo", "")];
    showFailure(failure, { stErrId: String(stErrId), stErrMsg: String(stErrMsg) });
    return null;
  }

  async create(members: readonly number[]): Promise<boolean> {
    const stMembers = [this.userId, ...members.filter((id) => id !== this.userId)].join(",");
    const ask = (queue: CTaskQueue) => this.mdl.Create(queue, { stMembers });
    const queue = await this.succeeds("err.im.Failed to create the group", ask);
    if (!queue) return false;
    const stConJId = String(queue.GetVar("stGID"));
    this.mdl.AddConJ({ stConJId, nLeader: this.userId, stMembers, stTime: GetNowDateTime() });
    this.mdl.DropFarContact();
    this.opened(stConJId);
    return true;
  }

  async removeMembers({ stId: stGID }: CConJ, members: readonly number[]): Promise<boolean> {
    const stMembers = members.join(",");
    const ask = (queue: CTaskQueue) => this.mdl.RemoveMembers(queue, { stGID, stMembers });
    if (!(await this.succeeds("err.im.Failed to remove the group member", ask))) return false;
    // a super user may take himself out
    if (members.includes(this.userId)) {
      this.left(stGID);
      return true;
    }
    this.mdl.UpdateConJInfo({ stConJId: stGID, stRemoveMembers: stMembers });
    this.DisplayGroupOperMsg(stGID, { Action: GroupAction.removed, Members: stMembers });
    return true;
  }

  async addMembers({ stId: stGID }: CConJ, members: readonly number[]): Promise<boolean> {
    const stMembers = members.join(",");
    const ask = (queue: CTaskQueue) => this.mdl.AddMembers(queue, { stGID, stMembers });
    if (!(await this.succeeds("err.im.Failed to add the group member", ask))) return false;
    this.mdl.UpdateConJInfo({ stConJId: stGID, stAddMembers: stMembers });
    this.DisplayGroupOperMsg(stGID, { Action: GroupAction.added, Members: stMembers });
    return true;
  }

  /** The group has its new name when the server knows it. */
  async ChangeGrpName({ stId: stGID, stName: before }: CConJ, stName: string): Promise<boolean> {
    if (stName === "" || stName === before) return true;
    const ask = (queue: CTaskQueue) => this.mdl.Rename(queue, { stGID, stName });
    if (!(await this.succeeds("err.im.Failed to rename the group", ask))) return false;
    this.DisplayGroupOperMsg(stGID, { Action: GroupAction.renamed, Name: stName });
    return true;
  }

  async ChangeLeader({ stId: stGID, nGrpLeader }: CConJ, nId: number): Promise<boolean> {
    const key = "dlg.im.set_leader_confirm";
    const names = { NewName: userName(nId), OldName: userName(nGrpLeader) };
    if (!(await confirmed(lpk(key), lpkTip(key, names)))) return false;
    const ask = (queue: CTaskQueue) => this.mdl.ChangeLeader(queue, { stGID, nId });
    if (!(await this.succeeds("err.im.Failed to set up the group leader", ask))) return false;
    this.mdl.UpdateConJInfo({ stConJId: stGID, nLeader: nId });
    this.DisplayGroupOperMsg(stGID, { Action: GroupAction.newLeader, Leader: nId });
    return true;
  }

  async exit({ stId: stGID }: CConJ): Promise<void> {
    const key = "dlg.im.exit_confirm";
    if (!(await confirmed(lpk(key), lpkTip(key)))) return;
    const ask = (queue: CTaskQueue) => this.mdl.RemoveMembers(queue, { stGID, stMembers: String(this.userId) });
    if (await this.succeeds("err.im.Failed to exit the group", ask)) this.left(stGID);
  }

  /** The line that the others get from the server. */
  private DisplayGroupOperMsg(
    stConJId: string,
    {
      Action,
      Members = "",
      Name = "",
      Leader = 0,
    }: { Action: number; Members?: string; Name?: string; Leader?: number },
  ): void {
    const args = new CConfig();
    args.WriteDWord("", "Action", Action);
    args.WriteString("", "Members", Members);
    args.WriteString("", "Name", Name);
    args.WriteDWord("", "Leader", Leader);
    this.mdl.AddConJMsg({ stConJId, iMsg: this.talk.makeMessage(stConJId, BASE_IMSG_BASETYPE.GRP, args) });
  }
}
