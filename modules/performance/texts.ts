/** Texts for the numbers in records. */
import { lpk, lpkList, models } from "#client";
import { planTypes, statesWithPhase } from "./codes.ts";

/**
 * Returns a function that looks up the title of a number, or "" for an unknown number.
 * @param indexes the title's index by number, or a count if number and index are equal
 */
const makeTitleLookup = (key: string, indexes: Record<number, number> | number) => (value: number) => {
  const titleIndex = typeof indexes === "number" ? (value < indexes ? value : undefined) : indexes[value];
  return titleIndex === undefined ? "" : lpk(key, null, titleIndex);
};

export const planStateTitleOf = makeTitleLookup("hr_pe.emp.comm_state_list", 3);
export const evaluationStatusTitleOf = makeTitleLookup("hr_pe.emp.eval_status", 4);
export const pendingPlanStateTitleOf = makeTitleLookup("hr_pe.emp.pending_status.list", {
  2: 2,
  3: 3,
  10: 5,
  11: 6,
  20: 7,
  21: 8,
});

const planTypeTextKeys: Record<number, string> = {
  [planTypes.PROJECT]: "hr_pe.egoal.Scheduled Project",
  [planTypes.ROUTINE]: "hr_pe.egoal.Scheduled Routine",
};
export const planTypeTitleOf = (type: number): string => (planTypeTextKeys[type] ? lpk(planTypeTextKeys[type]) : "");

export const weightTitleOf = (value: number): string =>
  value === 0 ? "" : lpk("hr_pe.qualrev.weight_list", null, value - 1);
export const listWeightChoices = (): [weight: number, title: string][] =>
  lpkList("hr_pe.qualrev.weight_list", 5).map(([index, title]) => [index + 1, title]);
/** Omits the list's fifth text, which only older projects use. */
export const listProjectPriorityChoices = () => lpkList("hr_pe.eproj.focusedon.list", 4);

export const periodNameOf = (id: number): string => models().mdlHrPeMgr?.getPeriodMgr().GetNameById(id) ?? "";

/** Title of an evaluation's state. States begin with 1. */
export const getStateTitle = (key: string, state: number): string =>
  state === 0 ? lpk("<Invalid>") : lpk(key, null, state - 1);

type StateChoice = [state: number, title: string];
const addChoiceForAnyState = (rows: StateChoice[], bWithAny = false): StateChoice[] =>
  bWithAny ? [...rows, [0, lpk("<Any>")]] : rows;
export const listStateChoices = (key: string, count: number, bWithAny?: boolean): StateChoice[] =>
  addChoiceForAnyState(
    lpkList(key, count).map(([index, title]) => [index + 1, title]),
    bWithAny,
  );

const phaseTitlesKey = "hr_pe.emp.state.list";
export const listPhaseChoices = (bWithAny?: boolean): StateChoice[] =>
  addChoiceForAnyState(
    statesWithPhase.map((state, index) => [state, lpk(phaseTitlesKey, null, index)]),
    bWithAny,
  );
/** An unknown state gets the title of the first phase. */
export const phaseTitleOf = (state: number): string =>
  lpk(phaseTitlesKey, null, Math.max(0, statesWithPhase.indexOf(state)));
