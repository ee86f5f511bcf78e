/** Job postings on the practice server. The samples fill more than one page and have candidates in each state. */
import { BITS_WRITE, dword } from "#records";
import type { Company } from "../../../server/company.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { type ApiCall, idIn, Refusal, type Routes, requirePermission } from "../../../server/routes.ts";
import { todoStoreOf } from "../../../server/todos.ts";
import { sampleJobs } from "../../hr-common/practice/jobs.ts";
import { CPartJobPos, candidateState, JobPosting, postingState } from "../posting-records.ts";
import type { PracticeTalents } from "./talents.ts";

const postingPath = "/KVB/DAPI/HR/STF/SVO/JobPosting";
const postingRight = "#hr.stf.jobpost.";
const applicationTodoType = 67088;

/**
 * A candidate is a tuple, and other modules write to it by position: 1 is the state, 2 the
 * interview date, 3 the talent id, 4 the name, 5 the score, 6 the hire decision and 7 the id of
 * the interview request. Changing the order breaks those writes.
 */
export type Candidate = JobPosting["iJobPost"]["ggmixCandidates"][number];
const noInterviewDay = "0";

export const makeCandidate = (id: string, name: string, state: number = candidateState.waiting): Candidate => {
  // States are compared as numbers, so every state from passed upwards gets a score of 4 and a
  // positive hire decision. Lower ones get 0 and false.
  const hasPassed = state >= candidateState.passed;
  return ["", state, noInterviewDay, id, name, hasPassed ? 4 : 0, hasPassed, "0", false];
};

/**
 * Both lists have four entries and are walked in step by the posting index, so they form pairs:
 * posting 1 gets job 5 in department "12", and posting 4 starts over with job 3 in department
 * "11".
 */
const offeredJobIds = [3, 5, 4, 6];
const departmentIds = ["11", "12", "13", "11"];

const makePostingList = (company: Company) =>
  new PracticeList(company, {
    path: postingPath,
    row: CPartJobPos,
    record: JobPosting,
    right: postingRight,
    restrictedParts: ["basic", ["candi", "Candidates"]],
    filters: { nStatus: dword("Status") },
    // An empty department or a job of 0 in the request means no restriction. If both are given, a
    // posting has to match both.
    matchesFilters({ stDepartment, nJobPos }, _, { body }) {
      const [department, job] = [body.ReadString("", "Dpt."), body.ReadDWord("", "JPos")];
      return (department === "" || department === stDepartment) && (job === 0 || job === nJobPos);
    },
    query: {
      0: "nId",
      2: "stTimestamp",
      3: "nStatus",
      4: "stDepartment",
      5: "nSite",
      6: "nJobPos",
      7: "stSubmitTime",
      8: "nJobCount",
      9: "nHiredCount",
      10: "stJobName",
      11: "stJobLevel",
      12: "nJobGrade",
      13: "stDptPath",
      14: "stSitePath",
      16: "nCreator",
      17: "stPrecursor",
    },
  });
type PostingList = ReturnType<typeof makePostingList>;

/**
 * Adds the actions on a posting to the list's own routes. Saving, closing and reopening go through
 * requirePostingInState first, so the write right and the current state are tested before anything
 * changes.
 */
function makePostingRoutes(company: Company, postings: PostingList, talents: PracticeTalents): Routes {
  /** Returns the posting's id, if the user may change postings and this one has one of the states. */
  function requirePostingInState(call: ApiCall, allowedStates: readonly number[]): string {
    // The right is checked before the posting is looked up, so only users who may write get as far
    // as the state error.
    requirePermission(call, postingRight, BITS_WRITE);
    const id = idIn(call);
    if (!allowedStates.includes(postings.get(id).nStatus)) throw new Refusal("err.jobpost.state", id, 409);
    return id;
  }
  const { preparing, submitted, closed } = postingState;
  // Takes only the iJobPost part from the request; the other values of the stored posting stay.
  // Without nStatus the state is kept, so saving a draft of a submitted posting does not take it
  // back to preparing.
  const savePosting = (call: ApiCall, nStatus?: number) => {
    const id = requirePostingInState(call, [preparing, submitted]);
    const { iJobPost } = new JobPosting(id, call.body.getSubkeyOrEmpty("JobPosting"));
    postings.change(id, (posting) => Object.assign(posting, { iJobPost, nStatus: nStatus ?? posting.nStatus }));
  };

  return {
    ...postings.routes,
    [`POST ${postingPath}/SaveDraft`]: (call) => savePosting(call),
    [`POST ${postingPath}/Submit`]: (call) => savePosting(call, submitted),
    [`POST ${postingPath}/UpdateCandidates`]: (call) => {
      const id = requirePostingInState(call, [preparing, submitted]);
      // Here the candidates are parsed from the body itself, not from a "JobPosting" section as in
      // savePosting. The sent list replaces the stored one as a whole, while the rest of iJobPost
      // is kept.
      const { ggmixCandidates } = new JobPosting(id, call.body).iJobPost;
      postings.change(id, ({ iJobPost }) => Object.assign(iJobPost, { ggmixCandidates }));
    },
    // Only a submitted posting can be closed; one still in preparation gets the state error.
    [`POST ${postingPath}/Close`]: (call) => {
      postings.change(requirePostingInState(call, [submitted]), (posting) =>
        Object.assign(posting, { nStatus: closed }),
      );
    },
    [`POST ${postingPath}/ReOpen`]: (call) => {
      const newJobCount = call.body.ReadDWord("", "NewJobCount");
      // A new count of 0 keeps the old one: with 3 places stored, sending 0 leaves 3 and sending 5
      // sets 5.
      postings.change(requirePostingInState(call, [closed]), (posting) =>
        Object.assign(posting, { nStatus: submitted, nJobCount: newJobCount || posting.nJobCount }),
      );
    },
    [`POST ${postingPath}/InternalApplyForOnDuty`]: ({ body, user, push }) => {
      // Candidates are identified by talent id, so the employee is mapped to one first. The same
      // person gets the same id each time, which is what lets the duplicate test below work.
      const [id, talent] = [body.ReadQWord("", "ID"), talents.findOrAddTalent(user)];
      const posting = postings.change(id, ({ nStatus, iJobPost: { ggmixCandidates } }) => {
        // Both tests come before the push, so a refused application leaves the candidate list as
        // it was.
        if (nStatus !== submitted) throw new Refusal("err.jobpost.state", id, 409);
        if (ggmixCandidates.some(([, , , candidate]) => candidate === talent)) {
          throw new Refusal("err.jobpost.talent_already_exist", "", 409);
        }
        ggmixCandidates.push(makeCandidate(talent, user.name));
      });
      // Tells the creator of the posting about the application. This is reached only if the edit
      // above did not throw.
      const todoContent = { CandiName: user.name, JobName: posting.stJobName, JobpostID: BigInt(id) };
      todoStoreOf(company).add(
        { ownerId: posting.nCreator, type: applicationTodoType, targetId: user.id, content: todoContent },
        push,
      );
    },
  };
}

export function makeSamplePostings(company: Company, talents: PracticeTalents) {
  const postings = makePostingList(company);
  // Climbs to the topmost department, whose parent id is empty, and joins the names from the top
  // down with backslashes: B below A gives A\B.
  const departmentPathOf = (department: string): string => {
    const { name, parentId } = company.findDepartment(department);
    return parentId === "" ? name : `${departmentPathOf(parentId)}\\${name}`;
  };
  // Derives the path texts from the ids so that both agree. A site id the company does not have
  // gives an empty site path.
  const makeDepartmentAndSiteValues = (department: string, site: number) => ({
    stDepartment: department,
    stDptPath: departmentPathOf(department),
    nSite: site,
    stSitePath: company.sites.find(({ id }) => id === site)?.name ?? "",
  });

  // The given values are spread last and so override the defaults: the submitted state, creator 3
  // and the blank job post holding the applicants. Passing an iJobPost in values would therefore
  // replace the applicants too.
  function addPosting(values: Partial<JobPosting>, applicants: Candidate[] = []): string {
    const blankPosting = new JobPosting();
    blankPosting.iJobPost.ggmixCandidates = applicants;
    return postings.add({ nStatus: postingState.submitted, nCreator: 3, iJobPost: blankPosting.iJobPost, ...values });
  }

  for (let postingIndex = 0; postingIndex < 36; postingIndex += 1) {
    const jobPositionId = offeredJobIds[postingIndex % offeredJobIds.length]!;
    // Job position ids start at 1, while the array starts at 0.
    const { stTitle, nGrade: nJobGrade, stLevel: stJobLevel } = sampleJobs[jobPositionId - 1]!;
    const jobName = `${stTitle} ${String(postingIndex + 1).padStart(2, "0")}`;
    // The first three postings get the status numbers 1, 2 and 3 in turn, so each of these occurs
    // at least once. All later ones get 2.
    const isOpenPosting = postingIndex >= 3;
    // Takes six neighbouring talents, starting at the posting's own index and wrapping at the end.
    // With the 12 sample talents, posting 10 gets talents 10, 11, 0, 1, 2 and 3.
    const applicants = [0, 1, 2, 3, 4, 5].map((step) => {
      const [id, candidate] = talents.all[(postingIndex + step) % talents.all.length]!;
      // The first two applicants are waiting; the other four get the states 0, 2, 3 and 4 in that
      // order.
      return makeCandidate(id, candidate, step < 2 ? candidateState.waiting : [0, 2, 3, 4][step - 2]);
    });
    const job = {
      nJobPos: jobPositionId,
      stJobName: jobName,
      nJobGrade,
      stJobLevel,
      nJobCount: 1 + (postingIndex % 4),
    };
    addPosting(
      {
        ...job,
        ...makeDepartmentAndSiteValues(departmentIds[postingIndex % 4]!, 1 + (postingIndex % 3)),
        nStatus: isOpenPosting ? 2 : 1 + postingIndex,
      },
      applicants,
    );
  }

  return {
    routes: makePostingRoutes(company, postings, talents),
    add: addPosting,
    makeDepartmentAndSiteValues,
    get: (id: string) => postings.get(id),
    /** The posting that an approved requisition has created. */
    successorOf: (requisition: string) =>
      postings.entries().find(([, { stPrecursor }]) => stPrecursor === requisition)![1],
    /** Adds an external candidate and returns their id. */
    addApplicant(id: string, name: string): string {
      const talentId = talents.add(name);
      postings.change(id, ({ iJobPost }) => void iJobPost.ggmixCandidates.push(makeCandidate(talentId, name)));
      return talentId;
    },
    change: (id: string, edit: (posting: JobPosting) => void) => postings.change(id, edit),
    // Edits the entry in place, found by its talent id in slot 3. If the posting has no such
    // candidate, edit is not called and no error is raised.
    changeCandidate(id: string, talent: string, edit: (candidate: Candidate) => void): void {
      postings.change(id, ({ iJobPost }) => {
        for (const candidate of iJobPost.ggmixCandidates) if (candidate[3] === talent) edit(candidate);
      });
    },
  };
}
export type PracticeJobPostings = ReturnType<typeof makeSamplePostings>;
