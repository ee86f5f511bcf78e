/** Overtime on one day. The manager confirms the actual times, and HR adjusts the duration. */
import {
  alwaysSaved,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  endTime,
  type Form,
  fieldSet,
  makeChoicesFromTexts,
  selectOnlyChoice,
  textArea,
  timeOfDay,
} from "#forms";
import { bool, text } from "#records";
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
import { makeDurationField, requireAtLeastOneHour } from "./duration-field.ts";
import { confirmationGetters, formatBeginTime, formatEndTime } from "./exposed-times.ts";
import { makeMealAllowanceField, makePresenceTypeField } from "./meal-and-presence.ts";
import { minutesPerDay } from "./time-span.ts";

/**
 * Used both for the link to a preceding request and for the type's own id, which have to agree.
 */
const overtimeRequestTypeId = requestTypeIds.nOvertimeWftId;

/** `letters` are the types that the scheme offers: I for irregular, S for shifted to a vacation, P for paid. "" is all. */
function listOvertimeTypeChoices(letters: string) {
  // The values are the positions 0, 1 and 2 of the texts, which match the positions of the letters
  // in "ISP" below.
  const allTypeChoices = makeChoicesFromTexts("hr_am.ot.type_list", 3);
  // "SP" keeps the values 1 and 2, and a letter outside "ISP" adds nothing, so "x" gives an empty
  // list. The empty text needs its own case because it includes no letter and would otherwise
  // offer nothing.
  return letters === "" ? allTypeChoices : allTypeChoices.filter(({ value }) => letters.includes("ISP"[value]!));
}

/**
 * The keys are the names under which the values are stored, including their odd spellings, so
 * renaming one would cut off saved requests. With only a date entered, the times span the whole
 * day, from 0 to 1440 minutes.
 */
const formSections = {
  "OT Info": fieldSet("hr_am.ot.OT Info", {
    Precursor: makePrecursorField(overtimeRequestTypeId),
    "OT Type": choice("dword", "hr_am.ot.Type:", {
      required: true,
      unlistedIsEmpty: true,
      // Starts as irregular even if the scheme doesn't offer it. Together with `unlistedIsEmpty`,
      // the field then looks empty and counts as missing until the user chooses a type.
      start: () => 0,
      choices: ({ options }) => listOvertimeTypeChoices(text.readAt(options, "", "OT Type")),
      show: (type) => makeChoicesFromTexts("hr_am.ot.type_list", 3)[type]?.text ?? "",
    }),
    ...applicantFields,
    Date: date("hr_am.ot.Date:", { required: true }),
    "Begin Offset": alwaysSaved(timeOfDay("hr_am.ot.Begin Time:", { required: true, with: "Date", start: () => 0 })),
    "End Offset": alwaysSaved(
      endTime("hr_am.ot.End Time:", { required: true, with: "Date", start: () => minutesPerDay }),
    ),
    "MA Type": makeMealAllowanceField(),
    "Present Type": makePresenceTypeField(),
    "!Duration": alwaysSaved(
      makeDurationField(
        "hr_am.ot.OT Duration:",
        { minutes: "~OTDurationSaveMinutesValue", text: "~OTDurationSaveRawValue" },
        { with: "Employee", name: "_OTDuration", dayLength: 0 },
      ),
    ),
    Reason: textArea("hr_am.ot.Reason:", { required: true, optionalColumn: true }),
  }),
  "Manager Confirm": makeManagerConfirmSection("hr_am.ot"),
  "HR Confirm": makeHrConfirmSection("hr_am.ot", { required: true }),
};
/**
 * Derived from the sections above, so a renamed field shows up as a type error wherever the rules
 * use it.
 */
type OvertimeForm = Form<typeof formSections>;

export class CWftOT extends defineFormModel(formSections, {
  ...confirmationGetters,
  GetOTDate: "GetOTInfoDate",
  GetOTDateTxt: "GetOTInfoDateTxt",
  GetOTBeginOffsetTxt: ({ "OT Info": info }) => formatBeginTime(info["Begin Offset"]),
  GetOTEndOffsetTxt: ({ "OT Info": info }) => formatEndTime(info["End Offset"]),
  // Callers get "0" and not an empty text if no presence type is selected.
  GetPresentType: ({ "OT Info": info }) => info["Present Type"].value || "0",
}) {}

/** The scheme's option "Enable double end OT" allows overtime both before and after work. */
const makeOvertimeMinutesCounter =
  ({ options }: OvertimeForm): WorkMinutesCounter =>
  (ask, { day, ...times }) => {
    // Read at each computation. `times` passes on the employee and the two offsets unchanged,
    // while the day is sent as text, for example "1709251200000000" for 2024-03-01.
    const isOvertimeCountedBeforeAndAfterWork = bool.readAt(options, "", "Enable double end OT");
    return ask(
      attendanceModel()
        .getScheduleRuleMgr()
        .CalcOvertimeDuration({ ...times, Date: String(day), bCalcDoubleEnd: isOvertimeCountedBeforeAndAfterWork }),
    );
  };

/**
 * The three sections build on each other: HR's duration is the manager's, or else the requested
 * one, plus the adjustment. All of them compute through the same counter, so the scheme's option
 * applies to each alike.
 */
export const overtimeRequestType = defineRequestType({
  id: overtimeRequestTypeId,
  title: "hr_am.Overtime WF",
  revocable: true,
  model: CWftOT,
  rules: {
    "OT Info"(form) {
      const overtimeFields = form.fields["OT Info"];
      const { "Present Type": presence, Employee, "!Duration": duration } = overtimeFields;
      selectOnlyChoice(presence);
      addApplicantRules(form, overtimeFields);
      // A change of the employee, the date or an offset makes the duration outdated. It is emptied
      // until the response for the latest values arrives, and late responses for earlier values
      // are ignored.
      recomputeDayDurationOnChange(form, Employee, overtimeFields, duration, makeOvertimeMinutesCounter(form));
    },
    "HR Confirm": (form) =>
      addHrConfirmationRules(
        form,
        form.fields["OT Info"],
        form.fields["Manager Confirm"],
        form.fields["HR Confirm"],
        makeOvertimeMinutesCounter(form),
      ),
  },
  shownRules: {
    "Manager Confirm": (form) =>
      addManagerConfirmationRules(
        form,
        form.fields["OT Info"],
        form.fields["Manager Confirm"],
        makeOvertimeMinutesCounter(form),
      ),
  },
  events: {
    // Refuses to submit less than 60 minutes, and also a missing duration, such as after a failed
    // computation: 59 and null are refused, 60 passes.
    BeforeSubmit: ({ fields }) => requireAtLeastOneHour(fields["OT Info"]["!Duration"], "err.hr.am.ot.zero_duration"),
  },
});
