/** The sections of a vacation adjustment. The scheme decides which of them a form has. */
import { date, endTime, fieldSet, number, request, textArea, textBox, timeOfDay } from "#forms";
import { requestTypeIds } from "../../request-types.ts";
import { applicantFields, precursorField } from "../applicant.ts";
import { durationField } from "../duration-field.ts";
import { vacationTypeField } from "../offered-types.ts";
import { minutesPerDay } from "../time-span.ts";
import {
  dayCount,
  enteredDuration,
  marker,
  plannedDay,
  shownTime,
  times,
  timesAdjustment,
  withLegacyMinutes,
} from "./field-types.ts";

const [withDurations, withTimes] = [{ with: "Remaining Minutes Detla" }, { with: "Remaining Times Detla" }];
/** Options of the fields about a leave or a trip: the fields are present if the scheme's section has this value. */
const [withLeave, withTravel] = [{ with: "Actual Dur." }, { with: "Days" }];
const plan = { ...withLeave, readOnly: true, group: "hr_am.vaadj.leaveinf.Leave Plan" };
const actual = { ...withLeave, required: true, group: "hr_am.vaadj.leaveinf.Actual Leave" };

export const sections = {
  "Vacation Info": fieldSet("hr_am.vaadj.Vacation Info", {
    Precursor: precursorField(requestTypeIds.nChangeVaTypeWftId),
    "Vacation Type": vacationTypeField,
    ...applicantFields,
    Reason: textArea("hr_am.vaadj.Reason:", { required: true }),
  }),
  "Leave Info": fieldSet("hr_am.vaadj.Leave Info", {
    "Actual Dur.": marker("Actual Dur."),
    Precursor: request(
      "hr_am.wf.Precursor:",
      { nState: 3, nWfType: requestTypeIds.nLeaveWftId },
      { ...withLeave, required: true, none: false, link: "always" },
    ),
    "!Begin Day": plannedDay("hr_am.Leave.Begin Day:", { ...plan, legacyNames: "~Begin Day", name: "Begin Day" }),
    "!Begin Offset": shownTime("hr_am.Leave.Begin Time:", 0, {
      ...plan,
      legacyNames: "~Begin Offset",
      name: "Begin Offset",
    }),
    "!End Day": plannedDay("hr_am.Leave.End Day:", { ...plan, legacyNames: "~End Day", name: "End Day" }),
    "!End Offset": shownTime("hr_am.Leave.End Time:", minutesPerDay, {
      ...plan,
      legacyNames: "~End Offset",
      name: "End Offset",
    }),
    "!LeaveDuration": durationField(
      "hr_am.Leave.Leave Duration:",
      { minutes: "~LeaveDurationSaveValue", text: "~LeaveDuration" },
      { ...plan, name: "_LeaveDuration", legacyDayLength: 0 },
    ),
    "Begin Day": date("hr_am.Leave.Begin Day:", { ...actual, name: "Actual_Begin Day", member: "AdjBeginDay" }),
    "Begin Offset": timeOfDay("hr_am.Leave.Begin Time:", {
      ...actual,
      name: "Actual_Begin Offset",
      member: "AdjBeginOffset",
    }),
    "End Day": date("hr_am.Leave.End Day:", { ...actual, name: "Actual_End Day", member: "AdjEndDay" }),
    "End Offset": endTime("hr_am.Leave.End Time:", { ...actual, name: "Actual_End Offset", member: "AdjEndOffset" }),
    "!AdjLeaveDuration": durationField(
      "hr_am.Leave.Leave Duration:",
      { minutes: "~ActualDurationSaveMinutesValue", text: "~Leave Info_Actual Dur.SaveRawValue" },
      { ...actual, required: false, name: "Leave Info_Actual Dur.", member: "LeaveAdjDuration", legacyDayLength: 0 },
    ),
  }),
  "Travel Info": fieldSet("hr_am.vaadj.Travel Info", {
    Precursor: request(
      "hr_am.wf.Precursor:",
      { nState: 3, nWfType: requestTypeIds.nTravelWftId },
      { ...withTravel, required: true, link: "never" },
    ),
    "!Begin Day": date("hr_am.vaadj.trvinf.Departure Day:", {
      ...withTravel,
      required: true,
      legacyNames: "~Begin Day",
      name: "Travel Info_Begin Day",
    }),
    "!End Day": date("hr_am.vaadj.trvinf.Arrival Day:", {
      ...withTravel,
      required: true,
      legacyNames: "~End Day",
      name: "Travel Info_End Day",
    }),
    Days: dayCount("hr_am.vaadj.trvinf.Travel Days:", withTravel),
    "!Destinations": textBox("hr_am.vaadj.trvinf.Destinations:", {
      ...withTravel,
      required: true,
      legacyNames: "Destinations",
      name: "Travel Info_Destinations",
    }),
  }),
  "Compensation Info": fieldSet("hr_am.vaadj.Compensation Info", {
    "Comp. Minutes": enteredDuration(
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
    "!Before Adj Remaining Minutes": durationField(
      "hr_am.vaadj.Remaining Durations:",
      { minutes: "~Before Ajd Remaining Minutes", text: "~Vacation Adj._Remaining MinutesSaveRawValue" },
      { ...withDurations, name: "Vacation Adj._Remaining Minutes", legacyDayLength: 0 },
    ),
    "Remaining Minutes Detla": enteredDuration(
      "hr_am.vaadj.Adj. Durations:",
      { entered: "!AdjDurations", legacyText: "~AdjDurationsSaveRawValue", legacyAmount: "~AdjDurations" },
      { ...withDurations, name: "AdjDurations" },
    ),
    "!AdjDurationsResult": withLegacyMinutes(
      durationField(
        "hr_am.vaadj.Adj. Result:",
        { text: "~AdjDurationsResult" },
        { ...withDurations, name: "AdjDurationsResult", legacyDayLength: 0 },
      ),
      "~Before Ajd Remaining Minutes",
      "Remaining Minutes Detla",
    ),
    "!Before Adj Roll Minutes": durationField(
      "hr_am.vaadj.Roll-in Durations:",
      { minutes: "~Before Adj Roll Minutes", text: "~Vacation Adj._Roll-in MinutesSaveRawValue" },
      { ...withDurations, name: "Vacation Adj._Roll-in Minutes", legacyDayLength: 0 },
    ),
    "Roll-in Minutes Detla": enteredDuration(
      "hr_am.vaadj.Adj. Durations:",
      {
        entered: "!AdjRollDurations",
        legacyText: "~AdjRollDurationsSaveRawValue",
        legacyAmount: "~AdjRollDurations",
      },
      { ...withDurations, name: "AdjRollDurations" },
    ),
    "!AdjRollDurationsResult": withLegacyMinutes(
      durationField(
        "hr_am.vaadj.Adj. Result:",
        { text: "~AdjRollDurationsResult" },
        { ...withDurations, name: "AdjRollDurationsResult", legacyDayLength: 0 },
      ),
      "~Before Adj Roll Minutes",
      "Roll-in Minutes Detla",
    ),
    "!Remaining Times": times("hr_am.vaadj.Remaining Times:", {
      ...withTimes,
      legacyNames: "~Vacation Adj._Remaining TimesSaveRawValue",
      name: "Vacation Adj._Remaining Times",
    }),
    "!AdjTimes": timesAdjustment("hr_am.vaadj.Adj. Times:", "!AdjTimes", {
      ...withTimes,
      legacyNames: "~AdjTimes",
      name: "AdjTimes",
    }),
    "!AdjTimesResult": times("hr_am.vaadj.Adj. Result:", {
      ...withTimes,
      legacyNames: "~AdjTimesResult",
      name: "AdjTimesResult",
    }),
    // the server expects the number after the adjustment here, not the difference
    "Remaining Times Detla": number("dword", "", { ...withTimes, hidden: true }),
    Remarks: textArea("Remarks:"),
  }),
};
