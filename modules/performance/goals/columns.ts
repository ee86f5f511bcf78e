/** What travels of goals and their plans. The practice server uses it too. */
import { as, type Column, day, double, dword, key, nested, nonZero, qword, record, ToFixed, text } from "#records";
import { moment } from "../moment.ts";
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
export const completion: Column<number> = as(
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
    nValue: { ...dword("Value"), write: nonZero(dword("Value")).write },
    stBeginDay: day("Begin Day"),
  }),
  gReviewersApplicant: identities("Reviewers"),
  ...rationed,
};

export const detailRecord = {
  nDelta: double("Delta"),
  stDesc: text("Desc"),
  stOccurrenceDay: day("Occurrence Day"),
};

/** A plan that somebody has to do something about. */
export class CPartPlan extends record({
  stSeq: key(),
  stTimestamp: moment("Timestamp"),
  nPeriod: dword("Period"),
  nOwner: dword("Owner UID"),
  nPendingStatus: dword("Pending Status"),
  stProcID: qword("ProcID"),
  nSchdID: dword("SchdID"),
  nEmployee: dword("Schd\\Employee"),
  nType: dword("Schd\\Type"),
  stNumber: text("Schd\\Number"),
  stName: text("Schd\\Name"),
}) {}
