/** Columns of goal templates (one goal each) and goal samples (several goals each). The practice server uses them, too. */
import { type CConfig, dword, fullRecord, text } from "#records";
import { entryMap, planNumber, projectEntries, routineEntries } from "../goals/plans.ts";
import { pathColumns } from "./list-rows.ts";

export const templateProjects = projectEntries("Schd Tasks\\Project");
export const templateRoutines = routineEntries("Schd Tasks\\Routine");

export class GoalTemplate extends fullRecord({
  ...pathColumns,
  stGoal: text("Goal"),
  nPercentage: dword("Percentage"),
  iProject: templateProjects,
  iRoutine: templateRoutines,
}) {}

export const sampleProjects = projectEntries("Project");
export const sampleRoutines = routineEntries("Routine");
export const sampleGoals = entryMap("Sample", {
  stName: text("Name"),
  stNumber: planNumber,
  nPercentage: dword("Percentage"),
  stDesc: text("Desc"),
  iProject: sampleProjects,
  iRoutine: sampleRoutines,
});

export class GoalSample extends fullRecord({ ...pathColumns, iGoals: sampleGoals }) {
  /** Writes the subkey "Sample" even if there are no goals. */
  override write(tree: CConfig, server = false): CConfig {
    tree.GainSubkey("Sample");
    return super.write(tree, server);
  }
}
