/** Tables that are loaded at start-up. Summaries of requests need them before view.ts has created the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartSchdRule, CPartVacationType } from "./records.ts";

const scheduleRules = new NamedRows(CPartSchdRule);
const vacationTypes = new NamedRows(CPartVacationType);
const tablesBeforeViewLoads = { getScheduleRuleMgr: () => scheduleRules, getVacationTypeMgr: () => vacationTypes };

export const createTablesLoadedAtStartUp = () =>
  new StartTables("HR/AM", { SchdRule: scheduleRules.refillRows, Type: vacationTypes.refillRows });
/** Returns the managers, or the tables that are loaded at start-up while there are no managers yet. */
export const getTablesForRequestSummaries = () => models().mdlHRAMMgr ?? tablesBeforeViewLoads;
