/** Overtime of several employees on one day: a line for each, in which the server counts the hours. */
import { lpk, ShowError } from "#client";
import { type Ask, defineWorkflow } from "#forms";
import { GetUTCSecond } from "#records";
import { managers } from "../managers.ts";
import { requestTypes } from "../request-types.ts";
import { type BatchForm, CWftBatchOtInfo, hasCommonTimes, type Row } from "./batch-sheet.ts";
import { bindDuration, type Duration } from "./duration-field.ts";

/** A line's own length. `turn` ends when the line that is counted before it has one. */
function bindRowDuration(form: BatchForm, line: Row, turn: () => Promise<void>): () => Promise<void> {
  const { Date: day } = form.fields["OT Info"];
  const { Employee, "Begin Offset": begin, "End Offset": end, Duration } = line;
  const bCalcDoubleEnd = form.options.ReadBool("", "Enable double end OT");
  async function count(ask: Ask): Promise<Duration> {
    await ask(turn().then(() => ({ bOk: true, value: undefined })));
    const asked = { UID: Employee.value!, Date: String(GetUTCSecond(day.value)), bCalcDoubleEnd };
    const span = { BeginOffset: begin.value!, EndOffset: end.value! };
    const rules = managers().GetSchdRuleMgr();
    return { minutes: await ask(rules.CalcOvertimeDuration({ ...asked, ...span })), dayLength: 0 };
  }
  const ownTimes = hasCommonTimes(form) ? [] : [begin, end];
  return bindDuration(form, Duration, [day, Employee, begin, end], count, [Employee, ...ownTimes]);
}

/** What changes all lines has them counted one after the other, the last one first. */
function sheetRules(form: BatchForm): void {
  const { Grid: sheet } = form.fields["OT Sheet"];
  const counts = new WeakMap<Row, () => Promise<void>>();
  const nobody = Promise.resolve();
  let before = nobody;

  function countAll(): void {
    for (const line of [...sheet.rows].reverse()) before = counts.get(line)!();
    before = nobody;
  }
  /** A time is the same in all lines, also in those that come later. */
  function shareTime(line: Row, name: "Begin Offset" | "End Offset"): void {
    const time = line[name];
    time.value ??= sheet.rows[0]?.[name].value ?? null;
    form.on([time], () => {
      for (const other of sheet.rows) other[name].value = time.value;
      countAll();
    });
  }

  sheet.each((line) => {
    counts.set(
      line,
      bindRowDuration(form, line, () => before),
    );
    if (!hasCommonTimes(form)) return;
    shareTime(line, "Begin Offset");
    shareTime(line, "End Offset");
  });
  form.on([form.fields["OT Info"].Date], countAll);
}

export const batchOvertime = defineWorkflow({
  id: requestTypes.nBatchOtWftId,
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
