/** Whom a request is about, and which earlier one it takes up: the head of all attendance requests. */
import {
  alwaysSaved,
  type Field,
  type Form,
  followEmployee,
  info,
  type Kind,
  type Person,
  type Picker,
  type PrecursorQuery,
  request,
  user,
} from "#forms";

/** An earlier request of the same type that was rejected. */
export const precursor = (nWfType: number): Kind<Picker<PrecursorQuery>> =>
  request("hr_am.wf.Precursor:", { nState: 4, nWfType }, { required: true, optionalColumn: true });

export const applicant = {
  Employee: user("usr.Name:", { required: true }),
  "!Dpt": alwaysSaved(
    info("hr_am.wf.Department:", { with: "Employee", older: "~UserDptSaveRawValue", name: "_UserDpt" }),
  ),
};

interface Head {
  readonly Employee: Field<number | null>;
  readonly "!Dpt": Field<string>;
  readonly Precursor: Picker<PrecursorQuery>;
}

/**
 * A new request is about its reader; another employee has another department and other earlier requests.
 * `loaded` gets the record of each one who is named.
 */
export function followApplicant(
  form: object,
  { Employee, "!Dpt": department, Precursor }: Head,
  loaded?: (person: Person) => void,
): void {
  const open = form as Form;
  followEmployee(open, Employee, {
    facts: {},
    also: [department],
    isReader: true,
    requests: [Precursor],
    fill(person, isStored) {
      department.value = open.models.GetUserMgr().GetGroupNameById(person.stDepartment);
      if (!isStored) loaded?.(person);
    },
  });
}
