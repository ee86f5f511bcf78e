/** Whom a request is about, and which earlier one it takes up: the head of all attendance requests. */
import {
  alwaysSaved,
  bindEmployee,
  type EmployeeOptions,
  type Field,
  type FieldType,
  type Form,
  type Picker,
  type PrecursorQuery,
  precursorRequest,
  readOnlyText,
  user,
} from "#forms";

/** An earlier request of the same type that was rejected. */
export const precursor = (nWfType: number): FieldType<Picker<PrecursorQuery>> =>
  precursorRequest("hr_am.wf.Precursor:", nWfType);

export const applicant = {
  Employee: user("usr.Name:", { required: true }),
  "!Dpt": alwaysSaved(
    readOnlyText("hr_am.wf.Department:", { with: "Employee", legacyNames: "~UserDptSaveRawValue", name: "_UserDpt" }),
  ),
};

interface Head {
  readonly Employee: Field<number | null>;
  readonly "!Dpt": Field<string>;
  readonly Precursor: Picker<PrecursorQuery>;
}

/**
 * A new request is about its reader; another employee has another department and other earlier requests. The result waits
 * for the employee's record, and asks again for one that could not be loaded.
 */
export function bindApplicant(
  form: object,
  { Employee, "!Dpt": department, Precursor }: Head,
  { filledFields: also = [], fill, ...o }: Partial<EmployeeOptions> = {},
): () => Promise<void> {
  const open = form as Form;
  return bindEmployee(open, Employee, {
    defaultsToUser: true,
    requests: [Precursor],
    filledFields: [department, ...also],
    fill(person, ...more) {
      department.value ||= open.models.GetUserMgr().GetGroupNameById(person.stDepartment);
      return fill?.(person, ...more);
    },
    ...o,
  });
}
