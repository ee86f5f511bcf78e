/** What all attendance requests of the practice company have in common. */
import { CConfig } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import type { Request } from "../../../server/requests.ts";
import { extInfoOf } from "../../../server/schemes.ts";
import type { DayBook } from "./days.ts";
import type { Span } from "./time.ts";

/** Whom the request is about; without anybody there is none. */
export const employeeOf = (company: Company, section: CConfig): Person =>
  company.person(section.ReadDWord("", "Employee"));

export const targetIn = (section: string) => (form: CConfig) => form.ReadDWord(section, "Employee");

/** Minutes since 1970. */
export const timeIn = (section: CConfig, day: string, time: string): number =>
  Number(section.ReadQWord("", day)) / 60_000_000 + section.ReadDWord("", time);

/** Between two days, each with its time. */
export const spanOf = (section: CConfig): Span => [
  timeIn(section, "Begin Day", "Begin Offset"),
  timeIn(section, "End Day", "End Offset"),
];

export function markDays(days: DayBook, person: Person, request: Request, span: Span): void {
  days.affect(person, { id: request.id, type: request.scheme.type, info: extInfoOf(request), span });
}

const pathOf = (type: number): string => `#user.hr.vacation.\\${type}`;

/** Nothing when the person has no such balance. */
export function remainingOf({ ext }: Person, type: number): number | undefined {
  const path = pathOf(type);
  return ext.IsSubkeyExist(path) ? CConfig.DWordToSigned(ext.ReadDWord(path, "_Remaining Minutes")) : undefined;
}

/** How often the type may still be taken; -1 stands for any number. */
export const timesLeft = ({ ext }: Person, type: number): number =>
  CConfig.DWordToSigned(ext.ReadDWord(pathOf(type), "_Remaining Times"));

export function addToBalance(person: Person, type: number, amounts: Record<string, number>): void {
  if (remainingOf(person, type) === undefined) return;
  const balance = person.ext.ObtainSubkey(pathOf(type));
  for (const [name, amount] of Object.entries(amounts)) {
    balance.WriteDWord("", name, CConfig.DWordToSigned(balance.ReadDWord("", name)) + amount);
  }
}
