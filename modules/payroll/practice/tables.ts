/** Setting tables of payroll: periods, social insurance and salary formulas. */
import { say } from "../../../server/say.ts";
import { PracticeTable } from "../../../server/setting-table.ts";
import {
  CPartPayRollPrd,
  CPartPayRollSosec,
  CPartSsob,
  CPayRollPrd,
  CPayRollSosec,
  CPayRollSsob,
  endOfMonth,
} from "../tables/records.ts";

const path = "/KVB/DAPI/HR/PR";
const outOfUse = "1609459200000000";
const [always, december] = [4095, 2048];

export const standardBooks = say("标准账套|Standard Scheme");
export const baseSalary = say("基本工资|Base Salary");
export const allowance = say("岗位津贴|Job Allowance");
export const socialInsurance = say("社保|Social Insurance");
const [pension, medical] = [say("养老|Pension"), say("医疗|Medical")];

const contribution = (rate: number) => ({ stFormula: `base * ${rate}`, stRemarks: "" });
const rule = (stFormula: string, nActiveMonths = always, bHideFromReview = false) => ({
  stFormula,
  nActiveMonths,
  bHideFromReview,
  stRemarks: "",
});

export const makeTables = () => ({
  periods: new PracticeTable({
    path: `${path}/Period`,
    right: "#hr.pr.period.",
    restrictedParts: ["basic", "cust"],
    row: CPartPayRollPrd,
    record: CPayRollPrd,
    seeds: [
      { stName: say("每月 25 日|25th of the month"), stSettlementDay: 25 },
      { stName: say("月末|End of month"), stSettlementDay: endOfMonth },
      { stName: say("每月 5 日|5th of the month"), stSettlementDay: 5, stDeprecated: outOfUse },
    ],
  }),
  ruleSets: new PracticeTable({
    path: `${path}/SoSec`,
    right: "#hr.pr.sosec.",
    restrictedParts: ["basic", ["further", "Rules"], "cust"],
    row: CPartPayRollSosec,
    record: CPayRollSosec,
    seeds: [
      {
        stName: say("上海社保|Shanghai Social Insurance"),
        nCity: 1,
        iRules: { [pension]: contribution(0.08), [medical]: contribution(0.02) },
      },
      {
        stName: say("苏州社保|Suzhou Social Insurance"),
        nCity: 2,
        iRules: { [pension]: contribution(0.08), [say("失业|Unemployment")]: contribution(0.005) },
      },
      {
        stName: say("深圳社保|Shenzhen Social Insurance"),
        nCity: 3,
        iRules: { [say("生育|Maternity")]: contribution(0) },
        stDeprecated: outOfUse,
      },
    ],
  }),
  books: new PracticeTable({
    path: `${path}/SSoB`,
    right: "#hr.pr.ssob.",
    restrictedParts: ["basic", ["further", "Rules", "Net Pay Formula", "Remit Formula"], "cust"],
    row: CPartSsob,
    record: CPayRollSsob,
    seeds: [
      {
        stName: standardBooks,
        stNetPayFormula: `#("${baseSalary}") + #("${allowance}") - #("${socialInsurance}")`,
        stRemitFormula: "net",
        iSalaryStructure: { [baseSalary]: { stRemarks: say("每月|Monthly") }, [allowance]: { stRemarks: "" } },
        iRules: {
          [baseSalary]: rule(`$("${baseSalary}")`),
          [allowance]: rule(`$("${allowance}")`),
          [socialInsurance]: rule(`SoSec("${pension}") + SoSec("${medical}")`),
          [say("年终奖|Year-End Bonus")]: rule(`$("${baseSalary}")`, december, true),
        },
      },
      { stName: say("计件账套|Piecework Scheme"), stDesc: say("装配车间|Assembly") },
    ],
  }),
});
export type Tables = ReturnType<typeof makeTables>;
