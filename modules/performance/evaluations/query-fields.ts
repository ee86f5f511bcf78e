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

const queryFieldGetters = (fields: QueryFields) => ({
  GetAdvQuerFieldComboData: fields.rows,
  GetAdvQueryFieldTreeData: fields.choiceTree,
});

type Field = [id: number, title: number];
const equalityField = ([id, title]: Field, editor?: QueryField["editor"]): QueryField => ({
  id,
  title,
  operators: "equality",
  editor,
});
const comparisonField = ([id, title]: Field, editor?: QueryField["editor"]): QueryField => ({
  id,
  title,
  operators: "comparison",
  editor,
});

/** Adds methods to the evaluation managers, from which third-party query editors get the fields. */
export function offerEvaluationFields(managers: CHRPEModelMgr): void {
  const [feedback, departments, employees] = [
    managers.Get360CheckMgr(),
    managers.GetDptCheckMgr(),
    managers.GetEmpCheckMgr(),
  ];
  const periods = choiceEditor(() => managers.GetPePrdMgr().GetComboInfo(), true);
  const statesOf = ({ GetState }: { GetState(): unknown[][] }) => choiceEditor(() => GetState());
  const department = { operators: "membership", editor: departmentEditor } as const;

  const feedback360 = queryFields("hr_pe.q360.fields", [
    equalityField([0, 0]),
    comparisonField([2, 1], dateTimeEditor),
    equalityField([3, 2], periods),
    equalityField([4, 3], statesOf(feedback)),
    equalityField([5, 4], userEditor),
    equalityField([6, 5], jobPositionEditor),
    equalityField([7, 6], userEditor),
    comparisonField([8, 7], dateTimeEditor),
    comparisonField([9, 8]),
    { id: 10, title: 9 },
  ]);
  const departmentFields = queryFields("hr_pe.qdpt.fields", [
    equalityField([0, 0]),
    comparisonField([2, 1], dateTimeEditor),
    equalityField([3, 2], periods),
    equalityField([4, 3], statesOf(departments)),
    { id: 5, title: 4, ...department },
    equalityField([6, 5], userEditor),
    equalityField([7, 6], userEditor),
    equalityField([8, 7], userEditor),
    equalityField([9, 8], userEditor),
    comparisonField([10, 9], dateTimeEditor),
    comparisonField([11, 10]),
    comparisonField([12, 11]),
  ]);
  const employeeFields = queryFields("hr_pe.qemp.fields", [
    equalityField([0, 0]),
    comparisonField([2, 1], dateTimeEditor),
    equalityField([3, 3], periods),
    comparisonField([4, 4], statesOf(employees)),
    equalityField([5, 5], userEditor),
    equalityField([6, 7], userEditor),
    equalityField([7, 8], userEditor),
    equalityField([8, 9], userEditor),
    equalityField([9, 10], userEditor),
    comparisonField([10, 11], dateTimeEditor),
    comparisonField([11, 12]),
    comparisonField([12, 13]),
    comparisonField([13, 2], statesOf(employees)),
    { id: 15, title: 6, ...department },
  ]);
  Object.assign(feedback, queryFieldGetters(feedback360));
  Object.assign(departments, queryFieldGetters(departmentFields));
  Object.assign(employees, queryFieldGetters(employeeFields));
}
