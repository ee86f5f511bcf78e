/** Columns of goal templates (one goal each) and goal samples (several goals each). The practice server uses them, too. */
import { type CConfig, defineFullRecord, dword, text } from "#records";
import {
  makeNumberedEntriesColumn,
  makeProjectsColumn,
  makeRoutineTasksColumn,
  planNumberColumn,
} from "../goals/plans.ts";
import { nameAndSortColumns } from "./list-rows.ts";

export const goalTemplateProjectsColumn = makeProjectsColumn("Schd Tasks\\Project");
export const goalTemplateRoutineTasksColumn = makeRoutineTasksColumn("Schd Tasks\\Routine");

export class GoalTemplate extends defineFullRecord({
  ...nameAndSortColumns,
  stGoal: text("Goal"),
  nPercentage: dword("Percentage"),
  iProject: goalTemplateProjectsColumn,
  iRoutine: goalTemplateRoutineTasksColumn,
}) {}

export const goalSampleProjectsColumn = makeProjectsColumn("Project");
export const goalSampleRoutineTasksColumn = makeRoutineTasksColumn("Routine");
export const sampleGoalsColumn = makeNumberedEntriesColumn("Sample", {
  stName: text("Name"),
  stNumber: planNumberColumn,
  nPercentage: dword("Percentage"),
  stDesc: text("Desc"),
  iProject: goalSampleProjectsColumn,
  iRoutine: goalSampleRoutineTasksColumn,
});

export class GoalSample extends defineFullRecord({ ...nameAndSortColumns, iGoals: sampleGoalsColumn }) {
  /** Writes the subkey "Sample" even if there are no goals. */
  override write(tree: CConfig, server = false): CConfig {
    tree.GainSubkey("Sample");
    return super.write(tree, server);
  }
}
