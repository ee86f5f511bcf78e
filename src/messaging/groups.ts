/** Actions on groups: create, rename, change members and leader, leave. */
import { askYesNo, showFailure } from "../app/boxes.ts";
import { lpk, lpkTip } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { writeColumns } from "../core/record.ts";
import type { Result } from "../model/service.ts";
import { userNameOrIdOf } from "../model/user-names.ts";
import { startNavigation } from "../ui/pending-navigation.ts";
import type { CConJ } from "./conversation.ts";
import { GroupRequests } from "./group-calls.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import type { Outbox } from "./outbox.ts";
import { GroupAction, type GroupChange, groupChangeColumns, messageTypes } from "./records.ts";

/**
 * Runs the user's changes to groups. An action sends its request first and touches the local
 * conversation only after the server has agreed, so a failure leaves nothing to undo. The boolean
 * results tell the caller whether the action succeeded.
 */
export class GroupEditor {
  /**
   * Read once, so the logged-in user must be known before an editor is created.
   */
  readonly userId = models().getLoggedInUserMgr().GetLoginUserId();
  readonly isSuperUser = models().getLoggedInUserMgr().LoginUserIsSuperUser();
  /** Called when a new group can be opened. Set by the panel. */
  onGroupCreated: (id: string) => void = () => {};
  /** Called when the user has left a group. Set by the panel. */
  onGroupLeft: (id: string) => void = () => {};
  private readonly groupRequests = new GroupRequests();
  private readonly messageMgr: CInstantMessageMgr;
  private readonly outbox: Outbox;

  constructor(messageMgr: CInstantMessageMgr, outbox: Outbox) {
    this.messageMgr = messageMgr;
    this.outbox = outbox;
  }

  mayManageGroup = ({ nGrpLeader }: CConJ): boolean => nGrpLeader === this.userId || this.isSuperUser;

  /**
   * Waits for the response, then either runs `onSuccess` or shows the failure, so callers get
   * false rather than an exception when the server refuses. `onSuccess` isn't awaited, so it has
   * to do its work synchronously.
   */
  private async applyOrShowFailure<V>(
    failureTextId: string,
    request: Promise<Result<V>>,
    onSuccess: (value: V) => void,
  ): Promise<boolean> {
    const response = await request;
    if (response.bOk) onSuccess(response.value);
    else showFailure(failureTextId, response);
    return response.bOk;
  }

  async createGroup(memberIds: readonly number[], stToken: string): Promise<boolean> {
    // Taken before the request: if the user goes elsewhere while it runs, the group is still
    // listed but isn't opened over the newer page.
    const isLatestNavigation = startNavigation();
    // The user comes first and just once: user 5 with the members 7, 5 and 9 gives "5,7,9".
    const memberIdText = [this.userId, ...memberIds.filter((id) => id !== this.userId)].join(",");
    const request = this.groupRequests.createGroup({ stMembers: memberIdText, stToken });
    return this.applyOrShowFailure("err.im.Failed to create the group", request, ({ stGID: stConJId }) => {
      // The group is listed before the callback runs, so that it can be found when it is opened.
      this.messageMgr.ensureListed({ stConJId, nLeader: this.userId, stMembers: memberIdText });
      this.messageMgr.updateLastContact(stConJId);
      if (isLatestNavigation()) this.onGroupCreated(stConJId);
    });
  }

  async removeMembers({ stId: stGID }: CConJ, memberIds: readonly number[]): Promise<boolean> {
    const memberIdText = memberIds.join(",");
    const request = this.groupRequests.removeMembers({ stGID, stMembers: memberIdText });
    // If the user is among the removed members, the group counts as left, and neither the change
    // nor a system message is added to it.
    return this.applyOrShowFailure("err.im.Failed to remove the group member", request, () => {
      // super users may remove themselves
      if (memberIds.includes(this.userId)) this.onGroupLeft(stGID);
      else this.applyOwnGroupChange(stGID, { nAction: GroupAction.removed, stMembers: memberIdText });
    });
  }

  async addMembers({ stId: stGID }: CConJ, memberIds: readonly number[]): Promise<boolean> {
    const memberIdText = memberIds.join(",");
    const addMembersRequest = this.groupRequests.addMembers({ stGID, stMembers: memberIdText });
    return this.applyOrShowFailure("err.im.Failed to add the group member", addMembersRequest, () =>
      this.applyOwnGroupChange(stGID, { nAction: GroupAction.added, stMembers: memberIdText }),
    );
  }

  async renameGroup(conversation: CConJ, stName: string): Promise<boolean> {
    // An empty or unchanged name counts as done without a request, so the caller gets true as
    // after a real change.
    if (stName === "" || stName === this.messageMgr.GetConJName(conversation)) return true;
    const { stId: stGID } = conversation;
    return this.applyOrShowFailure(
      "err.im.Failed to rename the group",
      this.groupRequests.renameGroup({ stGID, stName }),
      () => this.applyOwnGroupChange(stGID, { nAction: GroupAction.renamed, stName }),
    );
  }

  async changeLeader({ stId: stGID, nGrpLeader }: CConJ, nId: number): Promise<boolean> {
    const confirmTextKey = "dlg.im.set_leader_confirm";
    const leaderNames = { NewName: userNameOrIdOf(nId), OldName: userNameOrIdOf(nGrpLeader) };
    // Declining gives false, just like a failed request, but sends nothing and shows no failure.
    if (!(await askYesNo(lpk(confirmTextKey), lpkTip(confirmTextKey, leaderNames)))) return false;
    return this.applyOrShowFailure(
      "err.im.Failed to set up the group leader",
      this.groupRequests.changeLeader({ stGID, nId }),
      () => this.applyOwnGroupChange(stGID, { nAction: GroupAction.newLeader, nLeader: nId }),
    );
  }

  async leaveGroup({ stId: stGID }: CConJ): Promise<void> {
    const confirmTextKey = "dlg.im.exit_confirm";
    if (!(await askYesNo(lpk(confirmTextKey), lpkTip(confirmTextKey)))) return;
    const request = this.groupRequests.removeMembers({ stGID, stMembers: String(this.userId) });
    // Unlike the removal of others, this adds no system message, since the user is no longer a
    // member.
    await this.applyOrShowFailure("err.im.Failed to exit the group", request, () => this.onGroupLeft(stGID));
  }

  /** Applies a change and adds the system message that the other members get from the server. */
  private applyOwnGroupChange(stConJId: string, change: GroupChange): void {
    this.messageMgr.applyGroupChange(stConJId, change);
    // The same change object feeds both the conversation and the message's details, so the two
    // can't disagree. A rename, for example, passes only the action and the new name.
    const messageArguments = writeColumns(groupChangeColumns, new CConfig(), change);
    // Added on this client only; the request has already told the server about the change.
    this.messageMgr.AddConJMsg({
      stConJId,
      iMsg: this.outbox.makeMessage(stConJId, messageTypes.GRP, messageArguments),
    });
  }
}
