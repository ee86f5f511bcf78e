/** Records of 360-degree feedback and of department evaluations, and the list rows of all evaluations. */
import {
  attachments,
  BIT_EDIT,
  BIT_MANAGE,
  BIT_VIEW,
  BITS_READ,
  type CConfig,
  computed,
  day,
  defineRecord,
  double,
  dword,
  exists,
  key,
  mapColumn,
  qword,
  rows,
  sentIfGiven,
  sentIfNonZero,
  subtree,
  text,
  time,
  values,
  withRights,
} from "#records";
import { makePeopleGroupsColumn } from "../goals/plans.ts";
import { formatScoreBand } from "../tables/setting-records.ts";

/**
 * In a list, the key only tells the row's place, so the evaluation's id comes from the value "ID".
 * The full records below are different: their key is the id itself.
 */
const rowIdColumns = { stSeq: key(), stId: qword("ID") };
/**
 * The final score is a double because combining several reviewers' scores can give a fraction.
 */
const reviewScoreColumns = {
  nReviewerCount: dword("Score\\Reviewer Count"),
  nFinalScore: double("Score\\Final Score"),
};
/** Rights that allow reading scores. The edit right alone doesn't. */
const viewOrManageBits = BIT_VIEW | BIT_MANAGE;

/** The reviewers' comments. The names of the stored values aren't used. */
const commentsColumn = mapColumn(
  values("Comments", text),
  (list) => list.map(([, stComments]) => ({ stComments })),
  (list) => list.map(({ stComments }, index): [string, string] => [String(index), stComments]),
);

/** The user's own score for a competency or target, or "". */
const readCurrentUserScore = (tree: CConfig, id: string): number | "" =>
  tree.IsValueExist("Eval", id) ? dword.readAt(tree, "Eval", id) : "";
/** The score of all reviewers together for a competency or target, or "". */
const readCombinedScoreOfReviewers = (tree: CConfig, id: string): number | "" =>
  tree.IsValueExist("Score\\Items", id) ? double.readAt(tree, "Score\\Items", id) : "";

/** Filters for lists of evaluations. 0 is a value to filter by, except in `nProcState`, where it means "any". */
export const evaluationFilters = {
  nOffset: sentIfGiven(dword("Offset")),
  nLimit: sentIfGiven(dword("Limit")),
  nExportFor: sentIfGiven(dword("ExportFor")),
  nPeriod: sentIfGiven(dword("Period")),
  nPendingState: sentIfGiven(dword("PendingState")),
  nProcState: sentIfNonZero(dword("ProcState")),
};

// ---- 360-degree feedback ----

const feedbackColumns = {
  nUnderEvaluation: dword("Under Evaluation"),
  nJobPos: dword("JobPos"),
  nCreator: dword("Creator"),
  nState: dword("State"),
  nPeriod: dword("Period"),
  stSubmitTime: time("SubmitTime"),
  ...reviewScoreColumns,
};

/**
 * `stTimestamp` is the row's own "Timestamp" with the time of day. In the full record, the same
 * name stands for the day in "Eval\Timestamp".
 */
export class CPart360Check extends defineRecord({
  ...rowIdColumns,
  ...feedbackColumns,
  stTimestamp: time("Timestamp"),
}) {}

/**
 * A score of "" means that there is none yet, which keeps it apart from a real score of 0. Test
 * for "" and not for a falsy value.
 */
type CompetencyScore = [id: number, level: number, score: number | ""];

/**
 * Takes ids and levels from the rows of "CmpMdl" and looks up each score by id with `readScore`.
 * With ID 12, Lv 3 and a value 4 at "Eval\12", the user's own list gets [12, 3, 4]; without that
 * value it gets [12, 3, ""]. Competencies without a score therefore stay in the list.
 */
const makeCompetencyScoresColumn = (readScore: typeof readCurrentUserScore) =>
  computed((tree) =>
    rows("CmpMdl", [dword("ID"), dword("Lv")], "index")
      .read(tree, "")
      .map(([id, level]): CompetencyScore => [id, level, readScore(tree, String(id))]),
  );

/**
 * `gCmpMdl` and `gmixScoreItemsCmpMdl` are read from the same rows, so equal indexes mean the same
 * competency, once with the user's own score and once with the combined one.
 */
const FeedbackRecordBase = defineRecord({
  stId: key(),
  ...feedbackColumns,
  stJobName: text("JobName"),
  bExistEval: exists("Eval"),
  gCmpMdl: makeCompetencyScoresColumn(readCurrentUserScore),
  gmixScoreItemsCmpMdl: makeCompetencyScoresColumn(readCombinedScoreOfReviewers),
  stEvalComments: text("Eval\\Comments"),
  stTimestamp: day("Eval\\Timestamp"),
  gEvalComments: commentsColumn,
  gReviewersApplicant: makePeopleGroupsColumn("Reviewers"),
  cfgCust: subtree("CUST"),
});

/**
 * Each entry pairs the path of a right with the bits that satisfy it. Basic data, reviewers and
 * scores have separate paths, so a user can see the reviewers of some feedback without seeing its
 * scores.
 */
export class C360Check extends withRights(FeedbackRecordBase, {
  BasicCanRead: ["#hr.pe.360.basic.", BITS_READ],
  BasicCanEdit: ["#hr.pe.360.basic.", BIT_EDIT],
  ReviewersCanRead: ["#hr.pe.360.reviewers.", BITS_READ],
  ReviewersCanEdit: ["#hr.pe.360.reviewers.", BIT_EDIT],
  ScoreCanRead: ["#hr.pe.360.score.", viewOrManageBits],
  ScoreCanEdit: ["#hr.pe.360.score.", BIT_EDIT],
}) {}

// ---- departments ----

const departmentEvaluationColumns = {
  stUnderEvaluation: text("Under Evaluation"),
  nManager: dword("Manager"),
  nState: dword("State"),
  nPeriod: dword("Period"),
  stSubmitTime: time("SubmitTime"),
  ...reviewScoreColumns,
};

/**
 * Has the same row id and score columns as the feedback rows, but `stUnderEvaluation` is the text
 * id of a department, not a user's number.
 */
export class CPartDptCheck extends defineRecord({
  ...rowIdColumns,
  ...departmentEvaluationColumns,
  stTimestamp: time("Timestamp"),
}) {}

/**
 * The position counts within the list that was read. Ids "7" and "9" give rows with positions 1
 * and 2, so the position can't be used to find a target; use the id.
 */
type TargetScoreRow = [target: string, name: string, score: number | "", position: number];

/** Returns a row with the score of each target. The positions in the rows begin with 1. */
const readTargetScores = (tree: CConfig, ids: string[], readScore: typeof readCurrentUserScore): TargetScoreRow[] =>
  ids.map((id, index) => [id, text.readAt(tree, `Targets\\${id}`, "Target"), readScore(tree, id), index + 1]);

/**
 * Despite its name, `stValue` holds the name of a value, not its content. A missing path counts as
 * an empty subkey and gives an empty list.
 */
const readValueNames = (tree: CConfig, path: string): string[] =>
  tree
    .getSubkeyOrEmpty(path)
    .listValueNames(false)
    .map(({ stValue }) => stValue);
/**
 * Each subkey of "Targets" is named after the id of its target. Without "Targets" the list is
 * empty.
 */
const readTargetIds = (tree: CConfig): string[] => tree.getSubkeyOrEmpty("Targets").listSubkeyNames(false);

/** Values of "Eval" that aren't scores. */
const nonScoreValueNames = ["Comments", "Timestamp", "Is DLF"];

/**
 * The level is the place among the criteria, beginning with 1, and isn't stored anywhere.
 */
type TargetLevel = [level: number, description: string, band: string];

/**
 * Reads the criteria of one target in their stored order, which decides the levels: the third row
 * becomes level 3 even if its floor is lower than that of the second. Reordering or filtering the
 * rows first would renumber the levels.
 */
function readTargetLevels(tree: CConfig, target: string): TargetLevel[] {
  const criteriaLevels = rows(`Targets\\${target}\\Criteria`, [text("Desc"), dword("_Floor")]).read(tree, "");
  // The floor itself isn't returned, only the text that `formatScoreBand` makes of it.
  return criteriaLevels.map(([description, floor], index) => [index + 1, description, formatScoreBand(floor)]);
}

/**
 * The three score lists take their targets from different places: `gEval` from the user's own
 * scores, `gnScoreItems` from the combined ones and `gDptPeTarget` from all targets. They can
 * differ in length and order, so match their rows by id. Only `gDptPeTarget` also has the targets
 * without a score, with "" in its place.
 */
const DepartmentEvaluationRecordBase = defineRecord({
  stId: key(),
  ...departmentEvaluationColumns,
  nTrustee: dword("Trustee"),
  n2rdManager: dword("2rd Manager"),
  n2rdTrustee: dword("2rd Trustee"),
  nApprover: dword("Approver"),
  stApproveTime: time("ApproveTime"),
  stApproveComm: text("ApproveComm"),
  stReport: text("Report"),
  iAttInfo: attachments(),
  bExistEval: exists("Eval"),
  gEval: computed((tree) => {
    // "Eval" holds the scores next to other values, and a score is recognized only by not being in
    // `nonScoreValueNames`. From "7", "9" and "Comments", the ids "7" and "9" remain. Any further
    // value stored in "Eval" has to be added to that list, or it appears as a target.
    const scoredTargetIds = readValueNames(tree, "Eval").filter((name) => !nonScoreValueNames.includes(name));
    // Positions are given after filtering, so they have no gaps.
    return readTargetScores(tree, scoredTargetIds, readCurrentUserScore);
  }),
  gnScoreItems: computed((tree) =>
    readTargetScores(tree, readValueNames(tree, "Score\\Items"), readCombinedScoreOfReviewers),
  ),
  gDptPeTarget: computed((tree) => readTargetScores(tree, readTargetIds(tree), readCurrentUserScore)),
  stTargetCategory: computed((tree) => text.readAt(tree, `Targets\\${readTargetIds(tree).at(-1)}`, "Category")),
  tblTargetLevel: computed(
    (tree): Record<string, TargetLevel[]> =>
      Object.fromEntries(readTargetIds(tree).map((target) => [target, readTargetLevels(tree, target)])),
  ),
  stEvalComments: text("Eval\\Comments"),
  stTimestamp: day("Eval\\Timestamp"),
  gEvalComments: commentsColumn,
  gReviewersApplicant: makePeopleGroupsColumn("Reviewers"),
  cfgCust: subtree("CUST"),
});

/**
 * `ScoreCanRead` needs the view or manage bit, so it can be false where `ScoreCanEdit` is true.
 * Check both before showing scores for editing.
 */
export class CDptCheck extends withRights(DepartmentEvaluationRecordBase, {
  BasicCanEdit: ["#hr.pe.dpt.basic.", BIT_EDIT],
  BasicCanRead: ["#hr.pe.dpt.basic.", BITS_READ],
  ReviewersCanEdit: ["#hr.pe.dpt.reviewers.", BIT_EDIT],
  ReviewersCanRead: ["#hr.pe.dpt.reviewers.", BITS_READ],
  ScoreCanEdit: ["#hr.pe.dpt.score.", BIT_EDIT],
  ScoreCanRead: ["#hr.pe.dpt.score.", viewOrManageBits],
}) {
  /**
   * Returns only the first element of what `GetAttImg` gives for the attachment.
   */
  GetCurSelAttImg(id: string) {
    return this.iAttInfo.GetAttImg(id)[0];
  }
}

// ---- employees ----

export const employeeEvaluationColumns = {
  stId: qword("ID"),
  nEmployee: dword("Employee"),
  stDepartment: text("Department"),
  n1rdManager: dword("1rd Manager"),
  n2rdManager: dword("2rd Manager"),
  nState: dword("State"),
  nPeriod: dword("Period"),
  stTimestamp: time("Timestamp"),
  stSubmitTime: time("SubmitTime"),
  nLastHandOpState: dword("Last Hand Op. State"),
  nFinalScore: double("Final Score"),
  nFinalGrade: dword("Final Grade"),
};

/**
 * `rowIdColumns` isn't needed here, because `employeeEvaluationColumns` already contains `stId`.
 * Only the key is added, which tells the row's place in the list.
 */
export class CPartEmployeCheck extends defineRecord({ stSeq: key(), ...employeeEvaluationColumns }) {}
