import { type Args, type Operation, PagedService } from "#client";
import { BIT_MANAGE, BITS_READ, BITS_WRITE, bool, type Column, day, dword, nonZero, or, qword, text } from "#records";
import { CPartAttendantLog } from "./day-record.ts";
import { CAttendantLog, infoRow } from "./day-texts.ts";

/** -1: whatever the states. */
const states: Column<string | number | undefined> = {
  ...text("States"),
  write(tree, value) {
    if (value !== undefined && value !== -1) tree.WriteString("", "States", value);
  },
};

const oneDay = { nUserId: dword("UID"), stAttendantDay: day("Attendant Day") };
const oneDayWithRights = { ...oneDay, bWithPermInfo: or(bool("WithPermInfo"), true) };

/** One record for each employee and day; the server counts, the client asks. */
export class CAttendantLogMgr extends PagedService<CPartAttendantLog, CAttendantLog> {
  path = "HR/AM/SVO/Attend";
  row = CPartAttendantLog;
  record = CAttendantLog;

  RetriveList = this.list({
    mixStatus: states,
    nEmployee: nonZero(dword("Employee")),
    nLastDay: nonZero(qword("Last Day")),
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
  GetAttendantLogById: Operation<[Args<typeof oneDayWithRights>], CAttendantLog> = this.own.loads((take) =>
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
