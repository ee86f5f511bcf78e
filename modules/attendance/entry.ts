import { defineModule, models } from "#client";
import { CHRAMModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { TranslateOper } from "./summaries.ts";

defineModule({
  ...module,
  models: () => ({ mdlHRAMMgr: new CHRAMModelMgr() }),
  startUp: [() => models().mdlHRAMMgr?.BatchRetriveList({ bShowLoadMask: false })],
  mainRow: {
    id: "idListAmItem",
    title: "hr_am.user.Attendance Info",
    icon: "",
    glyph: "icon-attendlog icon-kaoqinjilu",
    order: 3000,
    window: "#hr.am.attend.",
    rights: ["#hr.am.attend.basic."],
  },
  summary: { text: TranslateOper },
});
