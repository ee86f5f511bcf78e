/** Somebody who has applied is interviewed; in the end they are hired or not. */
import { post } from "#client";
import {
  alwaysSaved,
  autofill,
  choice,
  date,
  defineWorkflow,
  department,
  type Field,
  type Form,
  type FormContext,
  fieldSet,
  formModel,
  jobPosition,
  jobPostings,
  paged,
  readOnlyText,
  site,
  textArea,
} from "#forms";
import { CConfig } from "#records";
import { jobGrades, jobPositions } from "../jobs.ts";
import { type JobPosting, PostingState } from "../posting-records.ts";
import { requestTypes } from "../request-types.ts";
import { followRecord, interviewRecord } from "./interview-record.ts";
import { put } from "./put.ts";
import { interviewersIn, specialInterviewers } from "./special-interviewers.ts";

const needed = { required: true };
/** A candidate whose name the request doesn't hold has none: an id is no name for a new employee. */
export const noText = () => "";
const withJob = { with: "JobPos", readOnly: true };

/** Nobody cites an interview in an interview. */
const noPrecursor = {
  ...readOnlyText("", { hidden: true }),
  write: (_: unknown, section: CConfig) => section.WriteQWord("", "Precursor", "0"),
};

const interviewInfo = fieldSet("hr_stf.wfiv.Interview Info", {
  Precursor: noPrecursor,
  JobPosting: paged(
    "hr_stf.wfiv.Job-posting:",
    jobPostings,
    { nStatus: PostingState.submitted },
    { ...needed, savedText: true },
  ),
  Department: department("hr_stf.wfiv.Department:", { ...needed, savedText: "Dpt. Path" }),
  JobPos: jobPosition("hr_stf.wfiv.Job Position:", { ...needed, savedText: "JobName" }),
  JobGrade: alwaysSaved(
    choice("dword", "hr_stf.ejp.Job Grade:", {
      ...withJob,
      // interviews without a grade are for the top grade
      start: ({ isNew }) => (isNew ? null : 0),
      choices: () => jobGrades().map(([value, text]) => ({ value, text })),
    }),
  ),
  JobLevel: alwaysSaved(readOnlyText("hr_stf.ejp.Job Level:", withJob)),
  CandiID: alwaysSaved(
    choice("qword", "hr_stf.wfhi.Candidate:", { ...needed, with: "JobPosting", savedText: "Name", show: noText }),
  ),
  Site: site("hr_stf.wfjr.Site:", { ...needed, savedText: "Site Path" }),
  Appointment: date("hr_stf.wfiv.Appointment:"),
});

const finalDecision = fieldSet("hr_stf.wfiv.Final Decision", {
  Hire: choice("bool", "hr_stf.wfiv.Hire:", { ...needed, start: () => false }),
  Remarks: textArea("hr_stf.wfiv.hire.Remarks:", { optionalColumn: true }),
});

const sections = (at?: FormContext) => ({
  "Interview Info": interviewInfo,
  "Special Interviewer": specialInterviewers(at),
  "Interview Record": interviewRecord(at),
  "Final Decision": finalDecision,
});

/** What stands beside a value in the request has a name of its own for other code. */
const otherNames = {
  GetCandiName: "GetCandiIDTxt",
  GetDptPath: "GetDepartmentTxt",
  GetJobPosition: "GetJobPos",
  GetJobName: "GetJobPosTxt",
  GetSitePath: "GetSiteTxt",
  GetInterviewRecordScore: "GetScoreTxt",
  stName: "stCandiIDSRV",
  stDptPath: "stDepartmentSRV",
  stSitePath: "stSiteSRV",
  stJobName: "stJobPosSRV",
};

interface Given {
  cfgSpecialInterviewer?: CConfig;
}

export class CWftInterview extends formModel(sections, otherNames) {
  GetSpecialApprovers = () => interviewersIn(this.fields["Special Interviewer"]);

  override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
    if (property === "tblItems") return this.GetSpecialApprovers() as T;
    if (property !== "cfgScoringItems") return super._ReadProperty(record, property, otherwise);
    return (this.trees["Interview Record"]?.ObtainSubkeyIfExist("Scoring Items") as T | undefined) ?? otherwise;
  }

  /** Both come as a whole tree. */
  override ResetSpecialInterviewer = (given: Given) => this.takeTree("Special Interviewer", given);
  override ResetInterviewRecord = (given: Given) => this.takeTree("Interview Record", given);
  private takeTree(section: string, { cfgSpecialInterviewer = new CConfig() }: Given): void {
    const form = new CConfig();
    form.Replace(section, cfgSpecialInterviewer);
    this.Import(form);
  }
}

type InfoForm = Form<ReturnType<typeof sections>>;

/** Who can be interviewed: those of the posting. Who was chosen stays while the next posting offers them, too. */
function followCandidates({ fields, on, isNew }: InfoForm) {
  const { JobPosting: posting, CandiID: candidate } = fields["Interview Info"];
  const stored = isNew ? null : { posting: posting.value, value: candidate.value, text: candidate.text };
  if (stored?.value) candidate.choices = [stored];
  let chosen = candidate.value;
  on([candidate], () => {
    chosen = candidate.value;
  });
  return {
    /** A failed load brings back who stood there before: they count, not who was chosen meanwhile. */
    changed(): void {
      if (candidate.value !== "") chosen = candidate.value;
    },
    offer(record: JobPosting): void {
      const offered = record.GetWfeCanUseCandi().map(([value, text]) => ({ value, text }));
      // the candidate of this very request has an interview: this one
      const isOwn = stored?.value && stored.posting === posting.value;
      if (isOwn && !offered.some(({ value }) => value === stored.value)) offered.unshift(stored);
      candidate.choices = offered;
      if (!offered.some(({ value }) => value === chosen)) chosen = "";
      candidate.value = chosen;
    },
  };
}

function followPosting(form: InfoForm): void {
  const { Department, Site, JobPos, JobGrade, JobLevel, ...info } = form.fields["Interview Info"];
  const candidates = followCandidates(form);
  const jobOf = (id: number | null) => jobPositions()?.GetEntityById(id ?? 0);
  const rank = (job: { nGrade: number; stLevel: string }) => {
    put(JobGrade, job.nGrade);
    put(JobLevel, job.stLevel);
  };
  form.on([JobPos], () => {
    const job = jobOf(JobPos.value);
    if (job) rank(job);
  });
  // a draft has 0 for "not set", which is the top grade
  if (JobPos.value === null) put(JobGrade, null);
  const posting = autofill(form, info.JobPosting, {
    load: (id) => form.models.mdlStaffingMgr!.GetJobPostingMgr().read(id),
    errorKey: "hr_stf.err.jp.loadcfg",
    filledFields: [Department, Site, JobPos, JobGrade, JobLevel, info.CandiID] as Field[],
    revertOnFailure: true,
    onChange: candidates.changed,
    fill(record) {
      put(Department, record.stDepartment, record.stDptPath || undefined);
      put(Site, record.nSite || null, record.stSitePath || undefined);
      const job = jobOf(record.nJobPos);
      put(JobPos, record.nJobPos || null, (!job && record.stJobName) || undefined);
      rank(job ?? { nGrade: record.nJobGrade, stLevel: record.stJobLevel });
      candidates.offer(record);
    },
  });
  // who can be chosen in a draft that lacks its candidate, only the posting knows
  if (info.JobPosting.value !== "" && info.CandiID.value === "") void posting.ensureLoaded();
}

export const interview = defineWorkflow({
  id: requestTypes.nInterviewWftId,
  title: "hr_stf.Interview Process",
  model: CWftInterview,
  tables: ({ models }) => [models.mdlHRCMNMgr],
  prepareSuccessor: false,
  rules: {
    "Interview Info": followPosting,
    "Interview Record": (form) => followRecord(form, form.fields["Interview Record"]),
  },
});

export function forbidRejection(): void {
  post({ type: "WFS/AddCanNotRefuseWft", options: { nWft: interview.id } });
}
