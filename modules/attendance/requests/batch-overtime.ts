/** Overtime of several employees on one day: one row for each employee. The server computes the durations. */
import { lpk, ShowError } from "#client";
import { type Ask, defineWorkflow } from "#forms";
import { GetUTCSecond } from "#records";
import { attendanceModel } from "../managers.ts";
import { requestTypeIds } from "../request-types.ts";
import { type BatchForm, CWftBatchOtInfo, hasCommonTimes, type Row } from "./batch-sheet.ts";
import { bindDuration, type Duration } from "./duration-field.ts";

/** Keeps a row's duration up to date. `previous` returns a promise for the row that must be computed before this one. */
function bindRowDuration(form: BatchForm, row: Row, previous: () => Promise<void>): () => Promise<void> {
  const { Date: day } = form.fields["OT Info"];
  const { Employee, "Begin Offset": begin, "End Offset": end, Duration } = row;
  const bCalcDoubleEnd = form.options.ReadBool("", "Enable double end OT");
  async function compute(ask: Ask): Promise<Duration> {
    await ask(previous().then(() => ({ bOk: true, value: undefined })));
    const query = { UID: Employee.value!, Date: String(GetUTCSecond(day.value)), bCalcDoubleEnd };
    const span = { BeginOffset: begin.value!, EndOffset: end.value! };
    const rules = attendanceModel().GetSchdRuleMgr();
    return { minutes: await ask(rules.CalcOvertimeDuration({ ...query, ...span })), dayLength: 0 };
  }
  // the day and common times don't trigger this row alone: after their changes, `computeAll` computes all rows
  const ownTimes = hasCommonTimes(form) ? [] : [begin, end];
  return bindDuration(form, Duration, [day, Employee, begin, end], compute, [Employee, ...ownTimes]);
}

function sheetRules(form: BatchForm): void {
  const { Grid: sheet } = form.fields["OT Sheet"];
  const computations = new WeakMap<Row, () => Promise<void>>();
  const done = Promise.resolve();
  let previous = done;

  /** Computes the rows one after the other, from the last to the first. */
  function computeAll(): void {
    for (const row of [...sheet.rows].reverse()) previous = computations.get(row)!();
    previous = done;
  }
  /** Copies the time to all rows, also to those that are added later. */
  function shareTime(row: Row, name: "Begin Offset" | "End Offset"): void {
    const time = row[name];
    time.value ??= sheet.rows[0]?.[name].value ?? null;
    form.on([time], () => {
      for (const other of sheet.rows) other[name].value = time.value;
      computeAll();
    });
  }

  sheet.each((row) => {
    computations.set(
      row,
      bindRowDuration(form, row, () => previous),
    );
    if (!hasCommonTimes(form)) return;
    shareTime(row, "Begin Offset");
    shareTime(row, "End Offset");
  });
  form.on([form.fields["OT Info"].Date], computeAll);
}

export const batchOvertime = defineWorkflow({
  id: requestTypeIds.nBatchOtWftId,
  title: "hr_am.Batch OT WF",
  revocable: true,
  model: CWftBatchOtInfo,
  rules: { "OT Sheet": sheetRules },
  events: {
    BeforeSubmit({ fields }) {
      if (fields["OT Sheet"].Grid.complete.some(({ Duration }) => Duration.value?.minutes)) return true;
      ShowError(lpk("Error"), lpk("err.hr.am.ot.zero_duration"));
      return false;
    },
  },
});
