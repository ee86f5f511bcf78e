/** The pay of one person changes. People file it on a computer: no phone form shows these fields, so they have no labels. */
import { date, fieldSet, formModel, number, readOnlyText, request, textArea, user } from "#forms";

const section = "Salary Adj.";
const copy = (older: string) => readOnlyText("", { legacyNames: older });

export class CWftSalaryAdj extends formModel({
  [section]: fieldSet("hr_pr.Salary Adjustment WF", {
    Precursor: request("", {}, { optionalColumn: true }),
    UID: user(""),
    "Current Salary": number("double", ""),
    "After Adj.": number("double", ""),
    "Benefits Changes": textArea("", { optionalColumn: true }),
    Reason: textArea(""),
    "Effective Day": date(""),
    "!Manager": copy("~UserDptManagerSaveRawValue"),
    "!Dpt": copy("~UserDptSaveRawValue"),
    "!JobPosition": copy("~UserJobPositionSaveRawValue"),
  }),
}) {}
