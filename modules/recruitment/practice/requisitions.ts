/** Job requisitions on the practice server. An approved one becomes a job posting. */
import { CConfig } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { makeTree } from "../../../server/trees.ts";
import { sampleJobs } from "../../hr-common/practice/jobs.ts";
import { requestTypeIds } from "../request-types.ts";
import type { PracticeJobPostings } from "./postings.ts";
import type { HireQuotas } from "./quotas.ts";
import { requireValues } from "./required-values.ts";

/**
 * Registers the requisition and connects it with quotas and postings. The check only tries out the
 * distribution of hires; approval repeats it, reduces the quotas, creates the posting and keeps
 * both results as supplements of the request.
 */
export function addRequisitionScheme(company: Company, quotas: HireQuotas, postings: PracticeJobPostings): Scheme {
  // Keyed by the request object itself, not its id, so a lookup must use the same object that
  // onApproved received.
  const supplementsByRequest = new WeakMap<StoredRequest, CConfig>();
  const readRequestedJob = ({ form }: StoredRequest) => {
    const jobSection = form.getSubkeyOrEmpty("Job Requstion");
    return {
      job: jobSection,
      department: jobSection.ReadString("", "Department"),
      count: jobSection.ReadDWord("", "Hire Count"),
    };
  };
  return requestStoreOf(company).addScheme({
    name: localize("招聘申请|Job Requisition"),
    searchWords: "recruitment hiring requisition",
    type: requestTypeIds.nJobRequstionWftId,
    columns: {
      "Job Requstion": {
        Precursor: "qword",
        Department: "text",
        JobPos: "dword",
        Site: "dword",
        "Hire Count": "dword",
        Reason: "text",
      },
    },
    steps: [{ approverCode: "M,1" }, { approverCode: "R,2" }],
    checkRequest(request) {
      const { job, department, count } = readRequestedJob(request);
      requireValues(job, ["Department", "JobPos", "Site", "Hire Count"]);
      // Called only for its refusal when no quota applies; the result is dropped and no quota
      // changes. Hires above the quotas do not block the request.
      quotas.allocateHires(department, count);
    },
    makeSupplements: (request) => supplementsByRequest.get(request) ?? new CConfig(),
    makeSummaryValues(request) {
      const { count } = readRequestedJob(request);
      // Supplements exist only after approval. Until then the second summary value equals the full
      // count; afterwards the hires above all quotas are taken off, so 7 requested with 2 above
      // shows 7 and 5.
      const hireAllocationTree = supplementsByRequest.get(request)?.getSubkeyOrEmpty("JobCount Alloc.");
      return [count, count - (hireAllocationTree?.ReadDWord("", "") ?? 0)];
    },
    onApproved(request) {
      const { job, department, count } = readRequestedJob(request);
      // Distributed anew, because other approvals may have used up quotas since the check.
      const hireAllocation = quotas.allocateHires(department, count);
      quotas.subtractFromQuotas(hireAllocation);
      const jobPositionId = job.ReadDWord("", "JobPos");
      // A job id without a sample job yields an empty title and level and grade 0 instead of an
      // error.
      const { stTitle = "", nGrade = 0, stLevel = "" } = sampleJobs[jobPositionId - 1] ?? {};
      // No status is given, so the posting starts as submitted and takes applications at once.
      // stPrecursor is the link by which successorOf finds it again.
      const postingId = postings.add({
        ...postings.makeDepartmentAndSiteValues(department, job.ReadDWord("", "Site")),
        nJobPos: jobPositionId,
        stJobName: stTitle,
        nJobGrade: nGrade,
        stJobLevel: stLevel,
        nJobCount: count,
        nCreator: request.applicant.id,
        stPrecursor: request.id,
        gAllocations: hireAllocation,
      });
      // Turns the pairs into an object keyed by department id, next to the id of the new posting.
      const supplements = { Successor: BigInt(postingId), "JobCount Alloc.": Object.fromEntries(hireAllocation) };
      supplementsByRequest.set(request, makeTree(supplements));
    },
  });
}
