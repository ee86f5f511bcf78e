/** Rows for the projects and routines of a goal that aren't closed. `goal` is the server's response. */
import { models } from "#client";
import { type CConfig, dword } from "#records";
import { planStates, planTypes } from "../codes.ts";
import { evaluationStatusTitleOf, planStateTitleOf, planTypeTitleOf } from "../texts.ts";

type PlanRow = [
  id: string,
  number: string,
  name: string,
  state: number,
  type: number,
  stateTitle: string,
  typeTitle: string,
  evaluation: string,
];

function plansOf(goal: CConfig, subkey: "Project" | "Routine"): [id: string, plan: CConfig][] {
  const plansTree = goal.getSubkeyOrEmpty(subkey);
  return plansTree.listSubkeyNames(false).map((id) => [id, plansTree.ObtainSubkey(id)]);
}

function makePlanRow(id: string, plan: CConfig, type: number, evaluation = ""): PlanRow {
  const planState = plan.ReadDWord("", "State");
  const numberAndName = [plan.ReadString("", "Number"), plan.ReadString("", "Name")] as const;
  return [id, ...numberAndName, planState, type, planStateTitleOf(planState), planTypeTitleOf(type), evaluation];
}

export const listOpenProjects = (goal: CConfig): PlanRow[] =>
  plansOf(goal, "Project")
    .filter(([, plan]) => plan.ReadDWord("", "State") !== planStates.CLOSED)
    .map(([id, plan]) => makePlanRow(id, plan, planTypes.PROJECT));

/** Omits closed routines, and routines whose evaluation status is above the company's option "Warning Level". */
export function listOpenRoutineTasksToWarnAbout(goal: CConfig): PlanRow[] {
  const evaluationOptions = models().mdlHrPeMgr?.getEmployeeEvaluationMgr().GetAdvOptInfo();
  const maxStatusForWarning = evaluationOptions ? dword.readAt(evaluationOptions, "", "Warning Level") : 0;
  return plansOf(goal, "Routine")
    .filter(([, plan]) => plan.ReadDWord("", "State") !== planStates.CLOSED)
    .filter(([, plan]) => plan.ReadDWord("", "EvalStatus") <= maxStatusForWarning)
    .map(([id, plan]) => {
      const hasEvaluationStatus = plan.IsValueExist("", "EvalStatus");
      const evaluationStatusTitle = hasEvaluationStatus
        ? evaluationStatusTitleOf(plan.ReadDWord("", "EvalStatus"))
        : "";
      return makePlanRow(id, plan, planTypes.ROUTINE, evaluationStatusTitle);
    });
}
