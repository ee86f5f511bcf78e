/** What travels of goals and their plans. The practice server uses it too. */
import { mapColumn, type Column, day, double, dword, nested, sentIf, ToFixed, text } from "#records";
import { identities, rationed } from "./plans.ts";

export const goalBody = {
  stNumber: text("Number"),
  stName: text("Name"),
  nManager: dword("Manager"),
  nPercentage: dword("Percentage"),
  stDesc: text("Desc"),
};

export const projectBody = {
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
  gCoworkers: identities("Co-workers"),
  ...rationed,
};

/** How much of a project is done: people say 75, the server 0.75. */
export const completion: Column<number> = mapColumn(
  double("Percentage"),
  (fraction) => ToFixed(fraction * 100, 8),
  (percent) => percent / 100,
);

export const routineBody = {
  stNumber: text("Number"),
  stName: text("Name"),
  stDesc: text("Desc"),
  nWeight: dword("Weight"),
  iSchdPrd: nested("SchdPrd", {
    nType: dword("Type"),
    nValue: sentIf(dword("Value"), Boolean),
    stBeginDay: day("Begin Day"),
  }),
  gReviewersApplicant: identities("Reviewers"),
  ...rationed,
};
