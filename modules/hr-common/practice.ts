/** The module's calls and sample data on the practice server. */
import { writeColumns } from "#records";
import type { Area } from "../../server/area.ts";
import type { Company } from "../../server/company.ts";
import { requestStoreOf } from "../../server/requests.ts";
import { say } from "../../server/say.ts";
import { PracticeTable, tableCalls } from "../../server/setting-table.ts";
import { values } from "../../server/trees.ts";
import { sampleJobs } from "./practice/jobs.ts";
import {
  CBankAcct,
  CCmpMdl,
  CJobPosition,
  CPartBankAcct,
  CPartCmpMdl,
  CPartJobPosition,
  CPartPayGrd,
  CPayGrd,
} from "./records.ts";
import { userSections } from "./sections.ts";

function addAppealScheme(company: Company): void {
  requestStoreOf(company).addScheme({
    name: say("员工申诉|Employee Appeal"),
    phrase: "appeal complaint",
    type: 65808,
    options: { "Appeal Types": ["考勤|Attendance", "薪资|Pay", "绩效|Performance"].map(say) },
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

const makeJobTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/JobPos",
    right: "#hr.jobpos.",
    restrictedParts: ["basic", ["paygrd", "PayGrd"], "cust"],
    row: CPartJobPosition,
    record: CJobPosition,
    names: ({ stNumber, stTitle }) => [stNumber, stTitle],
    notFoundError: "err.jobpos.notexist",
    duplicateError: "err.jobpos.duplicated",
    seeds: sampleJobs,
    advOpt: values({ "Hide Range": "X*" }),
  });

const makeGradeTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/PayGrd",
    right: "#hr.paygrd.",
    restrictedParts: ["basic", ["salary", "Low", "Middle", "High"], "cust"],
    row: CPartPayGrd,
    record: CPayGrd,
    names: ({ stCategory, stGrade }) => [`${stCategory}-${stGrade}`],
    seeds: [
      { stCategory: say("管理|Management"), stGrade: "M1", nLow: 20000, nMiddle: 30000, nHigh: 40000 },
      { stCategory: say("专业|Professional"), stGrade: "P1", nLow: 8000, nMiddle: 12000, nHigh: 16000 },
    ],
  });

const makeCompetencyTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/CmpMdl",
    right: "#hr.compmdl.",
    restrictedParts: ["basic", "cust"],
    row: CPartCmpMdl,
    record: CCmpMdl,
    names: ({ stNum, stName }) => [stNum, stName],
    seeds: [
      {
        nType: 0,
        stNum: "C01",
        stName: say("沟通|Communication"),
        gLvList: [
          [1, say("能表达清楚|Speaks clearly")],
          [2, say("能说服他人|Convinces others")],
        ],
      },
      { nType: 2, stNum: "C02", stName: say("谈判|Negotiation"), gLvList: [[1, say("了解流程|Knows the process")]] },
    ],
  });

const [salaryCard, expensesCard] = [say("工资卡|Salary card"), say("报销卡|Expenses card")];
const industrialBank = say("工商银行|ICBC");
const merchantsBank = say("招商银行|China Merchants Bank");

const makeAccountTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/BankAcct",
    right: "#hr.bankacct.",
    restrictedParts: ["basic", "further", "cust"],
    row: CPartBankAcct,
    record: CBankAcct,
    seeds: [
      {
        stName: say("标准账套|Standard Accounts"),
        ggstCards: [
          [salaryCard, industrialBank, ""],
          [expensesCard, merchantsBank, ""],
        ],
      },
      { stName: say("工资账套|Salary Account Only"), ggstCards: [[salaryCard, industrialBank, ""]] },
    ],
    advOpt: values({ Banks: [merchantsBank, industrialBank, say("建设银行|China Construction Bank")] }),
  });

/** Gives everybody a job, a salary and two bank cards. */
function seedUserSections(company: Company): void {
  for (const { id, department, ext } of company.people.values()) {
    const isManager = company.group(department).manager === id;
    const jobPositionId = id === 4 ? 1 : isManager ? 2 : ({ 11: 3, 13: 4 }[department] ?? 5);
    const cardNumberEnd = String(id).padStart(4, "0");
    const sectionData = {
      iJobInfo: {
        nJobPosition: jobPositionId,
        nSalary: 8000 + jobPositionId * 500,
        nSalaryType: 0,
        _fJobLoS: 18 + (id % 30),
      },
      iBankAcct: {
        nAccountSet: 1,
        ggstCards: [
          [salaryCard, industrialBank, `622202100100${cardNumberEnd}`, "", say("上海分行|Shanghai Branch"), "ICBKCNBJ"],
          [
            expensesCard,
            merchantsBank,
            `621483210000${cardNumberEnd}`,
            "",
            say("上海分行|Shanghai Branch"),
            "CMBCCNBS",
          ],
        ],
      },
    };
    const { iJobInfo, iBankAcct } = userSections;
    writeColumns({ iJobInfo, iBankAcct }, ext, sectionData, true);
  }
}

export default function createHrCommonArea(company: Company): Area {
  addAppealScheme(company);
  seedUserSections(company);
  const tables = {
    JobPos: makeJobTable(),
    CmpMdl: makeCompetencyTable(),
    PayGrd: makeGradeTable(),
    BankAcct: makeAccountTable(),
  };
  return {
    ...tableCalls("/KVB/DAPI/HR/CMN", tables),
    "POST /KVB/DAPI/HR/JobPos/QueryUsersTakeJob": ({ body }) => {
      const jobId = body.ReadDWord("", "ID");
      const jobHolders = [...company.people.values()].filter(
        ({ ext }) => ext.ReadDWord("#user.hr.jobpos.", "Job Position") === jobId,
      );
      return values({ "UID List": jobHolders.map(({ id }) => id).join(",") });
    },
  };
}
