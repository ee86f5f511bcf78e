import { defineModule, existingIdsOr, models, post, ShowToPcProcess } from "#client";
import module from "./module.json";
import { makeStart } from "./start.ts";
import { messages, registrationType, TranslateExtInfo, todos } from "./summary.ts";

defineModule({
  ...module,
  globals: {
    "app.IMPL.BMOD.HRTRN": { ...existingIdsOr("HRTRN", { nLessonRegistWftId: registrationType }), TranslateExtInfo },
  },
  models: () => ({ startOfTraining: makeStart() }),
  startUp: [() => models().startOfTraining?.BatchRetriveList({ bShowLoadMask: false })],
  todos,
  messages,
  summary: { text: TranslateExtInfo },
});

for (const stType of Object.keys(messages)) {
  post({ type: "IMsg/IMsgItemClick", callback: ShowToPcProcess, options: { stType } });
}
