/** The module's calls and records on the practice server. */
import { writeColumns } from "#records";
import type { Area } from "../../server/area.ts";
import type { Company } from "../../server/company.ts";
import { requestsOf } from "../../server/requests.ts";
import { PracticeTable, tableCalls } from "../../server/setting-table.ts";
import { values } from "../../server/trees.ts";
import {
  CBankAcct,
  CCmpMdl,
  CJobPosition,
  CPartBankAcct,
  CPartCmpMdl,
  CPartJobPosition,
  CPartPayGrd,
  CPayGrd,
  userSections,
} from "./records.ts";

const job = (stNumber: string, stTitle: string, nGrade: number, stPromoteJob = ""): Partial<CJobPosition> => ({
  stNumber,
  stTitle,
  nGrade,
  stPromoteJob,
  stCategory: nGrade < 8 ? "管理类" : "专业类",
  stFamily: stNumber.startsWith("S") ? "销售" : "职能",
  stLevel: `P${20 - nGrade}`,
  nPayGrd: nGrade < 8 ? 1 : 2,
});

function addAppeals(company: Company): void {
  requestsOf(company).addScheme({
    name: "员工申诉",
    phrase: "appeal complaint",
    type: 65808,
    options: { "Appeal Types": ["考勤", "薪资", "绩效"] },
    columns: {
      Appeal: { Precursor: "qword", Type: "text", Desc: "text", Request: "text", Indictee: "dword", Arbiter: "dword" },
    },
    target: (form) => form.ReadDWord("Appeal", "Indictee"),
    steps: [
      {
        path: "R,2",
        fields: { Results: { Verification: "dword", "Cut off Day": "qword", Conclusion: "text", Solution: "text" } },
      },
      {
        path: "R,3",
        fields: { Review: { Satisfaction: "dword", "Actual Completion Date": "qword", Feedback: "text" } },
      },
    ],
  });
}

const jobTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/JobPos",
    right: "#hr.jobpos.",
    parts: ["basic", ["paygrd", "PayGrd"], "cust"],
    row: CPartJobPosition,
    record: CJobPosition,
    names: ({ stNumber, stTitle }) => [stNumber, stTitle],
    missing: "err.jobpos.notexist",
    duplicated: "err.jobpos.duplicated",
    seeds: [
      job("M01", "总经理", 0),
      job("M02", "部门经理", 5, "1"),
      job("S01", "销售代表", 12, "2,6"),
      job("H01", "人事专员", 11, "2"),
      job("D01", "研发工程师", 9, "2"),
      job("S02", "大客户经理", 8, "2"),
      { ...job("P01", "打字员", 17), stDeprecated: "1609459200000000" },
    ],
    advOpt: values({ "Hide Range": "X*" }),
  });

const gradeTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/PayGrd",
    right: "#hr.paygrd.",
    parts: ["basic", ["salary", "Low", "Middle", "High"], "cust"],
    row: CPartPayGrd,
    record: CPayGrd,
    names: ({ stCategory, stGrade }) => [`${stCategory}-${stGrade}`],
    seeds: [
      { stCategory: "管理", stGrade: "M1", nLow: 20000, nMiddle: 30000, nHigh: 40000 },
      { stCategory: "专业", stGrade: "P1", nLow: 8000, nMiddle: 12000, nHigh: 16000 },
    ],
  });

const competencyTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/CmpMdl",
    right: "#hr.compmdl.",
    parts: ["basic", "cust"],
    row: CPartCmpMdl,
    record: CCmpMdl,
    names: ({ stNum, stName }) => [stNum, stName],
    seeds: [
      {
        nType: 0,
        stNum: "C01",
        stName: "沟通",
        gLvList: [
          [1, "能表达清楚"],
          [2, "能说服他人"],
        ],
      },
      { nType: 2, stNum: "C02", stName: "谈判", gLvList: [[1, "了解流程"]] },
    ],
  });

const accountTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/BankAcct",
    right: "#hr.bankacct.",
    parts: ["basic", "further", "cust"],
    row: CPartBankAcct,
    record: CBankAcct,
    seeds: [
      {
        stName: "标准账套",
        ggstCards: [
          ["工资卡", "工商银行", ""],
          ["报销卡", "招商银行", ""],
        ],
      },
      { stName: "工资账套", ggstCards: [["工资卡", "工商银行", ""]] },
    ],
    advOpt: values({ Banks: ["招商银行", "工商银行", "建设银行"] }),
  });

/** Everybody has a job, a salary and two cards. */
function seedSections(company: Company): void {
  for (const { id, department, ext } of company.people.values()) {
    const isManager = company.group(department).manager === id;
    const nJobPosition = id === 4 ? 1 : isManager ? 2 : ({ 11: 3, 13: 4 }[department] ?? 5);
    const card = String(id).padStart(4, "0");
    const sections = {
      iJobInfo: { nJobPosition, nSalary: 8000 + nJobPosition * 500, nSalaryType: 0, _fJobLoS: 18 + (id % 30) },
      iBankAcct: {
        nAccountSet: 1,
        ggstCards: [
          ["工资卡", "工商银行", `622202100100${card}`, "", "上海分行", "ICBKCNBJ"],
          ["报销卡", "招商银行", `621483210000${card}`, "", "上海分行", "CMBCCNBS"],
        ],
      },
    };
    const { iJobInfo, iBankAcct } = userSections;
    writeColumns({ iJobInfo, iBankAcct }, ext, sections, true);
  }
}

export default function hrCommonArea(company: Company): Area {
  addAppeals(company);
  seedSections(company);
  const tables = { JobPos: jobTable(), CmpMdl: competencyTable(), PayGrd: gradeTable(), BankAcct: accountTable() };
  return {
    ...tableCalls("/KVB/DAPI/HR/CMN", tables),
    "POST /KVB/DAPI/HR/JobPos/QueryUsersTakeJob": ({ body }) => {
      const wanted = body.ReadDWord("", "ID");
      const holders = [...company.people.values()].filter(
        ({ ext }) => ext.ReadDWord("#user.hr.jobpos.", "Job Position") === wanted,
      );
      return values({ "UID List": holders.map(({ id }) => id).join(",") });
    },
  };
}
