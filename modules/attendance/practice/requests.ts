/** Attendance requests on the practice server: a scheme for each type, and what has been filed under them. */
import type { Company } from "../../../server/company.ts";
import type { DayBook } from "./days.ts";
import { addAdjustments } from "./requests-adjustment.ts";
import { addScheduleChange, addTravel } from "./requests-days.ts";
import { addOvertime, addSpecialAttendance } from "./requests-hours.ts";
import { addLeave } from "./requests-leave.ts";
import { addBatchOvertime, addFloatingAttendance, addFreeStatistics, addSimpleAttendance } from "./requests-sheets.ts";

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
