import { lpk } from "#client";
import { CSV, ReadTime, TimeFormat, ToFixedStr } from "#records";
import { requestTypeIds } from "./request-types.ts";
import { courseNameOf } from "./start-tables.ts";

/** Returns one line about a registration, for lists. `info` is the CSV text that the server stores for this purpose. */
export function TranslateExtInfo(type: number, info: string): string {
  const [cells] = info === "" ? [] : CSV.Import(info);
  if (type !== requestTypeIds.nLessonRegistWftId || !cells) return "";
  const [course = "", begin = "", expenses = ""] = cells;
  return lpk("hr_trn.wfreg.{COURSE} begin with {TIME}, expenses: {EXPENSES}", {
    COURSE: courseNameOf(Number(course)),
    TIME: ReadTime(begin, TimeFormat.YMDHM),
    EXPENSES: ToFixedStr(expenses, { bAuto: true }),
  });
}
