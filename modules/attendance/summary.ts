/** One-line summaries for the request lists. The server stores a line of CSV cells with each request. */
import { lpk, models } from "#client";
import { CConfig, CSV, formatStoredDay } from "#records";
import { formatMinutesAsDays } from "./durations.ts";
import { requestTypeIds as types } from "./request-types.ts";
import { getTablesForRequestSummaries } from "./start-tables.ts";

/** Requests with this id or a later one have the working hours of a day in their cells. */
const firstRequestIdWithDayLength = 727415193600000000n;

/**
 * Cell indexes count from 0. A format without `descriptionIndexes` has no description, and
 * requestDescriptionOf then returns "".
 */
interface SummaryFormat {
  /** Makes the summary's text from the cells. */
  format(cells: SummaryCells): string;
  /** Index of the cell with the request's day. */
  dayIndex: number;
  /** Index of the cell with the description, in current and in earlier requests. */
  descriptionIndexes?: readonly [current: number, earlier: number];
}

class SummaryCells {
  private readonly summaryCells: string[];
  readonly hasDayLength: boolean;

  constructor(info: string, request = "") {
    // Only the first CSV line is used. If there is none, the list is empty and every cell reads as
    // "".
    this.summaryCells = CSV.Import(info)[0] ?? [];
    // BigInt is needed because these ids are larger than the integers that a number holds exactly.
    // The pattern is checked first, since BigInt throws on a text such as "abc". Without a numeric
    // id, the cells are taken for those of an earlier request.
    this.hasDayLength = /^\d+$/.test(request) && BigInt(request) >= firstRequestIdWithDayLength;
  }

  /**
   * This must stay an arrow function: some formats take `textAt` and `dayAt` out of the object and
   * call them without `this`.
   */
  textAt = (index: number): string => this.summaryCells[index] ?? "";
  /**
   * An empty or missing cell gives 0. Cells may hold negative numbers as unsigned ones, so
   * 4294967295 is read as -1.
   */
  numberAt = (index: number): number => CConfig.DWordToSigned(Number(this.textAt(index)));
  hasValueAt = (index: number): boolean => this.textAt(index) !== "" && this.textAt(index) !== "0";
  dayAt = (index: number): string => formatStoredDay(this.textAt(index));
  /** The title that a list of the language pack has for the cell's number. */
  translatedCodeAt = (index: number, list: string): string =>
    this.textAt(index) === "" ? "" : lpk(list, null, Number(this.textAt(index)));
  durationTextAt = (index: number, dayLength = 0): string => formatMinutesAsDays(this.numberAt(index), dayLength);

  /** Hours that count as a day. The cell ends with the day's minutes, "…/480". Earlier requests have a schedule rule instead. */
  hoursPerDayOf(type: string, index: number, rule = ""): number {
    const vacationType = getTablesForRequestSummaries().getVacationTypeMgr().GetEntityById(type);
    if (!vacationType) return 0;
    // Checked before the cells, so for such a type neither the stored day length nor the schedule
    // rule matters.
    if (vacationType.bWithNatureDay) return 24;
    if (!this.hasDayLength)
      return getTablesForRequestSummaries().getScheduleRuleMgr().GetEntityById(rule)?.nDayLen ?? 0;
    // "960/480" gives 480 / 60 = 8. Without a slash the division gives NaN, which `|| 0` turns
    // into 0.
    return Number(this.textAt(index).split("/")[1]) / 60 || 0;
  }
}

const vacationTypeNameOf = (id: string): string =>
  getTablesForRequestSummaries().getVacationTypeMgr().GetEntityById(id)?.stName ?? lpk("<Invalid>");
/**
 * "0" means that no rule is set, and is kept apart from an id that the table doesn't know.
 */
const scheduleRuleNameOf = (id: string): string =>
  id === "0"
    ? lpk("<None>")
    : (getTablesForRequestSummaries().getScheduleRuleMgr().GetEntityById(id)?.stName ?? lpk("<Invalid>"));
const mealAllowanceTypeTitleAt = (cells: SummaryCells, index: number): string =>
  cells.translatedCodeAt(index, "hr_am.wf.matype_list");

function summarizeAdjustment(cells: SummaryCells): string {
  const placeholderValues = {
    VaType: vacationTypeNameOf(cells.textAt(0)),
    AdjDuration: cells.durationTextAt(1, cells.hoursPerDayOf(cells.textAt(0), 3)),
    AdjTimes: cells.numberAt(2),
  };
  // With an empty or zero number of times, the phrase without times is used.
  return lpk(cells.hasValueAt(2) ? "hr_am.vaadj.extinfo" : "hr_am.vaadj.extinfo.withoutat", placeholderValues);
}

function summarizeLeave(cells: SummaryCells): string {
  // The meaning of cells 5 and 6 depends on the request's age. Current requests have the day
  // length in 5 and the description in 6; earlier ones have the description in 5 and the schedule
  // rule in 6. Both can be passed here because hoursPerDayOf reads the rule only for earlier
  // requests, and cell 5 only for current ones.
  const hoursPerDay = cells.hoursPerDayOf(cells.textAt(1), 5, cells.textAt(6));
  const placeholderValues = {
    VaType: vacationTypeNameOf(cells.textAt(1)),
    LeaveDuration: cells.durationTextAt(2, hoursPerDay),
    ApprDuration: cells.durationTextAt(3, hoursPerDay),
    ApprTimes: cells.numberAt(4) === -1 ? lpk("<Any>") : cells.textAt(4),
  };
  return lpk(cells.hasValueAt(3) ? "hr_am.leave.extinfo_with_appr" : "hr_am.leave.extinfo", placeholderValues);
}

function summarizeOvertime(cells: SummaryCells): string {
  const overtimeTypeTitle = cells.translatedCodeAt(1, "hr_am.ot.type_list");
  const placeholderValues = {
    OtType: overtimeTypeTitle,
    OtDuration: cells.durationTextAt(2),
    MaType: mealAllowanceTypeTitleAt(cells, 4),
  };
  if (!cells.hasValueAt(3)) return lpk("hr_am.ot.extinfo", placeholderValues);
  // Cell 1 decides what cell 3 holds: for "1" it is the id of a vacation type, for "2" a pay rate.
  // With any other type, a filled cell 3 gives an empty summary.
  if (cells.textAt(1) === "1") {
    return lpk("hr_am.ot.extinfo.withpouroff", {
      ...placeholderValues,
      VaType: getTablesForRequestSummaries().getVacationTypeMgr().GetNameById(cells.textAt(3)),
    });
  }
  return cells.textAt(1) === "2"
    ? lpk("hr_am.ot.extinfo.withpay", { ...placeholderValues, OtRate: cells.textAt(3) })
    : "";
}

function summarizeTravel(cells: SummaryCells): string {
  const cityNameInCell = (index: number) =>
    models()
      .getSiteAndPlaceMgr()
      .getSiteOrPlaceName(Number(cells.textAt(index)));
  // For travel a day always has 24 hours, so 2880 minutes are two days, whatever the employee's
  // schedule rule.
  const placeholderValues = {
    LeaveDuration: cells.durationTextAt(1, 24),
    Orgin: cityNameInCell(3),
    Dest: cityNameInCell(4),
    MaType: mealAllowanceTypeTitleAt(cells, 5),
  };
  // Unlike hasValueAt, this counts "0" as a filled cell. If either place is empty, the phrase
  // without places is used.
  const hasBothPlaces = cells.textAt(3) !== "" && cells.textAt(4) !== "";
  return lpk(hasBothPlaces ? "hr_am.travel.extinfo_with_geopos" : "hr_am.travel.extinfo", placeholderValues);
}

const overtimeSummaryFormat: SummaryFormat = { dayIndex: 0, descriptionIndexes: [5, 5], format: summarizeOvertime };
/**
 * Keyed by request type. Two indexes for the description differ where a cell with the day length
 * was put before it: in adjustments it moves from 3 to 4, in leaves from 5 to 6.
 */
const summaryFormats: Record<number, SummaryFormat> = {
  [types.nChangeVaTypeWftId]: { dayIndex: 5, descriptionIndexes: [4, 3], format: summarizeAdjustment },
  [types.nChangeSchdRuleWftId]: {
    dayIndex: 0,
    descriptionIndexes: [3, 3],
    format: ({ textAt }) =>
      lpk("hr_am.srchg.extinfo", { FromSchd: scheduleRuleNameOf(textAt(1)), ToSchd: scheduleRuleNameOf(textAt(2)) }),
  },
  [types.nLeaveWftId]: { dayIndex: 0, descriptionIndexes: [6, 5], format: summarizeLeave },
  [types.nOvertimeWftId]: overtimeSummaryFormat,
  [types.nBatchOtWftId]: overtimeSummaryFormat,
  [types.nAttendWftId]: {
    dayIndex: 0,
    descriptionIndexes: [3, 3],
    // An empty cell 1 means no meal allowance; "0" still selects the phrase that has one.
    format: (cells) =>
      lpk(cells.textAt(1) === "" ? "hr_am.sa.extinfo" : "hr_am.sa.extinfo.withma", {
        AtDuration: cells.durationTextAt(2),
        MaType: mealAllowanceTypeTitleAt(cells, 1),
      }),
  },
  [types.nTravelWftId]: { dayIndex: 0, descriptionIndexes: [6, 6], format: summarizeTravel },
  [types.nSimpleCheckWftId]: {
    dayIndex: 0,
    format: ({ textAt, dayAt }) =>
      lpk("hr_am.simple.extinfo", { BeginDay: dayAt(0), EndDay: dayAt(1), Days: textAt(2) }),
  },
};

/**
 * An empty summary or a type without a format gives "", so callers needn't check the type first.
 */
export function summarizeRequest(requestTypeId: number, storedSummary: string, requestId: string): string {
  return !storedSummary
    ? ""
    : (summaryFormats[requestTypeId]?.format(new SummaryCells(storedSummary, requestId)) ?? "");
}

export function getFirstDayCoveredByRequest(requestTypeId: number, storedSummary: string): string {
  const summaryFormat = summaryFormats[requestTypeId];
  // No request id is passed, because the day's index is the same whatever the request's age.
  return summaryFormat && storedSummary ? new SummaryCells(storedSummary).dayAt(summaryFormat.dayIndex) : "";
}

/** Returns the description in the summary, such as the reason. */
export function requestDescriptionOf(requestTypeId: number, storedSummary: string, requestId: string): string {
  const summaryCells = new SummaryCells(storedSummary || "", requestId);
  // For an unknown type, or one without a description, the index is -1. No cell has that index, so
  // textAt returns "".
  const [current, earlier] = summaryFormats[requestTypeId]?.descriptionIndexes ?? [-1, -1];
  return summaryCells.textAt(summaryCells.hasDayLength ? current : earlier);
}
