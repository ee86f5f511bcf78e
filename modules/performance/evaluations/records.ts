/** Evaluations of people by those around them, and of departments. The practice server uses the rows of all lists. */
import {
  mapColumn,
  attachments,
  BIT_EDIT,
  BIT_MANAGE,
  BIT_VIEW,
  BITS_READ,
  type CConfig,
  computed,
  day,
  double,
  dword,
  exists,
  sentIfGiven,
  key,
  sentIfNonZero,
  qword,
  record,
  rows,
  subtree,
  text,
  time,
  values,
  withRights,
} from "#records";
import { identities } from "../goals/plans.ts";
import { scoreBand } from "../tables/setting-records.ts";

const listed = { stSeq: key(), stId: qword("ID") };
const weighted = {
  nReviewerCount: dword("Score\\Reviewer Count"),
  nFinalScore: double("Score\\Final Score"),
};
/** The edit bit alone doesn't show scores. */
const viewOrManage = BIT_VIEW | BIT_MANAGE;

/** Each with its text, as the value's name says whose it is. */
const comments = mapColumn(
  values("Comments", text),
  (list) => list.map(([, stComments]) => ({ stComments })),
  (list) => list.map(({ stComments }, index): [string, string] => [String(index), stComments]),
);

/** What one sheet says of a competency or target; "" when it says nothing. */
const sheetScore = (tree: CConfig, id: string): number | "" =>
  tree.IsValueExist("Eval", id) ? tree.ReadDWord("Eval", id) : "";
const combinedScore = (tree: CConfig, id: string): number | "" =>
  tree.IsValueExist("Score\\Items", id) ? tree.ReadDouble("Score\\Items", id) : "";

/** What a list can be asked for; 0 is an answer to all but the last. */
export const processFilters = {
  nOffset: sentIfGiven(dword("Offset")),
  nLimit: sentIfGiven(dword("Limit")),
  nExportFor: sentIfGiven(dword("ExportFor")),
  nPeriod: sentIfGiven(dword("Period")),
  nPendingState: sentIfGiven(dword("PendingState")),
  nProcState: sentIfNonZero(dword("ProcState")),
};

// ---- people, by those around them ----

const around = {
  nUnderEvaluation: dword("Under Evaluation"),
  nJobPos: dword("JobPos"),
  nCreator: dword("Creator"),
  nState: dword("State"),
  nPeriod: dword("Period"),
  stSubmitTime: time("SubmitTime"),
  ...weighted,
};

export class CPart360Check extends record({ ...listed, ...around, stTimestamp: time("Timestamp") }) {}

type Competency = [id: number, level: number, score: number | ""];

const competencies = (scoreOf: typeof sheetScore) =>
  computed((tree) =>
    rows("CmpMdl", [dword("ID"), dword("Lv")], "index")
      .read(tree, "")
      .map(([id, level]): Competency => [id, level, scoreOf(tree, String(id))]),
  );

const full360 = record({
  stId: key(),
  ...around,
  stJobName: text("JobName"),
  bExistEval: exists("Eval"),
  gCmpMdl: competencies(sheetScore),
  gmixScoreItemsCmpMdl: competencies(combinedScore),
  stEvalComments: text("Eval\\Comments"),
  stTimestamp: day("Eval\\Timestamp"),
  gEvalComments: comments,
  gReviewersApplicant: identities("Reviewers"),
  cfgCust: subtree("CUST"),
});

export class C360Check extends withRights(full360, {
  BasicCanRead: ["#hr.pe.360.basic.", BITS_READ],
  BasicCanEdit: ["#hr.pe.360.basic.", BIT_EDIT],
  ReviewersCanRead: ["#hr.pe.360.reviewers.", BITS_READ],
  ReviewersCanEdit: ["#hr.pe.360.reviewers.", BIT_EDIT],
  ScoreCanRead: ["#hr.pe.360.score.", viewOrManage],
  ScoreCanEdit: ["#hr.pe.360.score.", BIT_EDIT],
}) {}

// ---- departments ----

const department = {
  stUnderEvaluation: text("Under Evaluation"),
  nManager: dword("Manager"),
  nState: dword("State"),
  nPeriod: dword("Period"),
  stSubmitTime: time("SubmitTime"),
  ...weighted,
};

export class CPartDptCheck extends record({ ...listed, ...department, stTimestamp: time("Timestamp") }) {}

type TargetScore = [target: string, name: string, score: number | "", place: number];

/** A number from 1 stands behind each score. */
const targetScores = (tree: CConfig, ids: string[], scoreOf: typeof sheetScore): TargetScore[] =>
  ids.map((id, index) => [id, tree.ReadString(`Targets\\${id}`, "Target"), scoreOf(tree, id), index + 1]);

const namesIn = (tree: CConfig, path: string): string[] =>
  tree
    .ObtainSubkeyIfExist(path)
    .GetAllValues(false)
    .map(({ stValue }) => stValue);
const targetsOf = (tree: CConfig): string[] => tree.ObtainSubkeyIfExist("Targets").GetAllSubkeys(false);

/** What a sheet has beside its scores. */
const noScores = ["Comments", "Timestamp", "Is DLF"];

type Level = [level: number, description: string, band: string];

function levelsOf(tree: CConfig, target: string): Level[] {
  const levels = rows(`Targets\\${target}\\Criteria`, [text("Desc"), dword("_Floor")]).read(tree, "");
  return levels.map(([description, floor], index) => [index + 1, description, scoreBand(floor)]);
}

const fullDepartment = record({
  stId: key(),
  ...department,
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
    const scored = namesIn(tree, "Eval").filter((name) => !noScores.includes(name));
    return targetScores(tree, scored, sheetScore);
  }),
  gnScoreItems: computed((tree) => targetScores(tree, namesIn(tree, "Score\\Items"), combinedScore)),
  gDptPeTarget: computed((tree) => targetScores(tree, targetsOf(tree), sheetScore)),
  stTargetCategory: computed((tree) => tree.ReadString(`Targets\\${targetsOf(tree).at(-1)}`, "Category")),
  tblTargetLevel: computed(
    (tree): Record<string, Level[]> =>
      Object.fromEntries(targetsOf(tree).map((target) => [target, levelsOf(tree, target)])),
  ),
  stEvalComments: text("Eval\\Comments"),
  stTimestamp: day("Eval\\Timestamp"),
  gEvalComments: comments,
  gReviewersApplicant: identities("Reviewers"),
  cfgCust: subtree("CUST"),
});

export class CDptCheck extends withRights(fullDepartment, {
  BasicCanEdit: ["#hr.pe.dpt.basic.", BIT_EDIT],
  BasicCanRead: ["#hr.pe.dpt.basic.", BITS_READ],
  ReviewersCanEdit: ["#hr.pe.dpt.reviewers.", BIT_EDIT],
  ReviewersCanRead: ["#hr.pe.dpt.reviewers.", BITS_READ],
  ScoreCanEdit: ["#hr.pe.dpt.score.", BIT_EDIT],
  ScoreCanRead: ["#hr.pe.dpt.score.", viewOrManage],
}) {
  GetCurSelAttImg(id: string) {
    return this.iAttInfo.GetAttImg(id)[0];
  }
}

// ---- employees ----

export const employee = {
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

export class CPartEmployeCheck extends record({ stSeq: key(), ...employee }) {}
