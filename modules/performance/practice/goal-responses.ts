/** Responses with the goals of an employee's evaluation, on the practice server. */
import type { CConfig } from "#records";
import { planTypes } from "../codes.ts";
import { calculateProjectScore, calculateRoutineScore, makePlanSummary } from "./plans.ts";

/** Returns the plans of one goal or of all goals. The evaluation's tree has them beside the goals, not in them. */
export const plansOf = (evaluation: CConfig, goal?: string): [id: string, plan: CConfig][] => {
  const plansTree = evaluation.getSubkeyOrEmpty("Plans");
  const allPlans = plansTree.listSubkeyNames(false).map((id): [string, CConfig] => [id, plansTree.ObtainSubkey(id)]);
  return goal === undefined ? allPlans : allPlans.filter(([, plan]) => plan.ReadDWord("", "_Goal") === Number(goal));
};

const planTypeOf = (plan: CConfig) => (plan.ReadDWord("", "_Type") === planTypes.PROJECT ? "Project" : "Routine");

/** Returns the weighted average of the scores of the goal's plans. */
function calculateGoalScore(evaluation: CConfig, goal: string): number {
  const weightsAndScores = plansOf(evaluation, goal).map(([, plan]): [weight: number, score: number] => [
    Math.max(1, plan.ReadDWord("", "Weight")),
    planTypeOf(plan) === "Project" ? calculateProjectScore(plan) : calculateRoutineScore(plan),
  ]);
  const totalWeight = weightsAndScores.reduce((sum, [weight]) => sum + weight, 0);
  return totalWeight === 0
    ? 0
    : weightsAndScores.reduce((sum, [weight, score]) => sum + weight * score, 0) / totalWeight;
}

export const goalIdsOf = (evaluation: CConfig): string[] => evaluation.getSubkeyOrEmpty("Goals").listSubkeyNames(false);

export const calculateEvaluationScore = (evaluation: CConfig): number =>
  goalIdsOf(evaluation).reduce((sum, id) => {
    return sum + (calculateGoalScore(evaluation, id) * evaluation.ReadDWord(`Goals\\${id}`, "Percentage")) / 100;
  }, 0);

export function makeGoalResponse(evaluation: CConfig, id: string): CConfig {
  const goalResponse = evaluation.ObtainSubkey(`Goals\\${id}`).copySubtree();
  const goalScore = calculateGoalScore(evaluation, id);
  goalResponse.WriteDWord("", "_State", goalResponse.ReadDWord("", "State"));
  for (const name of ["WeightedScore", "_WeightedScore"]) goalResponse.WriteDouble("", name, goalScore);
  for (const [planId, tree] of plansOf(evaluation, id))
    goalResponse.Replace(`${planTypeOf(tree)}\\${planId}`, makePlanSummary(tree));
  return goalResponse;
}
