/** Schedule rules and vacation types for the summaries in request lists, which show before the view has created the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartSchdRule, CPartVacationType } from "./records.ts";

const rules = new NamedRows(CPartSchdRule);
const types = new NamedRows(CPartVacationType);
const tablesBeforeView = { GetSchdRuleMgr: () => rules, GetVaTypeMgr: () => types };

export const createStartTables = () => new StartTables("HR/AM", { SchdRule: rules.take, Type: types.take });
export const summaryTables = () => models().mdlHRAMMgr ?? tablesBeforeView;
