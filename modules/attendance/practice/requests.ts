/** Schemes of the attendance requests on the practice server. */
import type { Company } from "../../../server/company.ts";
import type { AttendanceDays } from "./days.ts";
import { addAdjustmentSchemes } from "./requests-adjustment.ts";
import { addScheduleChangeScheme, addTravelScheme } from "./requests-days.ts";
import { addOvertimeScheme, addSpecialAttendanceScheme } from "./requests-hours.ts";
import { addLeaveScheme } from "./requests-leave.ts";
import {
  addBatchOvertimeScheme,
  addFloatingAttendanceScheme,
  addPieceworkScheme,
  addSimpleAttendanceScheme,
} from "./requests-sheets.ts";

/**
 * Must run after the company has its people, because adding the leave scheme also files sample
 * leave for those with an account.
 */
export function addRequestSchemes(company: Company, days: AttendanceDays): void {
  addLeaveScheme(company, days);
  addOvertimeScheme(company, days);
  addBatchOvertimeScheme(company, days);
  addSpecialAttendanceScheme(company, days);
  addTravelScheme(company, days);
  addScheduleChangeScheme(company, days);
  addSimpleAttendanceScheme(company, days);
  addFloatingAttendanceScheme(company, days);
  // Piecework and adjustments get no attendance days, unlike the schemes above, whose approval
  // records spans or schedule rules there.
  addPieceworkScheme(company);
  addAdjustmentSchemes(company);
}
