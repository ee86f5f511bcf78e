/*
 * Registers the module with the client: its request types, tables to load at the start, and texts
 * for to-dos and request summaries.
 */
import { defineModule, findRequestTypeIds, lpk, models, StartTables } from "#client";
import module from "./module.json";
import { requestTypeIds } from "./request-types.ts";
import { formatRequestSummary } from "./summary.ts";

function makeApplicationText(id: string): string {
  // If the to-do isn't found, both values are undefined and become "", so the text appears without
  // names instead of failing.
  const todoContent = models().GetTodoMgr().GetTodoById(id)?.cfgContent;
  const [CNAME = "", JOB = ""] = ["CandiName", "JobName"].map((name) => todoContent?.ReadString("", name));
  return lpk("hr_stf.jp.todo.{CNAME} has applied {JOB}", { CNAME, JOB });
}

defineModule({
  ...module,
  globals: {
    "app.IMPL.BMOD.HRSTAFFING": {
      ...findRequestTypeIds("HRSTAFFING", requestTypeIds),
      TranslateExtInfo: formatRequestSummary,
    },
  },
  // `startUp` finds the tables under this key, so both lines must use the same name.
  models: () => ({ recruitmentStartTables: new StartTables("HR/STF", {}, "err.tq.bmod.model_init") }),
  startUp: [() => models().recruitmentStartTables?.BatchRetriveList({ bShowLoadMask: false })],
  todos: { 67088: { title: "hr_stf.Job posting", text: makeApplicationText } },
  summary: { types: Object.values(requestTypeIds), text: formatRequestSummary },
});
