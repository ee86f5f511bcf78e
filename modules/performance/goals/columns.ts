/** Columns of goals and their plans, in records and in requests. */
import { type Column, day, double, dword, mapColumn, nested, roundDecimals, sentIf, text } from "#records";
import { makePeopleGroupsColumn, optionalQuantityScoreColumns } from "./plans.ts";

/**
 * `nPercentage` is passed on as it is stored, without the factor of 100 that
 * `completionPercentageColumn` applies to projects.
 */
export const goalColumns = {
  stNumber: text("Number"),
  stName: text("Name"),
  nManager: dword("Manager"),
  nPercentage: dword("Percentage"),
  stDesc: text("Desc"),
};

/**
 * The spread at the end adds `bExistRation` and `iRation`, which routines get in the same way.
 */
export const projectColumns = {
  stNumber: text("Number"),
  nPM: dword("PM"),
  nWeight: dword("Weight"),
  nFocusedOn: dword("Focused on"),
  stBegin: day("Begin"),
  stSchdEnd: day("SchdEnd"),
  stName: text("Name"),
  stDesc: text("Desc"),
  stResources: text("Resources"),
  stRisks: text("Risks"),
  gCoworkers: makePeopleGroupsColumn("Co-workers"),
  ...optionalQuantityScoreColumns,
};

/** Completed part of a project: 75 in the client, 0.75 on the server. */
export const completionPercentageColumn: Column<number> = mapColumn(
  double("Percentage"),
  (fraction) => roundDecimals(fraction * 100, 8),
  (percent) => percent / 100,
);

/**
 * The period sits under its own subkey "SchdPrd", whereas routines of templates and samples keep
 * it beside their other values, so the two layouts can't be exchanged. `Boolean` is the condition
 * for sending `nValue`, which leaves out 0.
 */
export const routineColumns = {
  stNumber: text("Number"),
  stName: text("Name"),
  stDesc: text("Desc"),
  nWeight: dword("Weight"),
  iSchdPrd: nested("SchdPrd", {
    nType: dword("Type"),
    nValue: sentIf(dword("Value"), Boolean),
    stBeginDay: day("Begin Day"),
  }),
  gReviewersApplicant: makePeopleGroupsColumn("Reviewers"),
  ...optionalQuantityScoreColumns,
};
