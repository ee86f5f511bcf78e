/** The module's request types. */
import { attendanceModel } from "../managers.ts";
import { vacationAdjustmentRequestType } from "./adjustment/vacation-adjustment.ts";
import { batchOvertimeRequestType } from "./batch-overtime.ts";
import { floatingAttendanceRequestType } from "./floating-attendance.ts";
import { customStatisticsRequestType } from "./free-statistics.ts";
import { leaveRequestType } from "./leave.ts";
import { overtimeRequestType } from "./overtime.ts";
import { scheduleChangeRequestType } from "./schedule-change.ts";
import { simpleAttendanceRequestType } from "./simple-attendance.ts";
import { specialAttendanceRequestType } from "./special-attendance.ts";
import { travelRequestType } from "./travel.ts";

/**
 * The order here is the order of the exported list, because `map` keeps it.
 */
const requestTypeDefinitions = [
  scheduleChangeRequestType,
  overtimeRequestType,
  batchOvertimeRequestType,
  leaveRequestType,
  travelRequestType,
  simpleAttendanceRequestType,
  specialAttendanceRequestType,
  floatingAttendanceRequestType,
  customStatisticsRequestType,
  vacationAdjustmentRequestType,
];
/**
 * Importers see an id, a title and a model typed as unknown, though the spread also carries the
 * other properties of each definition along.
 */
export const attendanceRequestTypes: readonly { id: number; title: string; model: unknown }[] =
  requestTypeDefinitions.map((type) => ({
    ...type,
    // Placed after the spread, so it replaces a `tables` that a definition may bring. As a
    // function, it calls `attendanceModel()` when the tables are asked for, not while modules are
    // still loading.
    tables: () => [attendanceModel()],
  }));
