/** The sections of a vacation adjustment. The scheme decides which of them a form has. */
import { date, endTime, fieldSet, number, requestPicker, textArea, textBox, timeOfDay } from "#forms";
import { requestTypeIds } from "../../request-types.ts";
import { applicantFields, makePrecursorField } from "../applicant.ts";
import { makeDurationField } from "../duration-field.ts";
import { vacationTypeField } from "../offered-types.ts";
import { minutesPerDay } from "../time-span.ts";
import {
  makeAddedVacationUsesField,
  makeDayCountField,
  makeEnteredDurationField,
  makeHiddenMarkerOfUsedSection,
  makePlannedDayField,
  makeReadOnlyTimeField,
  makeRemainingVacationUsesField,
  withMinutesComputedForOldRequests,
} from "./field-types.ts";

/**
 * One scheme value switches a whole group in "Vacation Adj.": the six duration fields, roll-in
 * balance included, hang on "Remaining Minutes Detla", and the four fields that count uses hang on
 * "Remaining Times Detla". `Remarks` depends on neither. The spelling "Detla" is part of the
 * stored key. The same string is also a property name below, and the minutes of old results are
 * read under it, so a corrected spelling in one place would no longer match the others. Fields
 * spread these objects into new ones, so a `name` given to one field doesn't reach its neighbours.
 */
const [durationFieldOptions, timesFieldOptions] = [
  { with: "Remaining Minutes Detla" },
  { with: "Remaining Times Detla" },
];
/** Options of the fields about a leave or a trip: the fields are present if the scheme's section has this value. */
const [leaveFieldOptions, travelFieldOptions] = [{ with: "Actual Dur." }, { with: "Days" }];
/**
 * Read-only applies to the user, not to code: picking a leave still assigns these values, and
 * choosing another employee clears them. The group label is needed because the planned and the
 * actual fields have the same captions, such as "hr_am.Leave.Begin Day:". Keys and names cross
 * over here. The planned day has the key "!Begin Day" and the name "Begin Day", while the field
 * with the key "Begin Day" is the actual day, named "Actual_Begin Day". Whoever looks up a field
 * must know which of the two is meant, or planned and actual values get swapped.
 */
const plannedLeaveFieldOptions = { ...leaveFieldOptions, readOnly: true, group: "hr_am.vaadj.leaveinf.Leave Plan" };
/**
 * The user answers the actual days and times, hence `required`. "!AdjLeaveDuration" sets
 * `required` back to false because it is computed from those answers and stays null while no
 * vacation type is known. That override works only because it stands after the spread. The balance
 * changes by planned minus actual minutes: 960 planned and 480 actual give back 480, while 1440
 * actual give -480. If either duration is null, the difference counts as 0, so an unfinished form
 * changes nothing.
 */
const actualLeaveFieldOptions = { ...leaveFieldOptions, required: true, group: "hr_am.vaadj.leaveinf.Actual Leave" };

/**
 * The property names are the keys by which the rules and the model find fields, so renaming one
 * breaks them. If several causes are present, the leave wins over the trip, and the trip over the
 * compensation. "!End Offset" passes `minutesPerDay` so that a stored 0 means the end of the day,
 * whereas 0 stays 0 for "!Begin Offset". The minutes key of each balance before the adjustment
 * must equal the one given to its result field, misspelling "Ajd" included: an old request with
 * 2400 minutes before and -480 added then gets the result 1920. A missing key would count as 0.
 */
export const adjustmentFormSections = {
  "Vacation Info": fieldSet("hr_am.vaadj.Vacation Info", {
    Precursor: makePrecursorField(requestTypeIds.nChangeVaTypeWftId),
    "Vacation Type": vacationTypeField,
    ...applicantFields,
    Reason: textArea("hr_am.vaadj.Reason:", { required: true }),
  }),
  "Leave Info": fieldSet("hr_am.vaadj.Leave Info", {
    "Actual Dur.": makeHiddenMarkerOfUsedSection("Actual Dur."),
    Precursor: requestPicker(
      "hr_am.wf.Precursor:",
      { nState: 3, nWfType: requestTypeIds.nLeaveWftId },
      { ...leaveFieldOptions, required: true, none: false, link: "always" },
    ),
    "!Begin Day": makePlannedDayField("hr_am.Leave.Begin Day:", {
      ...plannedLeaveFieldOptions,
      legacyNames: "~Begin Day",
      name: "Begin Day",
    }),
    "!Begin Offset": makeReadOnlyTimeField("hr_am.Leave.Begin Time:", 0, {
      ...plannedLeaveFieldOptions,
      legacyNames: "~Begin Offset",
      name: "Begin Offset",
    }),
    "!End Day": makePlannedDayField("hr_am.Leave.End Day:", {
      ...plannedLeaveFieldOptions,
      legacyNames: "~End Day",
      name: "End Day",
    }),
    "!End Offset": makeReadOnlyTimeField("hr_am.Leave.End Time:", minutesPerDay, {
      ...plannedLeaveFieldOptions,
      legacyNames: "~End Offset",
      name: "End Offset",
    }),
    "!LeaveDuration": makeDurationField(
      "hr_am.Leave.Leave Duration:",
      { minutes: "~LeaveDurationSaveValue", text: "~LeaveDuration" },
      { ...plannedLeaveFieldOptions, name: "_LeaveDuration", legacyDayLength: 0 },
    ),
    "Begin Day": date("hr_am.Leave.Begin Day:", {
      ...actualLeaveFieldOptions,
      name: "Actual_Begin Day",
      member: "AdjBeginDay",
    }),
    "Begin Offset": timeOfDay("hr_am.Leave.Begin Time:", {
      ...actualLeaveFieldOptions,
      name: "Actual_Begin Offset",
      member: "AdjBeginOffset",
    }),
    "End Day": date("hr_am.Leave.End Day:", {
      ...actualLeaveFieldOptions,
      name: "Actual_End Day",
      member: "AdjEndDay",
    }),
    "End Offset": endTime("hr_am.Leave.End Time:", {
      ...actualLeaveFieldOptions,
      name: "Actual_End Offset",
      member: "AdjEndOffset",
    }),
    "!AdjLeaveDuration": makeDurationField(
      "hr_am.Leave.Leave Duration:",
      { minutes: "~ActualDurationSaveMinutesValue", text: "~Leave Info_Actual Dur.SaveRawValue" },
      {
        ...actualLeaveFieldOptions,
        required: false,
        name: "Leave Info_Actual Dur.",
        member: "LeaveAdjDuration",
        legacyDayLength: 0,
      },
    ),
  }),
  "Travel Info": fieldSet("hr_am.vaadj.Travel Info", {
    Precursor: requestPicker(
      "hr_am.wf.Precursor:",
      { nState: 3, nWfType: requestTypeIds.nTravelWftId },
      { ...travelFieldOptions, required: true, link: "never" },
    ),
    "!Begin Day": date("hr_am.vaadj.trvinf.Departure Day:", {
      ...travelFieldOptions,
      required: true,
      legacyNames: "~Begin Day",
      name: "Travel Info_Begin Day",
    }),
    "!End Day": date("hr_am.vaadj.trvinf.Arrival Day:", {
      ...travelFieldOptions,
      required: true,
      legacyNames: "~End Day",
      name: "Travel Info_End Day",
    }),
    Days: makeDayCountField("hr_am.vaadj.trvinf.Travel Days:", travelFieldOptions),
    "!Destinations": textBox("hr_am.vaadj.trvinf.Destinations:", {
      ...travelFieldOptions,
      required: true,
      legacyNames: "Destinations",
      name: "Travel Info_Destinations",
    }),
  }),
  "Compensation Info": fieldSet("hr_am.vaadj.Compensation Info", {
    "Comp. Minutes": makeEnteredDurationField(
      "hr_am.vaadj.cmpinf.Compensation Duration:",
      {
        entered: "!Comp. Minutes",
        legacyText: "~Compensation Info_Comp. MinutesSaveRawValue",
        legacyAmount: "~Compensation Info_Comp. MinutesSaveRawValue",
      },
      { required: true, with: "Comp. Minutes" },
    ),
  }),
  "Vacation Adj.": fieldSet("hr_am.vaadj.Vacation Adj.", {
    "!Before Adj Remaining Minutes": makeDurationField(
      "hr_am.vaadj.Remaining Durations:",
      { minutes: "~Before Ajd Remaining Minutes", text: "~Vacation Adj._Remaining MinutesSaveRawValue" },
      { ...durationFieldOptions, name: "Vacation Adj._Remaining Minutes", legacyDayLength: 0 },
    ),
    "Remaining Minutes Detla": makeEnteredDurationField(
      "hr_am.vaadj.Adj. Durations:",
      { entered: "!AdjDurations", legacyText: "~AdjDurationsSaveRawValue", legacyAmount: "~AdjDurations" },
      { ...durationFieldOptions, name: "AdjDurations" },
    ),
    "!AdjDurationsResult": withMinutesComputedForOldRequests(
      makeDurationField(
        "hr_am.vaadj.Adj. Result:",
        { text: "~AdjDurationsResult" },
        { ...durationFieldOptions, name: "AdjDurationsResult", legacyDayLength: 0 },
      ),
      "~Before Ajd Remaining Minutes",
      "Remaining Minutes Detla",
    ),
    "!Before Adj Roll Minutes": makeDurationField(
      "hr_am.vaadj.Roll-in Durations:",
      { minutes: "~Before Adj Roll Minutes", text: "~Vacation Adj._Roll-in MinutesSaveRawValue" },
      { ...durationFieldOptions, name: "Vacation Adj._Roll-in Minutes", legacyDayLength: 0 },
    ),
    "Roll-in Minutes Detla": makeEnteredDurationField(
      "hr_am.vaadj.Adj. Durations:",
      {
        entered: "!AdjRollDurations",
        legacyText: "~AdjRollDurationsSaveRawValue",
        legacyAmount: "~AdjRollDurations",
      },
      { ...durationFieldOptions, name: "AdjRollDurations" },
    ),
    "!AdjRollDurationsResult": withMinutesComputedForOldRequests(
      makeDurationField(
        "hr_am.vaadj.Adj. Result:",
        { text: "~AdjRollDurationsResult" },
        { ...durationFieldOptions, name: "AdjRollDurationsResult", legacyDayLength: 0 },
      ),
      "~Before Adj Roll Minutes",
      "Roll-in Minutes Detla",
    ),
    "!Remaining Times": makeRemainingVacationUsesField("hr_am.vaadj.Remaining Times:", {
      ...timesFieldOptions,
      legacyNames: "~Vacation Adj._Remaining TimesSaveRawValue",
      name: "Vacation Adj._Remaining Times",
    }),
    "!AdjTimes": makeAddedVacationUsesField("hr_am.vaadj.Adj. Times:", "!AdjTimes", {
      ...timesFieldOptions,
      legacyNames: "~AdjTimes",
      name: "AdjTimes",
    }),
    "!AdjTimesResult": makeRemainingVacationUsesField("hr_am.vaadj.Adj. Result:", {
      ...timesFieldOptions,
      legacyNames: "~AdjTimesResult",
      name: "AdjTimesResult",
    }),
    // the server expects the number after the adjustment here, not the difference
    "Remaining Times Detla": number("dword", "", { ...timesFieldOptions, hidden: true }),
    Remarks: textArea("Remarks:"),
  }),
};
