/** The company's branches and departments. */
import { addAliases } from "../core/aliases.ts";
import { text } from "../core/record.ts";
import { type PathRow, PathTable } from "./named-table.ts";
import { CPartGroup } from "./records/company.ts";
import { Service } from "./service.ts";

export class GroupTable extends Service {
  apiPath = "/KVB/LCore";
  protected readonly groups = new PathTable(
    () => CPartGroup,
    ({ stId, stParent }) => [stId, stParent],
  );
  private lastLoadedDepartment = new CPartGroup();

  /** Returns a path, such as "Sales\Export". */
  GetGroupNameById(id: string): string {
    return this.groups.pathOf(id);
  }

  findDepartment(id: string): CPartGroup | undefined {
    return this.groups.get(id);
  }

  /** Returns the id of the department's manager. */
  GetGroupManagerId(id: string): number {
    return this.groups.get(id)?.nMgr ?? 0;
  }

  /**
   * Returns the manager to whom a user of this group reports. A group's own manager reports to the parent group's.
   * @param asManager 2 if the user is about to become the group's manager
   */
  findManagerIdOfUser(user: number, id: string, asManager?: number): number {
    const visitedGroupIds = new Set<string>();
    let group = this.groups.get(id);
    if (asManager === 2) group = this.groups.get(group?.stParent ?? "");
    while (group && !visitedGroupIds.has(group.stId)) {
      if (group.nMgr !== 0 && group.nMgr !== user) return group.nMgr;
      visitedGroupIds.add(group.stId);
      group = this.groups.get(group.stParent);
    }
    return 0;
  }

  UpdateGroupManager({ stDptId, nMgrId }: { stDptId: string; nMgrId: number }): void {
    const group = this.groups.get(stDptId);
    if (group) group.nMgr = nMgrId;
  }

  listDepartmentChoices(): PathRow[] {
    return this.groups.makeRowsWithPaths();
  }

  loadDepartment = this.defineRequest("POST Group/Get", text("ID"), (response, id) => {
    this.lastLoadedDepartment = new CPartGroup(id, response);
    return this.lastLoadedDepartment;
  });

  /** Returns the department that was loaded last. */
  GetCurGroup(): CPartGroup {
    return this.lastLoadedDepartment;
  }
}

addAliases(GroupTable, {
  GetGroupEntityById: "findDepartment",
  GetGroupMgrByUIDAndGroupId: "findManagerIdOfUser",
  GetMobileSelectFieldDptInfo: "listDepartmentChoices",
  GetGroupById: "loadDepartment",
});
