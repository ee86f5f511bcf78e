import { defineModule, models } from "#client";
import module from "./module.json";
import type { AmIFramePanel } from "./panels/journal.ts";
import { rangeNotice } from "./panels/range-notice.ts";
import { requestTypes } from "./request-types.ts";
import { makeStart } from "./start.ts";
import { TranslateOper } from "./summaries.ts";

/** The view adds what only pages on a computer call. */
class CHrAmCtl {
  GetContainerStatus = () => view.GetContainerStatus();
}

const view = defineModule<AmIFramePanel>({
  ...module,
  globals: { "app.IMPL.BMOD.HRAM": { ...requestTypes, ctlAm: new CHrAmCtl() } },
  models: () => ({ startOfAttendance: makeStart() }),
  startUp: [() => models().startOfAttendance?.BatchRetriveList({ bShowLoadMask: false })],
  mainRow: {
    id: "idListAmItem",
    title: "hr_am.user.Attendance Info",
    icon: "icon-attendlog icon-kaoqinjilu",
    order: 3000,
    window: "#hr.am.attend.",
    rights: ["#hr.am.attend.basic."],
  },
  notifications: { [rangeNotice]: (_, view) => view.open((panel) => void panel.openPunch()) },
  summary: { text: (type, info, request) => request && TranslateOper(type, info, request) },
});
