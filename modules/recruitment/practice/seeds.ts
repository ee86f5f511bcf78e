/** Sample requests: a requisition, two passed interviews and a hire. */
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { skipPush } from "../../../server/todos.ts";
import { makeTree } from "../../../server/trees.ts";
import type { PracticeJobPostings } from "./postings.ts";

/**
 * User 3 files the interviews and the offer. User 2 files the requisition and is also named as
 * special interviewer.
 */
const [hrUserId, managerId] = [3, 2];

/**
 * The order matters, as each part builds on the one before: the requisition brings the posting,
 * the posting takes the candidates, and an interview of one of them supports the offer. The ages
 * follow the same course, from 40 days for the requisition through 20 and 12 for the interviews to
 * 5 for the offer.
 */
export function seedRequests(
  company: Company,
  postings: PracticeJobPostings,
  { requisition, interview, hire }: Record<"requisition" | "interview" | "hire", Scheme>,
): void {
  const requestStore = requestStoreOf(company);
  const requestedJob = {
    Department: "12",
    JobPos: 5,
    Site: 3,
    "Hire Count": 1,
    Reason: localize("新产品线|New product line"),
  };
  const approvedRequisition = {
    scheme: requisition,
    applicantId: managerId,
    state: RequestState.approved,
    daysAgo: 40,
  };
  const { id } = requestStore.addSampleRequest({ ...approvedRequisition, form: { "Job Requstion": requestedJob } });
  // Needs a posting whose stPrecursor is this request's id, which the requisition scheme sets on
  // approval. successorOf does not handle a missing one.
  const posting = postings.successorOf(id);

  function addPassedInterview(name: string, daysAgo: number): StoredRequest {
    // The candidate has to be on the posting first, because the interview form refers to them by
    // id.
    const candidateId = postings.addApplicant(posting.nId, name);
    const workplace = { Department: "12", "Dpt. Path": posting.stDptPath, Site: 3, "Site Path": posting.stSitePath };
    const offeredJob = {
      JobPos: 5,
      JobName: `${posting.stJobName} [D01]`,
      JobGrade: posting.nJobGrade,
      JobLevel: posting.stJobLevel,
    };
    // A key with a leading "!" holds the display text for the id stored under the same name
    // without it.
    const postingAndCandidate = {
      JobPosting: BigInt(posting.nId),
      "!JobPosting": posting.stJobName,
      CandiID: BigInt(candidateId),
      Name: name,
    };
    const form = {
      "Interview Info": { ...postingAndCandidate, ...workplace, ...offeredJob },
      "Special Interviewer": { "01": managerId },
    };
    // Added as submitted, not as approved, so that the loop below can decide it step by step and
    // leave real decisions with scores behind.
    const request = requestStore.addSampleRequest({
      scheme: interview,
      applicantId: hrUserId,
      state: RequestState.submitted,
      daysAgo,
      form,
    });
    // Used for every step after the first. Two steps with 4.5 average to 4.5, the same score that
    // the offer below states.
    const interviewResult = {
      "Interview Record": { Score: 4.5, Remarks: localize("基础扎实|Solid knowledge") },
      "Final Decision": { Hire: true },
    };
    for (let step = 0; step < interview.steps.length; step += 1) {
      // The approver is asked for again in each round, since it depends on the step the request
      // has reached.
      const approverSession = { user: requestStore.approverOf(request)!, push: skipPush };
      requestStore.decideRequest(approverSession, request.id, {
        result: 0,
        step,
        comments: localize("同意|Approved"),
        form: makeTree(step === 0 ? {} : interviewResult),
      });
    }
    return request;
  }

  // This applicant gets no interview and so stays in the waiting state.
  postings.addApplicant(posting.nId, localize("夏禾|He Xia"));
  addPassedInterview(localize("林沐|Mu Lin"), 12);
  const interviewOfHired = addPassedInterview(localize("秦川|Chuan Qin"), 20);
  // The offer copies its candidate and texts from the interview form, so the two agree as the
  // check of the hire scheme demands.
  const interviewInfo = interviewOfHired.form.ObtainSubkey("Interview Info");
  const readInterviewText = (name: string) => interviewInfo.ReadString("", name);
  const candidateData = {
    JobPosting: BigInt(posting.nId),
    "!JobPosting": posting.stJobName,
    CandiID: BigInt(interviewInfo.ReadQWord("", "CandiID")),
    Name: readInterviewText("Name"),
  };
  const workplace = {
    Department: "12",
    "!Department": readInterviewText("Dpt. Path"),
    Site: 3,
    "!Site": readInterviewText("Site Path"),
  };
  const employmentTerms = { "Cost Center": 3, Branch: "1", Employer: "1", Type: 1, Status: 0 };
  const hireRequest = requestStore.addSampleRequest({
    scheme: hire,
    applicantId: hrUserId,
    state: RequestState.approved,
    daysAgo: 5,
    form: {
      "Hire Info": { ...candidateData, ...workplace, ...employmentTerms },
      "Interview Info": { Precursor: BigInt(interviewOfHired.id), Score: 4.5 },
      "Job Info": { "Job Position": 5, "!Job Position": readInterviewText("JobName"), Salary: 12000 },
    },
  });
  // Links the interview forward to the offer; the "Precursor" in the offer's form is the link
  // back.
  interviewOfHired.successorId = hireRequest.id;
}
