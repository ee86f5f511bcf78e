/** Hires the candidate of an approved interview. The form copies the interview's data. */
import { lpk, ShowError } from "#client";
import {
  addColon,
  addSpaceAfterLabel,
  alwaysSaved,
  autofill,
  checkBox,
  choice,
  codecs,
  costCenterField,
  date,
  defineFormModel,
  defineRequestType,
  departmentField,
  type Field,
  type Form,
  fieldSet,
  formatNumber,
  jobPositionField,
  makeChoicesFromTexts,
  managerNameOfDepartment,
  number,
  readOnlyText,
  requestPicker,
  siteField,
  textArea,
  userTypeField,
} from "#forms";
import { addAliases, CSV } from "#records";
import { requestTypeIds } from "../request-types.ts";
import { CWftInterview, returnEmptyText } from "./interview.ts";
import { setIfPresent } from "./set-if-present.ts";

const interviewTypeId = requestTypeIds.nInterviewWftId;
const requiredFieldOptions = { required: true };
const readOnlyFieldOptions = { readOnly: true };
/**
 * For values copied from the interview: the user can't edit them, and one without a saved text
 * shows nothing instead of its id.
 */
const copiedFieldOptions = { ...readOnlyFieldOptions, show: returnEmptyText };

const salaryTypeField = choice("dword", "hr_stf.wfhi.Salary Type:", {
  ...requiredFieldOptions,
  with: "Salary",
  start: () => 0,
  choices: () => makeChoicesFromTexts("hr_stf.wfhi.saltype_list", 2),
});
/** The salary type. It isn't saved if the scheme has no column "Salary". */
const optionalSalaryTypeField: typeof salaryTypeField = {
  ...salaryTypeField,
  // Writes nothing if the section has no value "Salary" yet, so this field depends on what the
  // section already holds when it is saved.
  write(field, section, context) {
    if (section.IsValueExist("", "Salary")) salaryTypeField.write(field, section, context);
  },
};

/**
 * The section and field keys are also used to read saved forms: prepareSuccessor looks up
 * "Precursor" under "Interview Info" by name. Rename them in both places or not at all.
 */
const makeHireSections = () => ({
  "Hire Info": fieldSet(["hr_stf.wfhi.info.formdef", 0], {
    CandiID: choice("qword", "hr_stf.wfhi.Candidate:", {
      ...copiedFieldOptions,
      savedText: "Name",
      name: "HireInfo_CandiName",
    }),
    JobPosting: choice("qword", "hr_stf.wfiv.Job-posting:", {
      ...copiedFieldOptions,
      savedText: ["!JobPosting", "~JobPostingSaveRawValue"],
    }),
    "As Manager": alwaysSaved(
      checkBox(
        addSpaceAfterLabel(addColon(lpk("hr_stf.wfhi.As manager"))) +
          lpk("hr_stf.wfhi.The new employee is the manager of above department"),
        { with: "Department" },
      ),
    ),
    Department: departmentField("hr_stf.wfjr.Department:", {
      ...readOnlyFieldOptions,
      savedText: ["!Department", "~DptPath"],
    }),
    "!Manager": alwaysSaved(
      readOnlyText("Report Manager:", {
        with: "Department",
        legacyNames: "~Hire Info_Department_ManagerSaveRawValue",
        name: "Hire Info_Department_Manager",
      }),
    ),
    Site: siteField("hr_stf.wfjr.Site:", { ...readOnlyFieldOptions, savedText: ["!Site", "~SitePath"] }),
    "Cost Center": costCenterField("hr_stf.wfhi.Cost Center:", requiredFieldOptions),
    Branch: departmentField("hr_stf.wfhi.Branch:", requiredFieldOptions),
    Employer: departmentField("hr_stf.wfhi.Employer:", requiredFieldOptions),
    Status: choice("dword", "usr.Status:", {
      ...requiredFieldOptions,
      choices: () => makeChoicesFromTexts("list.basic.user.status", 2),
    }),
    Type: userTypeField(requiredFieldOptions),
    "Onboard Day": date("hr_stf.wfhi.Onboard Day:"),
  }),
  "Interview Info": fieldSet("hr_stf.wfhi.Interview Info", {
    Precursor: requestPicker(
      "hr_stf.wf.Precursor:",
      { nExportFor: 3, nState: 3, nWfType: interviewTypeId },
      { ...requiredFieldOptions, none: false },
    ),
    Date: date("hr_stf.wfhi.Date:"),
    Score: number("double", "hr_stf.wfhi.Score:", { ...requiredFieldOptions, ...readOnlyFieldOptions }),
  }),
  "Job Info": fieldSet("hr_stf.wfhi.Job Info", {
    "Job Position": jobPositionField("hr_stf.wfhi.Job Position:", {
      ...readOnlyFieldOptions,
      savedText: ["!Job Position", "~JobPositionName"],
    }),
    Salary: number("double", "hr_stf.wfhi.Salary:", {
      optionalColumn: true,
      // Passes on the amount alone, so no further argument of show can reach formatNumber.
      show: (salary) => formatNumber(salary),
    }),
    "Salary Type": optionalSalaryTypeField,
    Others: textArea("hr_stf.wfhi.hire.Others:", { optionalColumn: true }),
  }),
});
type HireForm = Form<ReturnType<typeof makeHireSections>>;

const getterAliases = {
  GetName: "GetCandiIDTxt",
  GetInterviewInfoScore: "GetScoreTxt",
  stName: "stCandiIDSRV",
  stJobPosition: "nJobPosition",
};

export class CWftHire extends defineFormModel(makeHireSections, getterAliases) {
  /**
   * Returns the posting's id as the field holds it, not its display text.
   */
  override GetJobPosting = () => this.fields["Hire Info"].JobPosting.value;
}

addAliases(CWftHire, {
  ResettHireInfo: "ResetHireInfo",
  ResettJobInfo: "ResetJobInfo",
});

/**
 * Derives the manager's name from the department and the "As Manager" box together, so it must run
 * again whenever either of them changes. It reads the fields' current values and therefore has to
 * come after they are set.
 */
function showManager({ fields }: HireForm): void {
  const { Department, "As Manager": isManager, "!Manager": manager } = fields["Hire Info"];
  setIfPresent(manager, managerNameOfDepartment(Department.value, isManager.value));
}

/**
 * Takes the text along with the value, so the hire shows the name that was saved in the interview.
 */
const copyField = <V>(to: Field<V>, { value, text }: Field<V>): void => setIfPresent(to, value, text);

function autofillFromInterview(form: HireForm): void {
  const { "Hire Info": hire, "Interview Info": interviewInfo, "Job Info": job } = form.fields;
  const { JobPosting, CandiID, Department, Site, "!Manager": manager, "As Manager": isManager } = hire;
  // These are the fields that fill sets below, directly or through showManager. Keep the two in
  // step: autofill gets this list to know which fields it may restore after a failed load.
  const copiedFields = [
    JobPosting,
    CandiID,
    Department,
    Site,
    manager,
    job["Job Position"],
    interviewInfo.Date,
    interviewInfo.Score,
  ];
  // The state of the box that the manager's name was last corrected for in onChange.
  let wasManager = isManager.value;
  autofill(form, interviewInfo.Precursor as Field<string>, {
    // The chosen precursor is the id of a whole request, from which fill takes the form as well as
    // the effective day and the extra info.
    load: (id) => form.models.GetWorkFlowMgr().LoadEntityById(id),
    errorKey: "err.wfe.load",
    filledFields: copiedFields as Field[],
    revertOnFailure: true,
    // after a failed load, the manager's previous name is restored: correct it if "as manager" has changed since
    onChange() {
      // Without a department there is no manager to look up, and with an unchanged box the
      // restored name is already right.
      if (Department.value === "" || isManager.value === wasManager) return;
      wasManager = isManager.value;
      showManager(form);
    },
    /** Copies the interview's values into the fields of the hire. */
    fill(interviewRequest) {
      const { nSchemeType, cfgForm, stEffectiveDay, stExtInfo } = interviewRequest;
      // A request of another type has a differently built form, so the user gets an error and
      // returning false rejects the data before any field is touched.
      if (nSchemeType !== interviewTypeId) {
        ShowError(lpk("Error"), lpk("err.wft.invalid"));
        return false;
      }
      // An interview without any saved values has nothing to copy. It is rejected too, but without
      // a message.
      if (cfgForm.getSubkeyOrEmpty("Interview Info").listValueNames(false).length === 0) return false;
      // Wrapping the saved form in the interview's own model reads each value by that form's field
      // definitions, so its storage format isn't repeated here.
      const interview = new CWftInterview(cfgForm).fields["Interview Info"];
      copyField(JobPosting, interview.JobPosting);
      copyField(CandiID, interview.CandiID);
      copyField(Department, interview.Department);
      copyField(Site, interview.Site);
      copyField(job["Job Position"], interview.JobPos);
      // Has to follow the copying of Department, whose new value it reads.
      showManager(form);
      // The second value of the first row is the score: "3,85,yes" gives "85". The default empty
      // row covers extra info without any rows.
      const [[, score] = []] = CSV.Import(stExtInfo);
      // The interview's date is the effective day of the request itself, not a field of its form.
      setIfPresent(interviewInfo.Date, stEffectiveDay);
      // A missing or unreadable score becomes NaN in Number and is then stored as 0.
      setIfPresent(interviewInfo.Score, Number(score) || 0);
      return true;
    },
  });
}

/**
 * The two rules share showManager: the first calls it when the box changes, the second after an
 * interview is copied. For a successor, the precursor is read from the rejected hire's form as a
 * qword and preset along with nModelWfeId.
 */
export const hireRequestType = defineRequestType({
  id: requestTypeIds.nHireWftId,
  title: "hr_stf.Hire Process",
  model: CWftHire,
  tables: ({ models }) => [models.mdlHRCMNMgr],
  rules: {
    "Hire Info": (form) => form.on([form.fields["Hire Info"]["As Manager"]], () => showManager(form)),
    "Interview Info": autofillFromInterview,
  },
  // the successor of a rejected hire is linked to the same interview
  prepareSuccessor: ({ fields }, { nModelWfeId, cfgModelForm }) =>
    fields["Interview Info"].Precursor.preset(
      codecs.qword.read(cfgModelForm.getSubkeyOrEmpty("Interview Info"), "Precursor"),
      nModelWfeId,
    ),
});
