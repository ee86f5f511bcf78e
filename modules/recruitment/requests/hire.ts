/** An approved interview becomes a hire: what was agreed there stands here, and the terms of employment come along. */
import { lpk, ShowError } from "#client";
import {
  alwaysSaved,
  autofill,
  checkBox,
  choice,
  codecs,
  costCenter,
  date,
  defineWorkflow,
  department,
  type Field,
  type Form,
  fieldSet,
  formModel,
  jobPosition,
  languageChoices,
  managerOfDepartment,
  number,
  readOnlyText,
  request,
  site,
  textArea,
  userType,
} from "#forms";
import { CSV } from "#records";
import { requestTypes } from "../request-types.ts";
import { CWftInterview, noText } from "./interview.ts";
import { put } from "./put.ts";

const interviewType = requestTypes.nInterviewWftId;
const needed = { required: true };
const copied = { readOnly: true };
const stored = { ...copied, show: noText };

const salaryType = choice("dword", "hr_stf.wfhi.Salary Type:", {
  ...needed,
  with: "Salary",
  start: () => 0,
  choices: () => languageChoices("hr_stf.wfhi.saltype_list", 2),
});
/** Some schemes leave the salary out. */
const withSalary: typeof salaryType = {
  ...salaryType,
  write(type, section, place) {
    if (section.IsValueExist("", "Salary")) salaryType.write(type, section, place);
  },
};

const sections = () => ({
  "Hire Info": fieldSet(["hr_stf.wfhi.info.formdef", 0], {
    CandiID: choice("qword", "hr_stf.wfhi.Candidate:", { ...stored, savedText: "Name", name: "HireInfo_CandiName" }),
    JobPosting: choice("qword", "hr_stf.wfiv.Job-posting:", {
      ...stored,
      savedText: ["!JobPosting", "~JobPostingSaveRawValue"],
    }),
    "As Manager": alwaysSaved(
      checkBox(
        `${lpk("hr_stf.wfhi.As manager")}: ${lpk("hr_stf.wfhi.The new employee is the manager of above department")}`,
        { with: "Department" },
      ),
    ),
    Department: department("hr_stf.wfjr.Department:", { ...copied, savedText: ["!Department", "~DptPath"] }),
    "!Manager": alwaysSaved(
      readOnlyText("Report Manager:", {
        with: "Department",
        legacyNames: "~Hire Info_Department_ManagerSaveRawValue",
        name: "Hire Info_Department_Manager",
      }),
    ),
    Site: site("hr_stf.wfjr.Site:", { ...copied, savedText: ["!Site", "~SitePath"] }),
    "Cost Center": costCenter("hr_stf.wfhi.Cost Center:", needed),
    Branch: department("hr_stf.wfhi.Branch:", needed),
    Employer: department("hr_stf.wfhi.Employer:", needed),
    Status: choice("dword", "usr.Status:", {
      ...needed,
      choices: () => languageChoices("list.basic.user.status", 2),
    }),
    Type: userType(needed),
    "Onboard Day": date("hr_stf.wfhi.Onboard Day:"),
  }),
  "Interview Info": fieldSet("hr_stf.wfhi.Interview Info", {
    Precursor: request(
      "hr_stf.wf.Precursor:",
      { nExportFor: 3, nState: 3, nWfType: interviewType },
      { ...needed, none: false },
    ),
    Date: date("hr_stf.wfhi.Date:"),
    Score: number("double", "hr_stf.wfhi.Score:", { ...needed, ...copied }),
  }),
  "Job Info": fieldSet("hr_stf.wfhi.Job Info", {
    "Job Position": jobPosition("hr_stf.wfhi.Job Position:", {
      ...copied,
      savedText: ["!Job Position", "~JobPositionName"],
    }),
    Salary: number("double", "hr_stf.wfhi.Salary:", { optionalColumn: true, decimals: 2 }),
    "Salary Type": withSalary,
    Others: textArea("hr_stf.wfhi.hire.Others:", { optionalColumn: true }),
  }),
});
type Hire = Form<ReturnType<typeof sections>>;

/** The name stands beside the candidate's id; the job position's id is known as a text. */
const otherNames = {
  GetName: "GetCandiIDTxt",
  GetInterviewInfoScore: "GetScoreTxt",
  stName: "stCandiIDSRV",
  stJobPosition: "nJobPosition",
};

export class CWftHire extends formModel(sections, otherNames) {
  override GetJobPosting = () => this.fields["Hire Info"].JobPosting.value;
  ResettHireInfo = this.ResetHireInfo;
  ResettJobInfo = this.ResetJobInfo;
}

function showManager({ fields }: Hire): void {
  const { Department, "As Manager": isManager, "!Manager": manager } = fields["Hire Info"];
  put(manager, managerOfDepartment(Department.value, isManager.value));
}

const copy = <V>(to: Field<V>, { value, text }: Field<V>): void => put(to, value, text);

function followInterview(form: Hire): void {
  const { "Hire Info": hire, "Interview Info": own, "Job Info": job } = form.fields;
  const { JobPosting, CandiID, Department, Site, "!Manager": manager, "As Manager": isManager } = hire;
  const facts = [JobPosting, CandiID, Department, Site, manager, job["Job Position"], own.Date, own.Score];
  let wasManager = isManager.value;
  autofill(form, own.Precursor as Field<string>, {
    load: (id) => form.models.GetWorkFlowMgr().LoadEntityById(id),
    errorKey: "err.wfe.load",
    filledFields: facts as Field[],
    revertOnFailure: true,
    // the name that a failed load brings back doesn't know what was ticked meanwhile
    onChange() {
      if (Department.value === "" || isManager.value === wasManager) return;
      wasManager = isManager.value;
      showManager(form);
    },
    fill({ nSchemeType, cfgForm, stEffectiveDay, stExtInfo }) {
      if (nSchemeType !== interviewType) {
        ShowError(lpk("Error"), lpk("err.wft.invalid"));
        return false;
      }
      if (cfgForm.ObtainSubkeyIfExist("Interview Info").GetAllValues(false).length === 0) return false;
      const interview = new CWftInterview(cfgForm).fields["Interview Info"];
      copy(JobPosting, interview.JobPosting);
      copy(CandiID, interview.CandiID);
      copy(Department, interview.Department);
      copy(Site, interview.Site);
      copy(job["Job Position"], interview.JobPos);
      showManager(form);
      const [[, score] = []] = CSV.Import(stExtInfo);
      put(own.Date, stEffectiveDay);
      put(own.Score, Number(score) || 0);
      return true;
    },
  });
}

export const hire = defineWorkflow({
  id: requestTypes.nHireWftId,
  title: "hr_stf.Hire Process",
  model: CWftHire,
  tables: ({ models }) => [models.mdlHRCMNMgr],
  rules: {
    "Hire Info": (form) => form.on([form.fields["Hire Info"]["As Manager"]], () => showManager(form)),
    "Interview Info": followInterview,
  },
  // a rejected hire is followed by one that cites the same interview
  prepareSuccessor: ({ fields }, { nModelWfeId, cfgModelForm }) =>
    fields["Interview Info"].Precursor.preset(
      codecs.qword.read(cfgModelForm.ObtainSubkeyIfExist("Interview Info"), "Precursor"),
      nModelWfeId,
    ),
});
