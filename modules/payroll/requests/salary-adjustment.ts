/**
 * The pay of one person changes. People file it on a computer: no phone form shows these fields, so they have no labels,
 * and neither the module's entry nor its view loads this file.
 */
import { date, fieldSet, formModel, info, number, request, textArea, user } from "#forms";
import { GetUTCSecond } from "#records";

const section = "Salary Adj.";
const copy = (older: string) => info("", { older });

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
}) {
  private get own() {
    return this.fields[section];
  }
  GetUID = () => this.own.UID.value ?? 0;
  GetUIDTxt = () => this.own.UID.text;
  GetCurrentSalary = () => this.own["Current Salary"].value ?? 0;
  GetCurrentSalaryTxt = () => this.own["Current Salary"].text;
  GetAfterAdj = () => this.own["After Adj."].value ?? 0;
  GetAfterAdjTxt = () => this.own["After Adj."].text;
  GetBenefitsChanges = () => this.own["Benefits Changes"].value;
  GetReason = () => this.own.Reason.value;
  /** As it travels. */
  GetEffectiveDay = () => {
    const { present, value } = this.own["Effective Day"];
    return present || value ? String(GetUTCSecond(value)) : "";
  };
  GetEffectiveDayTxt = () => this.own["Effective Day"].value;
  GetManager = () => this.own["!Manager"].value;
  GetDpt = () => this.own["!Dpt"].value;
  GetJobPosition = () => this.own["!JobPosition"].value;
}
