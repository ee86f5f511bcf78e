/** Resignation and retirement: employees ask to leave on their own account. */
import {
  type Ask,
  alwaysSaved,
  choice,
  defineWorkflow,
  type Form,
  type FormContext,
  fieldSet,
  formModel,
  type Person,
  readOnlyText,
  textArea,
} from "#forms";
import { citeSamePrecursor, fillFacts } from "./follow-person.ts";
import {
  contractEndFact,
  eitherOf,
  employments,
  type Naming,
  precursor,
  presentData,
  statusFact,
} from "./present-data.ts";

const older = (fact: string) => `~${fact}SaveRawValue`;
const by: Naming = { with: "Reason", older, page: older };

const data = {
  Precursor: precursor({ nExportFor: 4, ...employments }),
  "!Employee": alwaysSaved(
    readOnlyText("usr.Name:", { with: "Reason", legacyNames: older("UseName"), name: older("UseName") }),
  ),
  ...presentData(by),
  "!Status": statusFact(by),
  "!EndDate": contractEndFact(by),
};
const resignation = {
  Employee: fieldSet("hr_em.wf.Employee", { ...data, Reason: textArea("hr_em.resign.Reason:", { required: true }) }),
};
const retirement = {
  Employee: fieldSet("hr_em.wf.Employee", {
    ...data,
    "Early retirement": choice("bool", "hr_em.retire.Type:", {
      start: () => false,
      choices: eitherOf("hr_em.retire.lst_type", false),
    }),
    Reason: textArea("hr_em.retire.Reason:", { required: true }),
  }),
};

type Leaving = Form<typeof resignation>;
export class CWftResign extends formModel(resignation) {}
export class CWftRetire extends formModel(retirement, { GetEarlyRetirement: "GetEarlyretirement" }) {}

/** Nobody else fills these forms in, so the reader is the employee; other forms load people meanwhile. */
const readers = new WeakMap<object, Person>();

async function loadReader(form: FormContext, ask: Ask): Promise<void> {
  const { editable, models } = form;
  if (!editable) return;
  const users = models.GetUserMgr();
  const reader = await ask(users.GetUserById(models.GetAppMgr().GetLoginUserId()), "err.basic.user.loadcfg");
  await ask(users.GetGroupById(reader.stDepartment), "err.basic.dpt.loadcfg");
  readers.set(form, reader);
}

/** What the first save has stored stays. */
function describeReader(form: Leaving): void {
  const { fields, models } = form;
  const { Employee } = fields;
  const reader = readers.get(form)!;
  Employee["!Employee"].value ||= reader.stName;
  Employee["!Dpt"].value ||= models.GetUserMgr().GetGroupNameById(reader.stDepartment);
  fillFacts(Employee, reader);
  Employee.Precursor.query.nTarget = models.GetAppMgr().GetLoginUserId();
}

const leaving = { load: loadReader, prepareSuccessor: citeSamePrecursor };

export const resign = defineWorkflow({
  ...leaving,
  id: 66310,
  title: "hr_em.Resign WF",
  model: CWftResign,
  rules: { Employee: describeReader },
});
export const retire = defineWorkflow({
  ...leaving,
  id: 66312,
  title: "hr_em.Retire WF",
  model: CWftRetire,
  rules: { Employee: (form) => describeReader(form as unknown as Leaving) },
});
