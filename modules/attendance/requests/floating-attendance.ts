/** Attendance that no terminal has seen, as somebody reports it for a day. */
import { requestTypes } from "../request-types.ts";
import { daySheetModel, daySheetWorkflow } from "./day-sheet.ts";

const names = {
  id: requestTypes.nFlowCheckWftId,
  title: "hr_am.Floating Attendance WF",
  info: "Attend Info",
  infoTitle: "hr_am.float.Attendance Info",
  sheet: "Attend Sheet",
  sheetTitle: "hr_am.float.Attendance Sheet",
  day: "hr_am.float.Attendance Day:",
};

export class CWftFloatCheckAttend extends daySheetModel(names) {
  GetAttendSheet = this.storedLines;
}
export const floatingAttendance = daySheetWorkflow(names, CWftFloatCheckAttend);
