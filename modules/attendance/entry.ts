/*
 * Registers the attendance module with the client: its global object, its start tables, its row in
 * the main list, its punch notification and the summaries of its requests. The tables are created
 * through `models` first; the start-up step then fetches them without a load mask.
 */
import { defineModule, ModuleController, models } from "#client";
import module from "./module.json";
import type { JournalPanel } from "./panels/journal.ts";
import { punchRangeNotificationId } from "./panels/range-notification.ts";
import { requestTypeIds } from "./request-types.ts";
import { createTablesLoadedAtStartUp } from "./start-tables.ts";
import { summarizeRequest } from "./summary.ts";

/** The global object `ctlAm`. Its methods for desktop pages are in globals.ts, which loads with the module's view. */
class CHrAmCtl extends ModuleController {
  moduleName = module.name;
}

defineModule<JournalPanel>({
  ...module,
  globals: { "app.IMPL.BMOD.HRAM": { ...requestTypeIds, ctlAm: new CHrAmCtl() } },
  models: () => ({ attendanceStartTables: createTablesLoadedAtStartUp() }),
  startUp: [() => models().attendanceStartTables?.BatchRetriveList({ bShowLoadMask: false })],
  mainRow: {
    id: "idListAmItem",
    title: "hr_am.user.Attendance Info",
    icon: "icon-attendlog icon-kaoqinjilu",
    order: 3000,
    window: "#hr.am.attend.",
    rights: ["#hr.am.attend.basic."],
  },
  notifications: {
    // Opening the punch page runs on its own; the notification's handler doesn't wait for it.
    [punchRangeNotificationId]: (_, view) => view.open((panel) => void panel.openPunchPageWhenLoaded()),
  },
  summary: {
    types: Object.values(requestTypeIds),
    // Without a loaded request there is nothing to summarize, so the missing value is returned as
    // it is.
    text: (type, info, request) => request && summarizeRequest(type, info, request),
  },
});
