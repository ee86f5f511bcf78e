/** Copy of the employee's data at the time of the request: department, position, contract. It is saved with the request. */
import {
  alwaysSaved,
  choice,
  date,
  type FieldOptions,
  makeChoicesFromTexts,
  type PrecursorQuery,
  precursorPicker,
  readOnlyText,
  userField,
  userTypeField,
} from "#forms";

export const makeEmployeeStatusChoices = (count = 9) => makeChoicesFromTexts("list.basic.user.status", count);
/**
 * Choices true and false, with two texts of the language pack.
 * @param firstValue the value that the first text stands for
 */
export const makeBooleanChoices = (key: string, firstValue: boolean) => () =>
  makeChoicesFromTexts(key, 2).map(({ text }, index) => ({ value: (index === 0) === firstValue, text }));

export const makePrecursorField = (query: Partial<PrecursorQuery>) => precursorPicker("hr_em.wf.Precursor:", query);
/** Query for approved check-ins, probations and contracts. */
export const employmentRequestsQuery = { nState: 3, stWfTypes: "0x00010301,0x00010303,0x00010304" };

export const makeEmployeeField = (options?: FieldOptions<number | null>) =>
  userField("usr.Name:", { savedText: ["!Employee", "~Employee_UIDSaveRawValue"], ...options });

/** How the fields with the employee's details are named. This differs between the request types. */
export interface EmployeeDetailFieldNaming {
  /** The form only has the details if this value exists in their section. */
  with: string;
  /** Name in requests of earlier versions, such as "~UserFireBranchSaveRawValue". */
  legacyNameOf(detail: string): string;
  /** Name of the field for third-party code. */
  fieldNameOf(detail: string): string;
}
export const makeEmployeeDetailNaming = (type: string): EmployeeDetailFieldNaming => ({
  with: "UID",
  legacyNameOf: (detail) => `~${type}${detail}SaveRawValue`,
  fieldNameOf: (detail) => (detail === "EndDate" ? "_EndDate" : `_User${detail}`),
});

const makeTextFieldOptions = (naming: EmployeeDetailFieldNaming, detail: string) => ({
  with: naming.with,
  legacyNames: naming.legacyNameOf(detail),
  name: naming.fieldNameOf(detail),
});
const makeDetailTextField = (naming: EmployeeDetailFieldNaming, detail: string, label: string) =>
  alwaysSaved(readOnlyText(label, makeTextFieldOptions(naming, detail)));

/** Options of a detail that is saved as a number and shown as a text. Earlier versions may have saved only the text. */
const makeNumberFieldOptions = (naming: EmployeeDetailFieldNaming, detail: string): FieldOptions<number | null> => ({
  with: naming.with,
  name: naming.fieldNameOf(detail),
  readOnly: true,
  savedText: ["", naming.legacyNameOf(detail)],
});
export const makeUserTypeField = (naming: EmployeeDetailFieldNaming, options?: FieldOptions<number | null>) =>
  alwaysSaved(userTypeField({ ...makeNumberFieldOptions(naming, "Type"), ...options }));
export const makeUserStatusField = (naming: EmployeeDetailFieldNaming) =>
  alwaysSaved(
    choice("dword", "usr.Status:", {
      ...makeNumberFieldOptions(naming, "Status"),
      choices: () => makeEmployeeStatusChoices(),
    }),
  );
export const makeDayField = (
  label: string,
  naming: EmployeeDetailFieldNaming,
  detail: string,
  options?: FieldOptions<string>,
) => alwaysSaved(date(label, { ...makeTextFieldOptions(naming, detail), readOnly: true, ...options }));

export const makeHireDayField = (naming: EmployeeDetailFieldNaming, options?: FieldOptions<string>) =>
  makeDayField("Last rehire day:", naming, "HireDate", { member: "CheckInDate", ...options });

/** The details that all request types have, in the order in which they are shown. */
export const makeEmployeeDetailFields = (naming: EmployeeDetailFieldNaming) => ({
  "!JobPosition": makeDetailTextField(naming, "JobPosition", "hr_em.user.Position:"),
  "!Branch": makeDetailTextField(naming, "Branch", "hr_em.user.Branch:"),
  "!Dpt": makeDetailTextField(naming, "Dpt", "hr_em.user.Department:"),
  "!Type": makeUserTypeField(naming),
  "!HireDate": makeHireDayField(naming),
  "!Site": makeDetailTextField(naming, "Site", "hr_em.user.Site:"),
  "!Manager": makeDetailTextField(naming, "DptManager", "Report Manager:"),
});
export const makeContractEndField = (naming: EmployeeDetailFieldNaming) =>
  makeDayField("hr_em.cntr.End Date:", naming, "EndDate");
