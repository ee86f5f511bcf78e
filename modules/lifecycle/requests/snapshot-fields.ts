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

export const userStatuses = (count = 9) => languageChoices("list.basic.user.status", count);
/**
 * Choices true and false, with two texts of the language pack.
 * @param first the value that the first text stands for
 */
export const twoChoices = (key: string, first: boolean) => () =>
  languageChoices(key, 2).map(({ text }, index) => ({ value: (index === 0) === first, text }));

export const precursor = (query: Partial<PrecursorQuery>) => precursorRequest("hr_em.wf.Precursor:", query);
/** Query for approved check-ins, probations and contracts. */
export const employments = { nState: 3, stWfTypes: "0x00010301,0x00010303,0x00010304" };

export const employee = (o?: Options<number | null>) =>
  user("usr.Name:", { savedText: ["!Employee", "~Employee_UIDSaveRawValue"], ...o });

/** Names of the employee's details. They differ between the request types. */
export interface DetailNames {
  /** The form only has the details if this value exists in their section. */
  with: string;
  /** Name in requests of earlier versions, such as "~UserFireBranchSaveRawValue". */
  legacy(detail: string): string;
  /** Name of the field for third-party code. */
  field(detail: string): string;
}
export const detailNames = (type: string): DetailNames => ({
  with: "UID",
  legacy: (detail) => `~${type}${detail}SaveRawValue`,
  field: (detail) => (detail === "EndDate" ? "_EndDate" : `_User${detail}`),
});

const textOptions = (names: DetailNames, detail: string) => ({
  with: names.with,
  legacyNames: names.legacy(detail),
  name: names.field(detail),
});
const text = (names: DetailNames, detail: string, label: string) =>
  alwaysSaved(readOnlyText(label, textOptions(names, detail)));

/** Options of a detail that is saved as a number and shown as a text. Earlier versions may have saved only the text. */
const numberOptions = (names: DetailNames, detail: string): Options<number | null> => ({
  with: names.with,
  name: names.field(detail),
  readOnly: true,
  savedText: ["", names.legacy(detail)],
});
export const typeDetail = (names: DetailNames, o?: Options<number | null>) =>
  alwaysSaved(userType({ ...numberOptions(names, "Type"), ...o }));
export const statusDetail = (names: DetailNames) =>
  alwaysSaved(choice("dword", "usr.Status:", { ...numberOptions(names, "Status"), choices: () => userStatuses() }));
export const dayDetail = (label: string, names: DetailNames, detail: string, o?: Options<string>) =>
  alwaysSaved(date(label, { ...textOptions(names, detail), readOnly: true, ...o }));

export const hireDay = (names: DetailNames, o?: Options<string>) =>
  dayDetail("Last rehire day:", names, "HireDate", { member: "CheckInDate", ...o });

/** The details that all request types have, in the order in which they are shown. */
export const snapshotFields = (names: DetailNames) => ({
  "!JobPosition": text(names, "JobPosition", "hr_em.user.Position:"),
  "!Branch": text(names, "Branch", "hr_em.user.Branch:"),
  "!Dpt": text(names, "Dpt", "hr_em.user.Department:"),
  "!Type": typeDetail(names),
  "!HireDate": hireDay(names),
  "!Site": text(names, "Site", "hr_em.user.Site:"),
  "!Manager": text(names, "DptManager", "Report Manager:"),
});
export const contractEndDetail = (names: DetailNames) => dayDetail("hr_em.cntr.End Date:", names, "EndDate");
