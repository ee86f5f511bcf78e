import { withRights } from "#records";
import { GetPlanSortNumber, listEntries, sortRowsByColumn } from "../goals/plans.ts";
import { addPathNameMethods } from "./named-by-path.ts";
import { GoalTemplate, templateProjectsColumn, templateRoutinesColumn } from "./template-columns.ts";

export class CPersonPeTarget extends withRights(addPathNameMethods(GoalTemplate), {
  Basic: "#hr.pe.goaltmpl.basic.",
  Cust: "#hr.pe.goaltmpl.cust.",
}) {
  GetProject() {
    const rows = listEntries(this.iProject).map(({ nId, stNumber, stName, nWeight, stBegin, stSchdEnd }) => {
      return [nId, stNumber, stName, nWeight, stBegin, stSchdEnd, GetPlanSortNumber(stNumber)];
    });
    return sortRowsByColumn(rows, 6);
  }
  GetRoutine() {
    const rows = listEntries(this.iRoutine).map(({ nId, stNumber, stName, nWeight }) => {
      return [nId, stNumber, stName, nWeight, GetPlanSortNumber(stNumber)];
    });
    return sortRowsByColumn(rows, 4);
  }
  GetProjectArr(bReverse?: boolean) {
    const entries = listEntries(this.iProject);
    return bReverse ? entries.reverse() : entries;
  }
  GetRoutineArr(bReverse?: boolean) {
    const entries = listEntries(this.iRoutine);
    return bReverse ? entries.reverse() : entries;
  }
  /** Adds a project and returns its key. */
  GetProjectMaxId() {
    return templateProjectsColumn.addEmptyEntry(this.iProject);
  }
  GetRoutineMaxId() {
    return templateRoutinesColumn.addEmptyEntry(this.iRoutine);
  }
}
