import { defineModule, findRequestTypeIds, models, postToThirdPartyPages, showDesktopVersionNeeded } from "#client";
import module from "./module.json";
import { requestTypeIds } from "./request-types.ts";
import { createStartUpTables } from "./start-tables.ts";
import { formatRequestSummary } from "./summary.ts";
import { messageTextGetters, trainingTodos } from "./todos.ts";

defineModule({
  ...module,
  globals: {
    "app.IMPL.BMOD.HRTRN": { ...findRequestTypeIds("HRTRN", requestTypeIds), TranslateExtInfo: formatRequestSummary },
  },
  models: () => ({ trainingStartTables: createStartUpTables() }),
  startUp: [() => models().trainingStartTables?.BatchRetriveList({ bShowLoadMask: false })],
  todos: trainingTodos,
  messages: messageTextGetters,
  summary: { types: Object.values(requestTypeIds), text: formatRequestSummary },
});

// Posts one entry per message type, so a new getter in `messageTextGetters` is covered without a
// change here.
for (const stType of Object.keys(messageTextGetters)) {
  postToThirdPartyPages({ type: "IMsg/IMsgItemClick", callback: showDesktopVersionNeeded, options: { stType } });
}
