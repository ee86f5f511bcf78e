import { defineModule, existingIdsOr, models, post, ShowToPcProcess } from "#client";
import { createStartTables } from "./course-names.ts";
import module from "./module.json";
import { messages, registrationType, TranslateExtInfo, todos } from "./summary.ts";

defineModule({
  ...module,
  globals: {
    "app.IMPL.BMOD.HRTRN": { ...existingIdsOr("HRTRN", { nLessonRegistWftId: registrationType }), TranslateExtInfo },
  },
  models: () => ({ trainingStartTables: createStartTables() }),
  startUp: [() => models().trainingStartTables?.BatchRetriveList({ bShowLoadMask: false })],
  todos,
  messages,
  summary: { text: TranslateExtInfo },
});

for (const stType of Object.keys(messages)) {
  post({ type: "IMsg/IMsgItemClick", callback: ShowToPcProcess, options: { stType } });
}
