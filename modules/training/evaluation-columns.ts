/** Evaluation of a lesson by its participants. Each item has a score from 1 to 5, the best. */
import { dword, mapColumn, nested, text, values } from "#records";
import { scoreText } from "./display-columns.ts";

const instructorNames = {
  fRelevancy: "Relevancy",
  fAttitude: "Attitude",
  fKnowledge: "Knowledge",
  fSkill: "Skill",
  fInteractive: "Interactive",
};
const arrangementNames = {
  fArrangements: "Arrangements",
  fEnvironment: "Environment",
  fServices: "Services",
  fOverall: "Overall",
};
type ColumnsOf<N, C> = { readonly [M in keyof N]: C };
const columnsOf = <N extends Record<string, string>, C>(names: N, column: (name: string) => C): ColumnsOf<N, C> =>
  Object.fromEntries(Object.entries(names).map(([member, name]) => [member, column(name)])) as ColumnsOf<N, C>;

/** One participant's evaluation. */
export const evaluationColumns = {
  stComments: text("Comments"),
  Instructor: nested("Instructor", columnsOf(instructorNames, dword)),
  Arrangement: nested("Arrangement", columnsOf(arrangementNames, dword)),
};

/** Average scores and all comments. */
export const averageColumns = {
  nReviewerCount: dword("Reviewer Count"),
  nTeacherScore: scoreText("Teacher Score"),
  nArrangementsScore: scoreText("Arrangements Score"),
  gstScoreComments: mapColumn(
    values("Comments", text),
    (list) => list.map(([, stComments]) => ({ stComments })),
    (list) => list.map(({ stComments }, index): [string, string] => [String(index), stComments]),
  ),
  Instructor: nested("Instructor", columnsOf(instructorNames, scoreText)),
  Arrangement: nested("Arrangement", columnsOf(arrangementNames, scoreText)),
};
