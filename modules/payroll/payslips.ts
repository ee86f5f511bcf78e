import { lpk, lpkList, models, type Operation, PagedService } from "#client";
import {
  BIT_MANAGE,
  BITS_READ,
  CConfig,
  type Column,
  double,
  dword,
  sentIfNotEmpty,
  GetValueByType,
  type Id,
  nested,
  sentIfNonZero,
  qword,
  ToFixedStr,
  text,
  values,
} from "#records";
import { managers } from "./managers.ts";
import { CPartPayRoll, CPayslip } from "./payslip-records.ts";
import { GetSalaryGradeStatisticsModelData } from "./salary-grades.ts";

/** Where a pay comes from: its rules as the server has computed them, then both adjustments. */
export type SalaryLine = [name: string, value: string | number | boolean, remark: string];

type Salary = CPayslip["iSalary"];
type Named<A> = A & { name: string };

export class CPayRoll extends CPayslip {
  declare iSalary: Omit<Salary, "iNetPayAdj" | "iRemitPayAdj"> & {
    iNetPayAdj: Named<Salary["iNetPayAdj"]>;
    iRemitPayAdj: Named<Salary["iRemitPayAdj"]>;
    gRules: SalaryLine[];
  };

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    const { cfgRules, cfgComments, iNetPayAdj, iRemitPayAdj } = this.iSalary;
    iNetPayAdj.name = lpk("hr_pr.epr.Net Pay Adj.");
    iRemitPayAdj.name = lpk("hr_pr.epr.Remit Pay Adj.");
    const rules = cfgRules.GetAllValues(false).map(({ stValue: name }): SalaryLine => {
      return [name, GetValueByType(cfgRules, name), cfgComments.ReadString("", name)];
    });
    const adjustments = [iNetPayAdj, iRemitPayAdj].map(({ name, nAdjValue, stRemarks }): SalaryLine => {
      return [name, nAdjValue, stRemarks];
    });
    this.iSalary.gRules = [...rules, ...adjustments];
  }
}

const compDays = sentIfNonZero(dword("CompDays"));
const adjustment = { fAdjValue: double("Adj. Value"), stRemarks: text("Remarks") };
const adjusted = {
  stId: qword("ID"),
  iSalary: nested("Args", {
    iNetPayAdj: nested("Net Pay Adj.", adjustment),
    iRemitPayAdj: nested("Remit Pay Adj.", adjustment),
  }),
  stRemarks: text("Args\\Remarks"),
};
const wholeTree: Column<CConfig> = {
  sent: true,
  has: () => true,
  read: (tree) => tree,
  write: (tree, given) => tree.Import("", given),
};

/** The server computes payslips; this asks for them, and for what is done with them. */
export class CPayRollMgr extends PagedService<CPartPayRoll, CPayRoll> {
  path = "HR/PR/SVO/Payroll";
  row = CPartPayRoll;
  record = CPayRoll;
  private found: CPartPayRoll[] = [];

  /** 0 is a filter, too. */
  RetriveList = this.list({
    nPeriod: sentIfNotEmpty(dword("Period")),
    nSSoB: sentIfNotEmpty(dword("SSoB")),
    nState: sentIfNotEmpty(dword("State")),
    nEmployee: sentIfNotEmpty(dword("Employee")),
    stBefore: sentIfNotEmpty(qword("Before")),
  });
  AdvQuery = this.query((rows) => this.takeFound(rows));

  // ---- what is done with payslips ----

  private withDays(call: string, id: string): Operation<[id: Id, nCompDays?: number]> {
    const ask = this.request(call, { nId: dword(id), nCompDays: compDays });
    return (nId, nCompDays, ...rest) => ask({ nId: Number(nId), nCompDays }, ...rest);
  }
  BatchCreate = this.withDays("POST BatchCreate", "PrPrd");
  CreateSinglePayRoll = this.withDays("POST Create", "UID");
  BatchRecalculate = this.withDays("POST BatchRecalculate", "SSoB");
  BatchConfirm = this.request("POST BatchConfirm", dword("SSoB"));
  BatchPay = this.request("POST BatchPay", dword("PrPrd"));
  Remove = this.request("POST Remove", qword("ID"));
  Confirm = this.request("POST Confirm", qword("ID"));
  Pay = this.request("POST Pay", qword("ID"));
  Recalculate = this.request("POST Recalculate", { ...adjusted, nCompDays: sentIfNonZero(dword("Args\\CompDays")) });
  PayAdjust = this.request("POST PayAdjust", { ...adjusted, ggstComments: values("Args\\Comments", text) });
  /** Starts a salary plan; the callback gets the answer first. */
  Create = this.request("POST /KVB/DAPI/HR/PR/SalGrdAdj/Create", wholeTree, (answer) => answer, new CConfig());

  // ---- the last page ----

  RefreshPayRollTbl = (tree: CConfig): void => {
    this.page = this.rowsOf(tree);
  };
  RefreshAdvQuery = (tree: CConfig): void => this.takeFound(this.rowsOf(tree));
  private takeFound(rows: CPartPayRoll[]): void {
    this.found = rows;
    this.page = [...this.page, ...rows.filter((row) => !this.find(row.nId))];
  }

  GetListInfo = () => listInfo(this.page);
  GetAdvQueryListInfo = (state?: number | null) =>
    listInfo(this.found.filter(({ nState }) => nState === (state ?? nState)));

  /** Hands the page over, with the names of people whom the client doesn't know yet. */
  async GetMobileListInfo({ fnCb }: { fnCb(rows: ListInfo[]): void }): Promise<void> {
    const { page } = this;
    if (page.length > 0) await this.loadNames(page);
    // another page may have come meanwhile
    if (this.page === page) this.page = [];
    fnCb(listInfo(page));
  }

  async loadNames(page: readonly CPartPayRoll[]): Promise<void> {
    const people = new Set(page.flatMap(({ nCreator, nAccounting }) => [nCreator, nAccounting]));
    await Promise.all([...people].map((id) => models().GetUserMgr().fetchName(id)));
  }

  GetEntityById = (id: Id): CPartPayRoll | null => this.find(id);
  GetCurPayRoll = (bNew?: boolean) => this.current(bNew);

  AddOrUpdateCConfig(): void {
    const payslip = this.current();
    if (!payslip) return;
    const row = this.find(payslip.nId);
    if (row) row.AssignFrom(payslip);
    else this.page.push(new CPartPayRoll(payslip.nId, payslip.write(new CConfig(), true)));
  }

  GetPayRollState({ bNotAddAny = false } = {}): [state: number, title: string][] {
    const states = lpkList("hr_pr.epr.status_list", 3);
    return bNotAddAny ? states : [...states, [-1, lpk("<Any>")]];
  }

  SubRuleItemPrefix(lines: SalaryLine[]): SalaryLine[] {
    for (const line of lines) line[0] = managers().GetSsobMgr().SubstrSsobPrefix(line[0]);
    return lines;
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

type ListInfo = ReturnType<typeof rowOf>;

/** Lists of others go by the ids, whatever the server's order. */
const listInfo = (page: readonly CPartPayRoll[]): ListInfo[] =>
  [...page].sort((a, b) => Number(BigInt(a.nId) - BigInt(b.nId))).map(rowOf);

/** By the places that grids of others know. */
function rowOf(row: CPartPayRoll) {
  const { nEmployee, nState, nPeriod, nSalarySoB, nSoSec, nCreator, nAccounting, iSalary } = row;
  const { stDpt, stBranch, nSite, nCenter } = row;
  const root = models();
  const [users, own] = [root.GetUserMgr(), managers()];
  return [
    ...[row.nId, nEmployee, nState, nPeriod, row.stSettlementDay, nSalarySoB],
    ...[ToFixedStr(iSalary.nFinalNetPay), ToFixedStr(iSalary.nFinalRemitPay)],
    ...[nCreator, row.stCreateTime, nAccounting, row.stTimestamp, nSoSec],
    users.GetUserNameById(nEmployee),
    lpk("hr_pr.epr.status_list", null, nState),
    own.GetPrdMgr().GetNameById(nPeriod),
    own.GetSsobMgr().GetNameById(nSalarySoB),
    own.GetSosecMgr().GetNameById(nSoSec),
    users.GetUserNameById(nCreator),
    users.GetUserNameById(nAccounting),
    ...[stDpt, users.GetGroupNameById(stDpt), stBranch, users.GetGroupNameById(stBranch)],
    ...[nSite, root.GetSiteGeoMgr().GetCityNameById(nSite)],
    ...[nCenter, root.GetCostCenterMgr().GetNameById(nCenter)],
  ];
}
