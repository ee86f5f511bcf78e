/** The model of vacation adjustments for third-party code. */
import { lpk } from "#client";
import { type Field, formModel } from "#forms";
import { type CConfig, FormatTimeByOffsetMinutes } from "#records";
import type { Duration } from "../duration-field.ts";
import { minutesPerDay } from "../time-span.ts";
import { unlimitedTimesMarker } from "./amounts.ts";
import { minutesPerHour, toSavedAmountWithUnit } from "./field-types.ts";
import { adjustmentFormSections } from "./sections.ts";

const minutesOf = ({ value }: Field<Duration | null>): number => value?.minutes ?? 0;
const dayLengthOf = ({ value }: Field<Duration | null>): number => value?.dayLength ?? 0;
const amountInUnitOf = ({ value, unit }: Field<number | null>): number => (value ?? 0) / unit;
const timeTextOf = ({ value }: Field<number | null>, isEnd = false): string =>
  value === null ? "" : FormatTimeByOffsetMinutes(value, isEnd);
const displayedCountOf = ({ value }: Field<number | null>): number | string =>
  value === unlimitedTimesMarker ? lpk("<Any>") : (value ?? 0);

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

export class CWftChangeVacation extends formModel(adjustmentFormSections, {
  GetLeaveInfoAdjBeginDaySV: "GetLeaveInfoAdjBeginDay",
  GetLeaveInfoAdjEndDaySV: "GetLeaveInfoAdjEndDay",
}) {
  readonly nAnyTimesFlag1 = unlimitedTimesMarker; // means "any number of times" in fields
  readonly nAnyTimesFlag2 = -1; // means "any number of times" on the server

  constructor(form?: CConfig) {
    super(form);
    this.setPrecursorSectionName("iVacationInfo");
    Object.assign(this, {
      ResetVacationAdj: this.makeResetWithUnits(this.ResetVacationAdj),
      ResetCompensationInfo: this.makeResetWithUnits(this.ResetCompensationInfo),
    });
  }
  private makeResetWithUnits(reset: ResetSectionFunction): ResetSectionFunction {
    return (values) => {
      reset(values);
      for (const [property, [section, key]] of Object.entries(fieldWithUnitByOldName)) {
        const field = this.fields[section as "Vacation Adj."][key as "Roll-in Minutes Detla"];
        if (property in values) field.unit = String(values[property]).endsWith(",d") ? minutesPerDay : minutesPerHour;
      }
    };
  }
  protected override findFieldByPropertyName(section: string, property: string) {
    const field = this.fields[section as "Vacation Adj."]?.[fieldKeyByOldName[property] as "Remarks"];
    return field ? { field: field as Field, part: "value" as const } : super.findFieldByPropertyName(section, property);
  }

  override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
    if (property in getterByOldName) return this[getterByOldName[property as keyof typeof getterByOldName]]() as T;
    const [section, key] = fieldWithUnitByOldName[property] ?? [];
    if (section)
      return toSavedAmountWithUnit(this.fields[section as "Vacation Adj."][key as "Roll-in Minutes Detla"]) as T;
    // third-party code expects texts for the days and times of a leave
    const leaveField =
      record === "iLeaveInfo" ? this.findFieldByPropertyName("Leave Info", property)?.field : undefined;
    if (leaveField?.control === "day" || leaveField?.control === "time") return leaveField.text as T;
    return super._ReadProperty(record, property, otherwise);
  }

  private get info() {
    return this.fields["Vacation Info"];
  }
  GetEmployee = () => this.info.Employee.value ?? 0; // the employee's id
  GetDptTxt = () => this.info["!Dpt"].value; // name of the employee's department
  GetVacationType = () => this.info["Vacation Type"].value ?? 0; // the type's id
  GetReason = () => this.info.Reason.value;

  private get balance() {
    return this.fields["Vacation Adj."];
  }
  GetVacationAdjBeforeAdjRM = () => minutesOf(this.balance["!Before Adj Remaining Minutes"]); // remaining minutes
  GetVacationAdjBeforeAdjRMTxt = () => this.balance["!Before Adj Remaining Minutes"].text; // as text
  GetVacationAdj = () => amountInUnitOf(this.balance["Remaining Minutes Detla"]); // change in hours or days
  GetVacationAdjTxt = () => this.balance["Remaining Minutes Detla"].text; // text of the change
  GetVacationAdjResultSV = () => this.balance["!AdjDurationsResult"].value?.minutes ?? ""; // minutes after the change
  GetVacationAdjResultTxt = () => this.balance["!AdjDurationsResult"].text; // balance after the change
  GetVacationRollInAdjBeforeAdjRM = () => this.balance["!Before Adj Roll Minutes"].value?.minutes ?? ""; // in minutes
  GetVacationRollInAdjBeforeAdjRMTxt = () => this.balance["!Before Adj Roll Minutes"].text; // as text
  GetVacationRollInAdj = () => {
    // change of the rolled-in time, in hours or days
    const rollInField = this.balance["Roll-in Minutes Detla"];
    return rollInField.value === null ? "" : amountInUnitOf(rollInField);
  };
  GetVacationRollInAdjTxt = () => this.balance["Roll-in Minutes Detla"].text; // text of the change
  GetVacationRollInAdjResultTxt = () => this.balance["!AdjRollDurationsResult"].text; // text of the result
  GetVacationAdjBeforeRemainingTimes = () => this.balance["!Remaining Times"].value ?? 0; // before the change
  GetVacationAdjBeforeRemainingTimesTxt = () => displayedCountOf(this.balance["!Remaining Times"]);
  GetVacationAdjAdjTimes = () => this.balance["!AdjTimes"].value ?? ""; // change of the number of times
  GetVacationAdjAdjResultTimes = () => displayedCountOf(this.balance["!AdjTimesResult"]); // times after the change
  GetVacationAdjRemarks = () => this.balance.Remarks.value;

  private get leave() {
    return this.fields["Leave Info"];
  }
  GetLeaveInfoPrecursor = () => this.leave.Precursor.value || 0; // id of the adjusted leave request
  GetLeaveInfoBeginDayTxt = () => this.leave["!Begin Day"].value;
  GetLeaveInfoBeginOffsetTxt = () => this.leave["!Begin Offset"].text;
  GetLeaveInfoEndDayTxt = () => this.leave["!End Day"].value;
  GetLeaveInfoEndOffsetTxt = () => this.leave["!End Offset"].text;
  GetLeaveInfoLeaveDuration = () => minutesOf(this.leave["!LeaveDuration"]); // planned minutes
  GetLeaveInfoLeaveDayLen = () => dayLengthOf(this.leave["!LeaveDuration"]); // hours of a day
  GetLeaveInfoLeaveDurationTxt = () => this.leave["!LeaveDuration"].text;
  GetLeaveInfoAdjBeginOffset = () => timeTextOf(this.leave["Begin Offset"]); // actual begin
  GetLeaveInfoAdjEndOffset = () => timeTextOf(this.leave["End Offset"], true); // actual end
  GetLeaveInfoLeaveAdjDuration = () => minutesOf(this.leave["!AdjLeaveDuration"]); // actual minutes
  GetLeaveInfoLeaveAdjDayLen = () => dayLengthOf(this.leave["!AdjLeaveDuration"]); // hours of a day
  GetLeaveInfoLeaveAdjDurationTxt = () => this.leave["!AdjLeaveDuration"].text;

  private get travel() {
    return this.fields["Travel Info"];
  }
  GetTravelInfoPrecursor = () => this.travel.Precursor.value || 0; // id of the travel request
  GetTravelDays = () => this.travel.Days.value ?? 0;
  GetTravelDaysTxt = () => this.travel.Days.text;
  GetTravelBeginDayTxt = () => this.travel["!Begin Day"].value;
  GetTravelEndDayTxt = () => this.travel["!End Day"].value;
  GetTravelDestinations = () => this.travel["!Destinations"].value;

  GetCompensationInfoCompMinutes = () => this.fields["Compensation Info"]["Comp. Minutes"].value ?? 0;
  GetCompensationInfoCompMinutesSV = () => amountInUnitOf(this.fields["Compensation Info"]["Comp. Minutes"]); // hours or days
}
