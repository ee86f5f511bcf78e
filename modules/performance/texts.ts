/** What people read for the numbers in records. */
import { lpk, lpkList, models } from "#client";
import { HREMPPLANTYPE, phaseStates } from "./codes.ts";

/** The titles of some numbers; any other one has none. */
const titles = (key: string, indexes: Record<number, number> | number) => (value: number) => {
  const index = typeof indexes === "number" ? (value < indexes ? value : undefined) : indexes[value];
  return index === undefined ? "" : lpk(key, null, index);
};

export const planState = titles("hr_pe.emp.comm_state_list", 3);
export const evaluationStatus = titles("hr_pe.emp.eval_status", 4);
export const pendingState = titles("hr_pe.emp.pending_status.list", { 2: 2, 3: 3, 10: 5, 11: 6, 20: 7, 21: 8 });

const planTypes: Record<number, string> = {
  [HREMPPLANTYPE.PROJECT]: "hr_pe.egoal.Scheduled Project",
  [HREMPPLANTYPE.ROUTINE]: "hr_pe.egoal.Scheduled Routine",
};
export const planType = (type: number): string => (planTypes[type] ? lpk(planTypes[type]) : "");

export const weight = (value: number): string => (value === 0 ? "" : lpk("hr_pe.qualrev.weight_list", null, value - 1));
export const weights = (): [weight: number, title: string][] =>
  lpkList("hr_pe.qualrev.weight_list", 5).map(([index, title]) => [index + 1, title]);
/** The fifth is there for older projects only. */
export const focuses = () => lpkList("hr_pe.eproj.focusedon.list", 4);

export const periodName = (id: number): string => models().mdlHrPeMgr?.GetPePrdMgr().GetNameById(id) ?? "";

/** Evaluations count their states from 1. */
export const stateTitle = (key: string, state: number): string =>
  state === 0 ? lpk("<Invalid>") : lpk(key, null, state - 1);

type StateRow = [state: number, title: string];
const withAny = (rows: StateRow[], bWithAny = false): StateRow[] => (bWithAny ? [...rows, [0, lpk("<Any>")]] : rows);
export const states = (key: string, count: number, bWithAny?: boolean): StateRow[] =>
  withAny(
    lpkList(key, count).map(([index, title]) => [index + 1, title]),
    bWithAny,
  );

const phases = "hr_pe.emp.state.list";
export const phaseStateRows = (bWithAny?: boolean): StateRow[] =>
  withAny(
    phaseStates.map((state, index) => [state, lpk(phases, null, index)]),
    bWithAny,
  );
/** What is no phase reads like the first one. */
export const phaseStateTitle = (state: number): string => lpk(phases, null, Math.max(0, phaseStates.indexOf(state)));
