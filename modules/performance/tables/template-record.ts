import { withRights } from "#records";
import { byNumber, entriesOf, GetPlanSortNumber } from "../goals/plans.ts";
import { GoalTemplate, templateProjects, templateRoutines } from "./goal-sets.ts";
import { namedByPath } from "./named-by-path.ts";

const inOrder = <T>(entries: T[], bReverse = false): T[] => (bReverse ? entries.reverse() : entries);

export class CPersonPeTarget extends withRights(namedByPath(GoalTemplate), {
  Basic: "#hr.pe.goaltmpl.basic.",
  Cust: "#hr.pe.goaltmpl.cust.",
}) {
  GetProject() {
    const rows = entriesOf(this.iProject).map(({ nId, stNumber, stName, nWeight, stBegin, stSchdEnd }) => {
      return [nId, stNumber, stName, nWeight, stBegin, stSchdEnd, GetPlanSortNumber(stNumber)];
    });
    return byNumber(rows, 6);
  }
  GetRoutine() {
    const rows = entriesOf(this.iRoutine).map(({ nId, stNumber, stName, nWeight }) => {
      return [nId, stNumber, stName, nWeight, GetPlanSortNumber(stNumber)];
    });
    return byNumber(rows, 4);
  }
  GetProjectArr(bReverse?: boolean) {
    return inOrder(entriesOf(this.iProject), bReverse);
  }
  GetRoutineArr(bReverse?: boolean) {
    return inOrder(entriesOf(this.iRoutine), bReverse);
  }
  /** A new plan; its key is the answer. */
  GetProjectMaxId() {
    return templateProjects.add(this.iProject);
  }
  GetRoutineMaxId() {
    return templateRoutines.add(this.iRoutine);
  }
}
