/** What evaluations can be searched by. */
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

const named = (fields: QueryFields) => ({
  GetAdvQuerFieldComboData: fields.rows,
  GetAdvQueryFieldTreeData: fields.choiceTree,
});

type Field = [id: number, title: number];
const oneOf = ([id, title]: Field, editor?: QueryField["editor"]): QueryField => ({
  id,
  title,
  operators: "equality",
  editor,
});
const measured = ([id, title]: Field, editor?: QueryField["editor"]): QueryField => ({
  id,
  title,
  operators: "comparison",
  editor,
});

export function offerEvaluationFields(managers: CHRPEModelMgr): void {
  const [around, departments, employees] = [
    managers.Get360CheckMgr(),
    managers.GetDptCheckMgr(),
    managers.GetEmpCheckMgr(),
  ];
  const periods = choiceEditor(() => managers.GetPePrdMgr().GetComboInfo(), true);
  const statesOf = ({ GetState }: { GetState(): unknown[][] }) => choiceEditor(() => GetState());
  const department = { operators: "membership", editor: departmentEditor } as const;

  const around360 = queryFields("hr_pe.q360.fields", [
    oneOf([0, 0]),
    measured([2, 1], dateTimeEditor),
    oneOf([3, 2], periods),
    oneOf([4, 3], statesOf(around)),
    oneOf([5, 4], userEditor),
    oneOf([6, 5], jobPositionEditor),
    oneOf([7, 6], userEditor),
    measured([8, 7], dateTimeEditor),
    measured([9, 8]),
    { id: 10, title: 9 },
  ]);
  const ofDepartments = queryFields("hr_pe.qdpt.fields", [
    oneOf([0, 0]),
    measured([2, 1], dateTimeEditor),
    oneOf([3, 2], periods),
    oneOf([4, 3], statesOf(departments)),
    { id: 5, title: 4, ...department },
    oneOf([6, 5], userEditor),
    oneOf([7, 6], userEditor),
    oneOf([8, 7], userEditor),
    oneOf([9, 8], userEditor),
    measured([10, 9], dateTimeEditor),
    measured([11, 10]),
    measured([12, 11]),
  ]);
  const ofEmployees = queryFields("hr_pe.qemp.fields", [
    oneOf([0, 0]),
    measured([2, 1], dateTimeEditor),
    oneOf([3, 3], periods),
    measured([4, 4], statesOf(employees)),
    oneOf([5, 5], userEditor),
    oneOf([6, 7], userEditor),
    oneOf([7, 8], userEditor),
    oneOf([8, 9], userEditor),
    oneOf([9, 10], userEditor),
    measured([10, 11], dateTimeEditor),
    measured([11, 12]),
    measured([12, 13]),
    measured([13, 2], statesOf(employees)),
    { id: 15, title: 6, ...department },
  ]);
  Object.assign(around, named(around360));
  Object.assign(departments, named(ofDepartments));
  Object.assign(employees, named(ofEmployees));
}
