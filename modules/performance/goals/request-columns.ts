/** Columns and default values that requests about goals and plans send. */
import { bool, day, double, dword, nested, qword, sentIfGiven, text, withDefault } from "#records";
import { completionPercentageColumn, goalColumns, projectColumns, routineColumns } from "./columns.ts";
import type { WeightedPeopleGroup } from "./plans.ts";
import { CEmpGoal, CProject, CRoutine } from "./records.ts";

/**
 * The three key sets build on each other: an evaluation is addressed by its ID, and a goal or a
 * plan by that ID plus its own number.
 */
export const evaluationIdColumns = { stWorkFlowId: qword("ID") };
export const goalIdColumns = { ...evaluationIdColumns, nGoalID: dword("GoalID") };
export const planIdColumns = { ...evaluationIdColumns, nSchdID: dword("SchdID") };
export const rightsOptionColumns = {
  bWithPermInfo: withDefault(bool("WithPermInfo"), true), // should the response contain the user's rights?
};

export interface GoalReference {
  stWorkFlowId: string; // id of the evaluation
  nGoalID: number;
}
export interface PlanReference {
  stWorkFlowId: string; // id of the evaluation
  nSchdID: number;
}

// the server expects all columns, so empty ones are sent, too

export const goalRequestColumns = { iBasicInfo: nested("Goal", goalColumns) };
/**
 * Partial, because addGoalDefaults supplies the columns that the caller leaves out.
 */
export interface GoalInput {
  iBasicInfo: Partial<CEmpGoal>;
}
/**
 * A new record supplies the empty values and the caller's values are spread over them. With {
 * stName: "a" }, the name is "a" and the rest stays empty. A property explicitly set to undefined
 * also replaces its default.
 */
export const addGoalDefaults = <A extends GoalInput>(input: A) => ({
  ...input,
  iBasicInfo: { ...new CEmpGoal(), ...input.iBasicInfo },
});

export const projectRequestColumns = { iProject: nested("Project", projectColumns) };
export interface ProjectInput {
  iProject: Partial<CProject>;
  gCoworkers?: readonly WeightedPeopleGroup[];
}
/**
 * The co-workers are given beside iProject but sent inside it. They are spread last, so they
 * replace a list in iProject, even with undefined if the caller gave none; the "!" affects just
 * the type.
 */
export const addProjectDefaults = <A extends ProjectInput>(input: A) => ({
  ...input,
  iProject: { ...new CProject(), ...input.iProject, gCoworkers: input.gCoworkers! },
});

export const routineTaskRequestColumns = { iRoutine: nested("Routine", routineColumns) };
export interface RoutineTaskInput {
  iRoutine: Partial<CRoutine>;
  gReviewers?: readonly WeightedPeopleGroup[];
}
/**
 * Works like addProjectDefaults, but the list also changes its name: gReviewers of the input
 * becomes gReviewersApplicant in the routine.
 */
export const addRoutineTaskDefaults = <A extends RoutineTaskInput>(input: A) => ({
  ...input,
  iRoutine: { ...new CRoutine(), ...input.iRoutine, gReviewersApplicant: input.gReviewers! },
});

/**
 * The three optional columns match the undefined values that pickResultValuesOfScoringMethod sets.
 * The day and the performance text have no such wrapper.
 */
export const projectResultColumns = {
  iProject: nested("Project", {
    stActualEnd: day("ActualEnd"),
    nQuantity: sentIfGiven(double("Quantity")),
    nPercentage: sentIfGiven(completionPercentageColumn),
    nQuality: sentIfGiven(dword("Quality")),
    stPerformance: text("Performance"),
  }),
};
interface ProjectResultInput {
  stActualEnd: string;
  stPerformance: string;
  bRation?: boolean;
  nQuantity?: number;
  nPercentage?: number;
  nQuality?: number;
}
/** Sends the quantity of a project that is scored by quantity, and percentage and quality of any other project. */
export const pickResultValuesOfScoringMethod = ({
  iProject,
  ...keys
}: PlanReference & { iProject: ProjectResultInput }) => {
  // The defaults replace missing values, so the chosen scoring method sends 0 instead of leaving
  // its column out.
  const { bRation, nQuantity = 0, nPercentage = 0, nQuality = 0, stActualEnd, stPerformance } = iProject;
  // With bRation, a quantity of 5 and a percentage of 80 become quantity 5 and no percentage.
  // Without it, the same input gives percentage 80, quality 0 and no quantity.
  const resultValues = bRation
    ? { nQuantity, nPercentage: undefined, nQuality: undefined }
    : { nQuantity: undefined, nPercentage, nQuality };
  return { ...keys, iProject: { stActualEnd, stPerformance, ...resultValues } };
};
