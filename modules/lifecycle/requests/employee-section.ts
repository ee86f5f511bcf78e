/** The form section about the employee, which several request types share. */
import { models } from "#client";
import {
  bindFieldsToEmployee,
  codecs,
  type EmployeeOptions,
  employeeDetailOf,
  type Field,
  type Form,
  type Person,
  type Picker,
  type PrecursorQuery,
} from "#forms";
import { type CConfig, departmentPathInBranch } from "#records";

/** Returns a person's records. `GetCurUserExt` returns them from now on, because third-party code reads them there. */
export function selectHrRecordsOf(person: Person) {
  const hrData = models().mdlHRCMNMgr?.getUserHrDataMgr().selectExtension(person);
  const contractsAndExits = models().mdlHREMMgr!.getContractAndExitMgr().selectExtension(person);
  return { hrData, contractsAndExits };
}
const contractEndOf = (person: Person): string =>
  selectHrRecordsOf(person).contractsAndExits.GetLastContractEndDate() ?? "";

/** Functions that read the details from the employee's record, by key of the field. */
const detailReaders: Record<string, (person: Person) => string | number> = {
  "!JobPosition": (person) => employeeDetailOf("position", person),
  "!Branch": (person) => employeeDetailOf("branch", person),
  "!Dpt": (person) => employeeDetailOf("department", person),
  "!Site": (person) => employeeDetailOf("site", person),
  "!Manager": (person) => employeeDetailOf("manager", person),
  "!Type": ({ iBasic }) => iBasic.iRecruitment.nType,
  "!UserType": ({ iBasic }) => iBasic.iRecruitment.nType,
  "!Status": ({ iBasic }) => iBasic.iRecruitment.nStatus,
  "!HireDate": ({ iBasic }) => iBasic.iRecruitment.stLastrehireday,
  "!HireEndDate": contractEndOf,
  "!EndDate": contractEndOf,
};

/** Only fills empty details: the others are saved values, or the user has typed them while the record was loading. */
export function fillEmptyDetails(section: object, person: Person): void {
  for (const [name, field] of Object.entries(section) as [string, Field][]) {
    if (detailReaders[name] && field.text === "") field.value = detailReaders[name](person);
  }
}

interface EmployeeSectionFields {
  readonly UID: Field<number | null>;
  readonly Precursor: Picker<PrecursorQuery>;
}

/** Hides the employee's details while no employee is chosen. */
export function hideUntilEmployeeChosen(
  { on }: Pick<Form, "on">,
  employee: Field<number | null>,
  detailFields: readonly Field[],
): void {
  const updateVisibility = () => {
    for (const employeeDetailField of detailFields) employeeDetailField.hidden = !employee.value;
  };
  on([employee], updateVisibility);
  updateVisibility();
}

/** Fills in the details of the chosen employee, and offers that employee's earlier requests as precursor. */
export function autofillEmployeeSection(
  givenForm: object,
  section: EmployeeSectionFields,
  { filledFields = [], fill }: Pick<EmployeeOptions, "filledFields" | "fill"> = {},
): void {
  const form = givenForm as Form;
  const { UID, Precursor } = section;
  const currentUserId = form.models.getLoggedInUserMgr().GetLoginUserId();
  const detailFields = Object.entries(section).flatMap(([name, field]) =>
    detailReaders[name] ? [field as Field] : [],
  );
  hideUntilEmployeeChosen(
    form,
    UID,
    detailFields.filter(({ readOnly }) => readOnly),
  );
  bindFieldsToEmployee(form, UID, {
    filledFields: [...detailFields, ...filledFields],
    requests: [Precursor],
    query: (nTarget) => ({ nTarget, nExportFor: nTarget === currentUserId ? 4 : 3 }),
    fill(person, ...more) {
      fillEmptyDetails(section, person);
      return fill?.(person, ...more);
    },
  });
  Precursor.query.nExportFor = 3;
}

interface DepartmentFields {
  readonly "!Branch": Field<string>;
  readonly "!Dpt": Field<string>;
}

/** The saved department can be a path that begins with the branch. The branch has its own field, so it isn't shown twice. */
export function omitBranchFromDepartment({ fields }: { fields: { Employee: DepartmentFields } }): void {
  const { "!Branch": branch, "!Dpt": department } = fields.Employee;
  department.text = departmentPathInBranch(branch.value, department.value);
}

/** For "Renew from this", which copies a request: the new request is linked to the precursor of the old one. */
export function linkPrecursorOfCopiedRequest(
  { fields }: { fields: { Employee: Pick<EmployeeSectionFields, "Precursor"> } },
  { nModelWfeId, cfgModelForm }: { nModelWfeId: string; cfgModelForm: CConfig },
): void {
  fields.Employee.Precursor.preset(
    codecs.qword.read(cfgModelForm.getSubkeyOrEmpty("Employee"), "Precursor"),
    nModelWfeId,
  );
}
