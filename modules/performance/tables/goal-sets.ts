/** Ready-made goals, and samples with several goals each. The practice server uses them too. */
import { type CConfig, dword, fullRecord, text } from "#records";
import { keyed, number, projects, routines } from "../goals/plans.ts";
import { placed } from "./rows.ts";

/**
 * These paths start at the template's own tree, because a template holds its plans directly.
 */
export const templateProjects = projects("Schd Tasks\\Project");
export const templateRoutines = routines("Schd Tasks\\Routine");

export class GoalTemplate extends fullRecord({
  ...placed,
  stGoal: text("Goal"),
  nPercentage: dword("Percentage"),
  iProject: templateProjects,
  iRoutine: templateRoutines,
}) {}

/**
 * These paths are shorter because they are relative to one goal: both columns are nested in each
 * entry of sampleGoals.
 */
export const sampleProjects = projects("Project");
export const sampleRoutines = routines("Routine");
export const sampleGoals = keyed("Sample", {
  stName: text("Name"),
  stNumber: number,
  nPercentage: dword("Percentage"),
  stDesc: text("Desc"),
  iProject: sampleProjects,
  iRoutine: sampleRoutines,
});

export class GoalSample extends fullRecord({ ...placed, iGoals: sampleGoals }) {
  /** A sample without goals says so. */
  override write(tree: CConfig, server = false): CConfig {
    // Done apart from the columns, so that the subkey exists even when iGoals is empty.
    tree.GainSubkey("Sample");
    return super.write(tree, server);
  }
}
