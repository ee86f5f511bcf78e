import { lpk, lpkList, models, type Operation, PagedService } from "#client";
import {
  BIT_MANAGE,
  BITS_READ,
  CConfig,
  type Column,
  double,
  dword,
  GetValueByType,
  type Id,
  nested,
  qword,
  sentIfNonZero,
  sentIfNotEmpty,
  ToFixedStr,
  text,
  values,
} from "#records";
import { managers } from "./managers.ts";
import { CPartPayRoll, CPayslip } from "./payslip-records.ts";
import { GetSalaryGradeStatisticsModelData } from "./salary-grades.ts";

/** A row of a payslip's details: a rule with its calculated value, or one of the two adjustments. */
export type SalaryRow = [name: string, value: string | number | boolean, remark: string];

type Salary = CPayslip["iSalary"];
type Named<A> = A & { name: string };

export class CPayRoll extends CPayslip {
  declare iSalary: Omit<Salary, "iNetPayAdj" | "iRemitPayAdj"> & {
    iNetPayAdj: Named<Salary["iNetPayAdj"]>;
    iRemitPayAdj: Named<Salary["iRemitPayAdj"]>;
    gRules: SalaryRow[];
  };

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    const { cfgRules, cfgComments, iNetPayAdj, iRemitPayAdj } = this.iSalary;
    iNetPayAdj.name = lpk("hr_pr.epr.Net Pay Adj.");
    iRemitPayAdj.name = lpk("hr_pr.epr.Remit Pay Adj.");
    const rules = cfgRules.GetAllValues(false).map(({ stValue: name }): SalaryRow => {
      return [name, GetValueByType(cfgRules, name), cfgComments.ReadString("", name)];
    });
    const adjustments = [iNetPayAdj, iRemitPayAdj].map(({ name, nAdjValue, stRemarks }): SalaryRow => {
      return [name, nAdjValue, stRemarks];
    });
    this.iSalary.gRules = [...rules, ...adjustments];
  }
}

const optionalCompDays = sentIfNonZero(dword("CompDays"));
const adjustment = { fAdjValue: double("Adj. Value"), stRemarks: text("Remarks") };
const adjustmentColumns = {
  stId: qword("ID"),
  iSalary: nested("Args", {
    iNetPayAdj: nested("Net Pay Adj.", adjustment),
    iRemitPayAdj: nested("Remit Pay Adj.", adjustment),
  }),
  stRemarks: text("Args\\Remarks"),
};
const givenTree: Column<CConfig> = {
  sent: true,
  has: () => true,
  read: (tree) => tree,
  write: (tree, given) => tree.Import("", given),
};

/** Manager of payslips. The server calculates them. */
export class CPayRollMgr extends PagedService<CPartPayRoll, CPayRoll> {
  path = "HR/PR/SVO/Payroll";
  row = CPartPayRoll;
  record = CPayRoll;
  private found: CPartPayRoll[] = [];

  /** Filters of 0 are sent, too, because 0 is a valid state. */
  RetriveList = this.list({
    nPeriod: sentIfNotEmpty(dword("Period")),
    nSSoB: sentIfNotEmpty(dword("SSoB")),
    nState: sentIfNotEmpty(dword("State")),
    nEmployee: sentIfNotEmpty(dword("Employee")),
    stBefore: sentIfNotEmpty(qword("Before")),
  });
  AdvQuery = this.query((rows) => this.keepFound(rows));

  // ---- actions on payslips ----

  private requestWithDays(call: string, id: string): Operation<[id: Id, nCompDays?: number]> {
    const ask = this.request(call, { nId: dword(id), nCompDays: optionalCompDays });
    return (nId, nCompDays, ...rest) => ask({ nId: Number(nId), nCompDays }, ...rest);
  }
  BatchCreate = this.requestWithDays("POST BatchCreate", "PrPrd");
  CreateSinglePayRoll = this.requestWithDays("POST Create", "UID");
  BatchRecalculate = this.requestWithDays("POST BatchRecalculate", "SSoB");
  BatchConfirm = this.request("POST BatchConfirm", dword("SSoB"));
  BatchPay = this.request("POST BatchPay", dword("PrPrd"));
  Remove = this.request("POST Remove", qword("ID"));
  Confirm = this.request("POST Confirm", qword("ID"));
  Pay = this.request("POST Pay", qword("ID"));
  Recalculate = this.request("POST Recalculate", {
    ...adjustmentColumns,
    nCompDays: sentIfNonZero(dword("Args\\CompDays")),
  });
  PayAdjust = this.request("POST PayAdjust", { ...adjustmentColumns, ggstComments: values("Args\\Comments", text) });
  /** Creates a salary plan. Callbacks get the response as the first argument. */
  Create = this.request("POST /KVB/DAPI/HR/PR/SalGrdAdj/Create", givenTree, (response) => response, new CConfig());

  // ---- the latest page ----

  RefreshPayRollTbl = (tree: CConfig): void => {
    this.page = this.rowsOf(tree);
  };
  RefreshAdvQuery = (tree: CConfig): void => this.keepFound(this.rowsOf(tree));
  private keepFound(rows: CPartPayRoll[]): void {
    this.found = rows;
    this.page = [...this.page, ...rows.filter((row) => !this.find(row.nId))];
  }

  GetListInfo = () => listInfo(this.page);
  GetAdvQueryListInfo = (state?: number | null) =>
    listInfo(this.found.filter(({ nState }) => nState === (state ?? nState)));

  /** Loads the names of the page's users, and then passes the rows to the callback and clears the page. */
  async GetMobileListInfo({ fnCb }: { fnCb(rows: ListInfo[]): void }): Promise<void> {
    const { page } = this;
    if (page.length > 0) await this.loadNames(page);
    // keep a page that was loaded in the meantime
    if (this.page === page) this.page = [];
    fnCb(listInfo(page));
  }

  async loadNames(page: readonly CPartPayRoll[]): Promise<void> {
    const userIds = new Set(page.flatMap(({ nCreator, nAccounting }) => [nCreator, nAccounting]));
    await Promise.all([...userIds].map((id) => models().GetUserMgr().fetchName(id)));
  }

  GetEntityById = (id: Id): CPartPayRoll | null => this.find(id);
  GetCurPayRoll = (bNew?: boolean) => this.getCurrent(bNew);

  AddOrUpdateCConfig(): void {
    const payslip = this.getCurrent();
    if (!payslip) return;
    const row = this.find(payslip.nId);
    if (row) row.AssignFrom(payslip);
    else this.page.push(new CPartPayRoll(payslip.nId, payslip.write(new CConfig(), true)));
  }

  GetPayRollState({ bNotAddAny = false } = {}): [state: number, title: string][] {
    const states = lpkList("hr_pr.epr.status_list", 3);
    return bNotAddAny ? states : [...states, [-1, lpk("<Any>")]];
  }

  SubRuleItemPrefix(rows: SalaryRow[]): SalaryRow[] {
    for (const row of rows) row[0] = managers().GetSsobMgr().SubstrSsobPrefix(row[0]);
    return rows;
  }

  GetSalaryGradeStatisticsModelData = GetSalaryGradeStatisticsModelData;

  // ---- rights ----

  PayRollCanManage = () => this.HasPermission("#hr.pr.payroll.", BIT_MANAGE);
  PayRollPayCanManage = () => this.HasPermission("#hr.pr.payroll.pay.", BIT_MANAGE);
  PayRollCanQuery = () => this.HasPermission("#hr.pr.payroll.query.", BITS_READ);
  BasicCanRead = () => this.HasPermission("#hr.pr.payroll.basic.", BITS_READ);
  BasicInMgrCanRead = this.BasicCanRead;
  ReviewCanRead = () => this.HasPermission("#hr.pr.payroll.review.", BITS_READ);
}

type ListInfo = ReturnType<typeof gridRowOf>;

/** Third-party code expects the rows sorted by id. */
const listInfo = (page: readonly CPartPayRoll[]): ListInfo[] =>
  [...page].sort((a, b) => Number(BigInt(a.nId) - BigInt(b.nId))).map(gridRowOf);

/** Third-party grids use the cells by index, so their order is fixed. */
function gridRowOf(row: CPartPayRoll) {
  const { nEmployee, nState, nPeriod, nSalarySoB, nSoSec, nCreator, nAccounting, iSalary } = row;
  const { stDpt, stBranch, nSite, nCenter } = row;
  const root = models();
  const [users, payroll] = [root.GetUserMgr(), managers()];
  return [
    ...[row.nId, nEmployee, nState, nPeriod, row.stSettlementDay, nSalarySoB],
    ...[ToFixedStr(iSalary.nFinalNetPay), ToFixedStr(iSalary.nFinalRemitPay)],
    ...[nCreator, row.stCreateTime, nAccounting, row.stTimestamp, nSoSec],
    users.GetUserNameById(nEmployee),
    lpk("hr_pr.epr.status_list", null, nState),
    payroll.GetPrdMgr().GetNameById(nPeriod),
    payroll.GetSsobMgr().GetNameById(nSalarySoB),
    payroll.GetSosecMgr().GetNameById(nSoSec),
    users.GetUserNameById(nCreator),
    users.GetUserNameById(nAccounting),
    ...[stDpt, users.GetGroupNameById(stDpt), stBranch, users.GetGroupNameById(stBranch)],
    ...[nSite, root.GetSiteGeoMgr().GetCityNameById(nSite)],
    ...[nCenter, root.GetCostCenterMgr().GetNameById(nCenter)],
  ];
}
