/** Attendance requests on the practice server: a scheme for each type, and what has been filed under them. */
import type { Company } from "../../server/company.ts";
import type { DayBook } from "./practice-days.ts";
import { addAdjustments } from "./practice-requests-adjustment.ts";
import { addScheduleChange, addTravel } from "./practice-requests-days.ts";
import { addOvertime, addSpecialAttendance } from "./practice-requests-hours.ts";
import { addLeave } from "./practice-requests-leave.ts";
import {
  addBatchOvertime,
  addFloatingAttendance,
  addFreeStatistics,
  addSimpleAttendance,
} from "./practice-requests-sheets.ts";

/**
 * practice-leave.ts passes this function on as addLeave, which is not the addLeave called here.
 * The callees get the same company and the same day book, so what they file about a person's days
 * meets in one place. The last two calls get no day book.
 */
export function addRequests(company: Company, days: DayBook): void {
  addLeave(company, days);
  addOvertime(company, days);
  addBatchOvertime(company, days);
  addSpecialAttendance(company, days);
  addTravel(company, days);
  addScheduleChange(company, days);
  addSimpleAttendance(company, days);
  addFloatingAttendance(company, days);
  addFreeStatistics(company);
  addAdjustments(company);
}
