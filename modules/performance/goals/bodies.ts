/** What requests about goals and plans send. */
import { bool, day, double, dword, sentIfGiven, nested, withDefault, qword, text } from "#records";
import { completion, goalBody, projectBody, routineBody } from "./columns.ts";
import type { Identity } from "./plans.ts";
import { CEmpGoal, CProject, CRoutine } from "./records.ts";

export const process = { stWorkFlowId: qword("ID") };
export const goalAt = { ...process, nGoalID: dword("GoalID") };
export const planAt = { ...process, nSchdID: dword("SchdID") };
export const withRights = { bWithPermInfo: withDefault(bool("WithPermInfo"), true) };

export interface AtGoal {
  stWorkFlowId: string;
  nGoalID: number;
}
export interface AtPlan {
  stWorkFlowId: string;
  nSchdID: number;
}

// what people leave open is sent all the same, as nothing

export const goalPart = { iBasicInfo: nested("Goal", goalBody) };
export interface GivenGoal {
  iBasicInfo: Partial<CEmpGoal>;
}
/**
 * Starts from an empty goal and lays the given values over it, so `{ stName: "A" }` keeps the
 * empty goal's values for all other fields. A field given explicitly as undefined still replaces
 * its default. The argument itself isn't changed.
 */
export const wholeGoal = <A extends GivenGoal>(asked: A) => ({
  ...asked,
  iBasicInfo: { ...new CEmpGoal(), ...asked.iBasicInfo },
});

export const projectPart = { iProject: nested("Project", projectBody) };
export interface GivenProject {
  iProject: Partial<CProject>;
  gCoworkers?: readonly Identity[];
}
/**
 * The co-workers come from `gCoworkers` beside `iProject`. They are written last, so they win over
 * a list inside `iProject`.
 */
export const wholeProject = <A extends GivenProject>(asked: A) => ({
  ...asked,
  iProject: { ...new CProject(), ...asked.iProject, gCoworkers: asked.gCoworkers! },
});

export const routinePart = { iRoutine: nested("Routine", routineBody) };
export interface GivenRoutine {
  iRoutine: Partial<CRoutine>;
  gReviewers?: readonly Identity[];
}
/**
 * Callers say `gReviewers`, but the record's field is `gReviewersApplicant`, so the list is
 * renamed here.
 */
export const wholeRoutine = <A extends GivenRoutine>(asked: A) => ({
  ...asked,
  iRoutine: { ...new CRoutine(), ...asked.iRoutine, gReviewersApplicant: asked.gReviewers! },
});

export const projectEnd = {
  iProject: nested("Project", {
    stActualEnd: day("ActualEnd"),
    nQuantity: sentIfGiven(double("Quantity")),
    nPercentage: sentIfGiven(completion),
    nQuality: sentIfGiven(dword("Quality")),
    stPerformance: text("Performance"),
  }),
};
interface GivenEnd {
  stActualEnd: string;
  stPerformance: string;
  /**
   * Only chooses which results count; `wholeEnd` doesn't pass it on.
   */
  bRation?: boolean;
  nQuantity?: number;
  nPercentage?: number;
  nQuality?: number;
}
/** A project that is scored by quantity ends with one; any other with how much is done, and how well. */
export const wholeEnd = ({ iProject, ...at }: AtPlan & { iProject: GivenEnd }) => {
  // The zeros stand in for results that are undefined. With `bRation`, `{ nPercentage: 80 }`
  // becomes quantity 0 and the 80 is dropped; without it, `{ nPercentage: 75 }` becomes percentage
  // 75 and quality 0, with no quantity.
  const { bRation, nQuantity = 0, nPercentage = 0, nQuality = 0, stActualEnd, stPerformance } = iProject;
  const result = bRation
    ? { nQuantity, nPercentage: undefined, nQuality: undefined }
    : { nQuantity: undefined, nPercentage, nQuality };
  return { ...at, iProject: { stActualEnd, stPerformance, ...result } };
};
