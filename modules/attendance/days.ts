import { type Operation, PagedService, type RequestValues } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  BITS_WRITE,
  bool,
  type Column,
  day,
  dword,
  qword,
  sentIf,
  sentIfGiven,
  sentIfNonZero,
  text,
  withDefault,
} from "#records";
import { CPartAttendantLog } from "./day-record.ts";
import { CAttendantLog, toDesktopGridRow } from "./day-texts.ts";

const employeeAndDayColumns = { nUserId: dword("UID"), stAttendantDay: day("Attendant Day") };
const dayRequestColumns = { ...employeeAndDayColumns, bWithPermInfo: withDefault(bool("WithPermInfo"), true) };

/** The attendance days of all employees. */
export class CAttendantLogMgr extends PagedService<CPartAttendantLog, CAttendantLog> {
  apiPath = "HR/AM/SVO/Attend";
  rowClass = CPartAttendantLog;
  recordClass = CAttendantLog;

  RetriveList = this.defineListRequest({
    /** Lists only days with these state letters, see states.ts. -1 lists all days. */
    mixStatus: sentIfGiven(sentIf(text("States") as Column<string | number>, (states) => states !== -1)),
    nEmployee: sentIfNonZero(dword("Employee")),
    nLastDay: sentIfNonZero(qword("Last Day")),
  });

  /** Returns the latest page as rows for a grid and clears it: the next call returns an empty list. */
  GetAttendantLogInfo() {
    return this.page.splice(0).map(toDesktopGridRow);
  }

  AdvQuery = this.query();

  computeAttendanceDays = this.defineRequest("POST RegardRange", {
    // makes the server compute an employee's days, so that `RetriveList` can list them
    nUserId: dword("UID"),
    stStart: day("BeginDay"),
    stEnd: day("EndDay"),
  });

  /** Like `GetById`, but finds the record by employee and day. */
  loadAttendanceDayOfEmployee: Operation<[RequestValues<typeof dayRequestColumns>], CAttendantLog> =
    this.currentRecord.loadWith((take) =>
      this.defineRequest("POST Get", dayRequestColumns, (response) => take(0, response)),
    );
  GetCurAttendantLog = (): CAttendantLog => this.getCurrent() ?? this.getCurrent(true)!;

  Recalculate = this.defineRequest("POST Recalculate", employeeAndDayColumns);
  /** Changes the schedule rule of one employee for one day. */
  ResetSchdRule = this.defineRequest("POST ResetSchdRule", {
    ...employeeAndDayColumns,
    nSchdRule: dword("SchdRule"),
  });

  AttendantLogCanManage = () => this.HasPermission("#hr.am.attend.", BIT_MANAGE);
  AttendantLogCanWrite = () => this.HasPermission("#hr.am.attend.", BITS_WRITE);
  AttendantLogCanQuery = () => this.HasPermission("#hr.am.attend.query.", BITS_READ);
  BasicCanRead = () => this.HasPermission("#hr.am.attend.basic.", BITS_READ);
  DetailCanWrite = () => this.HasPermission("#hr.am.attend.detail.", BITS_WRITE);
}

addAliases(CAttendantLogMgr, {
  RegardRange: "computeAttendanceDays",
  GetAttendantLogById: "loadAttendanceDayOfEmployee",
});
