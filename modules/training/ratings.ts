/** How a lesson was: what participants rate, each from 5 down to 1. */
import { mapColumn, dword, nested, text, values } from "#records";
import { average } from "./shortened.ts";

/**
 * Keys are the members that code reads, values the column names in the record. evaluation and
 * results both build their Instructor section from this table, so a name changed here changes
 * both.
 */
const instructor = {
  fRelevancy: "Relevancy",
  fAttitude: "Attitude",
  fKnowledge: "Knowledge",
  fSkill: "Skill",
  fInteractive: "Interactive",
};
const arrangement = {
  fArrangements: "Arrangements",
  fEnvironment: "Environment",
  fServices: "Services",
  fOverall: "Overall",
};
/**
 * Same members as N, but each one holds a column of type C instead of a name.
 */
type Each<N, C> = { readonly [M in keyof N]: C };
/**
 * Calls column once per name and keeps the member as the key: each(instructor, dword) has
 * dword("Relevancy") under fRelevancy. Object.fromEntries loses the exact keys, so the cast brings
 * them back.
 */
const each = <N extends Record<string, string>, C>(names: N, column: (name: string) => C): Each<N, C> =>
  Object.fromEntries(Object.entries(names).map(([member, name]) => [member, column(name)])) as Each<N, C>;

/** What one participant says. */
export const evaluation = {
  stComments: text("Comments"),
  Instructor: nested("Instructor", each(instructor, dword)),
  Arrangement: nested("Arrangement", each(arrangement, dword)),
};

/** What they say together. */
export const results = {
  nReviewerCount: dword("Reviewer Count"),
  nTeacherScore: average("Teacher Score"),
  nArrangementsScore: average("Arrangements Score"),
  gstScoreComments: mapColumn(
    values("Comments", text),
    (list) => list.map(([, stComments]) => ({ stComments })),
    (list) => list.map(({ stComments }, index): [string, string] => [String(index), stComments]),
  ),
  Instructor: nested("Instructor", each(instructor, average)),
  Arrangement: nested("Arrangement", each(arrangement, average)),
};
