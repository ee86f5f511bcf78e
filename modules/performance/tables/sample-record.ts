/*
 * Adds to the goal sample record the methods for reading and editing its goals and their plans. A
 * sample holds goals by key in iGoals, and each goal holds projects and routines by key in the
 * same way. The reading methods turn these entries into rows or lists, and the editing methods
 * change the entries in place. Nothing here sends the changes, so the record has to be saved
 * afterwards.
 */
import { withRights } from "#records";
import { planTypes } from "../codes.ts";
import { listEntries, planSortKeyOf, sortRowsByColumn } from "../goals/plans.ts";
import { withPathAsName } from "./named-by-path.ts";
import {
  GoalSample,
  goalSampleProjectsColumn,
  goalSampleRoutineTasksColumn,
  sampleGoalsColumn,
} from "./template-columns.ts";

/**
 * Looking up a key in iGoals may find nothing, so the type of a goal excludes the missing case.
 */
type SampleGoal = NonNullable<GoalSample["iGoals"][number]>;

/** The `goal` and `plan` parameters are keys of `iGoals`, `iProject` and `iRoutine`. Removing an entry keeps the other keys. */
export class CGoalModel extends withRights(withPathAsName(GoalSample), {
  Cust: "#hr.pe.empsample.cust.",
  Basic: "#hr.pe.empsample.basic.",
}) {
  /** Returns the goals as rows. */
  GetGoals() {
    return listEntries(this.iGoals).map((goal) => {
      const { nId, stNumber, stName, stDesc, nPercentage } = goal;
      return [nId, stNumber, stName, stDesc, nPercentage, this.GetGoalPlans(goal)];
    });
  }
  /**
   * Projects and routines are numbered separately, so a project and a routine may have the same
   * nId. The type in the second column tells them apart.
   */
  GetGoalPlans({ iProject, iRoutine }: SampleGoal) {
    const planRows = [
      ...listEntries(iProject).map((plan) => ({ ...plan, type: planTypes.PROJECT })),
      ...listEntries(iRoutine).map((plan) => ({ ...plan, type: planTypes.ROUTINE })),
    ].map(({ nId, type, stNumber, stName, nWeight }) => {
      return [nId, type, stNumber, stName, nWeight, planSortKeyOf(stNumber)];
    });
    // Column 5, counted from 0, is the sort key made from stNumber, so projects and routines are
    // mixed in order of their numbers.
    return sortRowsByColumn(planRows, 5);
  }
  GetGoalsArr() {
    // Returns the entries themselves, last one first, and not rows as GetGoals does.
    return listEntries(this.iGoals).reverse();
  }
  SetGoalValues(goal: number, { stName, nPercentage, stDesc }: Pick<SampleGoal, "stName" | "nPercentage" | "stDesc">) {
    // A goal that doesn't exist yet is created under the given key, so the assignment below has an
    // entry to fill.
    if (!this.iGoals[goal]) sampleGoalsColumn.addEmptyEntry(this.iGoals, goal);
    // Overwrites just these three members. The goal's number, projects and routines stay as they
    // are.
    Object.assign(this.iGoals[goal]!, { stName, nPercentage, stDesc });
  }
  RemoveGoalEntity(goal: number) {
    delete this.iGoals[goal];
  }

  GetProject(goal: number) {
    return listEntries(this.iGoals[goal]?.iProject).map(({ nId, stNumber, stName, nWeight, stBegin, stSchdEnd }) => {
      return [nId, stNumber, stName, nWeight, stBegin, stSchdEnd];
    });
  }
  GetRoutine(goal: number) {
    return listEntries(this.iGoals[goal]?.iRoutine).map(({ nId, stNumber, stName, nWeight }) => {
      return [nId, stNumber, stName, nWeight];
    });
  }
  GetGoalProjectArr(goal: number) {
    return listEntries(this.iGoals[goal]?.iProject).reverse();
  }
  GetGoalRoutineArr(goal: number) {
    return listEntries(this.iGoals[goal]?.iRoutine).reverse();
  }
  RemoveProjectEntity(goal: number, plan: number) {
    // If the goal doesn't exist, nothing is deleted and no error is thrown.
    delete this.iGoals[goal]?.iProject[plan];
  }
  RemoveRoutineEntity(goal: number, plan: number) {
    delete this.iGoals[goal]?.iRoutine[plan];
  }

  /** Adds an empty goal and returns its key. */
  GetGoalMaxId() {
    // No key is passed, so the column chooses one, unlike in SetGoalValues, where the caller does.
    return sampleGoalsColumn.addEmptyEntry(this.iGoals);
  }
  /** Adds an empty project to a goal and returns its key. */
  GetProjectMaxId(goal: number) {
    // The goal must exist, for example from GetGoalMaxId, because a missing one throws here.
    return goalSampleProjectsColumn.addEmptyEntry(this.iGoals[goal]!.iProject);
  }
  /** Adds an empty routine to a goal and returns its key. */
  GetRoutineMaxId(goal: number) {
    return goalSampleRoutineTasksColumn.addEmptyEntry(this.iGoals[goal]!.iRoutine);
  }
}
