/** Tables that are loaded at start-up. Summaries of requests need them before view.ts has created the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartSchdRule, CPartVacationType } from "./records.ts";

const rules = new NamedRows(CPartSchdRule);
const types = new NamedRows(CPartVacationType);
const tablesBeforeView = { GetSchdRuleMgr: () => rules, GetVaTypeMgr: () => types };

export const createStartTables = () => new StartTables("HR/AM", { SchdRule: rules.take, Type: types.take });
/** Returns the managers, or the tables that are loaded at start-up while there are no managers yet. */
export const summaryTables = () => models().mdlHRAMMgr ?? tablesBeforeView;
