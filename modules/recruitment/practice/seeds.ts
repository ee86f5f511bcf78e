/** Sample requests: a requisition, two passed interviews and a hire. */
import type { Company } from "../../../server/company.ts";
import { type Request, requestsOf, State } from "../../../server/requests.ts";
import { say } from "../../../server/say.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { noPush } from "../../../server/todos.ts";
import { values } from "../../../server/trees.ts";
import type { Postings } from "./postings.ts";

const [hr, manager] = [3, 2];

export function seedRequests(
  company: Company,
  postings: Postings,
  { requisition, interview, hire }: Record<"requisition" | "interview" | "hire", Scheme>,
): void {
  const requests = requestsOf(company);
  const job = { Department: "12", JobPos: 5, Site: 3, "Hire Count": 1, Reason: say("新产品线|New product line") };
  const approvedRequest = { scheme: requisition, applicant: manager, state: State.approved, days: 40 };
  const { id } = requests.seed({ ...approvedRequest, form: { "Job Requstion": job } });
  const posting = postings.successorOf(id);

  function addPassedInterview(name: string, days: number): Request {
    const candidate = postings.apply(posting.nId, name);
    const place = { Department: "12", "Dpt. Path": posting.stDptPath, Site: 3, "Site Path": posting.stSitePath };
    const position = {
      JobPos: 5,
      JobName: `${posting.stJobName} [D01]`,
      JobGrade: posting.nJobGrade,
      JobLevel: posting.stJobLevel,
    };
    const info = {
      JobPosting: BigInt(posting.nId),
      "!JobPosting": posting.stJobName,
      CandiID: BigInt(candidate),
      Name: name,
    };
    const form = { "Interview Info": { ...info, ...place, ...position }, "Special Interviewer": { "01": manager } };
    const request = requests.seed({ scheme: interview, applicant: hr, state: State.submitted, days, form });
    const record = {
      "Interview Record": { Score: 4.5, Remarks: say("基础扎实|Solid knowledge") },
      "Final Decision": { Hire: true },
    };
    for (let step = 0; step < interview.steps.length; step += 1) {
      const acting = { user: requests.approverOf(request)!, push: noPush };
      requests.decide(acting, request.id, {
        result: 0,
        step,
        comments: say("同意|Approved"),
        form: values(step === 0 ? {} : record),
      });
    }
    return request;
  }

  postings.apply(posting.nId, say("夏禾|He Xia"));
  addPassedInterview(say("林沐|Mu Lin"), 12);
  const interviewOfHired = addPassedInterview(say("秦川|Chuan Qin"), 20);
  const info = interviewOfHired.form.ObtainSubkey("Interview Info");
  const read = (name: string) => info.ReadString("", name);
  const candidate = {
    JobPosting: BigInt(posting.nId),
    "!JobPosting": posting.stJobName,
    CandiID: BigInt(info.ReadQWord("", "CandiID")),
    Name: read("Name"),
  };
  const place = { Department: "12", "!Department": read("Dpt. Path"), Site: 3, "!Site": read("Site Path") };
  const terms = { "Cost Center": 3, Branch: "1", Employer: "1", Type: 1, Status: 0 };
  const hired = requests.seed({
    scheme: hire,
    applicant: hr,
    state: State.approved,
    days: 5,
    form: {
      "Hire Info": { ...candidate, ...place, ...terms },
      "Interview Info": { Precursor: BigInt(interviewOfHired.id), Score: 4.5 },
      "Job Info": { "Job Position": 5, "!Job Position": read("JobName"), Salary: 12000 },
    },
  });
  interviewOfHired.referencedBy = hired.id;
}
