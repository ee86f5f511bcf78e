/** End of a contract: a manager proposes to renew it or to let it end. */
import {
  date,
  defineFormModel,
  defineRequestType,
  departmentField,
  type Form,
  fieldSet,
  textArea,
  textBox,
  userTypeField,
} from "#forms";
import { contractEndField, formatMonths, linkEndDateAndMonths, makeMonthsField, showMonths } from "./contract-dates.ts";
import { autofillEmployeeSection, omitBranchFromDepartment } from "./employee-section.ts";
import { makeManagerSuggestionField, scoreFields, scoreGetters } from "./scores.ts";
import {
  makeContractEndField,
  makeEmployeeDetailFields,
  makeEmployeeDetailNaming,
  makeEmployeeField,
  makePrecursorField,
  makeUserStatusField,
  makeUserTypeField,
} from "./snapshot-fields.ts";

const employeeDetailNaming = makeEmployeeDetailNaming("UserRenewOrStop");

/**
 * The keys are the names the fields are saved under, and fillEmptyDetails also looks up the "!"
 * ones in detailReaders, so renaming a key breaks both. "!Type" is editable here, so it stays
 * visible while no employee is chosen; only read-only details are hidden then.
 */
const renewalSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: makePrecursorField({ nExportFor: 3, stWfTypes: "0x00010301/3,0x00010303/3,0x00010304/3,0x00010304/4" }),
    UID: makeEmployeeField(),
    ...makeEmployeeDetailFields(employeeDetailNaming),
    "!Type": makeUserTypeField(employeeDetailNaming, {
      name: "UserType",
      legacyNames: "UserType",
      readOnly: false,
      required: true,
    }),
    "!Status": makeUserStatusField(employeeDetailNaming),
    "!HireEndDate": makeContractEndField(employeeDetailNaming),
  }),
  Suggestion: fieldSet("hr_em.wf.Manager Suggestion", {
    Renew: makeManagerSuggestionField("hr_em.cntr.Renew:", "hr_em.cntr.lst_type"),
    Reason: textArea("hr_em.prob.Reason:"),
    ...scoreFields,
  }),
  Contract: fieldSet("hr_em.wf.Contract Info", {
    Number: textBox("hr_em.user.cntr.Number:", { required: true }),
    "Begin date": date("hr_em.user.cntr.Begin Date:"),
    Type: userTypeField({ required: true }),
    Employer: departmentField("hr_em.user.Employer:", { required: true, savedText: "Employer Path" }),
    Period: makeMonthsField("hr_em.user.cntr.Period:"),
    "End Date": contractEndField,
  }),
};

type RenewalForm = Form<typeof renewalSections>;

export class CWftRenewOrStop extends defineFormModel(renewalSections, {
  ...scoreGetters,
  GetEmployee: "GetUID",
  GetEmployeeEndDateTxt: "GetHireEndDateTxt",
  GetType: ({ Employee }) => Employee["!Type"].value ?? "",
  // A decision that hasn't been made reads as true; an explicit false is kept, because ?? replaces
  // just null and undefined.
  GetRenew: ({ Suggestion }) => Suggestion.Renew.value ?? true,
  GetContractPeriod: ({ Contract }) => formatMonths(Contract.Period),
}) {
  /**
   * Returns the same object as iSuggestion, so both names lead to one section.
   */
  get iEvaluation() {
    return this.iSuggestion;
  }
}

function autofillEmployeeAndContract(form: RenewalForm): void {
  const { Employer, Type } = form.fields.Contract;
  // Employer and Type are listed so that choosing another employee empties them too. Otherwise
  // fill would find the previous employee's values and keep them.
  autofillEmployeeSection(form, form.fields.Employee, {
    filledFields: [Employer, Type],
    // Runs after the employee's details are filled. Both checks keep a value that was saved, or
    // typed while the record was loading.
    fill(employee) {
      if (Employer.value === "") Employer.value = employee.stBranch;
      // Type is tested by its text. An employee whose type is 0 leaves that text empty, so the
      // required check still asks for a type.
      if (Type.text === "") Type.value = employee.iBasic.iRecruitment.nType;
    },
  });
}

/**
 * With a begin of 2024-01-01 and 12 months, the day offset is 0 * 30 - 1 = -1, so the end becomes
 * 2024-12-31.
 */
function linkContractDates(form: RenewalForm): void {
  const { "Begin date": begin, Period, "End Date": end } = form.fields.Contract;
  linkEndDateAndMonths(form, begin, Period, end);
}

/**
 * An editable form keeps the number as input, so the text is set just for a read-only one. With
 * neither months nor an end date it shows the text for "no end".
 */
function showContractMonths({ editable, fields: { Contract } }: RenewalForm): void {
  if (!editable) showMonths(Contract.Period, Contract["End Date"], "hr_em.contract.infinite:");
}

export const contractRenewalOrEndRequestType = defineRequestType({
  id: 66308,
  title: "hr_em.Contract WF",
  model: CWftRenewOrStop,
  rules: {
    Employee: autofillEmployeeAndContract,
    Contract: linkContractDates,
  },
  shownRules: {
    Employee: omitBranchFromDepartment,
    Contract: showContractMonths,
  },
});
