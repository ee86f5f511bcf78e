/** The first section of all expense requests: applicant and paying department. */
import {
  bindFieldsToEmployee,
  costCenterField,
  departmentField,
  employeeDetailField,
  type Field,
  type Form,
  type Label,
  type Person,
  type Picker,
  type PrecursorQuery,
  precursorPicker,
  telephoneOf,
  textBox,
  userField,
} from "#forms";

/** Options of required fields that a scheme may leave out. */
export const requiredFieldOptions = { required: true, optionalColumn: true };

/** @param query a request type, to offer its rejected requests, or a query for the offered requests */
export const precursorField = (query: number | Partial<PrecursorQuery>) =>
  precursorPicker("fin_exp.wf.Precursor", query);

export const payingDepartmentField = (label: Label = "fin_exp.wf.Pay Department:") =>
  departmentField(label, requiredFieldOptions);

/** Third-party code reads the manager's name with `GetManageTxt`. The generated getter is `GetManagerTxt`. */
export const getterNameByOldName = { GetManageTxt: "GetManagerTxt" };

export const applicantFields = {
  Employee: userField("usr.Name:", { readOnly: true }),
  "!Branch": employeeDetailField("branch", "fin_exp.user.Branch:"),
  "!Department": employeeDetailField("department", "fin_exp.user.Department:"),
  "!Manager": employeeDetailField("manager", "fin_exp.user.Manager:"),
  "!Site": employeeDetailField("site", "fin_exp.user.Site:"),
  Telephone: textBox("fin_exp.wf.Telephone:", { optionalColumn: true }),
  "Cost Center": costCenterField("fin_exp.wf.Cost Center:", requiredFieldOptions),
};

/** The telephone number as a read-only field that is saved with the request. */
export const readOnlyTelephoneField = (section: string) =>
  employeeDetailField("telephone", "fin_exp.wf.Telephone:", { name: `${section}_Telephone` });

interface ApplicantSection {
  readonly Employee: Field<number | null>;
  readonly "Cost Center": Field<number | null>;
  readonly Precursor: Picker<PrecursorQuery>;
  readonly Telephone?: Field<string>;
}

/** Fills in only empty fields, to keep what the user has typed while the employee's record was loading. */
function fillIfEmpty<V>(field: Field<V> | undefined, value: V): void {
  if (field && (field.value === null || field.value === "") && value) field.value = value;
}

/**
 * Fills the section from the employee's record. A new request starts with the user, whose department pays.
 * @param payingDepartment field of the paying department, if the request type has one
 */
export function fillApplicantFields(
  anyForm: object,
  section: ApplicantSection,
  payingDepartment?: Field<string>,
  onLoaded?: (person: Person) => void,
): void {
  const form = anyForm as Form;
  if (!section.Employee.present) return;
  bindFieldsToEmployee(form, section.Employee, {
    defaultsToUser: true,
    requests: [section.Precursor],
    /** Fills in the employee's telephone number, department and cost center. */
    fill(person) {
      const employeeDepartment = form.models.GetUserMgr().findDepartment(person.stDepartment);
      fillIfEmpty(section.Telephone, telephoneOf(person));
      fillIfEmpty(payingDepartment, person.stDepartment);
      fillIfEmpty(section["Cost Center"], employeeDepartment?.nCCenter ?? null);
      onLoaded?.(person);
    },
  });
}
