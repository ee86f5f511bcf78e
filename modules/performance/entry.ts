import { defineModule, models, StartTables } from "#client";
import module from "./module.json";
import { messages, todos } from "./todos.ts";

defineModule({
  ...module,
  models: () => ({ startOfPerformance: new StartTables("HR/PE") }),
  startUp: [() => models().startOfPerformance?.BatchRetriveList({ bShowLoadMask: false })],
  todos,
  messages,
});
