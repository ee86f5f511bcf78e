/** Fields of the advanced queries for evaluations. */
import {
  choiceEditor,
  dateTimeEditor,
  defineQueryFields,
  departmentChoiceEditor,
  jobPositionChoiceEditor,
  type QueryField,
  type QueryFields,
  userChoiceEditor,
} from "#forms";
import type { CHRPEModelMgr } from "../model-mgr.ts";

/**
 * The two functions are taken off `fields` and later called on a manager, so they must not rely on
 * `fields` being `this`.
 */
const makeQueryFieldGetters = (fields: QueryFields) => ({
  GetAdvQuerFieldComboData: fields.rows,
  GetAdvQueryFieldTreeData: fields.choiceTree,
});

/**
 * The id is the field's number in a query, the title its index in the list of titles. They differ
 * because ids have gaps: [3, 2] is field 3 with the title at index 2, since no field has id 1.
 */
type FieldIdAndTitleIndex = [id: number, title: number];
/**
 * For fields where only equal or unequal makes sense, such as users and periods. Without an
 * editor, `editor` is undefined.
 */
const makeEqualityField = ([id, title]: FieldIdAndTitleIndex, editor?: QueryField["editor"]): QueryField => ({
  id,
  title,
  operators: "equality",
  editor,
});
/**
 * For fields with an order, such as times and scores.
 */
const makeComparisonField = ([id, title]: FieldIdAndTitleIndex, editor?: QueryField["editor"]): QueryField => ({
  id,
  title,
  operators: "comparison",
  editor,
});

/** Adds methods to the evaluation managers, from which third-party query editors get the fields. */
export function setEvaluationQueryFields(managers: CHRPEModelMgr): void {
  const [feedbackMgr, departmentMgr, employeeMgr] = [
    managers.getFeedbackMgr(),
    managers.getDepartmentEvaluationMgr(),
    managers.getEmployeeEvaluationMgr(),
  ];
  // The periods are passed as a function, so the editor can ask for them when it needs them and
  // isn't tied to the list as it is now.
  const periodChoiceEditor = choiceEditor(() => managers.getPeriodMgr().listPeriodChoices(), true);
  // Calls `GetState` on the manager itself and without arguments, so no "any" choice is requested.
  const stateEditorOf = (evaluationMgr: { GetState(): unknown[][] }) => choiceEditor(() => evaluationMgr.GetState());
  // `as const` keeps "membership" a literal type. As a plain string it wouldn't fit `operators`
  // once spread into a field.
  const departmentFieldOptions = { operators: "membership", editor: departmentChoiceEditor } as const;

  const feedbackQueryFields = defineQueryFields("hr_pe.q360.fields", [
    makeEqualityField([0, 0]),
    makeComparisonField([2, 1], dateTimeEditor),
    makeEqualityField([3, 2], periodChoiceEditor),
    makeEqualityField([4, 3], stateEditorOf(feedbackMgr)),
    makeEqualityField([5, 4], userChoiceEditor),
    makeEqualityField([6, 5], jobPositionChoiceEditor),
    makeEqualityField([7, 6], userChoiceEditor),
    makeComparisonField([8, 7], dateTimeEditor),
    makeComparisonField([9, 8]),
    { id: 10, title: 9 },
  ]);
  const departmentQueryFields = defineQueryFields("hr_pe.qdpt.fields", [
    makeEqualityField([0, 0]),
    makeComparisonField([2, 1], dateTimeEditor),
    makeEqualityField([3, 2], periodChoiceEditor),
    makeEqualityField([4, 3], stateEditorOf(departmentMgr)),
    { id: 5, title: 4, ...departmentFieldOptions },
    makeEqualityField([6, 5], userChoiceEditor),
    makeEqualityField([7, 6], userChoiceEditor),
    makeEqualityField([8, 7], userChoiceEditor),
    makeEqualityField([9, 8], userChoiceEditor),
    makeComparisonField([10, 9], dateTimeEditor),
    makeComparisonField([11, 10]),
    makeComparisonField([12, 11]),
  ]);
  // Titles don't follow the ids here: field 13 has title 2 and field 15 title 6, yet each index
  // from 0 to 13 is used once. Field 5 must remain the employee, because
  // `GetProcessByGoalManagerId` queries by that number. Both phase fields allow comparisons,
  // unlike the state fields of the other two lists.
  const employeeQueryFields = defineQueryFields("hr_pe.qemp.fields", [
    makeEqualityField([0, 0]),
    makeComparisonField([2, 1], dateTimeEditor),
    makeEqualityField([3, 3], periodChoiceEditor),
    makeComparisonField([4, 4], stateEditorOf(employeeMgr)),
    makeEqualityField([5, 5], userChoiceEditor),
    makeEqualityField([6, 7], userChoiceEditor),
    makeEqualityField([7, 8], userChoiceEditor),
    makeEqualityField([8, 9], userChoiceEditor),
    makeEqualityField([9, 10], userChoiceEditor),
    makeComparisonField([10, 11], dateTimeEditor),
    makeComparisonField([11, 12]),
    makeComparisonField([12, 13]),
    makeComparisonField([13, 2], stateEditorOf(employeeMgr)),
    { id: 15, title: 6, ...departmentFieldOptions },
  ]);
  // The functions become properties of these three instances, not of their classes. Another
  // instance of a manager wouldn't have them.
  Object.assign(feedbackMgr, makeQueryFieldGetters(feedbackQueryFields));
  Object.assign(departmentMgr, makeQueryFieldGetters(departmentQueryFields));
  Object.assign(employeeMgr, makeQueryFieldGetters(employeeQueryFields));
}
