/** The module's calls and sample data on the practice server. */
import { BIT_MANAGE, BIT_VIEW, CConfig, double, nested, text } from "#records";
import { type Company, grantPermissions } from "../../server/company.ts";
import { type ApiCall, idIn, Refusal, type Routes, requirePermission } from "../../server/routes.ts";
import { createTableRoutes } from "../../server/setting-table.ts";
import { makeColumnTree, makeTree } from "../../server/trees.ts";
import { payslipStatus } from "./payslip-records.ts";
import { Payroll, payslipPath, StoredPayslip, sumSalaryItems } from "./practice/payslips.ts";
import { addSalarySchemes } from "./practice/requests.ts";
import { seedPayslips, seedSalaries } from "./practice/seeds.ts";
import { makePayrollTables } from "./practice/tables.ts";

const apiPath = "/KVB/DAPI/HR/PR";

/**
 * An adjustment is an amount with a remark. Net pay and remit pay use the same pair, so both are
 * described once here.
 */
const payAdjustmentColumns = { nAdjValue: double("Adj. Value"), stRemarks: text("Remarks") };
/**
 * The names are the subkeys under `Args` in the request body, for example `Args\Net Pay Adj.`.
 * Each column reads its whole subkey as one object, which becomes `iNetPayAdj` or `iRemitPayAdj`
 * of a payslip.
 */
const [netPayAdjustmentColumn, remitPayAdjustmentColumn] = ["Net Pay Adj.", "Remit Pay Adj."].map((name) =>
  nested(`Args\\${name}`, payAdjustmentColumns),
);

/**
 * The order of the steps matters. Salaries are seeded before payslips, because the items of a
 * payslip are computed from the person's stored salary, and before `addSalarySchemes`, which reads
 * the base salary of person 1 for its sample request. The tables come before `Payroll`, which
 * looks up periods and formula sets in them.
 */
export default function createPayrollRoutes(company: Company): Routes {
  grantPermissions(company, ["employee", "manager"], {
    mainListKeys: ["#payroll_mgr."],
    rights: { "#hr.pr.payroll.review.": BIT_VIEW },
  });
  grantPermissions(company, ["hr", "admin"], { mainListKeys: ["#payroll_mgr."] });
  const payrollTables = makePayrollTables();
  seedSalaries(company);
  const payroll = new Payroll(company, payrollTables);
  seedPayslips(company, payroll);
  const createSalaryPlanRequest = addSalarySchemes(company);

  const readNumber = ({ body }: ApiCall, name: string) => body.ReadDWord("", name);
  const findPerson = (call: ApiCall) => company.findPerson(readNumber(call, "UID"));
  // Checks the right before `run`, so a refused call changes nothing. Only a `CConfig` result
  // becomes a response; whatever else a handler returns is turned into undefined.
  const makeRouteWithManageRight =
    (run: (call: ApiCall) => unknown, right = "#hr.pr.payroll."): Routes[string] =>
    (call) => {
      requirePermission(call, right, BIT_MANAGE);
      const response = run(call);
      return response instanceof CConfig ? response : undefined;
    };
  // Paying needs its own right, so a user who may confirm payslips can't pay them by that right
  // alone.
  const makeRouteWithPayRight = (run: (call: ApiCall) => unknown) =>
    makeRouteWithManageRight(run, "#hr.pr.payroll.pay.");

  // Starts from the default `iSalary` because `createPayslip` replaces that object as a whole.
  // With only `nCompDays` in it, `updateTotals` would find no adjustments to add.
  const makePayslipValues = (call: ApiCall): Partial<StoredPayslip> => {
    const salaryValues = { ...new StoredPayslip().iSalary, nCompDays: readNumber(call, "CompDays") };
    return { nCreator: call.user.id, iSalary: salaryValues };
  };
  // Builds the change that `editPayslip` applies once it has checked the state. Without
  // `compensationDays` the payslip keeps its days; an explicit 0 does replace them, since `??`
  // passes over only null and undefined.
  const makePayslipAdjuster =
    ({ body }: ApiCall, compensationDays?: number) =>
    (payslip: StoredPayslip) => {
      Object.assign(payslip.iSalary, {
        nCompDays: compensationDays ?? payslip.iSalary.nCompDays,
        iNetPayAdj: netPayAdjustmentColumn!.read(body, ""),
        iRemitPayAdj: remitPayAdjustmentColumn!.read(body, ""),
        stRemarks: body.ReadString("Args", "Remarks"),
      });
      // Comments are replaced only if the client sends them, unlike the adjustments and remarks
      // above, which are overwritten on each call.
      if (body.IsSubkeyExist("Args\\Comments")) payslip.iSalary.cfgComments = body.ObtainSubkey("Args\\Comments");
    };

  // The list's own DELETE route is left out. Removal goes through the POST route to the same path
  // below, which first looks at the state of the payslip.
  const { [`DELETE ${payslipPath}/Remove`]: _, ...readHandlers } = payroll.payslips.routes;
  return {
    ...createTableRoutes(apiPath, {
      Period: payrollTables.periods,
      SoSec: payrollTables.ruleSets,
      SSoB: payrollTables.formulaSets,
    }),
    [`POST ${apiPath}/SSoB/CalcSalary`]: makeRouteWithManageRight((call) => {
      // A trial calculation: the formula set and the days come from the call, not from a payslip,
      // and nothing is stored.
      const salaryItems = payroll.calculateSalaryItems(
        findPerson(call),
        readNumber(call, "ID"),
        readNumber(call, "CompDays"),
      );
      // Both totals are the plain sum of the items, because a trial has no adjustments that could
      // make them differ.
      const payValue = ["double", sumSalaryItems(salaryItems)] as const;
      const response = makeColumnTree({ "Net Pay": payValue, "Remit Pay": payValue });
      response.Replace("Rules", salaryItems);
      return response;
    }),
    [`POST ${apiPath}/SalGrdAdj/Create`]: makeRouteWithManageRight(({ body, user, push }) =>
      makeTree({ ID: BigInt(createSalaryPlanRequest(body, user.id, push)) }),
    ),

    ...readHandlers,
    [`POST ${payslipPath}/Create`]: makeRouteWithManageRight((call) => {
      payroll.createNextPayslip(findPerson(call), makePayslipValues(call));
    }),
    [`POST ${payslipPath}/BatchCreate`]: makeRouteWithManageRight((call) =>
      payroll.createMissingPayslips(readNumber(call, "PrPrd"), makePayslipValues(call)),
    ),
    [`POST ${payslipPath}/Recalculate`]: makeRouteWithManageRight((call) => {
      // clients don't send the number of days if it is 0
      payroll.editPayslip(idIn(call), makePayslipAdjuster(call, call.body.ReadDWord("Args", "CompDays")), true);
    }),
    [`POST ${payslipPath}/PayAdjust`]: makeRouteWithManageRight((call) =>
      payroll.editPayslip(idIn(call), makePayslipAdjuster(call)),
    ),
    [`POST ${payslipPath}/BatchRecalculate`]: makeRouteWithManageRight((call) => {
      const compensationDays = readNumber(call, "CompDays");
      // The ids are collected in an array before the first edit. Only payslips in audit are
      // picked, since `editPayslip` throws for others and would end the loop halfway.
      for (const id of payroll.findPayslipIds(
        payslipStatus.AUDIT,
        ({ nSalarySoB }) => nSalarySoB === readNumber(call, "SSoB"),
      )) {
        // Sets only the days, so adjustments and comments stay. The final `true` rebuilds the
        // items, because compensation depends on the days.
        payroll.editPayslip(id, ({ iSalary }) => void Object.assign(iSalary, { nCompDays: compensationDays }), true);
      }
    }),
    [`POST ${payslipPath}/Confirm`]: makeRouteWithManageRight((call) =>
      payroll.changeState(idIn(call), payslipStatus.CONFIRMED),
    ),
    [`POST ${payslipPath}/BatchConfirm`]: makeRouteWithManageRight((call) => {
      const payslipIds = payroll.findPayslipIds(
        payslipStatus.AUDIT,
        ({ nSalarySoB }) => nSalarySoB === readNumber(call, "SSoB"),
      );
      for (const id of payslipIds) payroll.changeState(id, payslipStatus.CONFIRMED);
    }),
    [`POST ${payslipPath}/Pay`]: makeRouteWithPayRight((call) =>
      payroll.changeState(idIn(call), payslipStatus.PAID, call.user.id),
    ),
    [`POST ${payslipPath}/BatchPay`]: makeRouteWithPayRight((call) => {
      // Only confirmed payslips can become paid, so the filter keeps `changeState` from throwing
      // in the loop. The caller's id is recorded as the accountant.
      const payslipIds = payroll.findPayslipIds(
        payslipStatus.CONFIRMED,
        ({ nPeriod }) => nPeriod === readNumber(call, "PrPrd"),
      );
      for (const id of payslipIds) payroll.changeState(id, payslipStatus.PAID, call.user.id);
    }),
    [`POST ${payslipPath}/Remove`]: makeRouteWithManageRight((call) => {
      // The state is read before removal. A paid payslip is refused with 409, while one in audit
      // or confirmed can still be removed.
      if (payroll.payslips.get(idIn(call)).nState === payslipStatus.PAID)
        throw new Refusal("err.pr.payroll.state", "", 409);
      payroll.payslips.remove(idIn(call));
    }),
  };
}
