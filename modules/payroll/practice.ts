/** The module's calls and sample data on the practice server. */
import { BIT_MANAGE, BIT_VIEW, CConfig, double, nested, text } from "#records";
import { type Area, type Call, idIn, Refusal, requirePermission } from "../../server/area.ts";
import { allow, type Company } from "../../server/company.ts";
import { tableCalls } from "../../server/setting-table.ts";
import { columns, values } from "../../server/trees.ts";
import { STATUS } from "./payslip-records.ts";
import { Payroll, payslipPath, StoredPayslip, sumOf } from "./practice/payslips.ts";
import { addSalaryRequests } from "./practice/requests.ts";
import { seedPayslips, seedSections } from "./practice/seeds.ts";
import { makeTables } from "./practice/tables.ts";

const path = "/KVB/DAPI/HR/PR";

const adjustment = { nAdjValue: double("Adj. Value"), stRemarks: text("Remarks") };
const [netPay, remitPay] = ["Net Pay Adj.", "Remit Pay Adj."].map((name) => nested(`Args\\${name}`, adjustment));

export default function payrollArea(company: Company): Area {
  allow(company, ["employee", "manager"], {
    windows: ["#payroll_mgr."],
    rights: { "#hr.pr.payroll.review.": BIT_VIEW },
  });
  allow(company, ["hr", "admin"], { windows: ["#payroll_mgr."] });
  const tables = makeTables();
  seedSections(company);
  const payroll = new Payroll(company, tables);
  seedPayslips(company, payroll);
  const createPlanRequest = addSalaryRequests(company);

  const numberIn = ({ body }: Call, name: string) => body.ReadDWord("", name);
  const personIn = (call: Call) => company.person(numberIn(call, "UID"));
  const withManageRight =
    (run: (call: Call) => unknown, right = "#hr.pr.payroll."): Area[string] =>
    (call) => {
      requirePermission(call, right, BIT_MANAGE);
      const answer = run(call);
      return answer instanceof CConfig ? answer : undefined;
    };
  const withPayRight = (run: (call: Call) => unknown) => withManageRight(run, "#hr.pr.payroll.pay.");

  const newPayslip = (call: Call): Partial<StoredPayslip> => {
    const iSalary = { ...new StoredPayslip().iSalary, nCompDays: numberIn(call, "CompDays") };
    return { nCreator: call.user.id, iSalary };
  };
  const adjust =
    ({ body }: Call, compDays?: number) =>
    (payslip: StoredPayslip) => {
      Object.assign(payslip.iSalary, {
        nCompDays: compDays ?? payslip.iSalary.nCompDays,
        iNetPayAdj: netPay!.read(body, ""),
        iRemitPayAdj: remitPay!.read(body, ""),
        stRemarks: body.ReadString("Args", "Remarks"),
      });
      if (body.IsSubkeyExist("Args\\Comments")) payslip.iSalary.cfgComments = body.ObtainSubkey("Args\\Comments");
    };

  const { [`DELETE ${payslipPath}/Remove`]: _, ...readCalls } = payroll.payslips.area;
  return {
    ...tableCalls(path, { Period: tables.periods, SoSec: tables.ruleSets, SSoB: tables.books }),
    [`POST ${path}/SSoB/CalcSalary`]: withManageRight((call) => {
      const rules = payroll.compute(personIn(call), numberIn(call, "ID"), numberIn(call, "CompDays"));
      const pay = ["double", sumOf(rules)] as const;
      const response = columns({ "Net Pay": pay, "Remit Pay": pay });
      response.Replace("Rules", rules);
      return response;
    }),
    [`POST ${path}/SalGrdAdj/Create`]: withManageRight(({ body, user, push }) =>
      values({ ID: BigInt(createPlanRequest(body, user.id, push)) }),
    ),

    ...readCalls,
    [`POST ${payslipPath}/Create`]: withManageRight((call) => {
      payroll.createFor(personIn(call), newPayslip(call));
    }),
    [`POST ${payslipPath}/BatchCreate`]: withManageRight((call) =>
      payroll.createAll(numberIn(call, "PrPrd"), newPayslip(call)),
    ),
    [`POST ${payslipPath}/Recalculate`]: withManageRight((call) => {
      // clients don't send the number of days if it is 0
      payroll.edit(idIn(call), adjust(call, call.body.ReadDWord("Args", "CompDays")), true);
    }),
    [`POST ${payslipPath}/PayAdjust`]: withManageRight((call) => payroll.edit(idIn(call), adjust(call))),
    [`POST ${payslipPath}/BatchRecalculate`]: withManageRight((call) => {
      const compDays = numberIn(call, "CompDays");
      for (const id of payroll.findIds(STATUS.AUDIT, ({ nSalarySoB }) => nSalarySoB === numberIn(call, "SSoB"))) {
        payroll.edit(id, ({ iSalary }) => void Object.assign(iSalary, { nCompDays: compDays }), true);
      }
    }),
    [`POST ${payslipPath}/Confirm`]: withManageRight((call) => payroll.changeState(idIn(call), STATUS.CONFIRMED)),
    [`POST ${payslipPath}/BatchConfirm`]: withManageRight((call) => {
      const ids = payroll.findIds(STATUS.AUDIT, ({ nSalarySoB }) => nSalarySoB === numberIn(call, "SSoB"));
      for (const id of ids) payroll.changeState(id, STATUS.CONFIRMED);
    }),
    [`POST ${payslipPath}/Pay`]: withPayRight((call) => payroll.changeState(idIn(call), STATUS.PAID, call.user.id)),
    [`POST ${payslipPath}/BatchPay`]: withPayRight((call) => {
      const ids = payroll.findIds(STATUS.CONFIRMED, ({ nPeriod }) => nPeriod === numberIn(call, "PrPrd"));
      for (const id of ids) payroll.changeState(id, STATUS.PAID, call.user.id);
    }),
    [`POST ${payslipPath}/Remove`]: withManageRight((call) => {
      if (payroll.payslips.get(idIn(call)).nState === STATUS.PAID) throw new Refusal("err.pr.payroll.state", "", 409);
      payroll.payslips.remove(idIn(call));
    }),
  };
}
