/** Floating attendance: an employee reports the day of several people who don't punch. */
import { defineWorkflow } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { createDaySheetModel, makeDaySheetOptions } from "./day-sheet.ts";

const sheetNames = {
  id: requestTypeIds.nFlowCheckWftId,
  info: "Attend Info",
  infoTitle: "hr_am.float.Attendance Info",
  sheet: "Attend Sheet",
  sheetTitle: "hr_am.float.Attendance Sheet",
  day: "hr_am.float.Attendance Day:",
};

export class CWftFloatCheckAttend extends createDaySheetModel(sheetNames) {
  GetAttendSheet = this.readRows;
}
export const floatingAttendance = defineWorkflow({
  id: sheetNames.id,
  title: "hr_am.Floating Attendance WF",
  model: CWftFloatCheckAttend,
  ...makeDaySheetOptions(sheetNames),
});
