import { defineModule, models, post, ShowToPcProcess, typesOf } from "#client";
import { CTrnModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { messages, registrationType, TranslateExtInfo, todos } from "./summary.ts";

defineModule({
  ...module,
  names: {
    "QXMS.MODEL": { CTrnModelMgr },
    "app.IMPL.BMOD.HRTRN": { ...typesOf("HRTRN", { nLessonRegistWftId: registrationType }), TranslateExtInfo },
  },
  models: () => ({ mdlTrnMgr: new CTrnModelMgr() }),
  startUp: [() => models().mdlTrnMgr?.BatchRetriveList({ bShowLoadMask: false })],
  todos,
  messages,
  summary: { text: TranslateExtInfo },
});

for (const stType of Object.keys(messages)) {
  post({ type: "IMsg/IMsgItemClick", callback: ShowToPcProcess, options: { stType } });
}
