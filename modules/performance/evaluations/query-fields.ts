/** Fields of the advanced queries for evaluations. */
import {
  choiceEditor,
  dateTimeEditor,
  departmentEditor,
  jobPositionEditor,
  type QueryField,
  type QueryFields,
  queryFields,
  userEditor,
} from "#forms";
import type { CHRPEModelMgr } from "../model-mgr.ts";

const makeQueryFieldGetters = (fields: QueryFields) => ({
  GetAdvQuerFieldComboData: fields.rows,
  GetAdvQueryFieldTreeData: fields.choiceTree,
});

type FieldIdAndTitleIndex = [id: number, title: number];
const makeEqualityField = ([id, title]: FieldIdAndTitleIndex, editor?: QueryField["editor"]): QueryField => ({
  id,
  title,
  operators: "equality",
  editor,
});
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
  const periodEditor = choiceEditor(() => managers.getPeriodMgr().listPeriodChoices(), true);
  const stateEditorOf = (evaluationMgr: { listEvaluationStates(): unknown[][] }) =>
    choiceEditor(() => evaluationMgr.listEvaluationStates());
  const departmentFieldOptions = { operators: "membership", editor: departmentEditor } as const;

  const feedbackQueryFields = queryFields("hr_pe.q360.fields", [
    makeEqualityField([0, 0]),
    makeComparisonField([2, 1], dateTimeEditor),
    makeEqualityField([3, 2], periodEditor),
    makeEqualityField([4, 3], stateEditorOf(feedbackMgr)),
    makeEqualityField([5, 4], userEditor),
    makeEqualityField([6, 5], jobPositionEditor),
    makeEqualityField([7, 6], userEditor),
    makeComparisonField([8, 7], dateTimeEditor),
    makeComparisonField([9, 8]),
    { id: 10, title: 9 },
  ]);
  const departmentQueryFields = queryFields("hr_pe.qdpt.fields", [
    makeEqualityField([0, 0]),
    makeComparisonField([2, 1], dateTimeEditor),
    makeEqualityField([3, 2], periodEditor),
    makeEqualityField([4, 3], stateEditorOf(departmentMgr)),
    { id: 5, title: 4, ...departmentFieldOptions },
    makeEqualityField([6, 5], userEditor),
    makeEqualityField([7, 6], userEditor),
    makeEqualityField([8, 7], userEditor),
    makeEqualityField([9, 8], userEditor),
    makeComparisonField([10, 9], dateTimeEditor),
    makeComparisonField([11, 10]),
    makeComparisonField([12, 11]),
  ]);
  const employeeQueryFields = queryFields("hr_pe.qemp.fields", [
    makeEqualityField([0, 0]),
    makeComparisonField([2, 1], dateTimeEditor),
    makeEqualityField([3, 3], periodEditor),
    makeComparisonField([4, 4], stateEditorOf(employeeMgr)),
    makeEqualityField([5, 5], userEditor),
    makeEqualityField([6, 7], userEditor),
    makeEqualityField([7, 8], userEditor),
    makeEqualityField([8, 9], userEditor),
    makeEqualityField([9, 10], userEditor),
    makeComparisonField([10, 11], dateTimeEditor),
    makeComparisonField([11, 12]),
    makeComparisonField([12, 13]),
    makeComparisonField([13, 2], stateEditorOf(employeeMgr)),
    { id: 15, title: 6, ...departmentFieldOptions },
  ]);
  Object.assign(feedbackMgr, makeQueryFieldGetters(feedbackQueryFields));
  Object.assign(departmentMgr, makeQueryFieldGetters(departmentQueryFields));
  Object.assign(employeeMgr, makeQueryFieldGetters(employeeQueryFields));
}
