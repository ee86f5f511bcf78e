/** Schemes of the attendance requests on the practice server. */
import type { Company } from "../../../server/company.ts";
import type { AttendanceDays } from "./days.ts";
import { addAdjustments } from "./requests-adjustment.ts";
import { addScheduleChange, addTravel } from "./requests-days.ts";
import { addOvertime, addSpecialAttendance } from "./requests-hours.ts";
import { addLeave } from "./requests-leave.ts";
import { addBatchOvertime, addFloatingAttendance, addFreeStatistics, addSimpleAttendance } from "./requests-sheets.ts";

export function addRequests(company: Company, days: AttendanceDays): void {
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
