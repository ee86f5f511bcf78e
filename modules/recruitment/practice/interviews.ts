/** Interviews and hires on the practice server. */
import { GetNowDate } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { Refusal } from "../../../server/routes.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { candidateState } from "../posting-records.ts";
import { requestTypeIds } from "../request-types.ts";
import type { PracticeJobPostings } from "./postings.ts";
import { requireValues } from "./required-values.ts";

/**
 * The second and third approval steps both record these values; the third adds its own "Final
 * Decision" section to them.
 */
const interviewRecordColumns = {
  "Interview Record": {
    Date: "qword",
    Method: "dword",
    Suggestion: "dword",
    Remarks: "text",
    "Suitable Jobs": "text",
    "Scoring Items": {},
  },
} as const;

/** The interview's candidate, average score and decision. */
function interviewResultOf({ form, decisions }: StoredRequest) {
  // Only scores above 0 count, so a step that gave no score does not pull the average down: 0, 4
  // and 5 yield 4.5, not 3. If no step gave a score, the average is set to 0 instead of dividing
  // by zero.
  const scores = decisions.flatMap(({ form: step }) => {
    const score = step.ReadDouble("Interview Record", "Score");
    return score > 0 ? [score] : [];
  });
  const interviewInfo = form.getSubkeyOrEmpty("Interview Info");
  return {
    job: interviewInfo.ReadDWord("", "JobPos"),
    name: interviewInfo.ReadString("", "Name"),
    posting: interviewInfo.ReadQWord("", "JobPosting"),
    candidate: interviewInfo.ReadQWord("", "CandiID"),
    score: scores.length === 0 ? 0 : scores.reduce((sum, score) => sum + score, 0) / scores.length,
    isHired: decisions.some(({ form: step }) => step.ReadBool("Final Decision", "Hire")),
  };
}

/**
 * Registers the interview request with its three approval steps. The hooks keep the posting's
 * candidate entry in line with the request: checkRequest tests that the candidate may be
 * interviewed, onSubmitted writes the request id into the entry, and onApproved writes the
 * outcome. All of them find the entry through the posting and candidate ids that interviewResultOf
 * reads from the form.
 */
export function addInterviewScheme(company: Company, postings: PracticeJobPostings): Scheme {
  return requestStoreOf(company).addScheme({
    name: localize("面试流程|Interview"),
    searchWords: "interview",
    type: requestTypeIds.nInterviewWftId,
    columns: {
      "Interview Info": {
        JobPosting: "qword",
        CandiID: "qword",
        Department: "text",
        Site: "dword",
        JobPos: "dword",
        Appointment: "qword",
      },
      "Special Interviewer": { Interviewer: "dword" },
    },
    options: { "Scoring Items": ["专业能力|Expertise", "沟通|Communication", "态度|Attitude"].map(localize) },
    steps: [
      { approverCode: "M,1" },
      { approverCode: "S,", args: { "Special Approver": "S," }, fields: interviewRecordColumns },
      {
        approverCode: "R,2",
        fields: { ...interviewRecordColumns, "Final Decision": { Hire: "bool", Remarks: "text" } },
      },
    ],
    // Interviewers are stored under two-digit keys, so step 1 reads "01". A value of 0 counts as
    // not chosen, and the applicant's manager decides instead.
    approverIdOf: ({ form, applicant }, step) =>
      form.ReadDWord("Special Interviewer", String(step).padStart(2, "0")) || company.managerIdOf(applicant),
    checkRequest(request) {
      // This runs before the lookups below, which need a posting id and a candidate id that are
      // not empty or 0.
      requireValues(request.form.getSubkeyOrEmpty("Interview Info"), ["JobPosting", "CandiID", "Department", "JobPos"]);
      const { posting, candidate } = interviewResultOf(request);
      const record = postings.get(posting);
      // Normally the candidate must be among those of the posting who have no interview yet.
      const isOffered = record.listCandidatesWithoutInterview().some(([id]) => id === candidate);
      // a request that was sent back already has its candidate
      const hasThisInterview = record.iJobPost.ggmixCandidates.some(
        (one) => one[3] === candidate && one[7] === request.id,
      );
      // Refused only if both tests fail. The second one lets the same request through again,
      // because onSubmitted has put its id into slot 7; another request for that candidate does
      // not match there.
      if (!isOffered && !hasThisInterview) {
        throw new Refusal("err.hr.stf.wf.interview.candidate", candidate, 409);
      }
    },
    // A decision with result 1 is answered with a 409 refusal at whichever step it is made. The
    // sample requests approve with result 0.
    checkDecision(_, { result }) {
      if (result === 1) throw new Refusal("err.hr.stf.wf.interview.rejected", "", 409);
    },
    // Slot 7 starts as "0" in makeCandidate. From here on it ties the candidate to this request,
    // which checkRequest relies on when the request comes in again.
    onSubmitted(request) {
      const { posting, candidate } = interviewResultOf(request);
      postings.changeCandidate(posting, candidate, (one) => {
        one[7] = request.id;
      });
    },
    // The order is fixed: job position, average score, hire decision as text, candidate name.
    makeSummaryValues(request) {
      const { job, score, isHired, name } = interviewResultOf(request);
      return [job, score, isHired ? "Yes" : "No", name];
    },
    // Approval of the request does not mean that the candidate passed. An approved request in
    // which no step set "Hire" marks the candidate as refused.
    onApproved(request) {
      const { posting, candidate, score, isHired } = interviewResultOf(request);
      postings.changeCandidate(posting, candidate, (one) => {
        one[1] = isHired ? candidateState.passed : candidateState.refused;
        // Fills the slots for interview date, average score and hire decision together, so that
        // they describe the same interview.
        [one[2], one[5], one[6]] = [GetNowDate(), score, isHired];
      });
    },
  });
}

/**
 * Registers the job offer, which has a single approval step. It rests on an earlier interview
 * request, named in the form as "Precursor", and its approval updates both the posting's count and
 * the candidate's state.
 */
export function addHireScheme(company: Company, postings: PracticeJobPostings): Scheme {
  return requestStoreOf(company).addScheme({
    name: localize("录用申请|Job Offer"),
    searchWords: "job offer hire",
    type: requestTypeIds.nHireWftId,
    columns: {
      "Hire Info": {
        JobPosting: "qword",
        CandiID: "qword",
        Department: "text",
        "As Manager": "bool",
        Site: "dword",
        "Cost Center": "dword",
        Branch: "text",
        Employer: "text",
        Status: "dword",
        Type: "dword",
        "Onboard Day": "qword",
      },
      "Interview Info": { Precursor: "qword", Date: "qword", Score: "double" },
      "Job Info": { "Job Position": "dword", Salary: "double", "Salary Type": "dword", Others: "text" },
    },
    steps: [{ approverCode: "M,1" }],
    checkRequest({ form, applicant }) {
      // The outcome is worked out again from the interview's own decisions, so the score or result
      // that the offer's form may carry is not used for this check.
      const interview = requestStoreOf(company).findRequest(form.ReadQWord("Interview Info", "Precursor"), applicant);
      const { posting, candidate, isHired } = interviewResultOf(interview);
      const isApprovedInterviewOfCandidate =
        candidate === form.ReadQWord("Hire Info", "CandiID") && interview.state === RequestState.approved;
      // Four things must hold: the same candidate, the same posting, an approved interview and a
      // decision to hire. The approved state alone is not enough, since an interview can be
      // approved with the candidate turned down.
      if (!isApprovedInterviewOfCandidate || !isHired || posting !== form.ReadQWord("Hire Info", "JobPosting")) {
        throw new Refusal("err.hr.stf.wf.hire.interview", interview.id, 409);
      }
    },
    makeSummaryValues: ({ form }) => [form.ReadString("Hire Info", "Name"), form.ReadDWord("Job Info", "Job Position")],
    onApproved({ form }) {
      const postingId = form.ReadQWord("Hire Info", "JobPosting");
      // Raises the number of filled places by one for each approved offer; the candidate's own
      // entry is changed separately below.
      postings.change(postingId, (one) => {
        one.nHiredCount += 1;
      });
      postings.changeCandidate(postingId, form.ReadQWord("Hire Info", "CandiID"), (one) => {
        one[1] = candidateState.hired;
      });
    },
  });
}
