/** A vacation adjustment: whose balance, why, and by how much. The scheme says which of the sections a form has. */
import { date, endTime, fieldSet, number, request, textArea, textBox, timeOfDay } from "#forms";
import { requestTypes } from "../../request-types.ts";
import { applicant, precursor } from "../applicant.ts";
import { length } from "../duration-field.ts";
import { vacationType } from "../offered-types.ts";
import { wholeDay } from "../time-span.ts";
import {
  dayCount,
  entered,
  marker,
  plannedDay,
  shownTime,
  times,
  timesAdjustment,
  withLegacyMinutes,
} from "./field-types.ts";

const [hasLengths, hasTimes] = [{ with: "Remaining Minutes Detla" }, { with: "Remaining Times Detla" }];
/** All that a leave or a trip fills in comes and goes with these. */
const [hasLeave, hasTravel] = [{ with: "Actual Dur." }, { with: "Days" }];
const plan = { ...hasLeave, readOnly: true, group: "hr_am.vaadj.leaveinf.Leave Plan" };
const actual = { ...hasLeave, required: true, group: "hr_am.vaadj.leaveinf.Actual Leave" };

export const sections = {
  "Vacation Info": fieldSet("hr_am.vaadj.Vacation Info", {
    Precursor: precursor(requestTypes.nChangeVaTypeWftId),
    "Vacation Type": vacationType,
    ...applicant,
    Reason: textArea("hr_am.vaadj.Reason:", { required: true }),
  }),
  "Leave Info": fieldSet("hr_am.vaadj.Leave Info", {
    "Actual Dur.": marker("Actual Dur."),
    Precursor: request(
      "hr_am.wf.Precursor:",
      { nState: 3, nWfType: requestTypes.nLeaveWftId },
      { ...hasLeave, required: true, none: false, link: "always" },
    ),
    "!Begin Day": plannedDay("hr_am.Leave.Begin Day:", { ...plan, legacyNames: "~Begin Day", name: "Begin Day" }),
    "!Begin Offset": shownTime("hr_am.Leave.Begin Time:", 0, {
      ...plan,
      legacyNames: "~Begin Offset",
      name: "Begin Offset",
    }),
    "!End Day": plannedDay("hr_am.Leave.End Day:", { ...plan, legacyNames: "~End Day", name: "End Day" }),
    "!End Offset": shownTime("hr_am.Leave.End Time:", wholeDay, {
      ...plan,
      legacyNames: "~End Offset",
      name: "End Offset",
    }),
    "!LeaveDuration": length(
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
    "!AdjLeaveDuration": length(
      "hr_am.Leave.Leave Duration:",
      { minutes: "~ActualDurationSaveMinutesValue", text: "~Leave Info_Actual Dur.SaveRawValue" },
      { ...actual, required: false, name: "Leave Info_Actual Dur.", member: "LeaveAdjDuration", legacyDayLength: 0 },
    ),
  }),
  "Travel Info": fieldSet("hr_am.vaadj.Travel Info", {
    Precursor: request(
      "hr_am.wf.Precursor:",
      { nState: 3, nWfType: requestTypes.nTravelWftId },
      { ...hasTravel, required: true, link: "never" },
    ),
    "!Begin Day": date("hr_am.vaadj.trvinf.Departure Day:", {
      ...hasTravel,
      required: true,
      legacyNames: "~Begin Day",
      name: "Travel Info_Begin Day",
    }),
    "!End Day": date("hr_am.vaadj.trvinf.Arrival Day:", {
      ...hasTravel,
      required: true,
      legacyNames: "~End Day",
      name: "Travel Info_End Day",
    }),
    Days: dayCount("hr_am.vaadj.trvinf.Travel Days:", hasTravel),
    "!Destinations": textBox("hr_am.vaadj.trvinf.Destinations:", {
      ...hasTravel,
      required: true,
      legacyNames: "Destinations",
      name: "Travel Info_Destinations",
    }),
  }),
  "Compensation Info": fieldSet("hr_am.vaadj.Compensation Info", {
    "Comp. Minutes": entered(
      "hr_am.vaadj.cmpinf.Compensation Duration:",
      {
        enteredDuration: "!Comp. Minutes",
        older: "~Compensation Info_Comp. MinutesSaveRawValue",
        olderAmount: "~Compensation Info_Comp. MinutesSaveRawValue",
      },
      { required: true, with: "Comp. Minutes" },
    ),
  }),
  "Vacation Adj.": fieldSet("hr_am.vaadj.Vacation Adj.", {
    "!Before Adj Remaining Minutes": length(
      "hr_am.vaadj.Remaining Durations:",
      { minutes: "~Before Ajd Remaining Minutes", text: "~Vacation Adj._Remaining MinutesSaveRawValue" },
      { ...hasLengths, name: "Vacation Adj._Remaining Minutes", legacyDayLength: 0 },
    ),
    "Remaining Minutes Detla": entered(
      "hr_am.vaadj.Adj. Durations:",
      { enteredDuration: "!AdjDurations", older: "~AdjDurationsSaveRawValue", olderAmount: "~AdjDurations" },
      { ...hasLengths, name: "AdjDurations" },
    ),
    "!AdjDurationsResult": withLegacyMinutes(
      length(
        "hr_am.vaadj.Adj. Result:",
        { text: "~AdjDurationsResult" },
        { ...hasLengths, name: "AdjDurationsResult", legacyDayLength: 0 },
      ),
      "~Before Ajd Remaining Minutes",
      "Remaining Minutes Detla",
    ),
    "!Before Adj Roll Minutes": length(
      "hr_am.vaadj.Roll-in Durations:",
      { minutes: "~Before Adj Roll Minutes", text: "~Vacation Adj._Roll-in MinutesSaveRawValue" },
      { ...hasLengths, name: "Vacation Adj._Roll-in Minutes", legacyDayLength: 0 },
    ),
    "Roll-in Minutes Detla": entered(
      "hr_am.vaadj.Adj. Durations:",
      {
        enteredDuration: "!AdjRollDurations",
        older: "~AdjRollDurationsSaveRawValue",
        olderAmount: "~AdjRollDurations",
      },
      { ...hasLengths, name: "AdjRollDurations" },
    ),
    "!AdjRollDurationsResult": withLegacyMinutes(
      length(
        "hr_am.vaadj.Adj. Result:",
        { text: "~AdjRollDurationsResult" },
        { ...hasLengths, name: "AdjRollDurationsResult", legacyDayLength: 0 },
      ),
      "~Before Adj Roll Minutes",
      "Roll-in Minutes Detla",
    ),
    "!Remaining Times": times("hr_am.vaadj.Remaining Times:", {
      ...hasTimes,
      legacyNames: "~Vacation Adj._Remaining TimesSaveRawValue",
      name: "Vacation Adj._Remaining Times",
    }),
    "!AdjTimes": timesAdjustment("hr_am.vaadj.Adj. Times:", "!AdjTimes", {
      ...hasTimes,
      legacyNames: "~AdjTimes",
      name: "AdjTimes",
    }),
    "!AdjTimesResult": times("hr_am.vaadj.Adj. Result:", {
      ...hasTimes,
      legacyNames: "~AdjTimesResult",
      name: "AdjTimesResult",
    }),
    // what the server notes: the number after the adjustment
    "Remaining Times Detla": number("dword", "", { ...hasTimes, hidden: true }),
    Remarks: textArea("Remarks:"),
  }),
};
