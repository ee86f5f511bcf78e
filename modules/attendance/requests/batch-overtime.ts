/** Overtime of several employees on one day: a line for each, in which the server counts the hours. */
import { lpk, ShowError } from "#client";
import { type Ask, defineWorkflow } from "#forms";
import { GetUTCSecond } from "#records";
import { managers } from "../managers.ts";
import { requestTypes } from "../request-types.ts";
import { type BatchForm, CWftBatchOtInfo, isLocked, type Line } from "./batch-sheet.ts";
import { followLength, type Length } from "./length.ts";

/** Each line has its own length. What changes all of them has them counted one after the other, the last line first. */
function sheetRules(form: BatchForm): void {
  const { Date: day } = form.fields["OT Info"];
  const { Grid: sheet } = form.fields["OT Sheet"];
  const bCalcDoubleEnd = form.options.ReadBool("", "Enable double end OT");
  const counts = new WeakMap<Line, () => Promise<void>>();
  const nobody = Promise.resolve();
  let before = nobody;

  function countAll(): void {
    for (const line of [...sheet.items].reverse()) before = counts.get(line)!();
    before = nobody;
  }

  sheet.each((line) => {
    const { Employee, "Begin Offset": begin, "End Offset": end, Duration } = line;
    const times = [begin, end];
    async function count(ask: Ask): Promise<Length> {
      await ask(before.then(() => ({ bOk: true, value: undefined })));
      const asked = { UID: Employee.value!, Date: String(GetUTCSecond(day.value)), bCalcDoubleEnd };
      const span = { BeginOffset: begin.value!, EndOffset: end.value! };
      const minutes = await ask(
        managers()
          .GetSchdRuleMgr()
          .CalcOvertimeDuration({ ...asked, ...span }),
      );
      return { minutes, dayLength: 0 };
    }
    const ownTimes = isLocked(form) ? [] : times;
    counts.set(line, followLength(form, Duration, [day, Employee, begin, end], count, [Employee, ...ownTimes]));
    if (!isLocked(form)) return;
    const first = sheet.items[0];
    for (const name of ["Begin Offset", "End Offset"] as const) {
      const time = line[name];
      time.value ??= first?.[name].value ?? null;
      form.on([time], () => {
        for (const other of sheet.items) other[name].value = time.value;
        countAll();
      });
    }
  });
  form.on([day], countAll);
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
