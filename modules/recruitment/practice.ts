/** The module's calls and sample data on the practice server. */

import type { Company } from "../../server/company.ts";
import { localize } from "../../server/localize.ts";
import type { RestrictedPart } from "../../server/restricted-parts.ts";
import type { Routes } from "../../server/routes.ts";
import { createTableRoutes, PracticeTable } from "../../server/setting-table.ts";
import { makeTree } from "../../server/trees.ts";
import { addHireScheme, addInterviewScheme } from "./practice/interviews.ts";
import { makeSamplePostings } from "./practice/postings.ts";
import { makeHireQuotas } from "./practice/quotas.ts";
import { addRequisitionScheme } from "./practice/requisitions.ts";
import { seedRequests } from "./practice/seeds.ts";
import { makeSampleTalents } from "./practice/talents.ts";
import { CExamPro, CPartExamPro, CPartTalPro, CTalPro } from "./provider-records.ts";

/**
 * Start of the path for the calls defined here. The client's `apiPath` values, such as
 * "HR/STF/DptExt", have to match what follows "/KVB/DAPI/".
 */
const recruitmentPath = "/KVB/DAPI/HR/STF";
/**
 * Used by both provider tables, so a change here affects exam and talent providers alike.
 */
const restrictedParts: RestrictedPart[] = ["basic", ["contact", "Contact"], ["account", "Account"], "cust"];

/**
 * Builds the sample data on the given company and returns the routes that serve it. The parts
 * depend on each other, so their order matters: talents, then postings, then the request schemes.
 */
export default function createRecruitmentRoutes(company: Company): Routes {
  // The client's own record classes define the columns, so both sides read and write the same
  // fields. Samples may leave columns out.
  const examProviders = new PracticeTable({
    path: `${recruitmentPath}/ExamPro`,
    right: "#hr.stf.exampro.",
    restrictedParts,
    row: CPartExamPro,
    record: CExamPro,
    notFoundError: "err.exampro.notexist",
    sampleRecords: [
      {
        stName: localize("标准测评|Standard Assessment"),
        stCategory: localize("性格|Personality"),
        stURL: "https://exam.example.com",
        nScore: 4,
      },
    ],
  });
  const talentProviders = new PracticeTable({
    path: `${recruitmentPath}/TalPro`,
    right: "#hr.stf.talpro.",
    restrictedParts,
    row: CPartTalPro,
    record: CTalPro,
    notFoundError: "err.talpro.notexist",
    sampleRecords: [
      { stName: localize("校园招聘|Campus Recruiting"), nScore: 4 },
      { stName: localize("人才网|Talent Network"), stURL: "https://jobs.example.com", nScore: 3 },
    ],
  });
  const talents = makeSampleTalents(company);
  // Postings are made from the talents, so these must exist first.
  const postings = makeSamplePostings(company, talents);
  // The requisition scheme and the route below share this object, so both work with the same
  // quotas.
  const quotas = makeHireQuotas(company);
  // The three schemes are added while this argument is built, so they are all in place before
  // `seedRequests` itself runs.
  seedRequests(company, postings, {
    requisition: addRequisitionScheme(company, quotas, postings),
    interview: addInterviewScheme(company, postings),
    hire: addHireScheme(company, postings),
  });

  // If two of these sets had the same key, the later one would win, so paths must stay distinct.
  return {
    ...createTableRoutes(recruitmentPath, { TalentProvider: talentProviders, ExamProvider: examProviders }),
    ...talents.routes,
    ...postings.routes,
    // Answers `countHiresAboveQuota` in extensions.ts. The names "Dpt.", "Hire Count" and
    // "Unscheduled Count" must be the same there.
    [`POST ${recruitmentPath}/DptExt/CalcUnscheduledHireCount`]: ({ body }) =>
      makeTree({
        "Unscheduled Count": quotas.countHiresAboveQuota(body.ReadString("", "Dpt."), body.ReadDWord("", "Hire Count")),
      }),
  };
}
