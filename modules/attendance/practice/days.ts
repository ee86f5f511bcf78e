/** Attendance days on the practice server: punches, requests, and the state that follows from them. */
import { type CConfig, type Fields, GetUTCSecond, ReadDate, serve } from "#records";
import type { Person } from "../../../server/company.ts";
import { say } from "../../../server/say.ts";
import { CPartAttendantLog, missingTime } from "../day-record.ts";
import { requestTypeIds } from "../request-types.ts";
import type { CSchdRule } from "../schedule-rule.ts";
import { minutesPerDay, overlap, type Span, workDay, workingSpans } from "./working-time.ts";

const daysKept = 130;
export const microsecondsOfDay = 86_400_000_000;

interface Punch {
  time: number;
  device: string;
  place?: { longitude: number; latitude: number };
}
/** An approved request that covers a part of the day. */
interface DayRequest {
  id: string;
  type: number;
  info: string;
  span: Span;
}
interface DayData {
  punches: Punch[];
  requests: DayRequest[];
  rule?: number;
}

export const dayNumber = (day: string): number => GetUTCSecond(day) / microsecondsOfDay;
/** Reads a day from a call, in days since 1970. */
export const dayIn = (body: CConfig, name = "Attendant Day"): number =>
  Math.floor(Number(body.ReadQWord("", name)) / microsecondsOfDay);
const today = (): { day: number; minutes: number } => {
  const now = new Date();
  const local = Math.floor(now.getTime() / 60_000) - now.getTimezoneOffset();
  return { day: Math.floor(local / minutesPerDay), minutes: local % minutesPerDay };
};

/** Made-up punches: on some days people are late, leave early or stay away. */
function samplePunches({ id }: Person, day: number): Punch[] {
  const now = today();
  const device = say("前台|Front desk");
  const variant = (day + id) % 11;
  const begin = variant === 3 ? 575 : 520 + ((day * 7 + id) % 19);
  const end = variant === 6 ? 1040 : 1080 + ((day * 5 + id) % 25);
  if (day === now.day) return [{ time: Math.min(begin, now.minutes), device }];
  if (variant === 9) return [];
  return [begin, end].map((time) => ({ time, device }));
}

export class AttendanceDays {
  private readonly all = new Map<string, DayData>();
  private readonly ruleOf: (person: Person, own?: number) => CSchdRule | undefined;

  constructor(ruleOf: (person: Person, own?: number) => CSchdRule | undefined) {
    this.ruleOf = ruleOf;
  }

  private dataOf(person: Person, day: number): DayData {
    const key = `${person.id}/${day}`;
    let data = this.all.get(key);
    if (!data) {
      const rule = this.ruleOf(person);
      const hasRecords = day <= today().day && day > today().day - daysKept;
      // today everybody has punched in, so that there is something to see on a day off
      const isPresent = day === today().day || (rule !== undefined && workDay(rule, day) !== null);
      const punches = hasRecords && isPresent ? samplePunches(person, day) : [];
      data = { punches, requests: [] };
      this.all.set(key, data);
    }
    return data;
  }

  /** Only the first and the last punch of a day are kept. */
  punch(person: Person, longitude: number, latitude: number): void {
    const { day, minutes } = today();
    const { punches } = this.dataOf(person, day);
    punches.splice(1, 1, { time: minutes, device: "GPS", place: { longitude, latitude } });
  }

  addRequest(person: Person, request: DayRequest): void {
    for (let day = Math.floor(request.span[0] / minutesPerDay); day * minutesPerDay < request.span[1]; day++) {
      this.dataOf(person, day).requests.push(request);
    }
  }

  setRule(person: Person, day: number, rule: number): void {
    this.dataOf(person, day).rule = rule;
  }

  /** Days with records, the latest first. */
  listDays(lastDay = today().day): number[] {
    const newest = Math.min(lastDay, today().day);
    return Array.from({ length: Math.max(0, daysKept - (today().day - newest)) }, (_, index) => newest - index);
  }

  /** Later days have smaller ids, because clients sort a page by id. */
  idOf = ({ id }: Person, day: number): string => `${id}${String(99_999 - day).padStart(5, "0")}`;

  record(person: Person, day: number): CConfig {
    const { punches, requests, rule } = this.dataOf(person, day);
    const used = this.ruleOf(person, rule);
    const tree = serve(CPartAttendantLog, {
      stTimestamp: `${ReadDate(day * microsecondsOfDay)} 23:00`,
      nEmployee: person.id,
      stAttendantDay: ReadDate(day * microsecondsOfDay),
      nAttendantType: person.ext.ReadDWord("#user.hr.attendtype.", "Attendant Type"),
      stEmployeeDpt: person.department,
      nEmployeeSite: person.site,
      nSchdRule: used?.nId ?? 0,
      nLastModifier: 0,
      nStartWork: punches[0]?.time ?? missingTime,
      nStopWork: punches[1]?.time ?? missingTime,
      ...evaluateDay(day, used, punches, requests),
    });
    for (const [index, end] of ["Start", "Stop"].entries()) {
      const punch = punches[index];
      if (!punch) continue;
      tree.WriteString("Punchs", `${end} Dev.`, punch.device);
      if (!punch.place) continue;
      tree.WriteDouble(`Punchs\\${end} GPS`, "Longitude", punch.place.longitude);
      tree.WriteDouble(`Punchs\\${end} GPS`, "Latitude", punch.place.latitude);
    }
    requests.forEach(({ id, type, info, span }, index) => {
      const path = `Workflows\\${index}`;
      const [from, to] = [
        Math.max(0, span[0] - day * minutesPerDay),
        Math.min(minutesPerDay, span[1] - day * minutesPerDay),
      ];
      tree.WriteQWord(path, "ProcID", id);
      tree.WriteDWord(path, "ProcType", type);
      tree.WriteString(path, "ExtInfo", info);
      tree.WriteDWord(`${path}\\Affect Range`, "Begin Offset", from);
      tree.WriteDWord(`${path}\\Affect Range`, "End Offset", to);
      tree.WriteDWord(`${path}\\Affect Range`, "Effect Duration", to - from);
    });
    return tree;
  }
}

type DayResult = Pick<
  Fields<typeof CPartAttendantLog>,
  "stStateDesc" | "nStartAttendant" | "nStopAttendant" | "nLateEarly" | "nAbsent"
>;

/** State letter of a day by request type; all other types give "S" (special). */
const stateByType: Record<number, string> = {
  [requestTypeIds.nLeaveWftId]: "L",
  [requestTypeIds.nTravelWftId]: "T",
  [requestTypeIds.nOvertimeWftId]: "O",
  [requestTypeIds.nBatchOtWftId]: "O",
};

/** Missing working time counts as late or early up to the rule's limits, and as absence beyond them. */
function evaluateDay(day: number, rule: CSchdRule | undefined, punches: Punch[], requests: DayRequest[]): DayResult {
  const [start, stop] = [punches[0]?.time ?? missingTime, punches[1]?.time ?? missingTime];
  const result = { nStartAttendant: start, nStopAttendant: stop, nLateEarly: 0, nAbsent: 0 };
  const hours = rule ? workingSpans(rule, day) : [];
  if (!rule || hours.length === 0) return { ...result, stStateDesc: punches.length > 0 ? "HO" : "H" };

  const { iStartWork, iStopWork } = rule.iPunchRule;
  const from = start === missingTime ? Number.POSITIVE_INFINITY : day * minutesPerDay + start;
  const to = stop === missingTime ? from : day * minutesPerDay + stop;
  // time that a request covers isn't missing
  const missingMinutes = (span: Span): number =>
    hours.reduce((sum, one) => {
      const own: Span = [Math.max(one[0], span[0]), Math.min(one[1], span[1])];
      const covered = requests.reduce((total, request) => total + overlap(own, request.span), 0);
      return sum + Math.max(0, own[1] - own[0] - covered);
    }, 0);
  const late = missingMinutes([Number.NEGATIVE_INFINITY, from]);
  const early = from === Number.POSITIVE_INFINITY ? 0 : missingMinutes([to, Number.POSITIVE_INFINITY]);
  const states = new Set(requests.map(({ type }) => stateByType[type] ?? "S"));
  for (const [minutes, letter, free, limit] of [
    [late, "E", iStartWork.nMaxBackward, iStartWork.nMaxLate],
    [early, "Y", iStopWork.nMaxForward, iStopWork.nMaxEarly],
  ] as const) {
    if (minutes <= free) continue;
    states.add(minutes > limit ? "A" : letter);
    if (minutes > limit) result.nAbsent += minutes;
    else result.nLateEarly += minutes;
  }
  return { ...result, stStateDesc: [...states].join("") || "N" };
}
