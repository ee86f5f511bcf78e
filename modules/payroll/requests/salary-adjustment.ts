/**
 * Salary adjustment of one employee. Only third-party code on desktop pages uses this request type: no form of this client
 * shows the fields, so they have no labels.
 */
import { date, defineFormModel, fieldSet, number, readOnlyText, requestPicker, textArea, userField } from "#forms";

const sectionName = "Salary Adj.";
const employeeDetailField = (legacyName: string) => readOnlyText("", { legacyNames: legacyName });

export class CWftSalaryAdj extends defineFormModel({
  [sectionName]: fieldSet("hr_pr.Salary Adjustment WF", {
    Precursor: requestPicker("", {}, { optionalColumn: true }),
    UID: userField(""),
    "Current Salary": number("double", ""),
    "After Adj.": number("double", ""),
    "Benefits Changes": textArea("", { optionalColumn: true }),
    Reason: textArea(""),
    "Effective Day": date(""),
    "!Manager": employeeDetailField("~UserDptManagerSaveRawValue"),
    "!Dpt": employeeDetailField("~UserDptSaveRawValue"),
    "!JobPosition": employeeDetailField("~UserJobPositionSaveRawValue"),
  }),
}) {}
