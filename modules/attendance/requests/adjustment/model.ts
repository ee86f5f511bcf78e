/** The model of vacation adjustments for third-party code. */
import { lpk } from "#client";
import { defineFormModel, type Field } from "#forms";
import { type CConfig, FormatTimeByOffsetMinutes } from "#records";
import type { Duration } from "../duration-field.ts";
import { minutesPerDay } from "../time-span.ts";
import { unlimitedUsesMarker } from "./amounts.ts";
import { minutesPerHour, toSavedAmountWithUnit } from "./field-types.ts";
import { adjustmentFormSections } from "./sections.ts";

const minutesOf = ({ value }: Field<Duration | null>): number => value?.minutes ?? 0;
const dayLengthOf = ({ value }: Field<Duration | null>): number => value?.dayLength ?? 0;
const amountInUnitOf = ({ value, unit }: Field<number | null>): number => (value ?? 0) / unit;
const timeTextOf = ({ value }: Field<number | null>, isEnd = false): string =>
  value === null ? "" : FormatTimeByOffsetMinutes(value, isEnd);
const displayedRemainingUsesOf = ({ value }: Field<number | null>): number | string =>
  value === unlimitedUsesMarker ? lpk("<Any>") : (value ?? 0);

/** Members for third-party code whose names can't be derived from the names of the form's values. */
const fieldKeyByOldName: Record<string, string> = {
  nRollInMinutesDetla: "Roll-in Minutes Detla",
  nRemainingTimesSRV: "!Remaining Times",
  nAdjTimesSV: "!AdjTimes",
  nAdjTimesResultSV: "!AdjTimesResult",
};

/** Members that return the value as the user has entered it, with its unit: "2,d". */
const fieldWithUnitByOldName: Record<string, readonly [section: string, key: string]> = {
  stAdjDurationsSaveRawValue: ["Vacation Adj.", "Remaining Minutes Detla"],
  stAdjRollDurationsSaveRawValue: ["Vacation Adj.", "Roll-in Minutes Detla"],
  stCompMinutesSRV: ["Compensation Info", "Comp. Minutes"],
};
/** Members that aren't values of the form, with the getters that return them. */
const getterByOldName = {
  nBeforeAdjRemainingMinutes: "GetVacationAdjBeforeAdjRM",
  stBeforeAdjRemainingMinutesSRVTxt: "GetVacationAdjBeforeAdjRMTxt",
  nAdjDurationSaveValue: "GetVacationAdj",
  stAdjDurationSaveRawValueTxt: "GetVacationAdjTxt",
  nAdjDurationsResultSaveValue: "GetVacationAdjResultSV",
  stAdjDurationsResultSaveRawValueTxt: "GetVacationAdjResultTxt",
  nBeforeAdjRollRemainingMinutes: "GetVacationRollInAdjBeforeAdjRM",
  stBeforeAdjRollRemainingMinutesSRVTxt: "GetVacationRollInAdjBeforeAdjRMTxt",
  nAdjRollDurationsSaveValue: "GetVacationRollInAdj",
  stAdjRollDurationsSaveRawValueTxt: "GetVacationRollInAdjTxt",
  stAdjRollDurationsResultSaveRawValueTxt: "GetVacationRollInAdjResultTxt",
  nLeaveDurationSV: "GetLeaveInfoLeaveDuration",
  nDayLen: "GetLeaveInfoLeaveDayLen",
  stLeaveDurationSRVTxt: "GetLeaveInfoLeaveDurationTxt",
  nAdjBeginDay: "GetLeaveInfoAdjBeginDaySV",
  nAdjEndDay: "GetLeaveInfoAdjEndDaySV",
  nLeaveAdjDurationSV: "GetLeaveInfoLeaveAdjDuration",
  nAdjDayLen: "GetLeaveInfoLeaveAdjDayLen",
  stLeaveAdjDurationSRVTxt: "GetLeaveInfoLeaveAdjDurationTxt",
  stDaysSVTxt: "GetTravelDaysTxt",
  fCompMinutesSV: "GetCompensationInfoCompMinutesSV",
} as const;
type ResetSectionFunction = (values: Record<string, unknown>) => void;

export class CWftChangeVacation extends defineFormModel(adjustmentFormSections, {
  GetLeaveInfoAdjBeginDaySV: "GetLeaveInfoAdjBeginDay",
  GetLeaveInfoAdjEndDaySV: "GetLeaveInfoAdjEndDay",
}) {
  /** Means any number of uses: `nAnyTimesFlag1` in the form, `nAnyTimesFlag2` on the server. */
  readonly nAnyTimesFlag1 = unlimitedUsesMarker;
  readonly nAnyTimesFlag2 = -1;

  constructor(form?: CConfig) {
    super(form);
    this.setPrecursorSectionName("iVacationInfo");
    Object.assign(this, {
      ResetVacationAdj: this.makeResetThatSetsUnits(this.ResetVacationAdj),
      ResetCompensationInfo: this.makeResetThatSetsUnits(this.ResetCompensationInfo),
    });
  }
  private makeResetThatSetsUnits(reset: ResetSectionFunction): ResetSectionFunction {
    return (values) => {
      reset(values);
      for (const [property, [section, key]] of Object.entries(fieldWithUnitByOldName)) {
        const field = this.fields[section as "Vacation Adj."][key as "Roll-in Minutes Detla"];
        if (property in values) field.unit = String(values[property]).endsWith(",d") ? minutesPerDay : minutesPerHour;
      }
    };
  }
  protected override findFieldPart(section: string, property: string) {
    const field = this.fields[section as "Vacation Adj."]?.[fieldKeyByOldName[property] as "Remarks"];
    return field ? { field: field as Field, part: "value" as const } : super.findFieldPart(section, property);
  }

  override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
    if (property in getterByOldName) return this[getterByOldName[property as keyof typeof getterByOldName]]() as T;
    const [section, key] = fieldWithUnitByOldName[property] ?? [];
    if (section)
      return toSavedAmountWithUnit(this.fields[section as "Vacation Adj."][key as "Roll-in Minutes Detla"]) as T;
    // third-party code expects texts for the days and times of a leave
    const leaveField = record === "iLeaveInfo" ? this.findFieldPart("Leave Info", property)?.field : undefined;
    if (leaveField?.control === "day" || leaveField?.control === "time") return leaveField.text as T;
    return super._ReadProperty(record, property, otherwise);
  }

  private get info() {
    return this.fields["Vacation Info"];
  }
  GetEmployee = () => this.info.Employee.value ?? 0;
  /** Returns the name of the employee's department. */
  GetDptTxt = () => this.info["!Dpt"].value;
  GetVacationType = () => this.info["Vacation Type"].value ?? 0;
  GetReason = () => this.info.Reason.value;

  // These members return the balance before the adjustment, the adjustment, and the result. "RollIn" in a name means the
  // part that remained from the previous period, "Times" the number of uses, and "Txt" the text that the form shows.
  // Balances are in minutes, adjustments in hours or days.
  private get balance() {
    return this.fields["Vacation Adj."];
  }
  GetVacationAdjBeforeAdjRM = () => minutesOf(this.balance["!Before Adj Remaining Minutes"]);
  GetVacationAdjBeforeAdjRMTxt = () => this.balance["!Before Adj Remaining Minutes"].text;
  GetVacationAdj = () => amountInUnitOf(this.balance["Remaining Minutes Detla"]);
  GetVacationAdjTxt = () => this.balance["Remaining Minutes Detla"].text;
  GetVacationAdjResultSV = () => this.balance["!AdjDurationsResult"].value?.minutes ?? "";
  GetVacationAdjResultTxt = () => this.balance["!AdjDurationsResult"].text;
  GetVacationRollInAdjBeforeAdjRM = () => this.balance["!Before Adj Roll Minutes"].value?.minutes ?? "";
  GetVacationRollInAdjBeforeAdjRMTxt = () => this.balance["!Before Adj Roll Minutes"].text;
  GetVacationRollInAdj = () => {
    const carryOverAdjustmentField = this.balance["Roll-in Minutes Detla"];
    return carryOverAdjustmentField.value === null ? "" : amountInUnitOf(carryOverAdjustmentField);
  };
  GetVacationRollInAdjTxt = () => this.balance["Roll-in Minutes Detla"].text;
  GetVacationRollInAdjResultTxt = () => this.balance["!AdjRollDurationsResult"].text;
  GetVacationAdjBeforeRemainingTimes = () => this.balance["!Remaining Times"].value ?? 0;
  GetVacationAdjBeforeRemainingTimesTxt = () => displayedRemainingUsesOf(this.balance["!Remaining Times"]);
  GetVacationAdjAdjTimes = () => this.balance["!AdjTimes"].value ?? "";
  GetVacationAdjAdjResultTimes = () => displayedRemainingUsesOf(this.balance["!AdjTimesResult"]);
  GetVacationAdjRemarks = () => this.balance.Remarks.value;

  // These members return the planned leave, or with "Adj" in their name the actual one. `DayLen` is the hours of a day.
  private get leave() {
    return this.fields["Leave Info"];
  }
  /** Returns the id of the leave request. */
  GetLeaveInfoPrecursor = () => this.leave.Precursor.value || 0;
  GetLeaveInfoBeginDayTxt = () => this.leave["!Begin Day"].value;
  GetLeaveInfoBeginOffsetTxt = () => this.leave["!Begin Offset"].text;
  GetLeaveInfoEndDayTxt = () => this.leave["!End Day"].value;
  GetLeaveInfoEndOffsetTxt = () => this.leave["!End Offset"].text;
  GetLeaveInfoLeaveDuration = () => minutesOf(this.leave["!LeaveDuration"]);
  GetLeaveInfoLeaveDayLen = () => dayLengthOf(this.leave["!LeaveDuration"]);
  GetLeaveInfoLeaveDurationTxt = () => this.leave["!LeaveDuration"].text;
  GetLeaveInfoAdjBeginOffset = () => timeTextOf(this.leave["Begin Offset"]);
  GetLeaveInfoAdjEndOffset = () => timeTextOf(this.leave["End Offset"], true);
  GetLeaveInfoLeaveAdjDuration = () => minutesOf(this.leave["!AdjLeaveDuration"]);
  GetLeaveInfoLeaveAdjDayLen = () => dayLengthOf(this.leave["!AdjLeaveDuration"]);
  GetLeaveInfoLeaveAdjDurationTxt = () => this.leave["!AdjLeaveDuration"].text;

  private get travel() {
    return this.fields["Travel Info"];
  }
  /** Returns the id of the travel request. */
  GetTravelInfoPrecursor = () => this.travel.Precursor.value || 0;
  GetTravelDays = () => this.travel.Days.value ?? 0;
  GetTravelDaysTxt = () => this.travel.Days.text;
  GetTravelBeginDayTxt = () => this.travel["!Begin Day"].value;
  GetTravelEndDayTxt = () => this.travel["!End Day"].value;
  GetTravelDestinations = () => this.travel["!Destinations"].value;

  GetCompensationInfoCompMinutes = () => this.fields["Compensation Info"]["Comp. Minutes"].value ?? 0;
  /** Returns the compensation in hours or days, not in minutes. */
  GetCompensationInfoCompMinutesSV = () => amountInUnitOf(this.fields["Compensation Info"]["Comp. Minutes"]);
}
