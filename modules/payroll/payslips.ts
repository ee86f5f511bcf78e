import { lpk, lpkList, models, type Operation, PagedService } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  CConfig,
  type Column,
  double,
  dword,
  type Id,
  nested,
  qword,
  readDisplayValue,
  sentIfNonZero,
  sentIfNotEmpty,
  ToFixedStr,
  text,
  values,
} from "#records";
import { payrollModel } from "./managers.ts";
import { CPartPayRoll, CPayslip } from "./payslip-records.ts";
import { makeAllowedRaisesTable } from "./salary-grades.ts";

/** A row of a payslip's details: a rule with its calculated value, or one of the two adjustments. */
export type SalaryRow = [name: string, value: string | number | boolean, remark: string];

type PayslipSalary = CPayslip["iSalary"];
type WithName<A> = A & { name: string };

export class CPayRoll extends CPayslip {
  declare iSalary: Omit<PayslipSalary, "iNetPayAdj" | "iRemitPayAdj"> & {
    iNetPayAdj: WithName<PayslipSalary["iNetPayAdj"]>;
    iRemitPayAdj: WithName<PayslipSalary["iRemitPayAdj"]>;
    gRules: SalaryRow[];
  };

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    const { cfgRules, cfgComments, iNetPayAdj, iRemitPayAdj } = this.iSalary;
    iNetPayAdj.name = lpk("hr_pr.epr.Net Pay Adj.");
    iRemitPayAdj.name = lpk("hr_pr.epr.Remit Pay Adj.");
    const salaryRuleRows = cfgRules.listValueNames(false).map(({ stValue: name }): SalaryRow => {
      return [name, readDisplayValue(cfgRules, name), cfgComments.ReadString("", name)];
    });
    const adjustmentRows = [iNetPayAdj, iRemitPayAdj].map(({ name, nAdjValue, stRemarks }): SalaryRow => {
      return [name, nAdjValue, stRemarks];
    });
    this.iSalary.gRules = [...salaryRuleRows, ...adjustmentRows];
  }
}

const compensationDaysColumn = sentIfNonZero(dword("CompDays"));
const payAdjustmentColumns = { fAdjValue: double("Adj. Value"), stRemarks: text("Remarks") };
const adjustmentRequestColumns = {
  stId: qword("ID"),
  iSalary: nested("Args", {
    iNetPayAdj: nested("Net Pay Adj.", payAdjustmentColumns),
    iRemitPayAdj: nested("Remit Pay Adj.", payAdjustmentColumns),
  }),
  stRemarks: text("Args\\Remarks"),
};
const wholeTreeColumn: Column<CConfig> = {
  sent: true,
  has: () => true,
  read: (tree) => tree,
  write: (tree, given) => tree.Import("", given),
};

/** Manager of payslips. The server calculates them. */
export class CPayRollMgr extends PagedService<CPartPayRoll, CPayRoll> {
  apiPath = "HR/PR/SVO/Payroll";
  rowClass = CPartPayRoll;
  recordClass = CPayRoll;
  private queryResults: CPartPayRoll[] = [];

  /** Filters of 0 are sent, too, because 0 is a valid state. */
  loadPayslips = this.defineListRequest({
    nPeriod: sentIfNotEmpty(dword("Period")),
    nSSoB: sentIfNotEmpty(dword("SSoB")),
    nState: sentIfNotEmpty(dword("State")),
    nEmployee: sentIfNotEmpty(dword("Employee")),
    stBefore: sentIfNotEmpty(qword("Before")),
  });
  AdvQuery = this.query((rows) => this.storeQueryResults(rows));

  // ---- actions on payslips ----

  private makeRequestWithCompensationDays(call: string, id: string): Operation<[id: Id, nCompDays?: number]> {
    const sendRequest = this.defineRequest(call, { nId: dword(id), nCompDays: compensationDaysColumn });
    return (nId, nCompDays, ...rest) => sendRequest({ nId: Number(nId), nCompDays }, ...rest);
  }
  /** Creates the payslips of a period. */
  BatchCreate = this.makeRequestWithCompensationDays("POST BatchCreate", "PrPrd");
  /** Creates the payslip of one employee. */
  CreateSinglePayRoll = this.makeRequestWithCompensationDays("POST Create", "UID");
  /** Recalculates the payslips of a formula set. */
  BatchRecalculate = this.makeRequestWithCompensationDays("POST BatchRecalculate", "SSoB");
  /** Confirms the payslips of a formula set. */
  BatchConfirm = this.defineRequest("POST BatchConfirm", dword("SSoB"));
  /** Marks the payslips of a period as paid. */
  BatchPay = this.defineRequest("POST BatchPay", dword("PrPrd"));
  Remove = this.defineRequest("POST Remove", qword("ID"));
  Confirm = this.defineRequest("POST Confirm", qword("ID"));
  Pay = this.defineRequest("POST Pay", qword("ID"));
  Recalculate = this.defineRequest("POST Recalculate", {
    ...adjustmentRequestColumns,
    nCompDays: sentIfNonZero(dword("Args\\CompDays")),
  });
  /** Changes the adjustments and remarks of a payslip. */
  PayAdjust = this.defineRequest("POST PayAdjust", {
    ...adjustmentRequestColumns,
    ggstComments: values("Args\\Comments", text),
  });
  /** Creates a request for salary adjustments, not a payslip. Callbacks get the response as the first argument. */
  Create = this.defineRequest(
    "POST /KVB/DAPI/HR/PR/SalGrdAdj/Create",
    wholeTreeColumn,
    (response) => response,
    new CConfig(),
  );

  // ---- the latest page ----

  /** Replaces the latest page with the payslips in a response. */
  RefreshPayRollTbl = (tree: CConfig): void => {
    this.page = this.rowsOf(tree);
  };
  /** Stores the payslips in a response as the query's result. */
  RefreshAdvQuery = (tree: CConfig): void => this.storeQueryResults(this.rowsOf(tree));
  private storeQueryResults(rows: CPartPayRoll[]): void {
    this.queryResults = rows;
    this.page = [...this.page, ...rows.filter((row) => !this.find(row.nId))];
  }

  /** Returns the latest page as rows for a grid. */
  GetListInfo = () => toGridRows(this.page);
  /** Returns the query's result as rows for a grid. */
  GetAdvQueryListInfo = (state?: number | null) =>
    toGridRows(this.queryResults.filter(({ nState }) => nState === (state ?? nState)));

  /** Loads the names of the page's users, passes the rows to the callback and clears the page. */
  async GetMobileListInfo({ fnCb }: { fnCb(rows: PayslipGridRow[]): void }): Promise<void> {
    const { page } = this;
    if (page.length > 0) await this.loadUserNames(page);
    // keep a page that was loaded in the meantime
    if (this.page === page) this.page = [];
    fnCb(toGridRows(page));
  }

  async loadUserNames(page: readonly CPartPayRoll[]): Promise<void> {
    const userIds = new Set(page.flatMap(({ nCreator, nAccounting }) => [nCreator, nAccounting]));
    await Promise.all([...userIds].map((id) => models().GetUserMgr().fetchName(id)));
  }

  /** Copies the current payslip into its row. A new payslip is added at the end. */
  override updateListRow = (): void => {
    const currentPayslip = this.getCurrent();
    if (!currentPayslip) return;
    const row = this.find(currentPayslip.nId);
    if (row) row.AssignFrom(currentPayslip);
    else this.page.push(new CPartPayRoll(currentPayslip.nId, currentPayslip.write(new CConfig(), true)));
  };

  listStateChoices({ bNotAddAny = false } = {}): [state: number, title: string][] {
    const states = lpkList("hr_pr.epr.status_list", 3);
    return bNotAddAny ? states : [...states, [-1, lpk("<Any>")]];
  }

  /** Removes "[Formula set]:" from the beginning of the rules' names. */
  removeFormulaSetNames(rows: SalaryRow[]): SalaryRow[] {
    for (const row of rows) row[0] = payrollModel().getSalaryFormulaMgr().ruleNameWithoutFormulaSet(row[0]);
    return rows;
  }

  /** Returns the allowed raises by grade and pay band. */
  GetSalaryGradeStatisticsModelData = makeAllowedRaisesTable;

  // ---- rights ----

  PayRollCanManage = () => this.HasPermission("#hr.pr.payroll.", BIT_MANAGE);
  PayRollPayCanManage = () => this.HasPermission("#hr.pr.payroll.pay.", BIT_MANAGE);
  PayRollCanQuery = () => this.HasPermission("#hr.pr.payroll.query.", BITS_READ);
  BasicCanRead = () => this.HasPermission("#hr.pr.payroll.basic.", BITS_READ);
  BasicInMgrCanRead = this.BasicCanRead;
  ReviewCanRead = () => this.HasPermission("#hr.pr.payroll.review.", BITS_READ);
}

addAliases(CPayRollMgr, {
  GetCurPayRoll: "getCurrent",
  AddOrUpdateCConfig: "updateListRow",
  GetEntityById: "find",
  RetriveList: "loadPayslips",
  GetPayRollState: "listStateChoices",
  SubRuleItemPrefix: "removeFormulaSetNames",
});

type PayslipGridRow = ReturnType<typeof makeGridRow>;

/** Third-party code expects the rows sorted by id. */
const toGridRows = (page: readonly CPartPayRoll[]): PayslipGridRow[] =>
  [...page].sort((a, b) => Number(BigInt(a.nId) - BigInt(b.nId))).map(makeGridRow);

/** Third-party grids use the cells by index, so their order is fixed. */
function makeGridRow(row: CPartPayRoll) {
  const { nEmployee, nState, nPeriod, nSalarySoB, nSoSec, nCreator, nAccounting, iSalary } = row;
  const { stDpt, stBranch, nSite, nCenter } = row;
  const allModels = models();
  const [userMgr, payroll] = [allModels.GetUserMgr(), payrollModel()];
  return [
    ...[row.nId, nEmployee, nState, nPeriod, row.stSettlementDay, nSalarySoB],
    ...[ToFixedStr(iSalary.nFinalNetPay), ToFixedStr(iSalary.nFinalRemitPay)],
    ...[nCreator, row.stCreateTime, nAccounting, row.stTimestamp, nSoSec],
    userMgr.GetUserNameById(nEmployee),
    lpk("hr_pr.epr.status_list", null, nState),
    payroll.getPeriodMgr().GetNameById(nPeriod),
    payroll.getSalaryFormulaMgr().GetNameById(nSalarySoB),
    payroll.getSocialSecurityMgr().GetNameById(nSoSec),
    userMgr.GetUserNameById(nCreator),
    userMgr.GetUserNameById(nAccounting),
    ...[stDpt, userMgr.GetGroupNameById(stDpt), stBranch, userMgr.GetGroupNameById(stBranch)],
    ...[nSite, allModels.getSiteAndPlaceMgr().getSiteOrPlaceName(nSite)],
    ...[nCenter, allModels.GetCostCenterMgr().GetNameById(nCenter)],
  ];
}
