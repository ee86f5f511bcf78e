/** Performance improvement plan: a manager describes the problem, and each approver records the result. */

import {
  bindFieldsToEmployee,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  employeeDetailField,
  fieldSet,
  makeChoicesFromTexts,
  precursorPicker,
  textArea,
  userField,
} from "#forms";
import { addAliases } from "#records";

/**
 * Used both for the request type and for the Precursor picker, so that the picker offers earlier
 * plans of this same type.
 */
const improvementPlanRequestTypeId = 66081;
/**
 * Ties the three detail fields to the Indictee field; the text must match that field's key.
 */
const presentWithEmployee = { with: "Indictee" };

/**
 * Keys starting with `!` hold text copies saved with the plan, so it keeps showing the details as
 * they were. Legacy names are accepted when reading, while saving uses the current ones.
 */
export class CWftPerformanceUpdate extends defineFormModel({
  PIP: fieldSet("hr_pe.pip.Performance Improvment Info", {
    Precursor: precursorPicker("hr_pe.wf.Precursor:", improvementPlanRequestTypeId),
    Indictee: userField("hr_pe.pip.Employee:"),
    "!JobPosition": employeeDetailField("position", "hr_cmn.user.jobhis.Position:", presentWithEmployee),
    "!Dpt": employeeDetailField("department", "hr_pe.pip.Department:", {
      ...presentWithEmployee,
      // the first legacy name is also the field's name for third-party code
      legacyNames: ["~DptSaveRawValue", "~UserDptSaveRawValue"],
    }),
    "!Manager": employeeDetailField("manager", "Report Manager:", {
      ...presentWithEmployee,
      name: "_UserDptManager",
      legacyNames: "~DptManagerSaveRawValue",
    }),
    "Cut off Day": date("hr_pe.pip.Cut off day:"),
    Desc: textArea("hr_pe.pip.Desc:", { required: true }),
    Solution: textArea("hr_pe.pip.Solution:", { required: true }),
  }),
  Results: fieldSet("hr_pe.pip.Results", {
    Result: choice("dword", "hr_pe.pip.Result:", {
      required: true,
      choices: () => makeChoicesFromTexts("hr_pe.pip.Result.list", 3),
    }),
    Conclusion: textArea("hr_pe.appeal.Conclusion:", { required: true }),
  }),
}) {
  override GetCutoffDay = () => {
    // After `ResetPIP({ nIndictee: 5 })` the date field is "", and callers expect "0" for a
    // missing day.
    const isUnsetByThirdParty =
      this.sectionsFilledByThirdParty.has("PIP") && this.fields.PIP["Cut off Day"].value === "";
    return isUnsetByThirdParty ? "0" : this._ReadProperty<string>("iPIP", "stCutoffDay", "0");
  };
}

// The targets are method names that follow from the section keys PIP and Results, so renaming a
// section means changing them here too.
addAliases(CWftPerformanceUpdate, {
  ResetPIPInfo: "ResetPIP",
  ExportPIPInfo: "ExportPIP",
  ResetResultsInfo: "ResetResults",
  ExportResultsInfo: "ExportResults",
});

export const improvementRequestType = defineRequestType({
  id: improvementPlanRequestTypeId,
  title: "hr_pe.PIP WF",
  model: CWftPerformanceUpdate,
  // Looked up from the models passed in, so a manager that was replaced before the form opens is
  // the one used.
  tables: ({ models }) => [models.mdlHRCMNMgr],
  rules: {
    // details of the employee and earlier requests follow the selected employee
    PIP: (form) => bindFieldsToEmployee(form, form.fields.PIP.Indictee, { requests: [form.fields.PIP.Precursor] }),
  },
});
