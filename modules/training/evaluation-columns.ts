/** Evaluation of a lesson by its participants. Each item has a score from 1 to 5, the best. */
import { dword, mapColumn, nested, text, values } from "#records";
import { makeScoreColumn } from "./display-columns.ts";

/**
 * Maps property names to column names. A single evaluation and the averages are both built from
 * this map, so an item added here appears in both, as a whole number in one and as a score text in
 * the other.
 */
const instructorColumnNames = {
  fRelevancy: "Relevancy",
  fAttitude: "Attitude",
  fKnowledge: "Knowledge",
  fSkill: "Skill",
  fInteractive: "Interactive",
};
const arrangementColumnNames = {
  fArrangements: "Arrangements",
  fEnvironment: "Environment",
  fServices: "Services",
  fOverall: "Overall",
};
/**
 * Keeps the keys of `N` and gives each the same column type.
 */
type ColumnsByKey<N, C> = { readonly [K in keyof N]: C };
/**
 * Calls `makeColumn` with each name and keeps its key: with `dword`, `{ fSkill: "Skill" }` becomes
 * `{ fSkill: dword("Skill") }`. The cast is needed because `Object.fromEntries` loses the exact
 * keys in its type.
 */
const makeColumnsByKey = <N extends Record<string, string>, C>(
  names: N,
  makeColumn: (name: string) => C,
): ColumnsByKey<N, C> =>
  Object.fromEntries(Object.entries(names).map(([key, name]) => [key, makeColumn(name)])) as ColumnsByKey<N, C>;

/** One participant's evaluation. */
export const evaluationColumns = {
  stComments: text("Comments"),
  Instructor: nested("Instructor", makeColumnsByKey(instructorColumnNames, dword)),
  Arrangement: nested("Arrangement", makeColumnsByKey(arrangementColumnNames, dword)),
};

/** Average scores and all comments. */
export const averageScoreColumns = {
  nReviewerCount: dword("Reviewer Count"),
  nTeacherScore: makeScoreColumn("Teacher Score"),
  nArrangementsScore: makeScoreColumn("Arrangements Score"),
  gstScoreComments: mapColumn(
    values("Comments", text),
    (list) => list.map(([, stComments]) => ({ stComments })),
    (list) => list.map(({ stComments }, index): [string, string] => [String(index), stComments]),
  ),
  Instructor: nested("Instructor", makeColumnsByKey(instructorColumnNames, makeScoreColumn)),
  Arrangement: nested("Arrangement", makeColumnsByKey(arrangementColumnNames, makeScoreColumn)),
};
