/** Texts about trainings in to-dos, messages and request lists. */
import { lpk, models } from "#client";
import { type CConfig, CSV, ReadTime, TimeFormat, ToFixedStr } from "#records";
import { courseName } from "./course-names.ts";

export const registrationType = 67360;

const courseIn = (content?: CConfig): string => courseName(content?.ReadDWord("", "CourseID") ?? 0);

export const todos = {
  67344: {
    title: "hr_trn.Trainings",
    text(id: string) {
      const todo = models().GetTodoMgr().GetTodoById(id);
      return lpk("hr_trn.les.todo.{COURSE} is waiting for your feedback", { COURSE: courseIn(todo?.cfgContent) });
    },
  },
};

export const messages = {
  "TRN/LES/Diz"(id: string) {
    const message = models().GetInstantMessageMgr?.().GetMsgEntityById(id);
    return lpk("hr_trn.I just replied to you in discussion forums of {COURSE}", { COURSE: courseIn(message?.cfgArgs) });
  },
};

/** Returns one line about a registration, for lists. `info` is the CSV text that the server stores for this purpose. */
export function TranslateExtInfo(type: number, info: string): string {
  const [cells] = info === "" ? [] : CSV.Import(info);
  if (type !== registrationType || !cells) return "";
  const [course = "", begin = "", expenses = ""] = cells;
  return lpk("hr_trn.wfreg.{COURSE} begin with {TIME}, expenses: {EXPENSES}", {
    COURSE: courseName(Number(course)),
    TIME: ReadTime(begin, TimeFormat.YMDHM),
    EXPENSES: ToFixedStr(expenses, { bAuto: true }),
  });
}
