/*
 * Registers the attendance module with the client as soon as it is imported. It first replaces the
 * shared attendance manager, passing it the start tables, then adds a vacation button to the user
 * details if permissions allow, and finally defines the view.
 */
import { lpk, models, RegistUserDetailTopBtn } from "#client";
import { defineView } from "#forms";
import { BITS_READ } from "#records";
import { pageGlobals } from "./globals.ts";
import { CHRAMModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { JournalPanel } from "./panels/journal.ts";
import VacationList from "./panels/VacationList.vue";
import { VacationBalanceList } from "./panels/vacations.ts";
import { attendanceRequestTypes } from "./requests/all.ts";

models().mdlHRAMMgr = new CHRAMModelMgr().reuseStartupResponse(models().attendanceStartTables);

const appMgr = models().getLoggedInUserMgr();
if (appMgr.HasPermission("#user.hr.vacation.", BITS_READ) && appMgr.CanShowWin("#hr.am.mobile.user.vacation.")) {
  const vacationBalances = new VacationBalanceList();
  RegistUserDetailTopBtn({
    nTag: 4000,
    text: lpk("hr_am.user.eal.mob.Vacation"),
    component: VacationList,
    props: { vacations: vacationBalances },
    // The button's list and this handler share one object, so what a tap loads is what the list
    // has.
    tapped: () => vacationBalances.loadBalancesOnce(),
  });
}
defineView(module.name, {
  requests: attendanceRequestTypes,
  panel: () => new JournalPanel(),
  panelName: "iAmPnl",
  globals: pageGlobals,
});
