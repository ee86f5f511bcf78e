/*
 * Keeps the user's pending plans in three lists and turns them into rows of cells. An answer,
 * whether requested here or handed to a Refresh method, replaces one list; `GetPlanInfo` then
 * empties that list and adds the names of people, departments, states, periods and types. Loading
 * and reading choose the list by the same mapping of `nExportFor`, so both need the same value.
 */
import { lpk, models, Service } from "#client";
import { type CConfig, defineRecord, dword, key, qword, rows, sentIfGiven, text, time } from "#records";
import { pendingPlanStateTitleOf, periodNameOf, planTypeTitleOf } from "../texts.ts";

/** A project or routine that the user has to work on. */
export class CPartPlan extends defineRecord({
  stSeq: key(),
  stTimestamp: time("Timestamp"),
  nPeriod: dword("Period"),
  nOwner: dword("Owner UID"),
  nPendingStatus: dword("Pending Status"),
  stProcID: qword("ProcID"),
  nSchdID: dword("SchdID"),
  nEmployee: dword("Schd\\Employee"),
  nType: dword("Schd\\Type"),
  stNumber: text("Schd\\Number"),
  stName: text("Schd\\Name"),
}) {}

/** The user's plans in three lists. */
export class PendingPlanMgr extends Service {
  apiPath = "HR/PE/SVO/Emp";
  private readonly planLists: [waiting: CPartPlan[], ongoing: CPartPlan[], processed: CPartPlan[]] = [[], [], []];

  /** Loads one of the three lists. `GetPlanInfo` returns its rows. */
  RetriveScheduleList = this.defineRequest(
    "POST RetriveScheduleList",
    {
      nOffset: sentIfGiven(dword("Offset")),
      nLimit: sentIfGiven(dword("Limit")),
      nExportFor: sentIfGiven(dword("ExportFor")),
      nPeriod: sentIfGiven(dword("Period")),
      nPendingState: sentIfGiven(dword("PendingState")),
    },
    (response, { nExportFor }) => this.storePlans(nExportFor, response),
  );
  RefreshWaitForProcessPlan = (tree: CConfig) => this.storePlans(0, tree);
  RefreshOnGoingPlan = (tree: CConfig) => this.storePlans(1, tree);
  RefreshProcessedPlan = (tree: CConfig) => this.storePlans(2, tree);

  private storePlans(nExportFor: number | undefined, tree: CConfig): void {
    // Replaces the whole list, so rows that nobody has fetched yet are lost, and a request with
    // another `nOffset` doesn't append to earlier rows.
    this.planLists[this.getIndexOfPlanList(nExportFor)] = rows("", CPartPlan, "index").read(tree, "");
  }

  /**
   * 0 and 1 choose their own list; anything else, including undefined, chooses the processed plans
   * at index 2.
   */
  private getIndexOfPlanList = (nExportFor?: number): number => (nExportFor === 0 || nExportFor === 1 ? nExportFor : 2);

  /** Returns the rows of the last response and removes them, so a second call returns none. */
  GetPlanInfo(nExportFor?: number): (string | number)[][] {
    const listIndex = this.getIndexOfPlanList(nExportFor);
    // Makes a copy without gaps, which would otherwise break the destructuring below.
    const plans = this.planLists[listIndex]!.filter(Boolean);
    this.planLists[listIndex] = [];
    return plans.map((plan) => {
      const { stSeq, stProcID, nSchdID, nEmployee, nPendingStatus, nPeriod, nType, stNumber, stName } = plan;
      const planValues = [stSeq, stProcID, nSchdID, nEmployee, nPendingStatus, nPeriod, nType];
      const employeeAndDepartmentNames = [
        models().GetUserMgr().GetUserNameById(nEmployee),
        departmentNameOfUser(nEmployee),
      ];
      const statePeriodAndTypeNames = [
        pendingPlanStateTitleOf(nPendingStatus),
        periodNameOf(nPeriod),
        planTypeTitleOf(nType),
      ];
      // Readers depend on the position of the cells: 0 to 6 are `planValues`, 7 the number, 8 the
      // name, 9 the timestamp, 10 and 11 employee and department, 12 to 14 the titles.
      return [
        ...planValues,
        stNumber,
        stName,
        plan.stTimestamp,
        ...employeeAndDepartmentNames,
        ...statePeriodAndTypeNames,
      ];
    });
  }
}

function departmentNameOfUser(userId: number): string {
  const userMgr = models().GetUserMgr();
  const userRow = userMgr.GetUserTblEntityById(userId);
  // A user without a row in the table gets the text for "<Invalid>" instead of a department.
  return userRow ? userMgr.GetGroupNameById(userRow.stDepartment) : lpk("<Invalid>");
}
