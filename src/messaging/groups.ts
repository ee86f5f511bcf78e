/** Who is in a group, who leads it and what it is called. */
import { confirmed, showFailure } from "../app/boxes.ts";
import { lpk, lpkTip } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { type Fields, writeColumns } from "../core/record.ts";
import type { Answer } from "../model/service.ts";
import { userName } from "../model/user-names.ts";
import { wish } from "../ui/wish.ts";
import type { CConJ } from "./conversation.ts";
import { GroupCalls } from "./group-calls.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import type { Outbox } from "./outbox.ts";
import { BASE_IMSG_BASETYPE, GroupAction, groupChange } from "./records.ts";

export class Groups {
  readonly userId = models().GetAppMgr().GetLoginUserId();
  readonly isSuper = models().GetAppMgr().LoginUserIsSuperUser();
  /** A new group is there, and its founder still waits for it. */
  opened: (id: string) => void = () => {};
  /** The user is in a group no more. */
  left: (id: string) => void = () => {};
  private readonly calls = new GroupCalls();
  private readonly mdl: CInstantMessageMgr;
  private readonly outbox: Outbox;

  constructor(mdl: CInstantMessageMgr, outbox: Outbox) {
    this.mdl = mdl;
    this.outbox = outbox;
  }

  mayManage = ({ nGrpLeader }: CConJ): boolean => nGrpLeader === this.userId || this.isSuper;

  private async succeeds<V>(failure: string, call: Promise<Answer<V>>): Promise<{ value: V } | null> {
    const answer = await call;
    if (answer.bOk) return answer;
    showFailure(failure, answer);
    return null;
  }

  async create(members: readonly number[], stToken: string): Promise<boolean> {
    const isWanted = wish();
    const stMembers = [this.userId, ...members.filter((id) => id !== this.userId)].join(",");
    const call = this.calls.create({ stMembers, stToken });
    const created = await this.succeeds("err.im.Failed to create the group", call);
    if (!created) return false;
    const stConJId = created.value.stGID;
    this.mdl.AddConJ({ stConJId, nLeader: this.userId, stMembers });
    this.mdl.DropFarContact();
    this.mdl.Contacted(stConJId);
    if (isWanted()) this.opened(stConJId);
    return true;
  }

  async removeMembers({ stId: stGID }: CConJ, members: readonly number[]): Promise<boolean> {
    const stMembers = members.join(",");
    const call = this.calls.removeMembers({ stGID, stMembers });
    if (!(await this.succeeds("err.im.Failed to remove the group member", call))) return false;
    // a super user may take himself out
    if (members.includes(this.userId)) {
      this.left(stGID);
      return true;
    }
    this.mdl.UpdateConJInfo({ stConJId: stGID, stRemoveMembers: stMembers });
    this.DisplayGroupOperMsg(stGID, { nAction: GroupAction.removed, stMembers });
    return true;
  }

  async addMembers({ stId: stGID }: CConJ, members: readonly number[]): Promise<boolean> {
    const stMembers = members.join(",");
    const call = this.calls.addMembers({ stGID, stMembers });
    if (!(await this.succeeds("err.im.Failed to add the group member", call))) return false;
    this.mdl.UpdateConJInfo({ stConJId: stGID, stAddMembers: stMembers });
    this.DisplayGroupOperMsg(stGID, { nAction: GroupAction.added, stMembers });
    return true;
  }

  /** The group has its new name when the server knows it. */
  async ChangeGrpName(conj: CConJ, stName: string): Promise<boolean> {
    if (stName === "" || stName === this.mdl.GetConJName(conj)) return true;
    const stGID = conj.stId;
    const call = this.calls.rename({ stGID, stName });
    if (!(await this.succeeds("err.im.Failed to rename the group", call))) return false;
    this.mdl.UpdateConJInfo({ stConJId: stGID, stGrpName: stName });
    void this.mdl.readGroup(stGID);
    this.DisplayGroupOperMsg(stGID, { nAction: GroupAction.renamed, stName });
    return true;
  }

  async ChangeLeader({ stId: stGID, nGrpLeader }: CConJ, nId: number): Promise<boolean> {
    const key = "dlg.im.set_leader_confirm";
    const names = { NewName: userName(nId), OldName: userName(nGrpLeader) };
    if (!(await confirmed(lpk(key), lpkTip(key, names)))) return false;
    const call = this.calls.changeLeader({ stGID, nId });
    if (!(await this.succeeds("err.im.Failed to set up the group leader", call))) return false;
    this.mdl.UpdateConJInfo({ stConJId: stGID, nLeader: nId });
    void this.mdl.readGroup(stGID);
    this.DisplayGroupOperMsg(stGID, { nAction: GroupAction.newLeader, nLeader: nId });
    return true;
  }

  async exit({ stId: stGID }: CConJ): Promise<void> {
    const key = "dlg.im.exit_confirm";
    if (!(await confirmed(lpk(key), lpkTip(key)))) return;
    const call = this.calls.removeMembers({ stGID, stMembers: String(this.userId) });
    if (await this.succeeds("err.im.Failed to exit the group", call)) this.left(stGID);
  }

  /** The line that the others get from the server. */
  private DisplayGroupOperMsg(stConJId: string, change: Partial<Fields<typeof groupChange>>): void {
    const args = writeColumns(groupChange, new CConfig(), { stMembers: "", stName: "", nLeader: 0, ...change });
    this.mdl.AddConJMsg({ stConJId, iMsg: this.outbox.makeMessage(stConJId, BASE_IMSG_BASETYPE.GRP, args) });
  }
}
