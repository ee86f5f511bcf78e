/** Columns of goal templates (one goal each) and goal samples (several goals each). The practice server uses them, too. */
import { type CConfig, defineFullRecord, dword, text } from "#records";
import {
  makeNumberedEntriesColumn,
  makeProjectsColumn,
  makeRoutineTasksColumn,
  planNumberColumn,
} from "../goals/plans.ts";
import { pathColumns } from "./list-rows.ts";

export const templateProjectsColumn = makeProjectsColumn("Schd Tasks\\Project");
export const templateRoutinesColumn = makeRoutineTasksColumn("Schd Tasks\\Routine");

export class GoalTemplate extends defineFullRecord({
  ...pathColumns,
  stGoal: text("Goal"),
  nPercentage: dword("Percentage"),
  iProject: templateProjectsColumn,
  iRoutine: templateRoutinesColumn,
}) {}

export const sampleProjectsColumn = makeProjectsColumn("Project");
export const sampleRoutinesColumn = makeRoutineTasksColumn("Routine");
export const sampleGoalsColumn = makeNumberedEntriesColumn("Sample", {
  stName: text("Name"),
  stNumber: planNumberColumn,
  nPercentage: dword("Percentage"),
  stDesc: text("Desc"),
  iProject: sampleProjectsColumn,
  iRoutine: sampleRoutinesColumn,
});

export class GoalSample extends defineFullRecord({ ...pathColumns, iGoals: sampleGoalsColumn }) {
  /** Writes the subkey "Sample" even if there are no goals. */
  override write(tree: CConfig, server = false): CConfig {
    tree.GainSubkey("Sample");
    return super.write(tree, server);
  }
}
