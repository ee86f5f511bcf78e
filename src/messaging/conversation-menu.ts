import { lpk } from "../app/lpk.ts";
import type { GroupSettingsPage, IMsgIFramePanel } from "./panel.ts";

interface MenuChoice {
  value: () => unknown;
  text: string;
  isShown?: boolean;
}

/** Returns the menu of the open conversation. It has more entries for groups, and also for their leaders. */
export function conversationMenu(panel: IMsgIFramePanel): MenuChoice[] {
  const { activeConversation, groups, userId, state } = panel;
  const { conversation } = activeConversation.state;
  if (!conversation) return [];
  const { nGrpLeader, gnMembers, stId, isGroup } = conversation;
  const mayManage = groups.mayManageGroup(conversation);
  const members = lpk(mayManage ? "im.Management Group Member..." : "im.Add New Member...");
  const open = (kind: GroupSettingsPage["kind"]) => () => {
    state.groupPage = { kind, conversation };
  };
  const newGroup = () => panel.pickMembers(null, [userId, Number(stId)]);
  const items: MenuChoice[] = [
    { value: () => panel.ViewHistory(), text: lpk("History...") },
    { value: () => panel.pickMembers(conversation, gnMembers), text: members, isShown: isGroup },
    { value: open("rename"), text: lpk("im.Change Group Name..."), isShown: isGroup },
    { value: open("leader"), text: lpk("im.Change Leader..."), isShown: isGroup && mayManage },
    { value: open("members"), text: lpk("im.View Members..."), isShown: isGroup },
    {
      value: () => groups.leaveGroup(conversation),
      text: lpk("im.Exit The Group"),
      isShown: isGroup && nGrpLeader !== userId,
    },
    { value: newGroup, text: lpk("im.Start a group chat..."), isShown: !isGroup },
    { value: () => panel.clearScreen(), text: lpk("Clear screen") },
  ];
  return items.filter(({ isShown = true }) => isShown);
}
