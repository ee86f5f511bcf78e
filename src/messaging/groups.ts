/** Actions on groups: create, rename, change members and leader, leave. */
import { askYesNo, showFailure } from "../app/boxes.ts";
import { lpk, lpkTip } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { writeColumns } from "../core/record.ts";
import type { Result } from "../model/service.ts";
import { userNameOf } from "../model/user-names.ts";
import { startNavigation } from "../ui/pending-navigation.ts";
import type { CConJ } from "./conversation.ts";
import { GroupCalls } from "./group-calls.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import type { Outbox } from "./outbox.ts";
import { BASE_IMSG_BASETYPE, GroupAction, type GroupChange, groupChangeColumns } from "./records.ts";

export class Groups {
  readonly userId = models().GetAppMgr().GetLoginUserId();
  readonly isSuper = models().GetAppMgr().LoginUserIsSuperUser();
  /** Called when a new group can be opened. Set by the panel. */
  opened: (id: string) => void = () => {};
  /** Called when the user has left a group. Set by the panel. */
  left: (id: string) => void = () => {};
  private readonly calls = new GroupCalls();
  private readonly manager: CInstantMessageMgr;
  private readonly outbox: Outbox;

  constructor(manager: CInstantMessageMgr, outbox: Outbox) {
    this.manager = manager;
    this.outbox = outbox;
  }

  mayManage = ({ nGrpLeader }: CConJ): boolean => nGrpLeader === this.userId || this.isSuper;

  private async showFailureOr<V>(
    failure: string,
    call: Promise<Result<V>>,
    done: (value: V) => void,
  ): Promise<boolean> {
    const response = await call;
    if (response.bOk) done(response.value);
    else showFailure(failure, response);
    return response.bOk;
  }

  async create(members: readonly number[], stToken: string): Promise<boolean> {
    const isLatest = startNavigation();
    const stMembers = [this.userId, ...members.filter((id) => id !== this.userId)].join(",");
    const call = this.calls.create({ stMembers, stToken });
    return this.showFailureOr("err.im.Failed to create the group", call, ({ stGID: stConJId }) => {
      this.manager.ensureListed({ stConJId, nLeader: this.userId, stMembers });
      this.manager.Contacted(stConJId);
      if (isLatest()) this.opened(stConJId);
    });
  }

  async removeMembers({ stId: stGID }: CConJ, members: readonly number[]): Promise<boolean> {
    const stMembers = members.join(",");
    const call = this.calls.removeMembers({ stGID, stMembers });
    return this.showFailureOr("err.im.Failed to remove the group member", call, () => {
      // super users may remove themselves
      if (members.includes(this.userId)) this.left(stGID);
      else this.changed(stGID, { nAction: GroupAction.removed, stMembers });
    });
  }

  async addMembers({ stId: stGID }: CConJ, members: readonly number[]): Promise<boolean> {
    const stMembers = members.join(",");
    const call = this.calls.addMembers({ stGID, stMembers });
    return this.showFailureOr("err.im.Failed to add the group member", call, () =>
      this.changed(stGID, { nAction: GroupAction.added, stMembers }),
    );
  }

  async ChangeGrpName(conversation: CConJ, stName: string): Promise<boolean> {
    if (stName === "" || stName === this.manager.GetConJName(conversation)) return true;
    const { stId: stGID } = conversation;
    return this.showFailureOr("err.im.Failed to rename the group", this.calls.rename({ stGID, stName }), () =>
      this.changed(stGID, { nAction: GroupAction.renamed, stName }),
    );
  }

  async ChangeLeader({ stId: stGID, nGrpLeader }: CConJ, nId: number): Promise<boolean> {
    const key = "dlg.im.set_leader_confirm";
    const names = { NewName: userNameOf(nId), OldName: userNameOf(nGrpLeader) };
    if (!(await askYesNo(lpk(key), lpkTip(key, names)))) return false;
    return this.showFailureOr("err.im.Failed to set up the group leader", this.calls.changeLeader({ stGID, nId }), () =>
      this.changed(stGID, { nAction: GroupAction.newLeader, nLeader: nId }),
    );
  }

  async exit({ stId: stGID }: CConJ): Promise<void> {
    const key = "dlg.im.exit_confirm";
    if (!(await askYesNo(lpk(key), lpkTip(key)))) return;
    const call = this.calls.removeMembers({ stGID, stMembers: String(this.userId) });
    await this.showFailureOr("err.im.Failed to exit the group", call, () => this.left(stGID));
  }

  /** Applies a change and adds the system message that the other members get from the server. */
  private changed(stConJId: string, change: GroupChange): void {
    this.manager.changeGroup(stConJId, change);
    const args = writeColumns(groupChangeColumns, new CConfig(), change);
    this.manager.AddConJMsg({ stConJId, iMsg: this.outbox.makeMessage(stConJId, BASE_IMSG_BASETYPE.GRP, args) });
  }
}
