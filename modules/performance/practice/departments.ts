/** Evaluations of departments by their targets, on the practice server. */
import { BIT_MANAGE, type CConfig } from "#records";
import type { Company } from "../../../server/company.ts";
import { type ApiCall, Refusal, type Routes, requirePermission } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { departmentEvaluationStates } from "../codes.ts";
import { CPartDptCheck } from "../evaluations/records.ts";
import { copyReviewers, ReviewedEvaluations } from "./reviewed-evaluations.ts";
import { getTimestamp } from "./stored-evaluations.ts";
import type { EvaluationSettingTables } from "./tables.ts";

/**
 * The numbers go into a to-do's "Caused By" and follow the evaluation's path: 1 to the manager at
 * creation, 2 to the second manager after submission, 3 back to the manager after a rejection, 4
 * to the reviewers after an approval.
 */
const [submitCause, approveCause, rejectedCause, evaluateCause] = [1, 2, 3, 4];

/**
 * An evaluation moves from nPREPARING through Submit to nSUBMITTED, then through Approve to
 * nREVIEW, or back to nPREPARING if it is rejected. The shared ReviewedEvaluations object stores
 * the trees and brings its own routes; the routes here add what is special to departments.
 */
export function makeDepartmentEvaluationRoutes(company: Company, settings: EvaluationSettingTables): Routes {
  const apiPath = "/KVB/DAPI/HR/PE/SVO/Dpt";
  const evaluationRight = "#hr.pe.dpt.";
  const { nPREPARING, nSUBMITTED, nREVIEW, nCLOSED } = departmentEvaluationStates;
  const personQueryFields = { 6: "Manager", 7: "2rd Manager", 8: "Trustee", 9: "2rd Trustee" };
  const departmentEvaluations = new ReviewedEvaluations(company, {
    path: apiPath,
    right: evaluationRight,
    row: CPartDptCheck,
    todo: 66064,
    states: { review: nREVIEW, closed: nCLOSED },
    roles: ["head", "second"],
    query: {
      ...{ 2: "Timestamp", 3: "Period", 4: "State", 5: "Under Evaluation", ...personQueryFields },
      ...{ 10: "SubmitTime", 11: "Score\\Reviewer Count", 12: "Score\\Final Score" },
    },
  });
  // Runs at creation and again with each decision. Without a category in the body the targets
  // already in the tree stay as they are. A category that has no targets in the settings is
  // refused, so an unknown name can't replace existing targets with an empty list.
  const copyTargetsAndReviewers = (tree: CConfig, body: CConfig): void => {
    copyReviewers(tree, body);
    const category = body.ReadString("", "TargetCategory");
    if (category === "") return;
    const targets = settings.targetsOf(category);
    if (targets.IsEmpty()) throw new Refusal("err.pe.dpttar.cat_notexist", category);
    tree.Replace("Targets", targets);
  };
  const setTodos = (call: ApiCall, tree: CConfig, owners: readonly number[], cause: number) =>
    departmentEvaluations.replaceTodos(call, owners, {
      "Caused By": cause,
      DptID: tree.ReadString("", "Under Evaluation"),
    });
  // The manager may save the report only while the evaluation is in preparation. The change runs
  // after the report is in the tree and within the same edit, so Submit stores the last text
  // together with the new state.
  const saveReport = (call: ApiCall, change: (tree: CConfig) => void = () => {}) =>
    departmentEvaluations.editEvaluation(call, [nPREPARING], ["head"], (tree) => {
      tree.WriteString("", "Report", call.body.ReadString("", "Report"));
      change(tree);
    });
  // Draft and final decision share this path, so both store the sent targets, reviewers and
  // comments. The change runs last because Approve counts the reviewers that were just copied.
  const saveDecision = (call: ApiCall, change: (tree: CConfig) => void = () => {}) =>
    departmentEvaluations.editEvaluation(call, [nSUBMITTED], ["second", "clerk"], (tree) => {
      copyTargetsAndReviewers(tree, call.body);
      tree.WriteString("", "ApproveComm", call.body.ReadString("", "Comments"));
      change(tree);
    });
  return {
    ...departmentEvaluations.routes,
    [`POST ${apiPath}/Create`]: (call) => {
      const { body } = call;
      requirePermission(call, evaluationRight, BIT_MANAGE);
      const department = company.departments.find(({ id }) => id === body.ReadString("", "DptID"));
      // An unknown department gives undefined here, as does a manager who is not among the people,
      // so one check refuses both cases with 404.
      const manager = department && company.people.get(department.managerId);
      if (!manager) throw new Refusal("err.websvo.no_record", "", 404);
      const evaluationTree = makeTree({
        "Under Evaluation": department.id,
        Manager: manager.id,
        "2rd Manager": company.managerIdOf(manager),
        State: nPREPARING,
        Period: settings.period,
      });
      // This comes before the evaluation is stored, so a refused category leaves no half-made
      // evaluation behind.
      copyTargetsAndReviewers(evaluationTree, body);
      const evaluationId = departmentEvaluations.storedEvaluations.add({ tree: evaluationTree });
      // setTodos passes on the call but not the new ID, so the ID has to travel in the body.
      body.WriteQWord("", "ID", evaluationId);
      setTodos(call, evaluationTree, [manager.id], submitCause);
      return makeTree({ ID: BigInt(evaluationId) });
    },
    [`PUT ${apiPath}/SaveReportDraft`]: (call) => saveReport(call),
    [`PUT ${apiPath}/Submit`]: (call) =>
      saveReport(call, (tree) => {
        tree.WriteDWord("", "State", nSUBMITTED);
        tree.WriteQWord("", "SubmitTime", getTimestamp());
        setTodos(call, tree, [tree.ReadDWord("", "2rd Manager")], approveCause);
      }),
    [`POST ${apiPath}/SaveApproveDraft`]: (call) => saveDecision(call),
    [`POST ${apiPath}/Approve`]: (call) =>
      saveDecision(call, (tree) => {
        // Result 0 approves and any other number rejects. A rejection may come without reviewers,
        // but an approval needs at least one, since the to-dos of the next step go to them.
        const isApproved = call.body.ReadDWord("", "Result") === 0;
        const reviewerIds = departmentEvaluations.reviewerIdsOf(tree);
        if (isApproved && reviewerIds.length === 0) throw new Refusal("err.pe.emp.none_reviewer");
        tree.WriteDWord("", "State", isApproved ? nREVIEW : nPREPARING);
        tree.WriteDWord("", "Approver", call.user.id);
        tree.WriteQWord("", "ApproveTime", getTimestamp());
        if (isApproved) setTodos(call, tree, reviewerIds, evaluateCause);
        else setTodos(call, tree, [tree.ReadDWord("", "Manager")], rejectedCause);
      }),
    [`DELETE ${apiPath}/ATT/RemoveFrom`]: (call) => {
      const { body } = call;
      // This request names the evaluation in ProcID, while editEvaluation gets just the call. The
      // number is therefore copied to ID first; AttID still tells which attachment to remove.
      body.WriteQWord("", "ID", body.ReadQWord("", "ProcID"));
      return departmentEvaluations.editEvaluation(call, [nPREPARING], ["head", "clerk"], (tree) =>
        tree.RemoveSubkey(`Attachments\\${body.ReadQWord("", "AttID")}`),
      );
    },
  };
}
