/** Responses with the goals of an employee's evaluation, on the practice server. */
import type { CConfig } from "#records";
import { HREMPPLANTYPE } from "../codes.ts";
import { planBrief, projectScore, routineScore } from "./plans.ts";

/** Returns the plans of one goal or of all goals. The evaluation's tree has them beside the goals, not in them. */
export const plansOf = (process: CConfig, goal?: string): [id: string, plan: CConfig][] => {
  const plans = process.ObtainSubkeyIfExist("Plans");
  const all = plans.GetAllSubkeys(false).map((id): [string, CConfig] => [id, plans.ObtainSubkey(id)]);
  return goal === undefined ? all : all.filter(([, plan]) => plan.ReadDWord("", "_Goal") === Number(goal));
};

const planType = (plan: CConfig) => (plan.ReadDWord("", "_Type") === HREMPPLANTYPE.PROJECT ? "Project" : "Routine");

/** Returns the weighted average of the scores of the goal's plans. */
function goalScore(process: CConfig, goal: string): number {
  const plans = plansOf(process, goal).map(([, plan]): [weight: number, score: number] => [
    Math.max(1, plan.ReadDWord("", "Weight")),
    planType(plan) === "Project" ? projectScore(plan) : routineScore(plan),
  ]);
  const total = plans.reduce((sum, [weight]) => sum + weight, 0);
  return total === 0 ? 0 : plans.reduce((sum, [weight, score]) => sum + weight * score, 0) / total;
}

export const goalIds = (process: CConfig): string[] => process.ObtainSubkeyIfExist("Goals").GetAllSubkeys(false);

export const computeProcessScore = (process: CConfig): number =>
  goalIds(process).reduce((sum, id) => {
    return sum + (goalScore(process, id) * process.ReadDWord(`Goals\\${id}`, "Percentage")) / 100;
  }, 0);

export function goalAnswer(process: CConfig, id: string): CConfig {
  const goal = process.ObtainSubkey(`Goals\\${id}`).Export();
  const score = goalScore(process, id);
  goal.WriteDWord("", "_State", goal.ReadDWord("", "State"));
  for (const name of ["WeightedScore", "_WeightedScore"]) goal.WriteDouble("", name, score);
  for (const [plan, tree] of plansOf(process, id)) goal.Replace(`${planType(tree)}\\${plan}`, planBrief(tree));
  return goal;
}
