/** What requests in the lists are told by, before the view brings the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartSchdRule, CPartVacationType } from "./records.ts";

const rules = new NamedRows(CPartSchdRule);
const types = new NamedRows(CPartVacationType);
const early = { GetSchdRuleMgr: () => rules, GetVaTypeMgr: () => types };

export const makeStart = () => new StartTables("HR/AM", { SchdRule: rules.take, Type: types.take });
export const tables = () => models().mdlHRAMMgr ?? early;
