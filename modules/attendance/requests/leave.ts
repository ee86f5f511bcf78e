/*
 * Defines the leave request: its columns, its model and its rules. The employee fills in "Leave
 * Info", whose duration is kept up to date by the rules in `leave-rules.ts`. HR then adjusts that
 * duration in "HR Confirm", where the confirmed duration is the sum of both. All amounts are held
 * in minutes; only the unit of the adjustment field changes with the vacation type.
 */
import {
  alwaysSaved,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  endTime,
  type Form,
  fieldSet,
  number,
  textArea,
  timeOfDay,
} from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { applicantFields, makePrecursorField } from "./applicant.ts";
import { computeMissingMinutes, limitDeduction, makeDurationField, requireAtLeastOneHour } from "./duration-field.ts";
import { formatBeginTime, formatEndTime } from "./exposed-times.ts";
import { addLeaveRules, countRequestedMinutes } from "./leave-rules.ts";
import { vacationTypeField, vacationTypeOf } from "./offered-types.ts";
import { minutesPerDay } from "./time-span.ts";

const leaveRequestTypeId = requestTypeIds.nLeaveWftId;
const minutesPerHour = 60;

/**
 * The keys are also the names under which values are saved, so changing one, even the spelling of
 * "Adj. Mintues", would lose what existing requests hold.
 */
const formSections = {
  "Leave Info": fieldSet("hr_am.leave.Leave Info", {
    Precursor: makePrecursorField(leaveRequestTypeId),
    ...applicantFields,
    "Vacation Type": vacationTypeField,
    "Begin Day": date("hr_am.Leave.Begin Day:", { required: true }),
    "Begin Offset": alwaysSaved(
      timeOfDay("hr_am.Leave.Begin Time:", {
        required: true,
        with: "Begin Day",
        name: "Begin Offset",
        start: () => 0,
      }),
    ),
    "End Day": date("hr_am.Leave.End Day:", { required: true }),
    "End Offset": alwaysSaved(
      endTime("hr_am.Leave.End Time:", {
        required: true,
        with: "End Day",
        name: "End Offset",
        // The end of the day, as 0 is its beginning: a leave with the same first and last day
        // covers that whole day unless the times are changed.
        start: () => minutesPerDay,
      }),
    ),
    "!Duration": alwaysSaved(
      makeDurationField(
        "hr_am.Leave.Leave Duration:",
        { minutes: "~LeaveInfo_LeaveDurationSaveValue", text: "~LeaveDurationSaveRawValue" },
        { with: "Employee", name: "_LeaveDuration" },
      ),
    ),
    Reason: textArea("hr_am.Leave.Reason:", { optionalColumn: true }),
  }),
  "HR Confirm": fieldSet("hr_am.leave.HR Confirm", {
    "Adj. Mintues": number("dword", "hr_am.Leave.Adj. Durations:", {
      required: true,
      optionalColumn: true,
      unit: minutesPerHour,
    }),
    "!AdjResult": makeDurationField(
      "hr_am.Leave.Confirmed Duration:",
      { text: "~HRConfirm_LeaveDurationSaveRawValue" },
      { with: "Adj. Mintues", name: "_HRConfirm_LeaveDuration" },
    ),
    Remarks: textArea("Remarks:", { optionalColumn: true }),
  }),
  "Vacation Approve": fieldSet("hr_am.leave.Vacation Approve", {
    "Binding Vacation Type": choice("bool", "hr_am.Leave.Actual Duration:", {
      required: true,
      start: () => false,
    }),
  }),
};
/**
 * Other modules import this as a type only, so `leave-rules.ts` can use it although this module
 * imports its rules.
 */
export type LeaveForm = Form<typeof formSections>;

export class CWftLeave extends defineFormModel(formSections, {
  GetBeginOffsetTxt: ({ "Leave Info": info }) => formatBeginTime(info["Begin Offset"]),
  GetEndOffsetTxt: ({ "Leave Info": info }) => formatEndTime(info["End Offset"]),
  GetAdjRemarks: "GetHRConfirmRemarks",
  nAdjResultValue: "nAdjResult",
}) {}

/**
 * A missing duration or adjustment counts as 0. The day length of 0 shows hours alone: 480 - 60
 * gives "7 hours".
 */
function updateConfirmedDuration({ "Leave Info": leave, "HR Confirm": confirm }: LeaveForm["fields"]): void {
  const confirmedMinutes = (leave["!Duration"].value?.minutes ?? 0) + (confirm["Adj. Mintues"].value ?? 0);
  confirm["!AdjResult"].value = { minutes: confirmedMinutes, dayLength: 0 };
}

/** HR adjusts the duration: in days or hours, depending on the vacation type. */
function addHrConfirmationRules(form: LeaveForm): void {
  const { fields } = form;
  const adjustment = fields["HR Confirm"]["Adj. Mintues"];
  // an unanswered adjustment is saved as 0
  if (adjustment.value === 0) adjustment.value = null;
  form.on([adjustment], () => updateConfirmedDuration(fields));
  // Passed as a function, because the duration may be computed only after this rule has been
  // added.
  limitDeduction(adjustment, () => fields["Leave Info"]["!Duration"].value?.minutes ?? 0);
  // With a saved adjustment the result is left alone, so that its saved text stays.
  if (adjustment.value === null) updateConfirmedDuration(fields);
  // Runs in the background and may have nothing to compute. Otherwise the sum was made without
  // these minutes and has to be made again.
  void computeMissingMinutes(form, fields["Leave Info"]["!Duration"], (ask) => countRequestedMinutes(ask, form))?.then(
    () => updateConfirmedDuration(fields),
  );
}

export const leaveRequestType = defineRequestType({
  id: leaveRequestTypeId,
  title: "hr_am.Leave WF",
  revocable: true,
  model: CWftLeave,
  rules: { "Leave Info": addLeaveRules, "HR Confirm": addHrConfirmationRules },
  shownRules: {
    "HR Confirm"({ fields }) {
      const vacationType = vacationTypeOf(fields["Leave Info"]["Vacation Type"]);
      // Changes only how the value is shown and entered: -1440 minutes are "-1" in days. A type
      // that no longer exists falls back to hours.
      fields["HR Confirm"]["Adj. Mintues"].unit = vacationType?.bWithNatureDay ? minutesPerDay : minutesPerHour;
      // Fills in the result only where no text was saved, since a saved text is shown as it is.
      if (fields["HR Confirm"]["!AdjResult"].text === "") updateConfirmedDuration(fields);
    },
  },
  events: {
    // Checked at submitting, because a computed duration of 0 is valid for the field itself.
    BeforeSubmit: ({ fields }) =>
      requireAtLeastOneHour(fields["Leave Info"]["!Duration"], "err.hr.am.leave.zero_duration"),
  },
});
