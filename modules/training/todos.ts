/** Texts of to-dos and messages about lessons. */
import { lpk, models } from "#client";
import type { CConfig } from "#records";
import { courseNameOf } from "./start-tables.ts";

/**
 * Without any content the id falls back to 0, which is shown as 〈None〉.
 */
const courseNameIn = (content?: CConfig): string => courseNameOf(content?.ReadDWord("", "CourseID") ?? 0);

export const trainingTodos = {
  67344: {
    title: "hr_trn.Trainings",
    text(id: string) {
      const todo = models().GetTodoMgr().GetTodoById(id);
      return lpk("hr_trn.les.todo.{COURSE} is waiting for your feedback", { COURSE: courseNameIn(todo?.cfgContent) });
    },
  },
};

export const messageTextGetters = {
  "TRN/LES/Diz"(id: string) {
    // If the models have no GetInstantMessageMgr, the whole chain gives undefined, and the text is
    // still made, with 〈None〉 as the course.
    const message = models().GetInstantMessageMgr?.().GetMsgEntityById(id);
    return lpk("hr_trn.I just replied to you in discussion forums of {COURSE}", {
      COURSE: courseNameIn(message?.cfgArgs),
    });
  },
};
