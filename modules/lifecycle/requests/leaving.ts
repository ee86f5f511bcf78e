/** Resignation and retirement, requested by the employees themselves. */
import {
  type AwaitResponse,
  alwaysSaved,
  choice,
  defineFormModel,
  defineRequestType,
  type Form,
  type FormContext,
  fieldSet,
  type Person,
  readOnlyText,
  textArea,
} from "#forms";
import { fillEmptyDetails, linkPrecursorOfCopiedRequest } from "./employee-section.ts";
import {
  type EmployeeDetailFieldNaming,
  employmentRequestsQuery,
  makeBooleanChoices,
  makeContractEndField,
  makeEmployeeDetailFields,
  makePrecursorField,
  makeUserStatusField,
} from "./snapshot-fields.ts";

/**
 * For example, "Dpt" gives "~DptSaveRawValue".
 */
const legacyNameOf = (detail: string) => `~${detail}SaveRawValue`;
/**
 * The same function serves for the legacy name and the field name, so both refer to one entry.
 */
const employeeDetailNaming: EmployeeDetailFieldNaming = { with: "Reason", legacyNameOf, fieldNameOf: legacyNameOf };

/**
 * Both request types use these fields. The query starts with nExportFor 4, the value that
 * autofillEmployeeSection uses when the chosen employee is the current user, because here the
 * employee is the current user. "!Employee" has no entry in detailReaders, so fillUserDetails sets
 * it separately.
 */
const resignationAndRetirementFields = {
  Precursor: makePrecursorField({ nExportFor: 4, ...employmentRequestsQuery }),
  "!Employee": alwaysSaved(
    readOnlyText("usr.Name:", { with: "Reason", legacyNames: legacyNameOf("UseName"), name: legacyNameOf("UseName") }),
  ),
  ...makeEmployeeDetailFields(employeeDetailNaming),
  "!Status": makeUserStatusField(employeeDetailNaming),
  "!EndDate": makeContractEndField(employeeDetailNaming),
};
const resignationSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    ...resignationAndRetirementFields,
    Reason: textArea("hr_em.resign.Reason:", { required: true }),
  }),
};
const retirementSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    ...resignationAndRetirementFields,
    "Early retirement": choice("bool", "hr_em.retire.Type:", {
      // A new request starts with false instead of no choice.
      start: () => false,
      choices: makeBooleanChoices("hr_em.retire.lst_type", false),
    }),
    Reason: textArea("hr_em.retire.Reason:", { required: true }),
  }),
};

/**
 * Retirement has all of these fields and one more, so code written for this type can serve both
 * forms as long as it leaves "Early retirement" alone.
 */
type ResignationOrRetirementForm = Form<typeof resignationSections>;
export class CWftResign extends defineFormModel(resignationSections) {}
/**
 * The generated getter keeps the small "r" of the key "Early retirement"; this adds the spelling
 * with a capital.
 */
export class CWftRetire extends defineFormModel(retirementSections, { GetEarlyRetirement: "GetEarlyretirement" }) {}

/** The current user's record by form. The user manager's current record can't be used: other forms also load users into it. */
const userByForm = new WeakMap<object, Person>();

async function loadCurrentUser(form: FormContext, ask: AwaitResponse): Promise<void> {
  const { editable, models } = form;
  // A read-only form shows just what was saved and needs no user, so no record is stored for it.
  if (!editable) return;
  const userMgr = models.GetUserMgr();
  const user = await ask(userMgr.loadUser(models.getLoggedInUserMgr().GetLoginUserId()), "err.basic.user.loadcfg");
  // The department's id comes from the user's record, so the calls can't run in parallel. Its name
  // is needed when fillUserDetails calls GetGroupNameById.
  await ask(userMgr.loadDepartment(user.stDepartment), "err.basic.dpt.loadcfg");
  userByForm.set(form, user);
}

/** Fills in the current user's details. Details that are already saved don't change. */
function fillUserDetails(form: ResignationOrRetirementForm): void {
  const { fields, models } = form;
  const { Employee } = fields;
  // Relies on loadCurrentUser having finished for this same form object, which has to be editable.
  const user = userByForm.get(form)!;
  Employee["!Employee"].value ||= user.stName;
  // Has to come before fillEmptyDetails, which skips a department that already has a text. This
  // name includes the branch, as in 恒远精密\销售部, while the general reader would fill in its own form
  // of the department.
  Employee["!Dpt"].value ||= models.GetUserMgr().GetGroupNameById(user.stDepartment);
  fillEmptyDetails(Employee, user);
  // The precursor picker offers the current user's own requests.
  Employee.Precursor.query.nTarget = models.getLoggedInUserMgr().GetLoginUserId();
}

/**
 * load stores the user's record that the Employee rule of both types reads, so a type that uses
 * fillUserDetails also needs this load.
 */
const commonWorkflowOptions = { load: loadCurrentUser, prepareSuccessor: linkPrecursorOfCopiedRequest };

export const resignationRequestType = defineRequestType({
  ...commonWorkflowOptions,
  id: 66310,
  title: "hr_em.Resign WF",
  model: CWftResign,
  rules: { Employee: fillUserDetails },
});
export const retirementRequestType = defineRequestType({
  ...commonWorkflowOptions,
  id: 66312,
  title: "hr_em.Retire WF",
  model: CWftRetire,
  rules: { Employee: fillUserDetails },
});
