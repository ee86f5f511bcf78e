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
  user,
  userType,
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
  user("usr.Name:", { savedText: ["!Employee", "~Employee_UIDSaveRawValue"], ...options });

/** Names of the employee's details. They differ between the request types. */
export interface EmployeeDetailNaming {
  /** The form only has the details if this value exists in their section. */
  with: string;
  /** Name in requests of earlier versions, such as "~UserFireBranchSaveRawValue". */
  legacyNameOf(detail: string): string;
  /** Name of the field for third-party code. */
  fieldNameOf(detail: string): string;
}
export const makeEmployeeDetailNaming = (type: string): EmployeeDetailNaming => ({
  with: "UID",
  legacyNameOf: (detail) => `~${type}${detail}SaveRawValue`,
  fieldNameOf: (detail) => (detail === "EndDate" ? "_EndDate" : `_User${detail}`),
});

const makeTextFieldOptions = (names: EmployeeDetailNaming, detail: string) => ({
  with: names.with,
  legacyNames: names.legacyNameOf(detail),
  name: names.fieldNameOf(detail),
});
const makeDetailTextField = (names: EmployeeDetailNaming, detail: string, label: string) =>
  alwaysSaved(readOnlyText(label, makeTextFieldOptions(names, detail)));

/** Options of a detail that is saved as a number and shown as a text. Earlier versions may have saved only the text. */
const makeNumberFieldOptions = (names: EmployeeDetailNaming, detail: string): FieldOptions<number | null> => ({
  with: names.with,
  name: names.fieldNameOf(detail),
  readOnly: true,
  savedText: ["", names.legacyNameOf(detail)],
});
export const makeUserTypeField = (names: EmployeeDetailNaming, options?: FieldOptions<number | null>) =>
  alwaysSaved(userType({ ...makeNumberFieldOptions(names, "Type"), ...options }));
export const makeUserStatusField = (names: EmployeeDetailNaming) =>
  alwaysSaved(
    choice("dword", "usr.Status:", {
      ...makeNumberFieldOptions(names, "Status"),
      choices: () => makeEmployeeStatusChoices(),
    }),
  );
export const makeDayField = (
  label: string,
  names: EmployeeDetailNaming,
  detail: string,
  options?: FieldOptions<string>,
) => alwaysSaved(date(label, { ...makeTextFieldOptions(names, detail), readOnly: true, ...options }));

export const makeHireDayField = (names: EmployeeDetailNaming, options?: FieldOptions<string>) =>
  makeDayField("Last rehire day:", names, "HireDate", { member: "CheckInDate", ...options });

/** The details that all request types have, in the order in which they are shown. */
export const makeEmployeeDetailFields = (names: EmployeeDetailNaming) => ({
  "!JobPosition": makeDetailTextField(names, "JobPosition", "hr_em.user.Position:"),
  "!Branch": makeDetailTextField(names, "Branch", "hr_em.user.Branch:"),
  "!Dpt": makeDetailTextField(names, "Dpt", "hr_em.user.Department:"),
  "!Type": makeUserTypeField(names),
  "!HireDate": makeHireDayField(names),
  "!Site": makeDetailTextField(names, "Site", "hr_em.user.Site:"),
  "!Manager": makeDetailTextField(names, "DptManager", "Report Manager:"),
});
export const makeContractEndField = (names: EmployeeDetailNaming) =>
  makeDayField("hr_em.cntr.End Date:", names, "EndDate");
