import { lpk, models, Service } from "#client";
import { type CConfig, dword, sentIfGiven, key, qword, record, rows, text, time } from "#records";
import { pendingState, periodName, planType } from "../texts.ts";

/** A plan that somebody has to do something about. */
export class CPartPlan extends record({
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

/** Plans that somebody has to do something about: those that wait, those that go on, and what has been dealt with. */
export class PendingPlans extends Service {
  path = "HR/PE/SVO/Emp";
  private readonly lists: CPartPlan[][] = [[], [], []];

  RetriveScheduleList = this.request(
    "POST RetriveScheduleList",
    {
      nOffset: sentIfGiven(dword("Offset")),
      nLimit: sentIfGiven(dword("Limit")),
      nExportFor: sentIfGiven(dword("ExportFor")),
      nPeriod: sentIfGiven(dword("Period")),
      nPendingState: sentIfGiven(dword("PendingState")),
    },
    (answer, { nExportFor }) => this.refill(nExportFor, answer),
  );
  RefreshWaitForProcessPlan = (tree: CConfig) => this.refill(0, tree);
  RefreshOnGoingPlan = (tree: CConfig) => this.refill(1, tree);
  RefreshProcessedPlan = (tree: CConfig) => this.refill(2, tree);

  private refill(kind: number | undefined, tree: CConfig): void {
    this.lists[this.placeOf(kind)] = rows("", CPartPlan, "index").read(tree, "");
  }

  private placeOf = (kind?: number): number => (kind === 0 || kind === 1 ? kind : 2);

  /** What the last load brought, once. */
  GetPlanInfo(nExportFor?: number): (string | number)[][] {
    const place = this.placeOf(nExportFor);
    const plans = this.lists[place]!.filter(Boolean);
    this.lists[place] = [];
    return plans.map((plan) => {
      const { stSeq, stProcID, nSchdID, nEmployee, nPendingStatus, nPeriod, nType, stNumber, stName } = plan;
      const ids = [stSeq, stProcID, nSchdID, nEmployee, nPendingStatus, nPeriod, nType];
      const names = [models().GetUserMgr().GetUserNameById(nEmployee), departmentOf(nEmployee)];
      const titles = [pendingState(nPendingStatus), periodName(nPeriod), planType(nType)];
      return [...ids, stNumber, stName, plan.stTimestamp, ...names, ...titles];
    });
  }
}

function departmentOf(user: number): string {
  const users = models().GetUserMgr();
  const entry = users.GetUserTblEntityById(user);
  return entry ? users.GetGroupNameById(entry.stDepartment) : lpk("<Invalid>");
}
