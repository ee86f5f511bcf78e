/** Evaluations with several reviewers, on the practice server: 360-degree feedback and departments. */
import type { CConfig, RecordClass, Row } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import type { PracticeList } from "../../../server/practice-list.ts";
import { type ApiCall, idIn, Refusal, type Routes } from "../../../server/routes.ts";
import { todoStoreOf } from "../../../server/todos.ts";
import type { ValueTree } from "../../../server/trees.ts";
import { makePeopleGroupsColumn } from "../goals/plans.ts";
import {
  addRightsToResponse,
  type EvaluationRole,
  findNextKey,
  getTimestamp,
  hasRole,
  makeEvaluationList,
  makeQueryFields,
  requireRole,
  requireState,
  type StoredEvaluation,
} from "./stored-evaluations.ts";

/**
 * The settings that distinguish one kind of evaluation from another. ReviewedEvaluations takes its
 * route prefix, access right, type of to-do and states from here, so the class itself names no
 * particular kind.
 */
interface EvaluationType {
  path: string;
  right: string;
  row: RecordClass<Row>;
  todo: number;
  states: { review: number; closed: number };
  /** Roles that may read the evaluation and work with it. */
  roles: readonly EvaluationRole[];
  query: Record<number, string>;
}

/** Each reviewer fills in a sheet with scores. The final score is the average of all sheets. */
export class ReviewedEvaluations {
  readonly storedEvaluations: PracticeList<StoredEvaluation>;
  private readonly company: Company;
  private readonly evaluationType: EvaluationType;

  constructor(company: Company, type: EvaluationType) {
    this.company = company;
    this.evaluationType = type;
    // `mayRead` uses the company and the type through `this`, so both are assigned before the list
    // is made. The properties after the spread replace those of the same name, which turns the
    // plain `query` names into query fields.
    this.storedEvaluations = makeEvaluationList(company, {
      ...type,
      // The clerk and the chosen reviewers may read the evaluation in addition to the roles of its
      // type.
      mayRead: ({ tree }, user) => this.isInCharge(tree, user, "clerk") || this.reviewerIdsOf(tree).includes(user.id),
      query: makeQueryFields(type.query),
    });
  }

  isInCharge(tree: CConfig, user: Person, ...otherRoles: EvaluationRole[]): boolean {
    // One matching role is enough. `otherRoles` widens the circle for a single call, as `mayRead`
    // does with the clerk.
    return [...this.evaluationType.roles, ...otherRoles].some((role) =>
      hasRole(tree, user, role, this.evaluationType.right),
    );
  }

  /**
   * Returns the ids of the people in the departments that were chosen as reviewers. "D," means the department that is
   * evaluated, or the own department of the employee who is evaluated.
   */
  reviewerIdsOf(tree: CConfig): number[] {
    // The type of the raw value tells what is evaluated: a number is the id of a person, whose
    // department is then looked up, and anything else is taken as the department itself.
    const evaluatedId = tree.ReadRawValue("", "Under Evaluation");
    const evaluatedDepartment =
      typeof evaluatedId === "number" ? this.company.people.get(evaluatedId)?.departmentId : evaluatedId;
    const reviewerGroups = makePeopleGroupsColumn("Reviewers").read(tree, "").filter(Boolean);
    // "D" carries its own department in the group. Other kinds become false and select nobody.
    const reviewerDepartments = reviewerGroups.map(([, kind, department]) =>
      kind === "D," ? evaluatedDepartment : kind === "D" && department,
    );
    const possibleReviewers = [...this.company.people.values()].filter(({ departmentId }) =>
      reviewerDepartments.includes(departmentId),
    );
    // Removes the evaluated employee from the reviewers of their own department. When a department
    // is evaluated, its id equals no person's id and everybody stays.
    return possibleReviewers.map(({ id }) => id).filter((id) => id !== evaluatedId);
  }

  editEvaluation(
    call: ApiCall,
    states: readonly number[],
    roles: readonly EvaluationRole[],
    edit: (tree: CConfig) => void,
  ): void {
    const evaluationId = idIn(call);
    // The result isn't needed. The user is passed to the list here because `change` below receives
    // none.
    this.storedEvaluations.get(evaluationId, call.user);
    this.storedEvaluations.change(evaluationId, ({ tree }) => {
      // State and role are tested on the same tree that is edited, and before `edit` runs. An
      // empty `roles` skips the role test, so such a caller has to test the user itself, as
      // storeReviewerScores does.
      requireState(tree, states);
      if (roles.length > 0) requireRole(tree, call, roles, this.evaluationType.right);
      edit(tree);
    });
  }

  /** Removes the evaluation's to-dos and adds new ones for the people who act next. */
  replaceTodos(call: ApiCall, owners: readonly number[], content: ValueTree, targetId = 0): void {
    const todoStore = todoStoreOf(this.company);
    const evaluationId = idIn(call);
    const todoType = this.evaluationType.todo;
    // Both the type and the evaluation's id must match, so to-dos of other evaluations stay.
    // Removing comes before adding, since the new to-dos would match as well.
    todoStore.remove(
      (todo) => todo.type === todoType && todo.content.ReadQWord("", "ProcID") === evaluationId,
      call.push,
    );
    for (const ownerId of owners)
      todoStore.add(
        { ownerId, type: todoType, targetId, content: { ...content, ProcID: BigInt(evaluationId) } },
        call.push,
      );
  }

  /** Stores the user's sheet. The last reviewer's sheet closes the evaluation. */
  private storeReviewerScores(call: ApiCall): void {
    this.editEvaluation(call, [this.evaluationType.states.review], [], (tree) => {
      const { body, user } = call;
      // The reviewers are worked out anew from the company's people at each submission, and the
      // test for completeness below uses the same list.
      const reviewerIds = this.reviewerIdsOf(tree);
      if (!reviewerIds.includes(user.id)) throw new Refusal("err.websvo.no_right", "", 403);
      const scoreSheet = body.getSubkeyOrEmpty("Scores").copySubtree();
      scoreSheet.WriteString("", "Comments", body.ReadString("", "Comments"));
      scoreSheet.WriteQWord("", "Timestamp", getTimestamp());
      // The sheet is stored under the user's id, so a second submission replaces the first and
      // doesn't raise the number of reviewers.
      tree.Replace(`Sheets\\${user.id}`, scoreSheet);
      tree.WriteString("Comments", String(findNextKey(tree, "Sheets") - 1), body.ReadString("", "Comments"));
      // Has to run before the comparison, because it writes the "Reviewer Count". With three
      // reviewers, the third person's sheet brings the count to 3 and closes the evaluation.
      this.updateScores(tree);
      const isComplete = tree.ReadDWord("Score", "Reviewer Count") === reviewerIds.length;
      if (isComplete) tree.WriteDWord("", "State", this.evaluationType.states.closed);
    });
  }

  private updateScores(tree: CConfig): void {
    const scoreSheets = tree.getSubkeyOrEmpty("Sheets");
    const reviewerIds = scoreSheets.listSubkeyNames(false);
    const scoresByItem = new Map<string, number[]>();
    for (const reviewerId of reviewerIds) {
      for (const { stValue } of scoreSheets.ObtainSubkey(reviewerId).listValueNames(false)) {
        // Only names made of digits are scored items; this skips "Comments" and "Timestamp", which
        // lie in the same sheet.
        if (!/^\d+$/.test(stValue)) continue;
        scoresByItem.set(stValue, [...(scoresByItem.get(stValue) ?? []), scoreSheets.ReadDWord(reviewerId, stValue)]);
      }
    }
    // The divisor of at least 1 gives 0 for an empty list instead of NaN.
    const averageOf = (list: number[]) => list.reduce((sum, score) => sum + score, 0) / Math.max(1, list.length);
    for (const [id, list] of scoresByItem) tree.WriteDouble("Score\\Items", id, averageOf(list));
    // Averages the items' averages, so an item weighs the same however many reviewers scored it.
    // Item 1 with 80 and 90 and item 2 with only 60 give (85 + 60) / 2 = 72.5, not the 76.67 of
    // all three scores.
    tree.WriteDouble("Score", "Final Score", averageOf([...scoresByItem.values()].map(averageOf)));
    tree.WriteDWord("Score", "Reviewer Count", reviewerIds.length);
  }

  /** Returns the evaluation with the user's own sheet, but without the sheets of other reviewers. */
  private makeEvaluationResponse(call: ApiCall): CConfig {
    const { tree } = this.storedEvaluations.get(idIn(call), call.user);
    const ownSheetPath = `Sheets\\${call.user.id}`;
    // The changes below affect only this copy; the stored sheets stay complete.
    const response = tree.copySubtree();
    // The own sheet is taken from the stored tree and placed outside "Sheets", so it survives the
    // removal that follows.
    if (tree.IsSubkeyExist(ownSheetPath)) response.Replace("Eval", tree.ObtainSubkey(ownSheetPath));
    response.RemoveSubkey("Sheets");
    addRightsToResponse(call, response, this.isInCharge(tree, call.user), this.evaluationType.right, [
      "basic.",
      "reviewers.",
      "score.",
    ]);
    return response;
  }

  /**
   * The spread comes first, so the two routes here take precedence over routes of the list with
   * the same key.
   */
  get routes(): Routes {
    return {
      ...this.storedEvaluations.routes,
      [`POST ${this.evaluationType.path}/Get`]: (call) => this.makeEvaluationResponse(call),
      [`POST ${this.evaluationType.path}/Evaluate`]: (call) => this.storeReviewerScores(call),
    };
  }
}

export const copyReviewers = (tree: CConfig, body: CConfig): void => {
  // A request without reviewers keeps the stored ones. Otherwise the whole set is replaced, not
  // merged, so groups that were left out disappear.
  if (body.IsSubkeyExist("Reviewers")) tree.Replace("Reviewers", body.ObtainSubkey("Reviewers"));
};
