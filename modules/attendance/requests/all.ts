/** The module's request types. */
import { attendanceModel } from "../managers.ts";
import { vacationAdjustmentType } from "./adjustment/vacation-adjustment.ts";
import { batchOvertimeType } from "./batch-overtime.ts";
import { floatingAttendance } from "./floating-attendance.ts";
import { freeStatistics } from "./free-statistics.ts";
import { leave } from "./leave.ts";
import { overtime } from "./overtime.ts";
import { scheduleChange } from "./schedule-change.ts";
import { simpleAttendance } from "./simple-attendance.ts";
import { specialAttendance } from "./special-attendance.ts";
import { travel } from "./travel.ts";

const requestTypeDefinitions = [
  scheduleChange,
  overtime,
  batchOvertimeType,
  leave,
  travel,
  simpleAttendance,
  specialAttendance,
  floatingAttendance,
  freeStatistics,
  vacationAdjustmentType,
];
export const attendanceRequestTypes: readonly { id: number; title: string; model: unknown }[] =
  requestTypeDefinitions.map((type) => ({
    ...type,
    tables: () => [attendanceModel()],
  }));
