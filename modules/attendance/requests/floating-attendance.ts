/** Floating attendance: an employee reports the day of several people who don't punch. */

import { defineRequestType } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { createDaySheetClass, makeDaySheetRequestOptions } from "./day-sheet.ts";

/**
 * Saved requests and the names for third-party code, such as `ExportAttendSheet`, depend on both
 * section names.
 */
const sheetDefinition = {
  requestTypeId: requestTypeIds.nFlowCheckWftId,
  infoSection: "Attend Info",
  infoTitle: "hr_am.float.Attendance Info",
  sheetSection: "Attend Sheet",
  sheetTitle: "hr_am.float.Attendance Sheet",
  dayLabel: "hr_am.float.Attendance Day:",
};

export class CWftFloatCheckAttend extends createDaySheetClass(sheetDefinition) {
  /**
   * Field initializers run after the parent's constructor, so `readRows` already exists here.
   */
  GetAttendSheet = this.readRows;
}

/**
 * The id comes from the definition, so it matches the one that the precursor field uses.
 */
export const floatingAttendanceRequestType = defineRequestType({
  id: sheetDefinition.requestTypeId,
  title: "hr_am.Floating Attendance WF",
  model: CWftFloatCheckAttend,
  ...makeDaySheetRequestOptions(sheetDefinition),
});
