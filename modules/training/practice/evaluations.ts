/*
 * Keeps the evaluations of each lesson by user id and derives the lesson's scores from them.
 * Scores aren't cached here: each calculation reads all stored evaluations again, so it has to be
 * repeated after a change.
 */
import { type CConfig, readColumns } from "#records";
import { evaluationColumns } from "../evaluation-columns.ts";
import type { CLesson } from "../lesson-records.ts";

/** The participants' evaluations of lessons. */
export class Evaluations {
  private readonly evaluationsByLesson = new Map<string, Map<number, CConfig>>();

  evaluationsOf(lessonId: string): Map<number, CConfig> {
    // The map is stored even when it is new, so callers can add evaluations directly to the
    // result.
    const evaluations = this.evaluationsByLesson.get(lessonId) ?? new Map<number, CConfig>();
    this.evaluationsByLesson.set(lessonId, evaluations);
    return evaluations;
  }

  /** The average scores, in the form of the lesson's record. */
  calculateScores(lessonId: string): CLesson["iScore"] {
    const allEvaluations = [...this.evaluationsOf(lessonId).values()].map((tree) =>
      readColumns(evaluationColumns, tree),
    );
    // Dividing by at least 1 gives "0" instead of "NaN" for an empty list.
    const averageOf = (numbers: number[]) => String(numbers.reduce((sum, one) => sum + one, 0) / (numbers.length || 1));
    const averageScoresOf = <P extends "Instructor" | "Arrangement">(part: P) => {
      // The first evaluation supplies the item names. Without evaluations there are none, and the
      // overall score becomes "0".
      const itemNames = Object.keys(allEvaluations[0]?.[part] ?? {});
      const scoresOf = (name: string) => allEvaluations.map((one) => (one[part] as Record<string, number>)[name] ?? 0);
      return Object.fromEntries(itemNames.map((name) => [name, averageOf(scoresOf(name))])) as CLesson["iScore"][P];
    };
    const [Instructor, Arrangement] = [averageScoresOf("Instructor"), averageScoresOf("Arrangement")];
    // The item averages are strings, so they are converted before they are averaged again.
    const overallScoreOf = (part: object) => averageOf(Object.values(part).map(Number));
    return {
      nReviewerCount: allEvaluations.length,
      nTeacherScore: overallScoreOf(Instructor),
      nArrangementsScore: overallScoreOf(Arrangement),
      gstScoreComments: allEvaluations.map(({ stComments }) => ({ stComments })),
      Instructor,
      Arrangement,
    };
  }
}
