/** Interviews of a candidate. The last approver decides whether to hire. */
import { postToThirdPartyPages } from "#client";
import {
  alwaysSaved,
  autofill,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  departmentField,
  type Field,
  type Form,
  type FormContext,
  fieldSet,
  jobPositionField,
  jobPostings,
  pagedPicker,
  readOnlyText,
  siteField,
  textArea,
} from "#forms";
import { addAliases, CConfig } from "#records";
import { getJobPositionMgr, listJobGrades } from "../jobs.ts";
import { type JobPosting, postingState } from "../posting-records.ts";
import { requestTypeIds } from "../request-types.ts";
import { connectInterviewRecordFields, makeInterviewRecordSection } from "./interview-record.ts";
import { setIfPresent } from "./set-if-present.ts";
import { makeSpecialInterviewersSection, readInterviewers } from "./special-interviewers.ts";

const requiredFieldOptions = { required: true };
/**
 * A candidate without a saved name shows no text. By default the id would show, and a hire would use it as the new
 * employee's name.
 */
export const returnEmptyText = () => "";
/**
 * The job's grade and level stand beside the job position and can't be edited, because they are
 * derived from the job or the posting.
 */
const jobDetailOptions = { with: "JobPos", readOnly: true };

/** Interviews have no precursor, but the server expects the value. */
const emptyPrecursorField = {
  ...readOnlyText("", { hidden: true }),
  // Ignores the field and writes 0 each time, whatever the section held before.
  write: (_: unknown, section: CConfig) => section.WriteQWord("", "Precursor", "0"),
};

const interviewInfoSection = fieldSet("hr_stf.wfiv.Interview Info", {
  Precursor: emptyPrecursorField,
  JobPosting: pagedPicker(
    "hr_stf.wfiv.Job-posting:",
    jobPostings,
    { nStatus: postingState.submitted },
    { ...requiredFieldOptions, savedText: true },
  ),
  Department: departmentField("hr_stf.wfiv.Department:", { ...requiredFieldOptions, savedText: "Dpt. Path" }),
  JobPos: jobPositionField("hr_stf.wfiv.Job Position:", { ...requiredFieldOptions, savedText: "JobName" }),
  JobGrade: alwaysSaved(
    choice("dword", "hr_stf.ejp.Job Grade:", {
      ...jobDetailOptions,
      // a saved interview without a grade is for the top grade, which is 0
      start: ({ isNew }) => (isNew ? null : 0),
      // This section is built once, when the module loads. The function delays reading the job
      // grades until the choices are needed.
      choices: () => listJobGrades().map(([value, text]) => ({ value, text })),
    }),
  ),
  JobLevel: alwaysSaved(readOnlyText("hr_stf.ejp.Job Level:", jobDetailOptions)),
  CandiID: alwaysSaved(
    choice("qword", "hr_stf.wfhi.Candidate:", {
      ...requiredFieldOptions,
      with: "JobPosting",
      savedText: "Name",
      show: returnEmptyText,
    }),
  ),
  Site: siteField("hr_stf.wfjr.Site:", { ...requiredFieldOptions, savedText: "Site Path" }),
  Appointment: date("hr_stf.wfiv.Appointment:"),
});

const finalDecisionSection = fieldSet("hr_stf.wfiv.Final Decision", {
  Hire: choice("bool", "hr_stf.wfiv.Hire:", { ...requiredFieldOptions, start: () => false }),
  Remarks: textArea("hr_stf.wfiv.hire.Remarks:", { optionalColumn: true }),
});

/**
 * Only the interviewers and the record depend on the request at hand, so they are built from the
 * context. The other two sections are shared constants.
 */
const makeInterviewSections = (context?: FormContext) => ({
  "Interview Info": interviewInfoSection,
  "Special Interviewer": makeSpecialInterviewersSection(context),
  "Interview Record": makeInterviewRecordSection(context),
  "Final Decision": finalDecisionSection,
});

/**
 * The candidate's name, the paths and the job name aren't fields of their own. The aliases lead to
 * the display texts of the fields that hold the ids.
 */
const getterAliases = {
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

interface SectionReplacement {
  cfgSpecialInterviewer?: CConfig; // the whole new section, also for the interview record
}

export class CWftInterview extends defineFormModel(makeInterviewSections, getterAliases) {
  listInterviewersByStep = () => readInterviewers(this.fields["Special Interviewer"]);

  /**
   * Answers two properties from the form itself, whatever record is asked for, and leaves the rest
   * to the base class.
   */
  override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
    if (property === "tblItems") return this.listInterviewersByStep() as T;
    if (property !== "cfgScoringItems") return super._ReadProperty(record, property, otherwise);
    // The default is returned only if the section has no tree.
    return (this.sectionTrees["Interview Record"]?.getSubkeyOrEmpty("Scoring Items") as T | undefined) ?? otherwise;
  }

  override ResetSpecialInterviewer = this.makeSectionReplacer("Special Interviewer");
  override ResetInterviewRecord = this.makeSectionReplacer("Interview Record");

  /**
   * Makes a function that replaces one section: it puts the new content into an otherwise empty
   * form and imports that. Called with an object that lacks cfgSpecialInterviewer, it puts an
   * empty section in place.
   */
  private makeSectionReplacer(section: string) {
    return ({ cfgSpecialInterviewer = new CConfig() }: SectionReplacement): void => {
      const form = new CConfig();
      form.Replace(section, cfgSpecialInterviewer);
      this.Import(form);
    };
  }
}

addAliases(CWftInterview, {
  GetSpecialApprovers: "listInterviewersByStep",
});

type InterviewForm = Form<ReturnType<typeof makeInterviewSections>>;

/** Offers the candidates of the chosen posting. The chosen candidate stays if the next posting also has this one. */
function makeCandidatePicker({ fields, on, isNew }: InterviewForm) {
  const { JobPosting: posting, CandiID: candidate } = fields["Interview Info"];
  // Taken before any rule changes the fields. The posting is remembered too, because the saved
  // candidate belongs to that posting alone.
  const savedCandidate = isNew ? null : { posting: posting.value, value: candidate.value, text: candidate.text };
  // Until the posting is loaded, the saved candidate is the single choice, so the field can show
  // the name.
  if (savedCandidate?.value) candidate.choices = [savedCandidate];
  // Held outside the field, so that the choice outlasts a new list of candidates.
  let chosenCandidateId = candidate.value;
  on([candidate], () => {
    chosenCandidateId = candidate.value;
  });
  return {
    /** Updates `chosenCandidateId`: after a failed load the form restores the previous candidate, who replaces a newer choice. */
    rememberChosenCandidate(): void {
      // An empty field is skipped here, so the remembered candidate isn't lost when the field has
      // no value.
      if (candidate.value !== "") chosenCandidateId = candidate.value;
    },
    updateCandidateChoices(record: JobPosting): void {
      const offeredCandidates = record.listCandidatesWithoutInterview().map(([value, text]) => ({ value, text }));
      // the posting doesn't offer the saved candidate any more, because this request is already the interview
      const isSavedPosting = savedCandidate?.value && savedCandidate.posting === posting.value;
      // Adds the saved candidate at the top, but only for the posting it was saved with and only
      // if the list doesn't contain it already.
      if (isSavedPosting && !offeredCandidates.some(({ value }) => value === savedCandidate.value))
        offeredCandidates.unshift(savedCandidate);
      // The choices are set before the value, so that the value refers to an entry of the new
      // list.
      candidate.choices = offeredCandidates;
      // If candidate 5 was chosen and the new posting offers 7 and 9, the choice is cleared. If it
      // offers 5 as well, 5 stays selected.
      if (!offeredCandidates.some(({ value }) => value === chosenCandidateId)) chosenCandidateId = "";
      candidate.value = chosenCandidateId;
    },
  };
}

function autofillFromPosting(form: InterviewForm): void {
  const { Department, Site, JobPos, JobGrade, JobLevel, ...info } = form.fields["Interview Info"];
  const candidatePicker = makeCandidatePicker(form);
  // Gives undefined if there is no job position manager, which callers treat like an unknown job.
  // A missing id is looked up as 0.
  const findJob = (id: number | null) => getJobPositionMgr()?.GetEntityById(id ?? 0);
  const setJobGradeAndLevel = (job: { nGrade: number; stLevel: string }) => {
    setIfPresent(JobGrade, job.nGrade);
    setIfPresent(JobLevel, job.stLevel);
  };
  // A job chosen by hand brings its own grade and level. An unknown one leaves both fields as they
  // are.
  form.on([JobPos], () => {
    const job = findJob(JobPos.value);
    if (job) setJobGradeAndLevel(job);
  });
  // drafts store a missing grade as 0, which would show as the top grade
  if (JobPos.value === null) setIfPresent(JobGrade, null);
  // Choosing a posting loads it and fills the job and place fields. The returned object is kept
  // because a draft may need the posting loaded without a new choice.
  const postingAutofill = autofill(form, info.JobPosting, {
    load: (id) => form.models.mdlStaffingMgr!.GetJobPostingMgr().read(id),
    errorKey: "hr_stf.err.jp.loadcfg",
    filledFields: [Department, Site, JobPos, JobGrade, JobLevel, info.CandiID] as Field[],
    revertOnFailure: true,
    onChange: candidatePicker.rememberChosenCandidate,
    fill(record) {
      // An empty path is passed as undefined, which means that no text is given, rather than as a
      // blank text.
      setIfPresent(Department, record.stDepartment, record.stDptPath || undefined);
      // A posting without a site stores 0, which becomes null here so that the required field
      // counts as not filled in.
      setIfPresent(Site, record.nSite || null, record.stSitePath || undefined);
      const job = findJob(record.nJobPos);
      // The name saved in the posting is passed only if the job can't be found. A job that is
      // found needs no text from the posting.
      setIfPresent(JobPos, record.nJobPos || null, (!job && record.stJobName) || undefined);
      // The current job takes precedence over the grade and level saved in the posting, which
      // serve when the job no longer exists.
      setJobGradeAndLevel(job ?? { nGrade: record.nJobGrade, stLevel: record.stJobLevel });
      candidatePicker.updateCandidateChoices(record);
    },
  });
  // a draft without a candidate needs the posting's candidates as choices
  if (info.JobPosting.value !== "" && info.CandiID.value === "") void postingAutofill.ensureLoaded();
}

/**
 * The record's rule gets just that section's fields, since the average score and the list of
 * suitable jobs depend on nothing else in the form.
 */
export const interviewRequestType = defineRequestType({
  id: requestTypeIds.nInterviewWftId,
  title: "hr_stf.Interview Process",
  model: CWftInterview,
  tables: ({ models }) => [models.mdlHRCMNMgr],
  prepareSuccessor: false,
  rules: {
    "Interview Info": autofillFromPosting,
    "Interview Record": (form) => connectInterviewRecordFields(form, form.fields["Interview Record"]),
  },
});

export function forbidRejectingInterviews(): void {
  // The message carries the interview's type id, 67105, so it concerns interviews and not the
  // module's other request types.
  postToThirdPartyPages({ type: "WFS/AddCanNotRefuseWft", options: { nWft: interviewRequestType.id } });
}
