/** Copy of the employee's data at the time of the request: department, position, contract. It is saved with the request. */
import {
  alwaysSaved,
  choice,
  date,
  languageChoices,
  type Options,
  type PrecursorQuery,
  precursorRequest,
  readOnlyText,
  user,
  userType,
} from "#forms";

export const makeStatusChoices = (count = 9) => languageChoices("list.basic.user.status", count);
/**
 * Choices true and false, with two texts of the language pack.
 * @param firstValue the value that the first text stands for
 */
export const makeBooleanChoices = (key: string, firstValue: boolean) => () =>
  languageChoices(key, 2).map(({ text }, index) => ({ value: (index === 0) === firstValue, text }));

export const makePrecursorField = (query: Partial<PrecursorQuery>) => precursorRequest("hr_em.wf.Precursor:", query);
/** Query for approved check-ins, probations and contracts. */
export const employmentQuery = { nState: 3, stWfTypes: "0x00010301,0x00010303,0x00010304" };

export const makeEmployeeField = (options?: Options<number | null>) =>
  user("usr.Name:", { savedText: ["!Employee", "~Employee_UIDSaveRawValue"], ...options });

/** Names of the employee's details. They differ between the request types. */
export interface DetailNames {
  /** The form only has the details if this value exists in their section. */
  with: string;
  /** Name in requests of earlier versions, such as "~UserFireBranchSaveRawValue". */
  legacyNameOf(detail: string): string;
  /** Name of the field for third-party code. */
  fieldNameOf(detail: string): string;
}
export const makeDetailNames = (type: string): DetailNames => ({
  with: "UID",
  legacyNameOf: (detail) => `~${type}${detail}SaveRawValue`,
  fieldNameOf: (detail) => (detail === "EndDate" ? "_EndDate" : `_User${detail}`),
});

const makeTextOptions = (names: DetailNames, detail: string) => ({
  with: names.with,
  legacyNames: names.legacyNameOf(detail),
  name: names.fieldNameOf(detail),
});
const makeTextDetail = (names: DetailNames, detail: string, label: string) =>
  alwaysSaved(readOnlyText(label, makeTextOptions(names, detail)));

/** Options of a detail that is saved as a number and shown as a text. Earlier versions may have saved only the text. */
const makeNumberOptions = (names: DetailNames, detail: string): Options<number | null> => ({
  with: names.with,
  name: names.fieldNameOf(detail),
  readOnly: true,
  savedText: ["", names.legacyNameOf(detail)],
});
export const makeTypeDetail = (names: DetailNames, options?: Options<number | null>) =>
  alwaysSaved(userType({ ...makeNumberOptions(names, "Type"), ...options }));
export const makeStatusDetail = (names: DetailNames) =>
  alwaysSaved(
    choice("dword", "usr.Status:", { ...makeNumberOptions(names, "Status"), choices: () => makeStatusChoices() }),
  );
export const makeDayDetail = (label: string, names: DetailNames, detail: string, options?: Options<string>) =>
  alwaysSaved(date(label, { ...makeTextOptions(names, detail), readOnly: true, ...options }));

export const makeHireDayDetail = (names: DetailNames, options?: Options<string>) =>
  makeDayDetail("Last rehire day:", names, "HireDate", { member: "CheckInDate", ...options });

/** The details that all request types have, in the order in which they are shown. */
export const makeSnapshotFields = (names: DetailNames) => ({
  "!JobPosition": makeTextDetail(names, "JobPosition", "hr_em.user.Position:"),
  "!Branch": makeTextDetail(names, "Branch", "hr_em.user.Branch:"),
  "!Dpt": makeTextDetail(names, "Dpt", "hr_em.user.Department:"),
  "!Type": makeTypeDetail(names),
  "!HireDate": makeHireDayDetail(names),
  "!Site": makeTextDetail(names, "Site", "hr_em.user.Site:"),
  "!Manager": makeTextDetail(names, "DptManager", "Report Manager:"),
});
export const makeContractEndDetail = (names: DetailNames) => makeDayDetail("hr_em.cntr.End Date:", names, "EndDate");
