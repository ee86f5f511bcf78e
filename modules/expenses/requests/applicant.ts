/** The head of all expense requests: who asks, and who pays. */
import {
  costCenter,
  department,
  employeeFact,
  type Field,
  type Form,
  followEmployee,
  type Picker,
  type PrecursorQuery,
  request,
  telephoneOf,
  textBox,
  user,
} from "#forms";

export const precursor = (nWfType: number) =>
  request("fin_exp.wf.Precursor", { nState: 4, nWfType }, { required: true, optionalColumn: true });

const paying = { required: true, optionalColumn: true };

/** Each type has them in its own order. */
export const applicant = {
  Employee: user("usr.Name:", { readOnly: true }),
  "!Branch": employeeFact("branch", "fin_exp.user.Branch:"),
  "!Department": employeeFact("department", "fin_exp.user.Department:"),
  "!Manager": employeeFact("manager", "fin_exp.user.Manager:"),
  "!Site": employeeFact("site", "fin_exp.user.Site:"),
  Telephone: textBox("fin_exp.wf.Telephone:", { optionalColumn: true }),
  "Pay Department": department("fin_exp.wf.Pay Department:", paying),
  "Cost Center": costCenter("fin_exp.wf.Cost Center:", paying),
};

type Text = Field<string>;
interface Head {
  readonly Employee: Field<number | null>;
  readonly "!Branch": Text;
  readonly "!Department": Text;
  readonly "!Manager": Text;
  readonly "!Site": Text;
  readonly Telephone?: Text;
  readonly "Cost Center": Field<number | null>;
  readonly Precursor: Picker<PrecursorQuery>;
}

/** What has been typed while the person's record was on its way stays. */
function fillEmpty<V>(field: Field<V> | undefined, value: V): void {
  if (field && (field.value === null || field.value === "") && value) field.value = value;
}

export type Person = Parameters<typeof telephoneOf>[0];

export function followApplicant(form: Form, head: Head, payer: Text, loaded?: (person: Person) => void): void {
  followEmployee(form, head.Employee, {
    facts: {
      branch: head["!Branch"],
      department: head["!Department"],
      manager: head["!Manager"],
      site: head["!Site"],
    },
    isReader: true,
    requests: [head.Precursor],
    fill(person) {
      const group = form.models.GetUserMgr().GetGroupEntityById(person.stDepartment);
      fillEmpty(head.Telephone, telephoneOf(person));
      fillEmpty(payer, person.stDepartment);
      fillEmpty(head["Cost Center"], group?.nCCenter ?? null);
      loaded?.(person);
    },
  });
}
