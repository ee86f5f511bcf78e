import type { Area } from "../../server/area.ts";
import type { Company } from "../../server/company.ts";
import type { Part } from "../../server/parts.ts";
import { PracticeTable, tableCalls } from "../../server/setting-table.ts";
import { values } from "../../server/trees.ts";
import { addHires, addInterviews } from "./practice/interviews.ts";
import { makePostings } from "./practice/postings.ts";
import { makeQuotas } from "./practice/quotas.ts";
import { addRequisitions } from "./practice/requisitions.ts";
import { seedRequests } from "./practice/seeds.ts";
import { makeTalents } from "./practice/talents.ts";
import { CExamPro, CTalPro } from "./provider-records.ts";
import { CPartExamPro, CPartTalPro } from "./provider-rows.ts";

const path = "/KVB/DAPI/HR/STF";
const parts: Part[] = ["basic", ["contact", "Contact"], ["account", "Account"], "cust"];

/** What new postings take from the company's jobs. */
const jobs: Record<number, { stTitle: string; nGrade: number; stLevel: string }> = {
  2: { stTitle: "部门经理", nGrade: 5, stLevel: "P15" },
  3: { stTitle: "销售代表", nGrade: 12, stLevel: "P8" },
  4: { stTitle: "人事专员", nGrade: 11, stLevel: "P9" },
  5: { stTitle: "研发工程师", nGrade: 9, stLevel: "P11" },
  6: { stTitle: "大客户经理", nGrade: 8, stLevel: "P12" },
};

export default function recruitmentArea(company: Company): Area {
  const exams = new PracticeTable({
    path: `${path}/ExamPro`,
    right: "#hr.stf.exampro.",
    parts,
    row: CPartExamPro,
    record: CExamPro,
    missing: "err.exampro.notexist",
    seeds: [{ stName: "标准测评", stCategory: "性格", stURL: "https://exam.example.com", nScore: 4 }],
  });
  const sources = new PracticeTable({
    path: `${path}/TalPro`,
    right: "#hr.stf.talpro.",
    parts,
    row: CPartTalPro,
    record: CTalPro,
    missing: "err.talpro.notexist",
    seeds: [
      { stName: "校园招聘", nScore: 4 },
      { stName: "人才网", stURL: "https://jobs.example.com", nScore: 3 },
    ],
  });
  const talents = makeTalents(company);
  const postings = makePostings(company, talents);
  const quotas = makeQuotas(company);
  seedRequests(company, postings, {
    requisition: addRequisitions(company, quotas, postings, (id) => jobs[id]),
    interview: addInterviews(company, postings),
    hire: addHires(company, postings),
  });

  return {
    ...tableCalls(path, { TalentProvider: sources, ExamProvider: exams }),
    ...talents.area,
    ...postings.area,
    [`POST ${path}/DptExt/CalcUnscheduledHireCount`]: ({ body }) =>
      values({
        "Unscheduled Count": quotas.unscheduled(body.ReadString("", "Dpt."), body.ReadDWord("", "Hire Count")),
      }),
  };
}
