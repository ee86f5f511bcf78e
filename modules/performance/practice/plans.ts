/** Scores of projects and routines, on the practice server. */
import { CConfig, readColumns, roundDecimals } from "#records";
import { planStates, planTypes } from "../codes.ts";
import { quantityScoreColumns } from "../goals/plans.ts";

/** Interpolates the score between the plan's quantities. */
function interpolateScore(plan: CConfig, quantity: number): number {
  const scoreScale = readColumns(quantityScoreColumns, plan.getSubkeyOrEmpty("Ration"));
  // Runs from the worst result to the best. The search below and the choice of the neighbouring
  // point rely on this order.
  const scalePoints = [
    [scoreScale.nZeroScoreQuantity, 0],
    [scoreScale.nThresholdQuantity, scoreScale.nThresholdScore],
    [scoreScale.nScheduledQuantity, scoreScale.nScheduledScore],
    [scoreScale.nChallengeQuantity, scoreScale.nChallengeScore],
  ] as [quantity: number, score: number][];
  // The scale may also fall, for example when fewer defects are better; then the challenge
  // quantity is below the zero-score quantity.
  const isHigherBetter = scalePoints[3]![0] >= scalePoints[0]![0];
  // Finds the best point that is reached; a quantity equal to the limit counts as reached.
  const reachedPointIndex = scalePoints.findLastIndex(([limit]) =>
    isHigherBetter ? quantity >= limit : quantity <= limit,
  );
  // The quantity is worse than the zero-score point.
  if (reachedPointIndex < 0) return 0;
  // Beyond the last point there is no neighbour, so the point is paired with itself and the score
  // stays at the challenge score.
  const [[low, from], [high, to]] = [
    scalePoints[reachedPointIndex]!,
    scalePoints[reachedPointIndex + 1] ?? scalePoints[reachedPointIndex]!,
  ];
  // With the points 50 for 60 and 100 for 100, a quantity of 80 gives 60 + 30 / 50 * 40 = 84. On a
  // falling scale both differences are negative, so the ratio stays positive. The test for
  // equality also prevents a division by zero.
  return high === low ? from : Math.round(from + ((quantity - low) / (high - low)) * (to - from));
}

const isScoredByQuantity = (plan: CConfig): boolean => plan.IsSubkeyExist("Ration");

/**
 * Without a quantity scale the stored percentage is a fraction, so 0.85 becomes a score of 85.
 */
export const calculateProjectScore = (plan: CConfig): number =>
  isScoredByQuantity(plan)
    ? interpolateScore(plan, plan.ReadDouble("", "Quantity"))
    : roundDecimals(plan.ReadDouble("", "Percentage") * 100);

// ---- routines ----

const dayMs = 86_400_000;
/** Functions that return the end of a period, by the type of cycle: `value` days, a month, a week, 15 days. */
const periodEndFunctionsByCycleType: ((begin: Date, value: number) => number)[] = [
  (begin, days) => begin.getTime() + Math.max(1, days) * dayMs,
  (begin) => Date.UTC(begin.getUTCFullYear(), begin.getUTCMonth() + 1, begin.getUTCDate()),
  (begin) => begin.getTime() + 7 * dayMs,
  (begin) => begin.getTime() + 15 * dayMs,
];

/** Returns the ends of the routine's periods that are over, at most 60. */
export function listPeriodEnds(plan: CConfig): string[] {
  const beginMicroseconds = Number(plan.ReadQWord("SchdPrd", "Begin Day"));
  // A type without an entry gives undefined, and the loop below then doesn't run.
  const periodEndOf = periodEndFunctionsByCycleType[plan.ReadDWord("SchdPrd", "Type")];
  const periodEnds: string[] = [];
  // Each end is the begin of the next period. A begin day of 0 gives an empty list, and the cap of
  // 60 bounds the work for a routine that began long ago.
  for (let endTime = beginMicroseconds / 1000; beginMicroseconds > 0 && periodEndOf && periodEnds.length < 60; ) {
    endTime = periodEndOf(new Date(endTime), plan.ReadDWord("SchdPrd", "Value"));
    if (endTime > Date.now()) break;
    // Stored times are in microseconds and Date works in milliseconds. The text form is what
    // storePeriodScore compares and what writePeriodSums uses as a value name.
    periodEnds.push(String(endTime * 1000));
  }
  return periodEnds;
}

const scoresOf = (plan: CConfig): number[] => {
  const scoresTree = plan.getSubkeyOrEmpty("Scores");
  return scoresTree.listSubkeyNames(false).map((name) => scoresTree.ReadDouble(name, "Score"));
};

export function calculateRoutineScore(plan: CConfig): number {
  // Periods without a score don't lower the average: 80 and 90 give 85 even if a third period is
  // over.
  const scores = scoresOf(plan);
  return scores.length === 0 ? 0 : scores.reduce((sum, score) => sum + score, 0) / scores.length;
}

export function storePeriodScore(plan: CConfig, end: string, value: number): void {
  const scoreKeys = plan.getSubkeyOrEmpty("Scores").listSubkeyNames(false);
  // A period that already has a score keeps its key and is overwritten. Otherwise the count is the
  // next key: after 0, 1 and 2 comes 3, which is free as long as the keys have no gaps.
  const scoreKey =
    scoreKeys.find((name) => plan.ReadQWord(`Scores\\${name}`, "PrdEnd Day") === end) ?? String(scoreKeys.length);
  const periodScore = plan.GainSubkey(`Scores\\${scoreKey}`);
  periodScore.WriteQWord("", "PrdEnd Day", end);
  // For a plan with a scale `value` is a quantity, which is stored as well; otherwise it is the
  // score itself.
  periodScore.WriteDouble("", "Score", isScoredByQuantity(plan) ? interpolateScore(plan, value) : value);
  if (isScoredByQuantity(plan)) periodScore.WriteDouble("", "Quantity", value);
  periodScore.WriteQWord("", "_Timestamp", String(Date.now() * 1000));
}

/** Writes the sum of the routine's detail records for each period that has some. */
function writePeriodSums(plan: CConfig, ends: readonly string[]): void {
  const progressEntries = plan.getSubkeyOrEmpty("DRec");
  ends.forEach((end, index) => {
    const periodBegin = Number(index === 0 ? plan.ReadQWord("SchdPrd", "Begin Day") : ends[index - 1]);
    const entryKeys = progressEntries.listSubkeyNames(false).filter((name) => {
      const occurrenceTime = Number(progressEntries.ReadQWord(name, "Occurrence Day"));
      // The begin belongs to the period and the end doesn't, so an entry exactly on a boundary is
      // counted once, in the later period.
      return occurrenceTime >= periodBegin && occurrenceTime < Number(end);
    });
    const periodSum = entryKeys.reduce((total, name) => total + progressEntries.ReadDouble(name, "Delta"), 0);
    // Tests the number of entries and not the sum, so entries that cancel out still store a 0.
    if (entryKeys.length > 0) plan.WriteDouble("CumuValues", end, periodSum);
  });
}

/** Returns 0 if no period of the routine is evaluated, 1 if some are, and 3 if all are. */
function evaluationStatusOf(plan: CConfig): number {
  const evaluatedPeriodCount = scoresOf(plan).length;
  if (evaluatedPeriodCount === 0) return 0;
  return evaluatedPeriodCount < listPeriodEnds(plan).length ? 1 : 3;
}

export function makePlanResponse(plan: CConfig): CConfig {
  // The derived values go into a copy and so don't get into the stored plan. For the same reason
  // writePeriodSums receives the response.
  const response = plan.copySubtree();
  if (plan.ReadDWord("", "_Type") === planTypes.PROJECT) {
    response.WriteDouble("", "_FinalScore", calculateProjectScore(plan));
    return response;
  }
  const periodEnds = listPeriodEnds(plan);
  response.WriteString("", "_AvaPrdEndLst", periodEnds.join(","));
  response.WriteDouble("", "_WeightedScore", calculateRoutineScore(plan));
  writePeriodSums(response, periodEnds);
  return response;
}

/** The part of a plan that a goal's response contains. */
export function makePlanSummary(plan: CConfig): CConfig {
  const planSummary = new CConfig();
  for (const valueName of ["Number", "Name"]) planSummary.WriteString("", valueName, plan.ReadString("", valueName));
  for (const valueName of ["PM", "Weight"]) planSummary.WriteDWord("", valueName, plan.ReadDWord("", valueName));
  planSummary.WriteDWord("", "State", plan.ReadDWord("", "_State"));
  if (plan.ReadDWord("", "_Type") === planTypes.PROJECT) {
    for (const dayColumnName of ["Begin", "SchdEnd", "ActualEnd"]) {
      // A day that isn't set is left out of the summary instead of being sent as a number.
      if (plan.IsValueExist("", dayColumnName))
        planSummary.WriteQWord("", dayColumnName, plan.ReadQWord("", dayColumnName));
    }
    planSummary.WriteDouble("", "FinalScore", calculateProjectScore(plan));
  } else {
    // A routine keeps its begin in "SchdPrd", but the summary gives it under the same name as for
    // a project.
    planSummary.WriteQWord("", "Begin", plan.ReadQWord("SchdPrd", "Begin Day"));
    planSummary.WriteDouble("", "WeightedScore", calculateRoutineScore(plan));
    if (plan.ReadDWord("", "_State") !== planStates.PREPARING) {
      planSummary.WriteDWord("", "EvalStatus", evaluationStatusOf(plan));
    }
  }
  return planSummary;
}
