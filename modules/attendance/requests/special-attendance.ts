/** Special attendance: some hours of a day shall count as presence, for example after a forgotten punch. */
import {
  alwaysSaved,
  date,
  defineFormModel,
  defineRequestType,
  endTime,
  fieldSet,
  selectOnlyChoice,
  textArea,
  timeOfDay,
} from "#forms";
import { oneDayMicroseconds } from "#records";
import { attendanceModel } from "../managers.ts";
import { requestTypeIds } from "../request-types.ts";
import { addApplicantRules, applicantFields, makePrecursorField } from "./applicant.ts";
import {
  addHrConfirmationRules,
  addManagerConfirmationRules,
  makeHrConfirmSection,
  makeManagerConfirmSection,
  recomputeDayDurationOnChange,
  type WorkMinutesCounter,
} from "./confirmations.ts";
import { makeDurationField } from "./duration-field.ts";
import { confirmationGetters, formatBeginTime, formatEndTime } from "./exposed-times.ts";
import { makeMealAllowanceField, makePresenceTypeField } from "./meal-and-presence.ts";
import { minutesPerDay } from "./time-span.ts";

/**
 * A new request spans the whole day, from minute 0 to minute 1440, until the applicant narrows it.
 * The keys are also the names under which the values are saved, so renaming one would cut the form
 * off from stored requests.
 */
const formSections = {
  "Attend Info": fieldSet("hr_am.sa.Attendant Info", {
    Precursor: makePrecursorField(requestTypeIds.nAttendWftId),
    ...applicantFields,
    "MA Type": makeMealAllowanceField(),
    "Present Type": makePresenceTypeField(),
    Date: date("hr_am.sa.Date:", { required: true }),
    "Begin Offset": alwaysSaved(timeOfDay("hr_am.sa.Begin Time:", { required: true, with: "Date", start: () => 0 })),
    "End Offset": alwaysSaved(
      endTime("hr_am.sa.End Time:", { required: true, with: "Date", start: () => minutesPerDay }),
    ),
    "!Duration": alwaysSaved(
      makeDurationField(
        "hr_am.sa.Attendant Duration:",
        { minutes: "~AttendDurationSaveMinutesValue", text: "~AttendDurationSaveRawValue" },
        { with: "Employee", name: "_AttendDuration", dayLength: 0 },
      ),
    ),
    Reason: textArea("hr_am.sa.Reason:", { optionalColumn: true }),
  }),
  "Manager Confirm": makeManagerConfirmSection("hr_am.sa"),
  "HR Confirm": makeHrConfirmSection("hr_am.sa", { isUnsigned: true }),
};

/**
 * The getters listed here come after the spread, so they would win over one of the same name in
 * confirmationGetters.
 */
export class CWftSpecialCheckAttend extends defineFormModel(formSections, {
  ...confirmationGetters,
  GetAttendInfoBeginOffsetTxt: ({ "Attend Info": info }) => formatBeginTime(info["Begin Offset"]),
  GetAttendInfoEndOffsetTxt: ({ "Attend Info": info }) => formatEndTime(info["End Offset"]),
  // An empty presence type is reported as "0", so readers get a number in text form even when
  // nothing is chosen.
  GetPresentType: ({ "Attend Info": info }) => info["Present Type"].value || "0",
}) {}

/** If the end is before the begin, it is on the next day. */
const countWorkingMinutes: WorkMinutesCounter = (ask, { day, ...times }) => {
  // Begin 1320 (22:00) and end 120 (02:00) make the span end on the next day. Equal times stay on
  // the same day and give an empty span. An end of 24:00 is 1440 and not less than any begin, so
  // it stays on the begin's day too.
  const endDayMicroseconds = times.EndOffset < times.BeginOffset ? day + oneDayMicroseconds : day;
  // The days are sent as text in microseconds, while the two offsets are passed on from the times
  // unchanged.
  const timeSpan = { ...times, BeginDay: String(day), EndDay: String(endDayMicroseconds) };
  return ask(attendanceModel().getScheduleRuleMgr().CalcWorkingDurationInSingleDay(timeSpan));
};

/**
 * The request, the manager's step and HR's step all receive the same countWorkingMinutes. A change
 * to how minutes are counted, such as the rule for spans past midnight, must stay in that one
 * function, or the three durations could disagree for the same times.
 */
export const specialAttendanceRequestType = defineRequestType({
  id: requestTypeIds.nAttendWftId,
  title: "hr_am.Special Attendant WF",
  revocable: true,
  model: CWftSpecialCheckAttend,
  rules: {
    "Attend Info"(form) {
      const attendanceFields = form.fields["Attend Info"];
      selectOnlyChoice(attendanceFields["Present Type"]);
      addApplicantRules(form, attendanceFields);
      // The employee is passed separately from the date and times because working minutes depend
      // on whose schedule applies, so a change of employee also makes the duration out of date.
      recomputeDayDurationOnChange(
        form,
        attendanceFields.Employee,
        attendanceFields,
        attendanceFields["!Duration"],
        countWorkingMinutes,
      );
    },
    "HR Confirm": (form) =>
      addHrConfirmationRules(
        form,
        form.fields["Attend Info"],
        form.fields["Manager Confirm"],
        form.fields["HR Confirm"],
        countWorkingMinutes,
      ),
  },
  shownRules: {
    "Manager Confirm": (form) =>
      addManagerConfirmationRules(
        form,
        form.fields["Attend Info"],
        form.fields["Manager Confirm"],
        countWorkingMinutes,
      ),
  },
});
