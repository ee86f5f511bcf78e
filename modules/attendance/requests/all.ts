/** The module's request types, in the order in which people choose from them. */
import { leave } from "./leave.ts";
import { overtime } from "./overtime.ts";
import { scheduleChange } from "./schedule-change.ts";
import { specialAttendance } from "./special-attendance.ts";
import { travel } from "./travel.ts";

export const requests: readonly object[] = [scheduleChange, overtime, leave, travel, specialAttendance];
