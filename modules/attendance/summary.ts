/** One-line summaries for the request lists. The server stores a line of CSV cells with each request. */
import { lpk, models } from "#client";
import { CConfig, CSV, ReadDate } from "#records";
import { DisplayDayByMinutes } from "./durations.ts";
import { requestTypeIds as types } from "./request-types.ts";
import { getSummaryTables } from "./start-tables.ts";

/** Requests with this id or a later one have the working hours of a day in their cells. */
const firstIdWithDayLength = 727415193600000000n;

interface Summary {
  /** Index of the cell with the request's day. */
  dayAt: number;
  /** Index of the cell with the description, in current and in earlier requests. */
  descAt?: readonly [current: number, earlier: number];
  text(cells: Cells): string;
}

class Cells {
  private readonly cells: string[];
  readonly hasDayLength: boolean;

  constructor(info: string, request = "") {
    this.cells = CSV.Import(info)[0] ?? [];
    this.hasDayLength = /^\d+$/.test(request) && BigInt(request) >= firstIdWithDayLength;
  }

  at = (index: number): string => this.cells[index] ?? "";
  signed = (index: number): number => CConfig.DWordToSigned(Number(this.at(index)));
  has = (index: number): boolean => this.at(index) !== "" && this.at(index) !== "0";
  day = (index: number): string => ReadDate(this.at(index));
  /** The title that a list of the language pack has for the cell's number. */
  choice = (index: number, list: string): string =>
    this.at(index) === "" ? "" : lpk(list, null, Number(this.at(index)));
  duration = (index: number, dayLength = 0): string => DisplayDayByMinutes(this.signed(index), dayLength);

  /** Hours that count as a day. The cell ends with the day's minutes, "…/480". Earlier requests have a schedule rule instead. */
  dayLength(type: string, index: number, rule = ""): number {
    const found = getSummaryTables().GetVaTypeMgr().GetEntityById(type);
    if (!found) return 0;
    if (found.bWithNatureDay) return 24;
    if (!this.hasDayLength) return getSummaryTables().GetSchdRuleMgr().GetEntityById(rule)?.nDayLen ?? 0;
    return Number(this.at(index).split("/")[1]) / 60 || 0;
  }
}

const typeName = (id: string): string =>
  getSummaryTables().GetVaTypeMgr().GetEntityById(id)?.stName ?? lpk("<Invalid>");
const ruleName = (id: string): string =>
  id === "0" ? lpk("<None>") : (getSummaryTables().GetSchdRuleMgr().GetEntityById(id)?.stName ?? lpk("<Invalid>"));
const meal = (cells: Cells, index: number): string => cells.choice(index, "hr_am.wf.matype_list");

function adjustment(cells: Cells): string {
  const AdjDuration = cells.duration(1, cells.dayLength(cells.at(0), 3));
  const values = { VaType: typeName(cells.at(0)), AdjDuration, AdjTimes: cells.signed(2) };
  return lpk(cells.has(2) ? "hr_am.vaadj.extinfo" : "hr_am.vaadj.extinfo.withoutat", values);
}

function leave(cells: Cells): string {
  const dayLength = cells.dayLength(cells.at(1), 5, cells.at(6));
  const values = {
    VaType: typeName(cells.at(1)),
    LeaveDuration: cells.duration(2, dayLength),
    ApprDuration: cells.duration(3, dayLength),
    ApprTimes: cells.signed(4) === -1 ? lpk("<Any>") : cells.at(4),
  };
  return lpk(cells.has(3) ? "hr_am.leave.extinfo_with_appr" : "hr_am.leave.extinfo", values);
}

function overtime(cells: Cells): string {
  const OtType = cells.choice(1, "hr_am.ot.type_list");
  const values = { OtType, OtDuration: cells.duration(2), MaType: meal(cells, 4) };
  if (!cells.has(3)) return lpk("hr_am.ot.extinfo", values);
  if (cells.at(1) === "1") {
    return lpk("hr_am.ot.extinfo.withpouroff", {
      ...values,
      VaType: getSummaryTables().GetVaTypeMgr().GetNameById(cells.at(3)),
    });
  }
  return cells.at(1) === "2" ? lpk("hr_am.ot.extinfo.withpay", { ...values, OtRate: cells.at(3) }) : "";
}

function travel(cells: Cells): string {
  const city = (index: number) =>
    models()
      .GetSiteGeoMgr()
      .GetCityNameById(Number(cells.at(index)));
  const values = { LeaveDuration: cells.duration(1, 24), Orgin: city(3), Dest: city(4), MaType: meal(cells, 5) };
  const hasBoth = cells.at(3) !== "" && cells.at(4) !== "";
  return lpk(hasBoth ? "hr_am.travel.extinfo_with_geopos" : "hr_am.travel.extinfo", values);
}

const overtimeSummary: Summary = { dayAt: 0, descAt: [5, 5], text: overtime };
const summaries: Record<number, Summary> = {
  [types.nChangeVaTypeWftId]: { dayAt: 5, descAt: [4, 3], text: adjustment },
  [types.nChangeSchdRuleWftId]: {
    dayAt: 0,
    descAt: [3, 3],
    text: ({ at }) => lpk("hr_am.srchg.extinfo", { FromSchd: ruleName(at(1)), ToSchd: ruleName(at(2)) }),
  },
  [types.nLeaveWftId]: { dayAt: 0, descAt: [6, 5], text: leave },
  [types.nOvertimeWftId]: overtimeSummary,
  [types.nBatchOtWftId]: overtimeSummary,
  [types.nAttendWftId]: {
    dayAt: 0,
    descAt: [3, 3],
    text: (cells) =>
      lpk(cells.at(1) === "" ? "hr_am.sa.extinfo" : "hr_am.sa.extinfo.withma", {
        AtDuration: cells.duration(2),
        MaType: meal(cells, 1),
      }),
  },
  [types.nTravelWftId]: { dayAt: 0, descAt: [6, 6], text: travel },
  [types.nSimpleCheckWftId]: {
    dayAt: 0,
    text: ({ at, day }) => lpk("hr_am.simple.extinfo", { BeginDay: day(0), EndDay: day(1), Days: at(2) }),
  },
};

export function TranslateOper(nWftId: number, stExtInfo: string, stWfeId: string): string {
  return !stExtInfo ? "" : (summaries[nWftId]?.text(new Cells(stExtInfo, stWfeId)) ?? "");
}

/** Returns the day for which the request was made. */
export function TranslateTime(nWftId: number, stExtInfo: string): string {
  const summary = summaries[nWftId];
  return summary && stExtInfo ? new Cells(stExtInfo).day(summary.dayAt) : "";
}

export function TranslateDesc(nWftId: number, stExtInfo: string, stWfeId: string): string {
  const cells = new Cells(stExtInfo || "", stWfeId);
  const [current, earlier] = summaries[nWftId]?.descAt ?? [-1, -1];
  return cells.at(cells.hasDayLength ? current : earlier);
}
