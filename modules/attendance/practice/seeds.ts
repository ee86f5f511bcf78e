/** Sample data of attendance: schedule rules, leave types, balances and places. */
import { CConfig, writeColumns } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { samplePlaces } from "../../../server/routes/map.ts";
import { makeTree } from "../../../server/trees.ts";
import type { VacationBalanceValues } from "../balances.ts";
import type { CAmPrd } from "../records.ts";
import type { CSchdRule } from "../schedule-rule.ts";
import { siteRecordSections, userRecordSections } from "../sections.ts";
import type { CVacationType } from "../vacation-type.ts";

/**
 * Times are "HH:MM" texts. A day off has "00:00" in all four places, and the week day is its index
 * as text, from "0" for Monday.
 */
type WeekDaySchedule = [weekDay: string, workStart: string, breakStart: string, breakEnd: string, workEnd: string];

/** The same hours on the first `workingDayCount` days of the week, Monday first. */
const makeWeekSchedule = (workingDayCount: number, ...hours: [string, string, string, string]): WeekDaySchedule[] =>
  Array.from(
    { length: 7 },
    (_, day) =>
      [String(day), ...(day < workingDayCount ? hours : ["00:00", "00:00", "00:00", "00:00"])] as WeekDaySchedule,
  );

/**
 * The values before a holiday are given separately: there `nMaxForward` is 30 instead of the 0
 * that applies otherwise.
 */
const samplePunchRule = {
  iStartWork: { nMaxForward: 240, nMaxBackward: 5, nMaxLate: 120 },
  iStopWork: {
    nMaxEarly: 120,
    nMaxForward: 0,
    nMaxBackward: 360,
    iBeforeHoliday: { nMaxEarly: 120, nMaxForward: 30 },
  },
};
const holidays: [string, number, number, boolean, string][] = [
  ["00", 1, 3, false, localize("元旦|New Year's Day")],
  ["01", 2, 3, false, localize("劳动节|Labor Day")],
  ["02", 3, 3, true, localize("国庆节|National Day")],
];
/**
 * Spread into each sample rule, which copies only the top level: the rules share the same holiday
 * list and punch rule, so changing one in place would change them all.
 */
const commonRuleValues = { gHolidays: holidays, iPunchRule: samplePunchRule, iWorkday: { nOvertimePayRate: 1.5 } };
const roundingOptions = makeTree({ "Minimal Step": 30, "Minimal OT": 30 });

/**
 * `nDayLen` is the working time without the break and has to fit the schedule: 09:00 to 18:00 less
 * one hour is 8, and 08:30 to 16:30 less one hour is 7. The night shift ends on the next day,
 * 22:00 to 06:00 less half an hour, which is 7.5.
 */
export const sampleScheduleRules: Partial<CSchdRule>[] = [
  {
    stName: localize("标准工时|Standard Hours"),
    nDayLen: 8,
    gSchedule: makeWeekSchedule(5, "09:00", "12:00", "13:00", "18:00"),
    cfgCust: roundingOptions,
    ...commonRuleValues,
  },
  {
    stName: localize("夜班|Night Shift"),
    nDayLen: 7.5,
    gSchedule: makeWeekSchedule(5, "22:00", "02:00", "02:30", "06:00"),
    cfgCust: roundingOptions,
    ...commonRuleValues,
  },
  {
    stName: localize("六天工时|Six-Day Week"),
    nDayLen: 7,
    gSchedule: makeWeekSchedule(6, "08:30", "12:00", "13:00", "16:30"),
    cfgCust: roundingOptions,
    ...commonRuleValues,
  },
];

/**
 * Taken once when the module loads, so that the sample periods and the last day of carried-over
 * leave fit the current year.
 */
const thisYear = new Date().getFullYear();
/**
 * The second period lies within the first one, so the samples include overlapping periods with
 * different scopes.
 */
export const sampleVacationPeriods: Partial<CAmPrd>[] = [
  {
    stName: localize(`${thisYear}年度|Year ${thisYear}`),
    stBegin: `${thisYear}-01-01`,
    stEnd: `${thisYear}-12-31`,
    stScope: "D,",
    _stState: 1,
  },
  {
    stName: localize("装配车间夏季|Assembly Summer Hours"),
    stBegin: `${thisYear}-07-01`,
    stEnd: `${thisYear}-08-31`,
    stScope: "D,141",
    _stState: 2,
  },
];

/**
 * Spread before the special values of a leave type, so that these win. If the spread came last,
 * the types with `_bCanUse: false` would become usable again.
 */
const automaticVacationTypeValues = { _bAutoBinding: true, _bCanUse: true, nHolidayAlgorithm: -1 };
const quarterlyVacationGrantOptions = { nStepMonth: 3, nReleaseDay: 1, nAlgorithm: 2, nPAAlgm: 0 };
export const sampleVacationTypes: Partial<CVacationType>[] = [
  {
    stName: localize("年假|Annual Leave"),
    ...automaticVacationTypeValues,
    bEnableStaging: true,
    iStaging: quarterlyVacationGrantOptions,
  },
  { stName: localize("婚假|Marriage Leave"), ...automaticVacationTypeValues, bWithNatureDay: true },
  { stName: localize("事假|Personal Leave"), ...automaticVacationTypeValues },
  { stName: localize("调休|Time Off in Lieu"), ...automaticVacationTypeValues },
  {
    stName: localize("内部奖励假|Internal Reward Leave"),
    ...automaticVacationTypeValues,
    bHidden: true,
    _bCanUse: false,
  },
  { stName: localize("往年积假|Leave from Earlier Years"), ...automaticVacationTypeValues, nPrecursor: 1 },
  {
    stName: localize("路程假|Travel Time Leave"),
    ...automaticVacationTypeValues,
    _bAutoBinding: false,
    _bCanUse: false,
  },
];

/**
 * A balance needs all its fields, so the known values are laid over zeros. `remainingTimes` starts
 * at -1, which means unlimited; 0 would mean that no use is left.
 */
const makeSampleBalance = (type: number, knownValues: Partial<VacationBalanceValues>): VacationBalanceValues => ({
  type: String(type),
  initialMinutes: 0,
  carriedOverMinutes: 0,
  carriedOverLastDay: "",
  usedMinutes: 0,
  remainingMinutes: 0,
  frozenMinutes: 0,
  fractionMinutes: 0,
  oneShotMinutes: 0,
  usedTimes: 0,
  remainingTimes: -1,
  totalUsedMinutes: 0,
  totalUsedTimes: 0,
  ...knownValues,
});

/**
 * Annual leave has 1920 new and 480 carried-over minutes, 2400 in total or five days of eight
 * hours. Type 4 has its 480 minutes frozen and so nothing remaining. Type 3 has no entry, which
 * means that requests for it aren't limited by a balance. The request tests depend on these
 * numbers.
 */
const sampleBalances = [
  makeSampleBalance(1, {
    initialMinutes: 1920,
    carriedOverMinutes: 480,
    carriedOverLastDay: `${thisYear + 1}-03-31`,
    remainingMinutes: 2400,
  }),
  makeSampleBalance(2, { initialMinutes: 14_400, remainingMinutes: 14_400, remainingTimes: 1 }),
  makeSampleBalance(4, { initialMinutes: 480, frozenMinutes: 480 }),
  makeSampleBalance(5, { initialMinutes: 480, remainingMinutes: 480 }),
  makeSampleBalance(6, { initialMinutes: 960, remainingMinutes: 960 }),
  makeSampleBalance(7, { initialMinutes: 960, remainingMinutes: 960 }),
];

/** People who punch by GPS; all others use the terminal at the door. */
const gpsUserIds = [1, 12];

/**
 * Gives everybody schedule rule 1 and the same balances, then sets up the sites. The requests
 * later read and change these values in the people's sections, and schedule changes are checked
 * against the rules offered by the site.
 */
export function addSampleAttendanceData({ people, sites }: Company): void {
  for (const { id, sections, clientSettings } of people.values()) {
    // 4 is attendance by GPS and 1 the terminal; only the former also gets punch reminders in the
    // client settings below.
    const attendanceType = gpsUserIds.includes(id) ? 4 : 1;
    const attendanceTypeValues = { nAttendantType: attendanceType, bManualSchd: false };
    writeColumns(
      userRecordSections,
      sections,
      { iSchd: { _nSchdRule: 1 }, iAttendType: attendanceTypeValues, balances: sampleBalances },
      true,
    );
    if (attendanceType === 4) clientSettings.WriteBool("CUST\\HrAm", "Punch Tips", true);
  }
  sites.forEach((site, index) => {
    // A site can come without sections, and `writeColumns` needs a tree to write into. An existing
    // tree is kept.
    site.sections ??= new CConfig();
    // Sites and places are matched by position, so there must be a place for each site; otherwise
    // taking the coordinates apart throws.
    const { longitude, latitude } = samplePlaces[index]!;
    // The lists here and below have one entry per site, three in all, so a further site needs its
    // own entries. The default rule 1 is offered everywhere, the second site adds rule 3, and the
    // third offers nothing else.
    const scheduleValues = { nDftRule: 1, stAvaRules: ["1,2", "1,3", "1"][index] };
    const gpsAttendanceValues = { fLatitude: latitude, fLongitude: longitude, fPunchRange: [150, 200, 0][index] };
    writeColumns(siteRecordSections, site.sections, { iSchd: scheduleValues, iGpsAtt: gpsAttendanceValues }, true);
  });
}
