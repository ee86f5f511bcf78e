/** Functions that several attendance requests on the practice server use. */
import { CConfig } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import type { Request } from "../../../server/requests.ts";
import { extInfoOf } from "../../../server/schemes.ts";
import type { AttendanceDays } from "./days.ts";
import type { MinuteSpan } from "./working-time.ts";

/** Returns the employee whom the request is about. Refuses a request without an employee. */
export const employeeOf = (company: Company, section: CConfig): Person =>
  company.person(section.ReadDWord("", "Employee"));

export const employeeIdIn = (section: string) => (form: CConfig) => form.ReadDWord(section, "Employee");

/** Returns the time on the given day, in minutes since 1970. `day` and `time` are the names of the values. */
export const timeIn = (section: CConfig, day: string, time: string): number =>
  Number(section.ReadQWord("", day)) / 60_000_000 + section.ReadDWord("", time);

export const spanOf = (section: CConfig): MinuteSpan => [
  timeIn(section, "Begin Day", "Begin Offset"),
  timeIn(section, "End Day", "End Offset"),
];

export function addRequestToDays(days: AttendanceDays, person: Person, request: Request, span: MinuteSpan): void {
  days.addRequest(person, { id: request.id, type: request.scheme.type, info: extInfoOf(request), span });
}

const pathOf = (type: number): string => `#user.hr.vacation.\\${type}`;

/** Undefined if the person has no balance of this leave type. */
export function remainingMinutes({ ext }: Person, type: number): number | undefined {
  const path = pathOf(type);
  return ext.IsSubkeyExist(path) ? CConfig.DWordToSigned(ext.ReadDWord(path, "_Remaining Minutes")) : undefined;
}

/** How often this leave type may still be taken; -1 means unlimited. */
export const remainingTimes = ({ ext }: Person, type: number): number =>
  CConfig.DWordToSigned(ext.ReadDWord(pathOf(type), "_Remaining Times"));

export function addToBalance(person: Person, type: number, amounts: Record<string, number>): void {
  if (remainingMinutes(person, type) === undefined) return;
  const balance = person.ext.ObtainSubkey(pathOf(type));
  for (const [name, amount] of Object.entries(amounts)) {
    balance.WriteDWord("", name, CConfig.DWordToSigned(balance.ReadDWord("", name)) + amount);
  }
}
