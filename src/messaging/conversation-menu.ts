/*
 * Builds the menu entries from the state of the panel's open conversation. Labels and visibility
 * are settled once, when the menu is made, while the work waits in closures that run when an
 * entry's `value` is called. The group entries keep the conversation that was open at that moment,
 * even if the panel switches to another one later.
 */
import { lpk } from "../app/lpk.ts";
import type { GroupSettingsPage, IMsgIFramePanel } from "./panel.ts";

interface MenuChoice {
  value: () => unknown;
  text: string;
  /**
   * Leaving this out means shown: the final filter defaults it to true, so an explicit false is
   * needed to hide an entry.
   */
  isShown?: boolean;
}

/** Returns the menu of the open conversation. It has more entries for groups, and also for their leaders. */
export function makeConversationMenu(panel: IMsgIFramePanel): MenuChoice[] {
  const { activeConversation, groupEditor, userId, state } = panel;
  const { conversation } = activeConversation.state;
  if (!conversation) return [];
  const { nGrpLeader, gnMembers, stId, isGroup } = conversation;
  const mayManageGroup = groupEditor.mayManageGroup(conversation);
  const membersItemText = lpk(mayManageGroup ? "im.Management Group Member..." : "im.Add New Member...");
  const makeGroupPageOpener = (kind: GroupSettingsPage["kind"]) => () => {
    state.groupPage = { kind, conversation };
  };
  // Offered only outside groups, where `stId` is the other person's user id as a string, hence the
  // conversion to a number.
  const startNewGroup = () => panel.pickMembers(null, [userId, Number(stId)]);
  const menuChoices: MenuChoice[] = [
    { value: () => panel.ViewHistory(), text: lpk("History...") },
    { value: () => panel.pickMembers(conversation, gnMembers), text: membersItemText, isShown: isGroup },
    { value: makeGroupPageOpener("rename"), text: lpk("im.Change Group Name..."), isShown: isGroup },
    { value: makeGroupPageOpener("leader"), text: lpk("im.Change Leader..."), isShown: isGroup && mayManageGroup },
    { value: makeGroupPageOpener("members"), text: lpk("im.View Members..."), isShown: isGroup },
    {
      value: () => groupEditor.leaveGroup(conversation),
      text: lpk("im.Exit The Group"),
      isShown: isGroup && nGrpLeader !== userId,
    },
    { value: startNewGroup, text: lpk("im.Start a group chat..."), isShown: !isGroup },
    { value: () => panel.clearScreen(), text: lpk("Clear screen") },
  ];
  return menuChoices.filter(({ isShown = true }) => isShown);
}
