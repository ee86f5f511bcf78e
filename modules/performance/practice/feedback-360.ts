/*
 * Serves the 360-degree feedback about employees. A request to create stores a tree in
 * preparation; its creator or a clerk may then save drafts until Submit moves it to review and
 * gives the reviewers their to-dos. The shared ReviewedEvaluations object holds the stored trees,
 * supplies further routes and checks state and role before an edit. Reviewers can be sent with all
 * three requests, so Submit counts them after copying the last list.
 */
import { BIT_MANAGE } from "#records";
import type { Company } from "../../../server/company.ts";
import { Refusal, type Routes, requirePermission } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { feedbackStates } from "../codes.ts";
import { CPart360Check } from "../evaluations/records.ts";
import { copyReviewers, ReviewedEvaluations } from "./reviewed-evaluations.ts";
import { getTimestamp } from "./stored-evaluations.ts";
import type { EvaluationSettingTables } from "./tables.ts";

/** These are the same for every employee. A real server uses the competencies of the employee's job. */
const sampleCompetencies = { 0: { ID: 1, Lv: 2 }, 1: { ID: 2, Lv: 1 } };

/**
 * The routes share one ReviewedEvaluations object, so an evaluation added by Create is the one
 * that the later calls edit.
 */
export function makeFeedbackRoutes(company: Company, settings: EvaluationSettingTables): Routes {
  const apiPath = "/KVB/DAPI/HR/PE/SVO/360";
  const evaluationRight = "#hr.pe.360.";
  const { nPREPARING, nREVIEW, nCLOSED } = feedbackStates;
  const queryFieldNames = { 2: "Timestamp", 3: "Period", 4: "State", 5: "Under Evaluation", 6: "JobPos", 7: "Creator" };
  const feedbackEvaluations = new ReviewedEvaluations(company, {
    path: apiPath,
    right: evaluationRight,
    row: CPart360Check,
    todo: 66065,
    states: { review: nREVIEW, closed: nCLOSED },
    roles: ["creator"],
    query: { ...queryFieldNames, 8: "SubmitTime", 9: "Score\\Reviewer Count", 10: "Score\\Final Score" },
  });
  return {
    ...feedbackEvaluations.routes,
    [`POST ${apiPath}/Create`]: ({ user, body }) => {
      const employee = company.people.get(body.ReadDWord("", "UID"));
      if (!employee) throw new Refusal("err.websvo.invalid_user", "", 404);
      // Someone who isn't a manager of the employee needs the manage permission. The check comes
      // before the tree is made, so a refused call stores nothing.
      if (!company.isManagerOf(user, employee)) requirePermission({ user }, evaluationRight, BIT_MANAGE);
      const evaluationTree = makeTree({
        "Under Evaluation": employee.id,
        JobPos: body.ReadDWord("", "JobPos"),
        Creator: user.id,
        State: nPREPARING,
        Period: settings.period,
        CmpMdl: sampleCompetencies,
      });
      copyReviewers(evaluationTree, body);
      return makeTree({ ID: BigInt(feedbackEvaluations.storedEvaluations.add({ tree: evaluationTree })) });
    },
    [`POST ${apiPath}/SaveDraft`]: (call) =>
      feedbackEvaluations.editEvaluation(call, [nPREPARING], ["creator", "clerk"], (tree) =>
        copyReviewers(tree, call.body),
      ),
    [`POST ${apiPath}/Submit`]: (call) =>
      feedbackEvaluations.editEvaluation(call, [nPREPARING], ["creator", "clerk"], (tree) => {
        copyReviewers(tree, call.body);
        const reviewerIds = feedbackEvaluations.reviewerIdsOf(tree);
        // Without reviewers nobody would get a to-do in the review state, so the submission stops
        // before the state changes.
        if (reviewerIds.length === 0) throw new Refusal("err.pe.emp.none_reviewer");
        tree.WriteDWord("", "State", nREVIEW);
        tree.WriteQWord("", "SubmitTime", getTimestamp());
        // The to-dos belong to the reviewers but are about this person, so the ID is passed
        // separately.
        const evaluatedUserId = tree.ReadDWord("", "Under Evaluation");
        feedbackEvaluations.replaceTodos(call, reviewerIds, { "Caused By": 1 }, evaluatedUserId);
      }),
  };
}
