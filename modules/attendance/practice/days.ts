/** Attendance days on the practice server: punches, requests, and the state that follows from them. */
import { type CConfig, dayToMicroseconds, formatStoredDay, makeServerTree, type ValuesOf } from "#records";
import type { Person } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { CPartAttendantLog, missingTimeMarker } from "../day-record.ts";
import { requestTypeIds } from "../request-types.ts";
import type { CSchdRule } from "../schedule-rule.ts";
import {
  countOverlappingMinutes,
  type MinuteSpan,
  minutesPerDay,
  workDaySpanOf,
  workingSpansOf,
} from "./working-time.ts";

/**
 * Today is included, so the oldest day with records is 129 days back.
 */
const recordedDayCount = 130;
export const microsecondsPerDay = 86_400_000_000;

interface Punch {
  /**
   * Since midnight, in local time: 575 is 09:35.
   */
  minutes: number;
  device: string;
  place?: { longitude: number; latitude: number };
}
/** An approved request that covers a part of the day. */
interface ApprovedRequest {
  id: string;
  type: number;
  info: string;
  /**
   * In minutes since 1970 and not since midnight, so one span can cover several days. The end is
   * exclusive.
   */
  span: MinuteSpan;
}
interface AttendanceDayData {
  /**
   * The position has a meaning: the first punch is the arrival, the second the departure.
   */
  punches: Punch[];
  requests: ApprovedRequest[];
  /**
   * Set only when the rule was changed for this day. Otherwise the person's own rule applies.
   */
  ruleId?: number;
}

export const toDayNumber = (day: string): number => dayToMicroseconds(day) / microsecondsPerDay;
/** Reads a day from a call, in days since 1970. */
export const readDayNumber = (body: CConfig, name = "Attendant Day"): number =>
  Math.floor(Number(body.ReadQWord("", name)) / microsecondsPerDay);
/**
 * The offset is UTC minus local time, so it is subtracted. At UTC+8 it is -480: 20:00 UTC on the
 * first day of 1970 is minute 1200, which becomes 1680, so day 1 and minute 240.
 */
const getCurrentTime = (): { day: number; minutes: number } => {
  const now = new Date();
  const localMinutes = Math.floor(now.getTime() / 60_000) - now.getTimezoneOffset();
  return { day: Math.floor(localMinutes / minutesPerDay), minutes: localMinutes % minutesPerDay };
};

/** Made-up punches: on some days people are late, leave early or stay away. */
function makeSamplePunches({ id }: Person, day: number): Punch[] {
  const now = getCurrentTime();
  const device = localize("前台|Front desk");
  // Everything follows from the day and the person's id, so the same day always gives the same
  // punches. For id 1 and day 20000 the variant is 3: arrival at 575 (09:35), and departure at
  // 1080 + 1, or 18:01.
  const samplePunchVariant = (day + id) % 11;
  const beginMinutes = samplePunchVariant === 3 ? 575 : 520 + ((day * 7 + id) % 19);
  const endMinutes = samplePunchVariant === 6 ? 1040 : 1080 + ((day * 5 + id) % 25);
  // Today has an arrival no later than now and no departure yet. This comes before the test for
  // variant 9, so today is never left without a punch.
  if (day === now.day) return [{ minutes: Math.min(beginMinutes, now.minutes), device }];
  if (samplePunchVariant === 9) return [];
  return [beginMinutes, endMinutes].map((minutes) => ({ minutes, device }));
}

export class AttendanceDays {
  private readonly dataByPersonAndDay = new Map<string, AttendanceDayData>();
  private readonly scheduleRuleOf: (person: Person, ruleId?: number) => CSchdRule | undefined;

  constructor(scheduleRuleOf: (person: Person, ruleId?: number) => CSchdRule | undefined) {
    this.scheduleRuleOf = scheduleRuleOf;
  }

  /**
   * Creates the day's data on first use and keeps it. Callers get the stored object itself and
   * change it in place, which is how punches, requests and rules are saved.
   */
  private getAttendanceOfDay(person: Person, day: number): AttendanceDayData {
    const personAndDayKey = `${person.id}/${day}`;
    let attendanceOfDay = this.dataByPersonAndDay.get(personAndDayKey);
    if (!attendanceOfDay) {
      const rule = this.scheduleRuleOf(person);
      // The same window as in listRecordedDays: today and the 129 days before it. The two must
      // agree, or listed days would lack their sample punches.
      const hasRecords = day <= getCurrentTime().day && day > getCurrentTime().day - recordedDayCount;
      // today everybody has punched in, so that there is something to see on a day off
      const isPresent = day === getCurrentTime().day || (rule !== undefined && workDaySpanOf(rule, day) !== null);
      const punches = hasRecords && isPresent ? makeSamplePunches(person, day) : [];
      attendanceOfDay = { punches, requests: [] };
      this.dataByPersonAndDay.set(personAndDayKey, attendanceOfDay);
    }
    return attendanceOfDay;
  }

  /** Only the first and the last punch of a day are kept. */
  recordPunch(person: Person, longitude: number, latitude: number): void {
    const { day, minutes } = getCurrentTime();
    const { punches } = this.getAttendanceOfDay(person, day);
    // Replaces the departure or, if there is none, appends it: [540] becomes [540, now], and [540,
    // 1080] also becomes [540, now]. The arrival stays.
    punches.splice(1, 1, { minutes, device: "GPS", place: { longitude, latitude } });
  }

  addRequest(person: Person, request: ApprovedRequest): void {
    // The same request is added to every day that it touches. A span from 1380 to 1500 touches
    // days 0 and 1; one that ends at 1440 touches day 0 only, because the end is exclusive.
    for (let day = Math.floor(request.span[0] / minutesPerDay); day * minutesPerDay < request.span[1]; day++) {
      this.getAttendanceOfDay(person, day).requests.push(request);
    }
  }

  setScheduleRule(person: Person, day: number, ruleId: number): void {
    this.getAttendanceOfDay(person, day).ruleId = ruleId;
  }

  /** Days with records, the latest first. */
  listRecordedDays(lastDay = getCurrentTime().day): number[] {
    const latestDay = Math.min(lastDay, getCurrentTime().day);
    // The list gets shorter as its latest day moves back, because the oldest day stays fixed. If
    // today is 20000, a last day of 19990 gives 120 days down to 19871. A last day before the
    // window gives an empty list, and one in the future counts as today.
    return Array.from(
      { length: Math.max(0, recordedDayCount - (getCurrentTime().day - latestDay)) },
      (_, index) => latestDay - index,
    );
  }

  /** Later days have smaller ids, because clients sort a page by id. */
  recordIdOf = ({ id }: Person, day: number): string => `${id}${String(99_999 - day).padStart(5, "0")}`;

  makeDayRecord(person: Person, day: number): CConfig {
    const { punches, requests, ruleId } = this.getAttendanceOfDay(person, day);
    // The rule is looked up at each reading, so a change by setScheduleRule shows in the next
    // record. An undefined ruleId falls back to the person's own rule.
    const scheduleRule = this.scheduleRuleOf(person, ruleId);
    const dayTree = makeServerTree(CPartAttendantLog, {
      stTimestamp: `${formatStoredDay(day * microsecondsPerDay)} 23:00`,
      nEmployee: person.id,
      stAttendantDay: formatStoredDay(day * microsecondsPerDay),
      nAttendantType: person.sections.ReadDWord("#user.hr.attendtype.", "Attendant Type"),
      stEmployeeDpt: person.departmentId,
      nEmployeeSite: person.siteId,
      nSchdRule: scheduleRule?.nId ?? 0,
      nLastModifier: 0,
      nStartWork: punches[0]?.minutes ?? missingTimeMarker,
      nStopWork: punches[1]?.minutes ?? missingTimeMarker,
      ...computeLatenessAndAbsence(day, scheduleRule, punches, requests),
    });
    // The position picks the punch: 0 is Start, 1 is Stop. A missing punch writes nothing here,
    // and a GPS place is written only for a punch that has one.
    for (const [index, end] of ["Start", "Stop"].entries()) {
      const punch = punches[index];
      if (!punch) continue;
      dayTree.WriteString("Punchs", `${end} Dev.`, punch.device);
      if (!punch.place) continue;
      dayTree.WriteDouble(`Punchs\\${end} GPS`, "Longitude", punch.place.longitude);
      dayTree.WriteDouble(`Punchs\\${end} GPS`, "Latitude", punch.place.latitude);
    }
    requests.forEach(({ id, type, info, span }, index) => {
      const requestPath = `Workflows\\${index}`;
      // Cuts the request down to this day and turns it into minutes since midnight. The span 1380
      // to 1500 gives 1380 to 1440 on day 0 and 0 to 60 on day 1. The duration below is clock
      // time, breaks included.
      const [from, to] = [
        Math.max(0, span[0] - day * minutesPerDay),
        Math.min(minutesPerDay, span[1] - day * minutesPerDay),
      ];
      dayTree.WriteQWord(requestPath, "ProcID", id);
      dayTree.WriteDWord(requestPath, "ProcType", type);
      dayTree.WriteString(requestPath, "ExtInfo", info);
      dayTree.WriteDWord(`${requestPath}\\Affect Range`, "Begin Offset", from);
      dayTree.WriteDWord(`${requestPath}\\Affect Range`, "End Offset", to);
      dayTree.WriteDWord(`${requestPath}\\Affect Range`, "Effect Duration", to - from);
    });
    return dayTree;
  }
}

/**
 * Taken from the record's own columns, so the result can be spread into makeDayRecord and a
 * renamed column shows up as a type error.
 */
type DayEvaluation = Pick<
  ValuesOf<typeof CPartAttendantLog>,
  "stStateDesc" | "nStartAttendant" | "nStopAttendant" | "nLateEarly" | "nAbsent"
>;

/** State letter of a day by request type; all other types give "S" (special). */
const stateLetterByRequestType: Record<number, string> = {
  [requestTypeIds.nLeaveWftId]: "L",
  [requestTypeIds.nTravelWftId]: "T",
  [requestTypeIds.nOvertimeWftId]: "O",
  [requestTypeIds.nBatchOtWftId]: "O",
};

/** Missing working time counts as late or early up to the rule's limits, and as absence beyond them. */
function computeLatenessAndAbsence(
  day: number,
  rule: CSchdRule | undefined,
  punches: Punch[],
  requests: ApprovedRequest[],
): DayEvaluation {
  const [start, stop] = [punches[0]?.minutes ?? missingTimeMarker, punches[1]?.minutes ?? missingTimeMarker];
  const evaluation = { nStartAttendant: start, nStopAttendant: stop, nLateEarly: 0, nAbsent: 0 };
  const plannedSpans = rule ? workingSpansOf(rule, day) : [];
  // Without planned work nothing can be missed, so the evaluation ends here, and requests add no
  // letter to such a day.
  if (!rule || plannedSpans.length === 0) return { ...evaluation, stStateDesc: punches.length > 0 ? "HO" : "H" };

  const { iStartWork, iStopWork } = rule.iPunchRule;
  // Without an arrival, the infinite value makes all planned time count as late. With an arrival
  // but no departure, the person counts as gone from the moment they came, so the rest of the plan
  // is missing at the end.
  const arrivalMinutesSince1970 = start === missingTimeMarker ? Number.POSITIVE_INFINITY : day * minutesPerDay + start;
  const departureMinutesSince1970 = stop === missingTimeMarker ? arrivalMinutesSince1970 : day * minutesPerDay + stop;
  // time that a request covers isn't missing
  const countMissingMinutes = (span: MinuteSpan): number =>
    plannedSpans.reduce((sum, plannedSpan) => {
      // The part of the planned span that was missed. With plans 540 to 720 and 780 to 1080 on day
      // 0 and arrival at 575, the first gives 35 minutes. The second gives 780 to 575, a negative
      // length that Math.max turns into 0. A request from 540 to 560 would leave 15 of the 35.
      const missedSpan: MinuteSpan = [Math.max(plannedSpan[0], span[0]), Math.min(plannedSpan[1], span[1])];
      const coveredMinutes = requests.reduce(
        (total, request) => total + countOverlappingMinutes(missedSpan, request.span),
        0,
      );
      return sum + Math.max(0, missedSpan[1] - missedSpan[0] - coveredMinutes);
    }, 0);
  const lateMinutes = countMissingMinutes([Number.NEGATIVE_INFINITY, arrivalMinutesSince1970]);
  // A day without an arrival has already been counted in full as late, so it must not be counted
  // again here.
  const earlyDepartureMinutes =
    arrivalMinutesSince1970 === Number.POSITIVE_INFINITY
      ? 0
      : countMissingMinutes([departureMinutesSince1970, Number.POSITIVE_INFINITY]);
  // A set, so that two requests of one type, or absence at both ends of the day, give their letter
  // once. Request letters come first.
  const stateLetters = new Set(requests.map(({ type }) => stateLetterByRequestType[type] ?? "S"));
  // Suppose 10 minutes are free and the limit is 60: 10 late minutes are ignored, 35 give "E" and
  // count as late, and 90 give "A" and count as absence in full, not just the 30 beyond the limit.
  // Arrival and departure are judged separately, and their minutes add up.
  for (const [minutes, letter, free, limit] of [
    [lateMinutes, "E", iStartWork.nMaxBackward, iStartWork.nMaxLate],
    [earlyDepartureMinutes, "Y", iStopWork.nMaxForward, iStopWork.nMaxEarly],
  ] as const) {
    if (minutes <= free) continue;
    stateLetters.add(minutes > limit ? "A" : letter);
    if (minutes > limit) evaluation.nAbsent += minutes;
    else evaluation.nLateEarly += minutes;
  }
  return { ...evaluation, stStateDesc: [...stateLetters].join("") || "N" };
}
