/** Search and grades of employees' evaluations, on the practice server. */
import { CConfig } from "#records";
import { matchesQuery } from "../../../server/query.ts";
import { Refusal } from "../../../server/routes.ts";
import { evaluationStates } from "../codes.ts";
import { makeQueryFields, type StoredEvaluation } from "./stored-evaluations.ts";

/**
 * The same id names the period in the table below and is searched for in distributeGrades, so the
 * two can't drift apart.
 */
const periodFieldId = 3;

/** Fields of the advanced query, by id. */
export const evaluationQueryFields = makeQueryFields({
  ...{ 2: "Timestamp", [periodFieldId]: "Period", 4: "State", 5: "Employee", 15: "Department" },
  ...{ 6: "1rd Manager", 7: "2rd Manager", 8: "1rd Trustee", 9: "2rd Trustee" },
  ...{ 10: "SubmitTime", 11: "Final Score", 12: "Final Grade", 13: "Last Hand Op. State" },
});

/** Distributes grades by the given percentages, the best scores first. */
export function distributeGrades(closed: [string, StoredEvaluation][], body: CConfig): [id: string, grade: number][] {
  // Index 0 holds the share of grade 5 and index 4 that of grade 1; the `5 - gradeIndex` at the
  // end depends on this order.
  const gradePercentages = [5, 4, 3, 2, 1].map((grade) => body.ReadDWord("DistAlgorithm", `Grade ${grade} Percentage`));
  // A sum of 100 makes the last cumulative limit 100, so the last rank still finds a grade. With
  // less, findIndex could return -1 and the grade would become 6.
  if (gradePercentages.reduce((sum, share) => sum + share, 0) !== 100)
    throw new Refusal("err.pe.emp.sum_of_grade_percentage");
  const querySubkeys = body.listSubkeyNames(false).filter((name) => name !== "DistAlgorithm");
  // One condition on the period, in any of the queries, is enough.
  const hasPeriodCondition = querySubkeys.some((name) => {
    const conditions = body.getSubkeyOrEmpty(`${name}\\Expr`);
    return conditions.listSubkeyNames(false).some((one) => conditions.ReadDWord(one, "Field") === periodFieldId);
  });
  if (!hasPeriodCondition) throw new Refusal("err.pe.emp.no_period_query");
  const matchingEvaluations = closed.filter(([, evaluation]) =>
    querySubkeys.every((name) => matchesQuery(evaluationQueryFields, body.ObtainSubkey(name), evaluation)),
  );
  if (matchingEvaluations.length === 0) throw new Refusal("err.pe.emp.none_closed_distribute_range");
  const scoreOf = ([, { tree }]: [string, StoredEvaluation]) => tree.ReadDouble("", "Final Score");
  // Sorts the array that filter created, so the caller's order stays as it was. Equal scores keep
  // their input order.
  matchingEvaluations.sort((a, b) => scoreOf(b) - scoreOf(a));
  const cumulativePercentages = gradePercentages.map((_, index) =>
    gradePercentages.slice(0, index + 1).reduce((sum, share) => sum + share, 0),
  );
  // The rank as a percentage picks the first limit that it doesn't exceed. Shares of 10, 20, 40,
  // 20 and 10 give the limits 10, 30, 70, 90 and 100; with five evaluations the ranks are 20, 40,
  // 60, 80 and 100 percent, hence grades 4, 3, 3, 2 and 1.
  return matchingEvaluations.map(([id], index) => {
    const gradeIndex = cumulativePercentages.findIndex(
      (limit) => ((index + 1) / matchingEvaluations.length) * 100 <= limit,
    );
    return [id, 5 - gradeIndex];
  });
}

/** Number of closed evaluations by grade. */
export function countGrades(all: [string, StoredEvaluation][]): CConfig {
  const response = new CConfig();
  for (const [, { state, tree }] of all) {
    const gradeCountName = `Grade ${tree.ReadDWord("", "Final Grade")}`;
    if (state === evaluationStates.nCLOSED)
      response.WriteDWord("", gradeCountName, response.ReadDWord("", gradeCountName) + 1);
  }
  return response;
}
