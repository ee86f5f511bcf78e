/** Resignation and retirement, requested by the employees themselves. */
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
import { fillEmptyDetails, linkSamePrecursor } from "./employee-section.ts";
import {
  contractEndDetail,
  type DetailNames,
  employments,
  precursor,
  snapshotFields,
  statusDetail,
  twoChoices,
} from "./snapshot-fields.ts";

const legacyName = (detail: string) => `~${detail}SaveRawValue`;
const names: DetailNames = { with: "Reason", legacy: legacyName, field: legacyName };

const commonFields = {
  Precursor: precursor({ nExportFor: 4, ...employments }),
  "!Employee": alwaysSaved(
    readOnlyText("usr.Name:", { with: "Reason", legacyNames: legacyName("UseName"), name: legacyName("UseName") }),
  ),
  ...snapshotFields(names),
  "!Status": statusDetail(names),
  "!EndDate": contractEndDetail(names),
};
const resignationSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    ...commonFields,
    Reason: textArea("hr_em.resign.Reason:", { required: true }),
  }),
};
const retirementSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    ...commonFields,
    "Early retirement": choice("bool", "hr_em.retire.Type:", {
      start: () => false,
      choices: twoChoices("hr_em.retire.lst_type", false),
    }),
    Reason: textArea("hr_em.retire.Reason:", { required: true }),
  }),
};

type Leaving = Form<typeof resignationSections>;
export class CWftResign extends formModel(resignationSections) {}
export class CWftRetire extends formModel(retirementSections, { GetEarlyRetirement: "GetEarlyretirement" }) {}

/** The current user's record by form. The user manager's current record can't be used: other forms also load users into it. */
const loadedUsers = new WeakMap<object, Person>();

async function loadUser(form: FormContext, ask: Ask): Promise<void> {
  const { editable, models } = form;
  if (!editable) return;
  const users = models.GetUserMgr();
  const user = await ask(users.GetUserById(models.GetAppMgr().GetLoginUserId()), "err.basic.user.loadcfg");
  await ask(users.GetGroupById(user.stDepartment), "err.basic.dpt.loadcfg");
  loadedUsers.set(form, user);
}

/** Fills in the current user's details. Details that are already saved don't change. */
function fillUserDetails(form: Leaving): void {
  const { fields, models } = form;
  const { Employee } = fields;
  const user = loadedUsers.get(form)!;
  Employee["!Employee"].value ||= user.stName;
  Employee["!Dpt"].value ||= models.GetUserMgr().GetGroupNameById(user.stDepartment);
  fillEmptyDetails(Employee, user);
  Employee.Precursor.query.nTarget = models.GetAppMgr().GetLoginUserId();
}

const leaving = { load: loadUser, prepareSuccessor: linkSamePrecursor };

export const resignation = defineWorkflow({
  ...leaving,
  id: 66310,
  title: "hr_em.Resign WF",
  model: CWftResign,
  rules: { Employee: fillUserDetails },
});
export const retirement = defineWorkflow({
  ...leaving,
  id: 66312,
  title: "hr_em.Retire WF",
  model: CWftRetire,
  rules: { Employee: (form) => fillUserDetails(form as unknown as Leaving) },
});
