/** Functions that several attendance requests on the practice server use. */
import { CConfig } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import type { StoredRequest } from "../../../server/requests.ts";
import { summaryOf } from "../../../server/schemes.ts";
import type { AttendanceDays } from "./days.ts";
import type { MinuteSpan } from "./working-time.ts";

/** Returns the employee whom the request is about. Refuses a request without an employee. */
export const employeeOf = (company: Company, section: CConfig): Person =>
  company.findPerson(section.ReadDWord("", "Employee"));

export const makeEmployeeIdReader = (section: string) => (form: CConfig) => form.ReadDWord(section, "Employee");

/** Returns the time on the given day, in minutes since 1970. `day` and `time` are the names of the values. */
export const readTimeInMinutes = (section: CConfig, dayKey: string, timeKey: string): number =>
  Number(section.ReadQWord("", dayKey)) / 60_000_000 + section.ReadDWord("", timeKey);

export const readSpanInMinutes = (section: CConfig): MinuteSpan => [
  readTimeInMinutes(section, "Begin Day", "Begin Offset"),
  readTimeInMinutes(section, "End Day", "End Offset"),
];

export function addRequestToDays(days: AttendanceDays, person: Person, request: StoredRequest, span: MinuteSpan): void {
  days.addRequest(person, { id: request.id, type: request.scheme.type, info: summaryOf(request), span });
}

const balancePathOf = (type: number): string => `#user.hr.vacation.\\${type}`;

/** Undefined if the person has no balance of this leave type. */
export function remainingMinutesOf({ sections }: Person, type: number): number | undefined {
  const balancePath = balancePathOf(type);
  return sections.IsSubkeyExist(balancePath)
    ? CConfig.DWordToSigned(sections.ReadDWord(balancePath, "_Remaining Minutes"))
    : undefined;
}

/** How often this leave type may still be taken; -1 means unlimited. */
export const remainingVacationUsesOf = ({ sections }: Person, type: number): number =>
  CConfig.DWordToSigned(sections.ReadDWord(balancePathOf(type), "_Remaining Times"));

export function addToBalance(person: Person, type: number, amounts: Record<string, number>): void {
  if (remainingMinutesOf(person, type) === undefined) return;
  const balanceTree = person.sections.ObtainSubkey(balancePathOf(type));
  for (const [name, amount] of Object.entries(amounts)) {
    balanceTree.WriteDWord("", name, CConfig.DWordToSigned(balanceTree.ReadDWord("", name)) + amount);
  }
}
