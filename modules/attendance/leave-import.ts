/** Creates and submits a leave request for each row of a CSV file. Only desktop pages offer it. */
import { lpk, models, type Result, ShowError } from "#client";
import { CConfig, CSV, dayToMicroseconds, GetMinutes, withNumber } from "#records";
import { formatMinutesAsDays } from "./durations.ts";
import { attendanceModel } from "./managers.ts";

/** Stops the import at a row. The requests of the rows before it have been submitted. */
class RowError extends Error {
  readonly errorKey: string;
  readonly failure: { stErrId: string; stErrMsg: string };

  /**
   * The key names the step that failed, and `failure` has the details that the message box adds to
   * it.
   */
  constructor(errorKey: string, failure = { stErrId: "", stErrMsg: "" }) {
    super(errorKey);
    this.errorKey = errorKey;
    this.failure = failure;
  }
}

/**
 * Turns a failed result into a `RowError`, so that the steps of a row can follow each other
 * without checks and `importLeaveRequests` handles failures in one place.
 */
async function getValueOrThrow<V>(response: Promise<Result<V>>, errorKey: string): Promise<V> {
  const result = await response;
  if (!result.bOk) throw new RowError(errorKey, result);
  return result.value;
}

/**
 * Finds the user by number, then loads the full record, because the schedule rule that gives the
 * hours per day is in its attendance extension.
 */
async function findEmployee(employeeNumber: string) {
  const userMgr = models().GetUserMgr();
  const user = userMgr.GetMiniUser(null, employeeNumber);
  const userResult = user && (await userMgr.loadUserWithoutSelecting({ nId: user.nId }));
  // An unknown number and a failed load are reported alike, with the employee number in the place
  // of the error ID.
  if (!user || !userResult?.bOk)
    throw new RowError("err.basic.user.loadcfg", { stErrId: employeeNumber, stErrMsg: "" });
  const { iSchd } = attendanceModel().getEmployeeAttendanceMgr().readExtension(userResult.value);
  return { ...user, dayLength: attendanceModel().getScheduleRuleMgr().hoursPerDayOf(iSchd._nSchdRule) };
}

/** Creates the form of a leave request. Its values have the names of earlier clients, which the server expects in an import. */
async function createLeaveForm(cells: readonly string[]): Promise<CConfig> {
  // Missing cells become empty texts. The eighth cell, the scheme, is read by
  // `submitLeaveRequest`.
  const [number = "", type = "", beginDay = "", begin = "", endDay = "", end = "", reason = ""] = cells;
  const employee = await findEmployee(number);
  const { stName } = await getValueOrThrow(
    attendanceModel().getVacationTypeMgr().load(type),
    "hr_am.err.set.vat.loadcfg",
  );
  const [BeginDay, EndDay] = [beginDay, endDay].map((day) => String(dayToMicroseconds(day))) as [string, string];
  const [BeginOffset, EndOffset] = [GetMinutes(begin), GetMinutes(end)];
  const durationQuery = { UID: employee.nId, BeginDay, BeginOffset, EndDay, EndOffset, nHDayOpt: 0 };
  // The server calculates this, as working time isn't the difference of the two times: 09:00 to
  // 18:00 is 9 hours, but the test expects a leave of 8 hours.
  const leaveMinutes = await getValueOrThrow(
    attendanceModel().getScheduleRuleMgr().CalcWorkingDuration(durationQuery),
    "err.wfe.reset",
  );

  const leaveForm = new CConfig();
  const writeText = (name: string, value: string) => leaveForm.WriteString("Leave Info", name, value);
  leaveForm.WriteQWord("Leave Info", "Precursor", "0");
  writeText("~Leave Info_PrecursorSaveRawValue", lpk("<None>"));
  leaveForm.WriteDWord("Leave Info", "Employee", employee.nId);
  writeText("~Leave Info_EmployeeSaveRawValue", withNumber(employee.stName, employee.stNumber));
  writeText("~UserDptSaveRawValue", employee.stDptPath);
  leaveForm.WriteDWord("Leave Info", "~LeaveInfo_LeaveDurationSaveValue", leaveMinutes);
  // Needs the employee's own hours per day: 480 minutes are one day only if a day has 8 hours.
  writeText("~LeaveDurationSaveRawValue", formatMinutesAsDays(leaveMinutes, employee.dayLength));
  leaveForm.WriteQWord("Leave Info", "Begin Day", BeginDay);
  writeText("~Leave Info_Begin DaySaveRawValue", beginDay);
  leaveForm.WriteDWord("Leave Info", "Begin Offset", BeginOffset);
  writeText("~Begin OffsetSaveRawValue", begin);
  leaveForm.WriteQWord("Leave Info", "End Day", EndDay);
  writeText("~Leave Info_End DaySaveRawValue", endDay);
  leaveForm.WriteDWord("Leave Info", "End Offset", EndOffset);
  writeText("~End OffsetSaveRawValue", end);
  leaveForm.WriteDWord("Leave Info", "Vacation Type", type);
  writeText("~Leave Info_Vacation TypeSaveRawValue", stName);
  writeText("Reason", reason);
  leaveForm.WriteString("", "Remarks", "ETL");
  return leaveForm;
}

async function submitLeaveRequest(cells: readonly string[]): Promise<void> {
  // Comes first, so that a row with an unknown employee or type fails before a request is created
  // for it.
  const cfgFormData = await createLeaveForm(cells);
  const requestMgr = models().GetWorkFlowMgr();
  // Fetched before the creation, but its `stId` is read only afterwards, for the submission. This
  // relies on the same object having the new ID by then.
  const request = requestMgr.GetCurWf(true);
  await getValueOrThrow(requestMgr.CreateWorkFlow({ nWfsID: Number(cells[7]) }), "err.wfe.reset");
  await getValueOrThrow(requestMgr.SubmitWorkFlow({ nWfID: request.stId, cfgFormData }), "err.wfe.reset");
}

/** The first row has the titles. Columns: employee number, vacation type, first day, begin, last day, end, reason, scheme. */
export async function importLeaveRequests(csv: string): Promise<void> {
  // Rows are handled one after the other. They share the manager's current request, so running
  // them in parallel would mix them up.
  for (const [index, cells] of CSV.Import(csv).entries()) {
    if (index === 0) continue;
    try {
      await submitLeaveRequest(cells);
    } catch (error) {
      // Other errors are not about a row's data or a refused call, so they are passed on and not
      // shown as a row's failure.
      if (!(error instanceof RowError)) throw error;
      const { stErrId, stErrMsg } = error.failure;
      // `index` starts at 0 with the titles, so the first data row has index 1 and is reported as
      // row 2, as a spreadsheet would number it.
      const reason = `${lpk(stErrId)} ${lpk("(Row Number : {ROW})", { ROW: index + 1 })}`;
      ShowError(lpk("Error"), [lpk(error.errorKey), reason, stErrMsg].join("<br/>"));
      return;
    }
  }
}

export function chooseAndImportLeaveFile(): void {
  const fileInput = Object.assign(document.createElement("input"), { type: "file", accept: ".csv,text/csv" });
  // If the user cancels or chooses nothing, no file is imported.
  fileInput.addEventListener("change", async () => {
    const [file] = fileInput.files ?? [];
    if (file) await importLeaveRequests(await file.text());
  });
  fileInput.click();
}
