import { defineModule, lpk, models, typesOf } from "#client";
import { CStaffingModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import * as rows from "./provider-rows.ts";
import { CExamProMgr, CTalProMgr } from "./providers.ts";
import { requestTypes } from "./request-types.ts";
import { TranslateExtInfo } from "./summary.ts";

function applicationText(id: string): string {
  const content = models().GetTodoMgr().GetTodoById(id)?.cfgContent;
  const [CNAME = "", JOB = ""] = ["CandiName", "JobName"].map((name) => content?.ReadString("", name));
  return lpk("hr_stf.jp.todo.{CNAME} has applied {JOB}", { CNAME, JOB });
}

defineModule({
  ...module,
  names: {
    "QXMS.MODEL": { CStaffingModelMgr },
    "QXMS.MODEL.HRSTAFFING": { ...rows, CExamProMgr, CTalProMgr },
    "app.IMPL.BMOD.HRSTAFFING": { ...typesOf("HRSTAFFING", requestTypes), TranslateExtInfo },
  },
  models: () => ({ mdlStaffingMgr: new CStaffingModelMgr() }),
  startUp: [() => models().mdlStaffingMgr?.BatchRetriveList({ bShowLoadMask: false })],
  todos: { 67088: { title: "hr_stf.Job posting", text: applicationText } },
  summary: { text: TranslateExtInfo },
});
