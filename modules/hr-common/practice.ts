/** The module's calls and sample data on the practice server. */
import { writeColumns } from "#records";
import type { Company } from "../../server/company.ts";
import { localize } from "../../server/localize.ts";
import { requestStoreOf } from "../../server/requests.ts";
import type { Routes } from "../../server/routes.ts";
import { createTableRoutes, PracticeTable } from "../../server/setting-table.ts";
import { makeTree } from "../../server/trees.ts";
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
import { userHrColumns } from "./sections.ts";

function addAppealScheme(company: Company): void {
  requestStoreOf(company).addScheme({
    name: localize("员工申诉|Employee Appeal"),
    searchWords: "appeal complaint",
    type: 65808,
    options: { "Appeal Types": ["考勤|Attendance", "薪资|Pay", "绩效|Performance"].map(localize) },
    columns: {
      Appeal: { Precursor: "qword", Type: "text", Desc: "text", Request: "text", Indictee: "dword", Arbiter: "dword" },
    },
    targetIdOf: (form) => form.ReadDWord("Appeal", "Indictee"),
    steps: [
      {
        approverCode: "R,2",
        fields: { Results: { Verification: "dword", "Cut off Day": "qword", Conclusion: "text", Solution: "text" } },
      },
      {
        approverCode: "R,3",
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
    searchTexts: ({ stNumber, stTitle }) => [stNumber, stTitle],
    notFoundError: "err.jobpos.notexist",
    duplicateError: "err.jobpos.duplicated",
    sampleRecords: sampleJobs,
    advancedOptions: makeTree({ "Hide Range": "X*" }),
  });

const makePayGradeTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/PayGrd",
    right: "#hr.paygrd.",
    restrictedParts: ["basic", ["salary", "Low", "Middle", "High"], "cust"],
    row: CPartPayGrd,
    record: CPayGrd,
    searchTexts: ({ stCategory, stGrade }) => [`${stCategory}-${stGrade}`],
    sampleRecords: [
      { stCategory: localize("管理|Management"), stGrade: "M1", nLow: 20000, nMiddle: 30000, nHigh: 40000 },
      { stCategory: localize("专业|Professional"), stGrade: "P1", nLow: 8000, nMiddle: 12000, nHigh: 16000 },
    ],
  });

const makeCompetencyTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/CmpMdl",
    right: "#hr.compmdl.",
    restrictedParts: ["basic", "cust"],
    row: CPartCmpMdl,
    record: CCmpMdl,
    searchTexts: ({ stNum, stName }) => [stNum, stName],
    sampleRecords: [
      {
        nType: 0,
        stNum: "C01",
        stName: localize("沟通|Communication"),
        gLvList: [
          [1, localize("能表达清楚|Speaks clearly")],
          [2, localize("能说服他人|Convinces others")],
        ],
      },
      {
        nType: 2,
        stNum: "C02",
        stName: localize("谈判|Negotiation"),
        gLvList: [[1, localize("了解流程|Knows the process")]],
      },
    ],
  });

const [salaryCard, expensesCard] = [localize("工资卡|Salary card"), localize("报销卡|Expenses card")];
const industrialBank = localize("工商银行|ICBC");
const merchantsBank = localize("招商银行|China Merchants Bank");

const makeBankAccountTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/BankAcct",
    right: "#hr.bankacct.",
    restrictedParts: ["basic", "further", "cust"],
    row: CPartBankAcct,
    record: CBankAcct,
    sampleRecords: [
      {
        stName: localize("标准账户组|Standard Accounts"),
        ggstCards: [
          [salaryCard, industrialBank, ""],
          [expensesCard, merchantsBank, ""],
        ],
      },
      { stName: localize("仅工资账户|Salary Account Only"), ggstCards: [[salaryCard, industrialBank, ""]] },
    ],
    advancedOptions: makeTree({ Banks: [merchantsBank, industrialBank, localize("建设银行|China Construction Bank")] }),
  });

/** Gives everybody a job, a salary and two bank cards. */
function addSampleHrData(company: Company): void {
  for (const { id, departmentId, sections } of company.people.values()) {
    const isManager = company.findDepartment(departmentId).managerId === id;
    const jobPositionId = id === 4 ? 1 : isManager ? 2 : ({ 11: 3, 13: 4 }[departmentId] ?? 5);
    const cardNumberEnd = String(id).padStart(4, "0");
    const userHrValues = {
      iJobInfo: {
        nJobPosition: jobPositionId,
        nSalary: 8000 + jobPositionId * 500,
        nSalaryType: 0,
        _fJobLoS: 18 + (id % 30),
      },
      iBankAcct: {
        nAccountSet: 1,
        ggstCards: [
          [
            salaryCard,
            industrialBank,
            `622202100100${cardNumberEnd}`,
            "",
            localize("上海分行|Shanghai Branch"),
            "ICBKCNBJ",
          ],
          [
            expensesCard,
            merchantsBank,
            `621483210000${cardNumberEnd}`,
            "",
            localize("上海分行|Shanghai Branch"),
            "CMBCCNBS",
          ],
        ],
      },
    };
    const { iJobInfo, iBankAcct } = userHrColumns;
    writeColumns({ iJobInfo, iBankAcct }, sections, userHrValues, true);
  }
}

export default function createHrCommonRoutes(company: Company): Routes {
  addAppealScheme(company);
  addSampleHrData(company);
  const tables = {
    JobPos: makeJobTable(),
    CmpMdl: makeCompetencyTable(),
    PayGrd: makePayGradeTable(),
    BankAcct: makeBankAccountTable(),
  };
  return {
    ...createTableRoutes("/KVB/DAPI/HR/CMN", tables),
    "POST /KVB/DAPI/HR/JobPos/QueryUsersTakeJob": ({ body }) => {
      const jobId = body.ReadDWord("", "ID");
      const jobHolders = [...company.people.values()].filter(
        ({ sections }) => sections.ReadDWord("#user.hr.jobpos.", "Job Position") === jobId,
      );
      return makeTree({ "UID List": jobHolders.map(({ id }) => id).join(",") });
    },
  };
}
