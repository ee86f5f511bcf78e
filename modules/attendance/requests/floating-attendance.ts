/** Floating attendance: an employee reports the day of several people who don't punch. */
import { defineWorkflow } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { createDaySheetModel, makeDaySheetOptions } from "./day-sheet.ts";

const sheetNames = {
  requestTypeId: requestTypeIds.nFlowCheckWftId,
  infoSection: "Attend Info",
  infoTitle: "hr_am.float.Attendance Info",
  sheetSection: "Attend Sheet",
  sheetTitle: "hr_am.float.Attendance Sheet",
  dayLabel: "hr_am.float.Attendance Day:",
};

export class CWftFloatCheckAttend extends createDaySheetModel(sheetNames) {
  GetAttendSheet = this.readRows;
}
export const floatingAttendance = defineWorkflow({
  id: sheetNames.requestTypeId,
  title: "hr_am.Floating Attendance WF",
  model: CWftFloatCheckAttend,
  ...makeDaySheetOptions(sheetNames),
});
