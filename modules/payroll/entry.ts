import { defineModule, models } from "#client";
import { CPayRollModelMgr } from "./model-mgr.ts";
import module from "./module.json";

class CPayRollCtl {
  Init(): void {}
  GetContainerStatus = () => view.GetContainerStatus();
  get iStatus() {
    return view.GetContainerStatus();
  }
}

const view = defineModule({
  ...module,
  names: {
    "QXMS.MODEL": { CPayRollModelMgr },
    "QXMS.CONTROLLER.PAYROLL": { CPayRollCtl },
    "app.IMPL.BMOD.PayRoll": { ctlPayRoll: new CPayRollCtl() },
  },
  models: () => ({ mdlPayRollModelMgr: new CPayRollModelMgr() }),
  startUp: [() => models().mdlPayRollModelMgr?.BatchRetriveList({ bShowLoadMask: false })],
  mainRow: {
    id: "idListPayRollItem",
    title: "hr_pr.qpr.Payroll",
    glyph: "icon-payroll icon-gongzidan",
    order: 4000,
    window: "#payroll_mgr.",
    rights: ["#hr.pr.payroll.basic.", "#hr.pr.payroll.review."],
  },
  // salary adjustments, of one person and of many
  desktopOnly: [66850, 66849],
});
