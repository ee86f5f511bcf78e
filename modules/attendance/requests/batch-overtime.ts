/** Overtime of several employees on one day: one row for each employee. The server computes the durations. */
import { lpk, ShowError } from "#client";
import { type AwaitResponse, defineRequestType } from "#forms";
import { bool, dayToMicroseconds } from "#records";
import { attendanceModel } from "../managers.ts";
import { requestTypeIds } from "../request-types.ts";
import { type BatchOvertimeForm, CWftBatchOtInfo, hasSameTimesInAllRows, type OvertimeRow } from "./batch-sheet.ts";
import { type Duration, recomputeDurationOnChange } from "./duration-field.ts";

/** Keeps a row's duration up to date. `previousComputation` returns a promise for the row that must be computed before this one. */
function recomputeRowDurationOnChange(
  form: BatchOvertimeForm,
  row: OvertimeRow,
  previousComputation: () => Promise<void>,
): () => Promise<void> {
  const { Date: day } = form.fields["OT Info"];
  const { Employee, "Begin Offset": begin, "End Offset": end, Duration } = row;
  const isOvertimeCountedBeforeAndAfterWork = bool.readAt(form.options, "", "Enable double end OT");
  async function computeDuration(ask: AwaitResponse): Promise<Duration> {
    await ask(previousComputation().then(() => ({ bOk: true, value: undefined })));
    const dayQuery = {
      UID: Employee.value!,
      Date: String(dayToMicroseconds(day.value)),
      bCalcDoubleEnd: isOvertimeCountedBeforeAndAfterWork,
    };
    const timeSpan = { BeginOffset: begin.value!, EndOffset: end.value! };
    const scheduleRuleMgr = attendanceModel().getScheduleRuleMgr();
    return { minutes: await ask(scheduleRuleMgr.CalcOvertimeDuration({ ...dayQuery, ...timeSpan })), dayLength: 0 };
  }
  // the day and common times don't trigger this row alone: after their changes, `computeAllDurations` computes all rows
  const triggeringTimeFields = hasSameTimesInAllRows(form) ? [] : [begin, end];
  return recomputeDurationOnChange(form, Duration, [day, Employee, begin, end], computeDuration, [
    Employee,
    ...triggeringTimeFields,
  ]);
}

function addOvertimeSheetRules(form: BatchOvertimeForm): void {
  const { Grid: sheet } = form.fields["OT Sheet"];
  const durationComputationsByRow = new WeakMap<OvertimeRow, () => Promise<void>>();
  const resolvedPromise = Promise.resolve();
  let previousComputation = resolvedPromise;

  /** Computes the rows one after the other, from the last to the first. */
  function computeAllDurations(): void {
    for (const row of [...sheet.rows].reverse()) previousComputation = durationComputationsByRow.get(row)!();
    previousComputation = resolvedPromise;
  }
  /** Copies the time to all rows, also to those that are added later. */
  function copyTimeToAllRowsOnChange(row: OvertimeRow, name: "Begin Offset" | "End Offset"): void {
    const timeField = row[name];
    timeField.value ??= sheet.rows[0]?.[name].value ?? null;
    form.on([timeField], () => {
      for (const sheetRow of sheet.rows) sheetRow[name].value = timeField.value;
      computeAllDurations();
    });
  }

  sheet.each((row) => {
    durationComputationsByRow.set(
      row,
      recomputeRowDurationOnChange(form, row, () => previousComputation),
    );
    if (!hasSameTimesInAllRows(form)) return;
    copyTimeToAllRowsOnChange(row, "Begin Offset");
    copyTimeToAllRowsOnChange(row, "End Offset");
  });
  form.on([form.fields["OT Info"].Date], computeAllDurations);
}

export const batchOvertimeRequestType = defineRequestType({
  id: requestTypeIds.nBatchOtWftId,
  title: "hr_am.Batch OT WF",
  revocable: true,
  model: CWftBatchOtInfo,
  rules: { "OT Sheet": addOvertimeSheetRules },
  events: {
    BeforeSubmit(form) {
      const durations = form.fields["OT Sheet"].Grid.complete.map(({ Duration }) => Duration);
      const negativeDuration = durations.find(({ value }) => value && value.minutes < 0);
      if (!negativeDuration && durations.some(({ value }) => value?.minutes)) return true;
      ShowError(lpk("Error"), lpk("err.hr.am.ot.zero_duration"));
      if (negativeDuration) form.markInvalid(negativeDuration);
      return false;
    },
  },
});
