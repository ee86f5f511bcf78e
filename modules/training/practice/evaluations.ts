import { type CConfig, readColumns } from "#records";
import { evaluationColumns } from "../evaluation-columns.ts";
import type { CLesson } from "../lesson-records.ts";

/** The participants' evaluations of lessons. */
export class Evaluations {
  private readonly byLesson = new Map<string, Map<number, CConfig>>();

  of(lesson: string): Map<number, CConfig> {
    const found = this.byLesson.get(lesson) ?? new Map<number, CConfig>();
    this.byLesson.set(lesson, found);
    return found;
  }

  /** The average scores, in the form of the lesson's record. */
  results(lesson: string): CLesson["iScore"] {
    const all = [...this.of(lesson).values()].map((tree) => readColumns(evaluationColumns, tree));
    const average = (numbers: number[]) => String(numbers.reduce((sum, one) => sum + one, 0) / (numbers.length || 1));
    const averages = <P extends "Instructor" | "Arrangement">(part: P) => {
      const names = Object.keys(all[0]?.[part] ?? {});
      const scores = (name: string) => all.map((one) => (one[part] as Record<string, number>)[name] ?? 0);
      return Object.fromEntries(names.map((name) => [name, average(scores(name))])) as CLesson["iScore"][P];
    };
    const [Instructor, Arrangement] = [averages("Instructor"), averages("Arrangement")];
    const total = (part: object) => average(Object.values(part).map(Number));
    return {
      nReviewerCount: all.length,
      nTeacherScore: total(Instructor),
      nArrangementsScore: total(Arrangement),
      gstScoreComments: all.map(({ stComments }) => ({ stComments })),
      Instructor,
      Arrangement,
    };
  }
}
