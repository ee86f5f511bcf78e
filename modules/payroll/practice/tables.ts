/** Setting tables of payroll: periods, social insurance and salary formulas. */
import { localize } from "../../../server/localize.ts";
import { PracticeTable } from "../../../server/setting-table.ts";
import {
  CPartPayRollPrd,
  CPartPayRollSosec,
  CPartSsob,
  CPayRollPrd,
  CPayRollSosec,
  CPayRollSsob,
  lastDayOfMonthCode,
} from "../tables/records.ts";

const apiPath = "/KVB/DAPI/HR/PR";
const deprecationTimeOfSampleRows = "1609459200000000"; // 1 January 2021, in microseconds
/**
 * One bit for each month, with January as the lowest. 4095 sets all twelve bits; 2048 is the
 * twelfth alone.
 */
const [allMonths, onlyDecember] = [4095, 2048];

/**
 * These names serve as keys as well as labels: in the salary structure of a person, in the items
 * of a payslip and inside the formula texts below. Code that needs one of them should import the
 * constant, because a differently spelled text would find no value.
 */
export const standardFormulaSetName = localize("标准账套|Standard Scheme");
export const baseSalaryName = localize("基本工资|Base Salary");
export const allowanceName = localize("岗位津贴|Job Allowance");
export const socialInsuranceName = localize("社保|Social Insurance");
const [pensionName, medicalInsuranceName] = [localize("养老|Pension"), localize("医疗|Medical")];

/**
 * The rate becomes part of the formula text, so 0.08 gives "base * 0.08".
 */
const makeContributionRule = (rate: number) => ({ stFormula: `base * ${rate}`, stRemarks: "" });
/**
 * By default a rule applies in every month and is shown in the review. The year-end bonus
 * overrides both, with December only and hidden.
 */
const makePayRule = (stFormula: string, nActiveMonths = allMonths, bHideFromReview = false) => ({
  stFormula,
  nActiveMonths,
  bHideFromReview,
  stRemarks: "",
});

/**
 * Builds new tables on each call, so every set of payroll routes has its own rows and edits in one
 * don't show in another. `createPayrollRoutes` publishes the three tables as settings and hands
 * the same objects to `Payroll`, so an edited settlement day or set name counts from the next
 * calculation on. The deprecated samples give clients old rows to display. The second formula set
 * has only a name and a description, which leaves the other fields to the record's defaults.
 */
export const makePayrollTables = () => ({
  periods: new PracticeTable({
    path: `${apiPath}/Period`,
    right: "#hr.pr.period.",
    restrictedParts: ["basic", "cust"],
    row: CPartPayRollPrd,
    record: CPayRollPrd,
    sampleRecords: [
      { stName: localize("每月 25 日|25th of the month"), stSettlementDay: 25 },
      { stName: localize("月末|End of month"), stSettlementDay: lastDayOfMonthCode },
      { stName: localize("每月 5 日|5th of the month"), stSettlementDay: 5, stDeprecated: deprecationTimeOfSampleRows },
    ],
  }),
  ruleSets: new PracticeTable({
    path: `${apiPath}/SoSec`,
    right: "#hr.pr.sosec.",
    restrictedParts: ["basic", ["further", "Rules"], "cust"],
    row: CPartPayRollSosec,
    record: CPayRollSosec,
    sampleRecords: [
      {
        stName: localize("上海社保|Shanghai Social Insurance"),
        nCity: 1,
        iRules: { [pensionName]: makeContributionRule(0.08), [medicalInsuranceName]: makeContributionRule(0.02) },
      },
      {
        stName: localize("苏州社保|Suzhou Social Insurance"),
        nCity: 2,
        iRules: {
          [pensionName]: makeContributionRule(0.08),
          [localize("失业|Unemployment")]: makeContributionRule(0.005),
        },
      },
      {
        stName: localize("深圳社保|Shenzhen Social Insurance"),
        nCity: 3,
        iRules: { [localize("生育|Maternity")]: makeContributionRule(0) },
        stDeprecated: deprecationTimeOfSampleRows,
      },
    ],
  }),
  formulaSets: new PracticeTable({
    path: `${apiPath}/SSoB`,
    right: "#hr.pr.ssob.",
    restrictedParts: ["basic", ["further", "Rules", "Net Pay Formula", "Remit Formula"], "cust"],
    row: CPartSsob,
    record: CPayRollSsob,
    sampleRecords: [
      {
        stName: standardFormulaSetName,
        stNetPayFormula: `#("${baseSalaryName}") + #("${allowanceName}") - #("${socialInsuranceName}")`,
        stRemitFormula: "net",
        iSalaryStructure: {
          [baseSalaryName]: { stRemarks: localize("每月|Monthly") },
          [allowanceName]: { stRemarks: "" },
        },
        iRules: {
          [baseSalaryName]: makePayRule(`$("${baseSalaryName}")`),
          [allowanceName]: makePayRule(`$("${allowanceName}")`),
          [socialInsuranceName]: makePayRule(`SoSec("${pensionName}") + SoSec("${medicalInsuranceName}")`),
          [localize("年终奖|Year-End Bonus")]: makePayRule(`$("${baseSalaryName}")`, onlyDecember, true),
        },
      },
      { stName: localize("计件账套|Piecework Scheme"), stDesc: localize("装配车间|Assembly") },
    ],
  }),
});
/**
 * Derived from the function, so a table added there is known to `Payroll` without a second
 * declaration.
 */
export type PayrollTables = ReturnType<typeof makePayrollTables>;
