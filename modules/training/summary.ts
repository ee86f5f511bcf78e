import { lpk } from "#client";
import { CSV, formatStoredTime, TimeFormat, ToFixedStr } from "#records";
import { requestTypeIds } from "./request-types.ts";
import { courseNameOf } from "./start-tables.ts";

/** Returns one line about a registration, for lists. `summaryCsv` is the text that the server stores for this purpose. */
export function formatRequestSummary(requestType: number, summaryCsv: string | null): string {
  const [cells] = summaryCsv ? CSV.Import(summaryCsv) : [];
  if (requestType !== requestTypeIds.nLessonRegistWftId || !cells) return "";
  const [course = "", begin = "", expenses = ""] = cells;
  return lpk("hr_trn.wfreg.{COURSE} begin with {TIME}, expenses: {EXPENSES}", {
    COURSE: courseNameOf(Number(course)),
    TIME: formatStoredTime(begin, TimeFormat.YMDHM),
    EXPENSES: ToFixedStr(expenses, { bAuto: true }),
  });
}
