/** The first fields of all attendance requests: the employee, the department and the precursor. */
import {
  alwaysSaved,
  bindFieldsToEmployee,
  type EmployeeOptions,
  type Field,
  type FieldType,
  type Form,
  type Picker,
  type PrecursorQuery,
  precursorPicker,
  readOnlyText,
  userField,
} from "#forms";

/** The field for the precursor. It offers rejected requests of the same type. */
export const makePrecursorField = (nWfType: number): FieldType<Picker<PrecursorQuery>> =>
  precursorPicker("hr_am.wf.Precursor:", nWfType);

export const applicantFields = {
  Employee: userField("usr.Name:", { required: true }),
  "!Dpt": alwaysSaved(
    readOnlyText("hr_am.wf.Department:", { with: "Employee", legacyNames: "~UserDptSaveRawValue", name: "_UserDpt" }),
  ),
};

interface ApplicantSection {
  readonly Employee: Field<number | null>;
  readonly "!Dpt": Field<string>;
  readonly Precursor: Picker<PrecursorQuery>;
}

/**
 * Selects the current user in a new request. When the employee changes, updates the department and the offered precursors.
 * Returns a function that waits for the employee's record, and loads it again after an error.
 */
export function addApplicantRules(
  formOfAnyType: object,
  { Employee, "!Dpt": department, Precursor }: ApplicantSection,
  { filledFields = [], fill, ...employeeOptions }: Partial<EmployeeOptions> = {},
): () => Promise<void> {
  const form = formOfAnyType as Form;
  return bindFieldsToEmployee(form, Employee, {
    defaultsToUser: true,
    requests: [Precursor],
    filledFields: [department, ...filledFields],
    /** Fills in the employee's department, and what else the request type fills in. */
    fill(employee, ...otherArguments) {
      department.value ||= form.models.GetUserMgr().GetGroupNameById(employee.stDepartment);
      return fill?.(employee, ...otherArguments);
    },
    ...employeeOptions,
  });
}
