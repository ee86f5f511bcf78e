import { type Args, type Operation, PagedService } from "#client";
import {
  BIT_MANAGE,
  BITS_READ,
  BITS_WRITE,
  bool,
  type Column,
  day,
  dword,
  sentIfGiven,
  sentIfNonZero,
  withDefault,
  qword,
  sentIf,
  text,
} from "#records";
import { CPartAttendantLog } from "./day-record.ts";
import { CAttendantLog, infoRow } from "./day-texts.ts";

const oneDay = { nUserId: dword("UID"), stAttendantDay: day("Attendant Day") };
const oneDayWithRights = { ...oneDay, bWithPermInfo: withDefault(bool("WithPermInfo"), true) };

/** One record for each employee and day; the server counts, the client asks. */
export class CAttendantLogMgr extends PagedService<CPartAttendantLog, CAttendantLog> {
  path = "HR/AM/SVO/Attend";
  row = CPartAttendantLog;
  record = CAttendantLog;

  RetriveList = this.list({
    /** -1: whatever the states. */
    mixStatus: sentIfGiven(sentIf(text("States") as Column<string | number>, (states) => states !== -1)),
    nEmployee: sentIfNonZero(dword("Employee")),
    nLastDay: sentIfNonZero(qword("Last Day")),
  });

  /** The last page, once. */
  GetAttendantLogInfo() {
    return this.page.splice(0).map(infoRow);
  }

  AdvQuery = this.query();

  /** After a success the days of the range can be listed. */
  RegardRange = this.request("POST RegardRange", {
    nUserId: dword("UID"),
    stStart: day("BeginDay"),
    stEnd: day("EndDay"),
  });

  /** As `GetById`, by the day instead of the record's id. */
  GetAttendantLogById: Operation<[Args<typeof oneDayWithRights>], CAttendantLog> = this.own.loadWith((take) =>
    this.request("POST Get", oneDayWithRights, (answer) => take(0, answer)),
  );
  GetCurAttendantLog = (): CAttendantLog => this.current() ?? this.current(true)!;

  Recalculate = this.request("POST Recalculate", oneDay);
  ResetSchdRule = this.request("POST ResetSchdRule", { ...oneDay, nSchdRule: dword("SchdRule") });

  AttendantLogCanManage = () => this.HasPermission("#hr.am.attend.", BIT_MANAGE);
  AttendantLogCanWrite = () => this.HasPermission("#hr.am.attend.", BITS_WRITE);
  AttendantLogCanQuery = () => this.HasPermission("#hr.am.attend.query.", BITS_READ);
  BasicCanRead = () => this.HasPermission("#hr.am.attend.basic.", BITS_READ);
  DetailCanWrite = () => this.HasPermission("#hr.am.attend.detail.", BITS_WRITE);
}
