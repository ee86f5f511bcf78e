/*
 * Registers the performance module with its start tables, the request that fills them at start-up,
 * its to-do types and its message texts.
 */
import { defineModule, models, StartTables } from "#client";
import module from "./module.json";
import { messageTextGetters, todoTypes } from "./todos.ts";

defineModule({
  ...module,
  models: () => ({ performanceStartTables: new StartTables("HR/PE") }),
  startUp: [() => models().performanceStartTables?.BatchRetriveList({ bShowLoadMask: false })],
  todos: todoTypes,
  messages: messageTextGetters,
});
