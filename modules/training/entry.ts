import { defineModule, existingIdsOr, models, post, ShowToPcProcess } from "#client";
import module from "./module.json";
import { requestTypes } from "./request-types.ts";
import { createStartTables } from "./start-tables.ts";
import { TranslateExtInfo } from "./summary.ts";
import { messages, todos } from "./todos.ts";

defineModule({
  ...module,
  globals: {
    "app.IMPL.BMOD.HRTRN": { ...existingIdsOr("HRTRN", requestTypes), TranslateExtInfo },
  },
  models: () => ({ trainingStartTables: createStartTables() }),
  startUp: [() => models().trainingStartTables?.BatchRetriveList({ bShowLoadMask: false })],
  todos,
  messages,
  summary: { types: Object.values(requestTypes), text: TranslateExtInfo },
});

for (const stType of Object.keys(messages)) {
  post({ type: "IMsg/IMsgItemClick", callback: ShowToPcProcess, options: { stType } });
}
