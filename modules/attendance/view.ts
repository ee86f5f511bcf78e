import { lpk, models, RegistUserDetailTopBtn } from "#client";
import { defineView } from "#forms";
import { BITS_READ } from "#records";
import { CHRAMModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { pageNames } from "./page-names.ts";
import { AmIFramePanel } from "./panels/journal.ts";
import VacationList from "./panels/VacationList.vue";
import { OwnVacations } from "./panels/vacations.ts";
import { requests } from "./requests/all.ts";

models().mdlHRAMMgr = new CHRAMModelMgr().reuseStartupResponse(models().startOfAttendance);

const app = models().GetAppMgr();
if (app.HasPermission("#user.hr.vacation.", BITS_READ) && app.CanShowWin("#hr.am.mobile.user.vacation.")) {
  const vacations = new OwnVacations();
  RegistUserDetailTopBtn({
    nTag: 4000,
    text: lpk("hr_am.user.eal.mob.Vacation"),
    component: VacationList,
    props: { vacations },
    tapped: () => vacations.open(),
  });
}
defineView(module.name, {
  requests,
  panel: () => new AmIFramePanel(),
  panelName: "iAmPnl",
  globals: pageNames,
});
