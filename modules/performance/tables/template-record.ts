/*
 * Adds to the goal template record the methods for reading its projects and routines and for
 * adding empty ones. A template is a single goal, so the methods take no goal key, unlike those of
 * a sample. GetProject and GetRoutine return sorted rows, while GetProjectArr and GetRoutineArr
 * return the entries themselves.
 */
import { withRights } from "#records";
import { listEntries, planSortKeyOf, sortRowsByColumn } from "../goals/plans.ts";
import { withPathAsName } from "./named-by-path.ts";
import { GoalTemplate, goalTemplateProjectsColumn, goalTemplateRoutineTasksColumn } from "./template-columns.ts";

export class CPersonPeTarget extends withRights(withPathAsName(GoalTemplate), {
  Basic: "#hr.pe.goaltmpl.basic.",
  Cust: "#hr.pe.goaltmpl.cust.",
}) {
  GetProject() {
    const projectRows = listEntries(this.iProject).map(({ nId, stNumber, stName, nWeight, stBegin, stSchdEnd }) => {
      return [nId, stNumber, stName, nWeight, stBegin, stSchdEnd, planSortKeyOf(stNumber)];
    });
    // Column 6, counted from 0, is the sort key appended to each row. It must move with the
    // columns if one is added.
    return sortRowsByColumn(projectRows, 6);
  }
  GetRoutine() {
    const routineTaskRows = listEntries(this.iRoutine).map(({ nId, stNumber, stName, nWeight }) => {
      return [nId, stNumber, stName, nWeight, planSortKeyOf(stNumber)];
    });
    // Routines have no dates, so their sort key is already in column 4.
    return sortRowsByColumn(routineTaskRows, 4);
  }
  GetProjectArr(bReverse?: boolean) {
    const projects = listEntries(this.iProject);
    // Without bReverse, the entries keep the order that listEntries gives them.
    return bReverse ? projects.reverse() : projects;
  }
  GetRoutineArr(bReverse?: boolean) {
    const routineTasks = listEntries(this.iRoutine);
    return bReverse ? routineTasks.reverse() : routineTasks;
  }
  /** Adds an empty project and returns its key. */
  GetProjectMaxId() {
    return goalTemplateProjectsColumn.addEmptyEntry(this.iProject);
  }
  /** Adds an empty routine and returns its key. */
  GetRoutineMaxId() {
    return goalTemplateRoutineTasksColumn.addEmptyEntry(this.iRoutine);
  }
}
