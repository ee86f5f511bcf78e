/** The module's request types, in the order in which users see them. */
import { managers } from "../managers.ts";
import { CWftChangeVacation } from "./adjustment/model.ts";
import { vacationAdjustment } from "./adjustment/vacation-adjustment.ts";
import { batchOvertime } from "./batch-overtime.ts";
import { CWftBatchOtInfo } from "./batch-sheet.ts";
import { CWftFloatCheckAttend, floatingAttendance } from "./floating-attendance.ts";
import { CWftFreeCheckAttend, freeStatistics } from "./free-statistics.ts";
import { CWftLeave, leave } from "./leave.ts";
import { CWftOT, overtime } from "./overtime.ts";
import { CWftSchdRule, scheduleChange } from "./schedule-change.ts";
import { CWftSimpleCheckAttend, simpleAttendance } from "./simple-attendance.ts";
import { CWftSpecialCheckAttend, specialAttendance } from "./special-attendance.ts";
import { CWftTravel, travel } from "./travel.ts";

const types = [
  scheduleChange,
  overtime,
  batchOvertime,
  leave,
  travel,
  simpleAttendance,
  specialAttendance,
  floatingAttendance,
  freeStatistics,
  vacationAdjustment,
];
export const requests: readonly object[] = types.map((type) => ({ ...type, tables: () => [managers()] }));

/** The models with which third-party code reads saved requests. */
export const formModels = {
  CWftChangeVacation,
  CWftSchdRule,
  CWftOT,
  CWftBatchOtInfo,
  CWftLeave,
  CWftTravel,
  CWftSimpleCheckAttend,
  CWftSpecialCheckAttend,
  CWftFloatCheckAttend,
  CWftFreeCheckAttend,
};
