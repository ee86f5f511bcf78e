/** Fills in what is known of an employee, and follows the choice of another one. */
import { models } from "#client";
import {
  bindEmployee,
  codecs,
  type EmployeeOptions,
  employeeFactOf,
  type Field,
  type Form,
  type Person,
  type Picker,
  type PrecursorQuery,
} from "#forms";
import { CalcDptPath, type CConfig } from "#records";

/** The extensions of that person become the current ones. */
export function takeExtensions(person: Person) {
  models().mdlHRCMNMgr?.GetExtUserMgr().SetCurSelUserExtInfo(person);
  return models().mdlHREMMgr!.GetExtUserMgr().SetCurSelUserExtInfo(person);
}
const contractEndOf = (person: Person): string => takeExtensions(person).GetLastContractEndDate() ?? "";

const facts: Record<string, (person: Person) => string | number> = {
  "!JobPosition": (person) => employeeFactOf("position", person),
  "!Branch": (person) => employeeFactOf("branch", person),
  "!Dpt": (person) => employeeFactOf("department", person),
  "!Site": (person) => employeeFactOf("site", person),
  "!Manager": (person) => employeeFactOf("manager", person),
  "!Type": ({ iBasic }) => iBasic.iRecruitment.nType,
  "!UserType": ({ iBasic }) => iBasic.iRecruitment.nType,
  "!Status": ({ iBasic }) => iBasic.iRecruitment.nStatus,
  "!HireDate": ({ iBasic }) => iBasic.iRecruitment.stLastrehireday,
  "!HireEndDate": contractEndOf,
  "!EndDate": contractEndOf,
};

/** What stands there already stays: it was stored, or typed while the person's record was on its way. */
export function fillFacts(section: object, person: Person): void {
  for (const [name, field] of Object.entries(section) as [string, Field][]) {
    if (facts[name] && field.text === "") field.value = facts[name](person);
  }
}

interface EmployeeSection {
  readonly UID: Field<number | null>;
  readonly Precursor: Picker<PrecursorQuery>;
}

/** While nobody is chosen there is nothing to read. */
export function hideWithout({ on }: Pick<Form, "on">, employee: Field<number | null>, facts: readonly Field[]): void {
  const update = () => {
    for (const fact of facts) fact.hidden = !employee.value;
  };
  on([employee], update);
  update();
}

/** Another employee has other data and other earlier requests. */
export function followPerson(
  form: object,
  section: EmployeeSection,
  { also = [], fill }: Pick<EmployeeOptions, "also" | "fill"> = {},
): void {
  const open = form as Form;
  const { UID, Precursor } = section;
  const reader = open.models.GetAppMgr().GetLoginUserId();
  const own = Object.entries(section).flatMap(([name, field]) => (facts[name] ? [field as Field] : []));
  hideWithout(
    open,
    UID,
    own.filter(({ readOnly }) => readOnly),
  );
  bindEmployee(open, UID, {
    also: [...own, ...also],
    requests: [Precursor],
    query: (nTarget) => ({ nTarget, nExportFor: nTarget === reader ? 4 : 3 }),
    fill(person, ...more) {
      fillFacts(section, person);
      return fill?.(person, ...more);
    },
  });
  Precursor.query.nExportFor = 3;
}

interface Place {
  readonly "!Branch": Field<string>;
  readonly "!Dpt": Field<string>;
}

/** Other clients store a department with all that is above it; the branch stands beside it. */
export function placeBelowBranch({ fields }: { fields: { Employee: Place } }): void {
  const { "!Branch": branch, "!Dpt": department } = fields.Employee;
  department.text = CalcDptPath(branch.value, department.value);
}

/** "Renew from this": the new request follows the same earlier one. */
export function citeSamePrecursor(
  { fields }: { fields: { Employee: Pick<EmployeeSection, "Precursor"> } },
  { nModelWfeId, cfgModelForm }: { nModelWfeId: string; cfgModelForm: CConfig },
): void {
  fields.Employee.Precursor.preset(
    codecs.qword.read(cfgModelForm.ObtainSubkeyIfExist("Employee"), "Precursor"),
    nModelWfeId,
  );
}
