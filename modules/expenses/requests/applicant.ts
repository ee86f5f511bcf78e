/** The head of all expense requests: who asks, and who pays. */
import {
  bindEmployee,
  costCenter,
  department,
  employeeDetail,
  type Field,
  type Form,
  type Label,
  type Person,
  type Picker,
  type PrecursorQuery,
  precursorRequest,
  telephoneOf,
  textBox,
  user,
} from "#forms";

/** The scheme may leave it out; who sees it answers it. */
export const needed = { required: true, optionalColumn: true };

/** An earlier request of the same type that was rejected, or others. */
export const precursor = (query: number | Partial<PrecursorQuery>) => precursorRequest("fin_exp.wf.Precursor", query);

export const payer = (label: Label = "fin_exp.wf.Pay Department:") => department(label, needed);

/** By which other code knows the manager. */
export const headNames = { GetManageTxt: "GetManagerTxt" };

/** Each type has them in its own order. */
export const applicant = {
  Employee: user("usr.Name:", { readOnly: true }),
  "!Branch": employeeDetail("branch", "fin_exp.user.Branch:"),
  "!Department": employeeDetail("department", "fin_exp.user.Department:"),
  "!Manager": employeeDetail("manager", "fin_exp.user.Manager:"),
  "!Site": employeeDetail("site", "fin_exp.user.Site:"),
  Telephone: textBox("fin_exp.wf.Telephone:", { optionalColumn: true }),
  "Cost Center": costCenter("fin_exp.wf.Cost Center:", needed),
};

/** Where the number is not asked for, but only shown and saved for those who read. */
export const shownTelephone = (section: string) =>
  employeeDetail("telephone", "fin_exp.wf.Telephone:", { name: `${section}_Telephone` });

interface Head {
  readonly Employee: Field<number | null>;
  readonly "Cost Center": Field<number | null>;
  readonly Precursor: Picker<PrecursorQuery>;
  readonly Telephone?: Field<string>;
}

/** What has been typed while the person's record was on its way stays. */
function fillEmpty<V>(field: Field<V> | undefined, value: V): void {
  if (field && (field.value === null || field.value === "") && value) field.value = value;
}

/**
 * A new request is about its reader, whose department pays unless the type asks for another one. Without a column for
 * the employee it is about nobody.
 */
export function followApplicant(
  form: object,
  head: Head,
  paying?: Field<string>,
  loaded?: (person: Person) => void,
): void {
  const open = form as Form;
  if (!head.Employee.present) return;
  bindEmployee(open, head.Employee, {
    defaultsToUser: true,
    requests: [head.Precursor],
    fill(person) {
      const group = open.models.GetUserMgr().GetGroupEntityById(person.stDepartment);
      fillEmpty(head.Telephone, telephoneOf(person));
      fillEmpty(paying, person.stDepartment);
      fillEmpty(head["Cost Center"], group?.nCCenter ?? null);
      loaded?.(person);
    },
  });
}
