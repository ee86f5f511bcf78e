/** The company's periods, contributions and ways to compute a salary. */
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
    parts: ["basic", "cust"],
    row: CPartPayRollPrd,
    record: CPayRollPrd,
    seeds: [
      { stName: "每月 25 日", stSettlementDay: 25 },
      { stName: "月末", stSettlementDay: endOfMonth },
      { stName: "每月 5 日", stSettlementDay: 5, stDeprecated: outOfUse },
    ],
  }),
  ruleSets: new PracticeTable({
    path: `${path}/SoSec`,
    right: "#hr.pr.sosec.",
    parts: ["basic", ["further", "Rules"], "cust"],
    row: CPartPayRollSosec,
    record: CPayRollSosec,
    seeds: [
      { stName: "上海社保", nCity: 1, iRules: { 养老: contribution(0.08), 医疗: contribution(0.02) } },
      { stName: "苏州社保", nCity: 2, iRules: { 养老: contribution(0.08), 失业: contribution(0.005) } },
      { stName: "深圳社保", nCity: 3, iRules: { 生育: contribution(0) }, stDeprecated: outOfUse },
    ],
  }),
  books: new PracticeTable({
    path: `${path}/SSoB`,
    right: "#hr.pr.ssob.",
    parts: ["basic", ["further", "Rules", "Net Pay Formula", "Remit Formula"], "cust"],
    row: CPartSsob,
    record: CPayRollSsob,
    seeds: [
      {
        stName: "标准账套",
        stNetPayFormula: '#("基本工资") + #("岗位津贴") - #("社保")',
        stRemitFormula: "net",
        iSalaryStructure: { 基本工资: { stRemarks: "每月" }, 岗位津贴: { stRemarks: "" } },
        iRules: {
          基本工资: rule('$("基本工资")'),
          岗位津贴: rule('$("岗位津贴")'),
          社保: rule('SoSec("养老") + SoSec("医疗")'),
          年终奖: rule('$("基本工资")', december, true),
        },
      },
      { stName: "计件账套", stDesc: "装配车间" },
    ],
  }),
});
export type Tables = ReturnType<typeof makeTables>;
