/** Place, position and contract of the employee as they are when a request is written: saved for all who read it later. */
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
/** Two answers from a list of the language pack; `first` is what its first text stands for. */
export const eitherOf = (key: string, first: boolean) => () =>
  languageChoices(key, 2).map(({ text }, index) => ({ value: (index === 0) === first, text }));

export const precursor = (query: Partial<PrecursorQuery>) => precursorRequest("hr_em.wf.Precursor:", query);
/** Approved requests with which somebody began, was confirmed, or got a contract. */
export const employments = { nState: 3, stWfTypes: "0x00010301,0x00010303,0x00010304" };

export const employee = (o?: Options<number | null>) =>
  user("usr.Name:", { savedText: ["!Employee", "~Employee_UIDSaveRawValue"], ...o });

export interface Naming {
  with: string;
  /** What older requests call a fact: "~UserFireBranchSaveRawValue". */
  older(fact: string): string;
  /** By which the page knows it. */
  page(fact: string): string;
}
export const named = (type: string): Naming => ({
  with: "UID",
  older: (fact) => `~${type}${fact}SaveRawValue`,
  page: (fact) => (fact === "EndDate" ? "_EndDate" : `_User${fact}`),
});

const place = ({ with: other, older, page }: Naming, fact: string) => ({
  with: other,
  legacyNames: older(fact),
  name: page(fact),
});
const text = (by: Naming, fact: string, label: string) => alwaysSaved(readOnlyText(label, place(by, fact)));

/** A number that people read as a word. Older requests have the word alone, or the number under another name. */
const word = (by: Naming, fact: string): Options<number | null> => ({
  with: by.with,
  name: by.page(fact),
  readOnly: true,
  savedText: ["", by.older(fact)],
});
export const typeFact = (by: Naming, o?: Options<number | null>) =>
  alwaysSaved(userType({ ...word(by, "Type"), ...o }));
export const statusFact = (by: Naming) =>
  alwaysSaved(choice("dword", "usr.Status:", { ...word(by, "Status"), choices: () => userStatuses() }));
export const dayFact = (label: string, by: Naming, fact: string, o?: Options<string>) =>
  alwaysSaved(date(label, { ...place(by, fact), readOnly: true, ...o }));

export const hireDay = (by: Naming, o?: Options<string>) =>
  dayFact("Last rehire day:", by, "HireDate", { member: "CheckInDate", ...o });

/** In the order in which all types show them. */
export const presentData = (by: Naming) => ({
  "!JobPosition": text(by, "JobPosition", "hr_em.user.Position:"),
  "!Branch": text(by, "Branch", "hr_em.user.Branch:"),
  "!Dpt": text(by, "Dpt", "hr_em.user.Department:"),
  "!Type": typeFact(by),
  "!HireDate": hireDay(by),
  "!Site": text(by, "Site", "hr_em.user.Site:"),
  "!Manager": text(by, "DptManager", "Report Manager:"),
});
export const contractEndFact = (by: Naming) => dayFact("hr_em.cntr.End Date:", by, "EndDate");
