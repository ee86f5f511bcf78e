/** Business trips. */

import { lpk, models } from "#client";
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
  placeField,
  textArea,
  timeOfDay,
} from "#forms";
import { dayToMicroseconds } from "#records";
import { requestTypeIds } from "../request-types.ts";
import { addApplicantRules, applicantFields, makePrecursorField } from "./applicant.ts";
import { makeDurationField, recomputeDurationOnChange } from "./duration-field.ts";
import { formatBeginTime, formatEndTime, toStoredDay } from "./exposed-times.ts";
import { makeMealAllowanceField } from "./meal-and-presence.ts";
import { clearInvalidEndOnChange, minutesPerDay } from "./time-span.ts";

/**
 * The manager is fetched at each use, so this module can be loaded before the models are ready.
 */
const getPlaceMgr = () => models().getSiteAndPlaceMgr();
/** Returns the path of a place, as the picker shows it: "中国\\广州". */
const placePathOf = (id: number): string =>
  getPlaceMgr()
    .listPlaceChoices()
    .find(([one]) => one === id)?.[5] ||
  getPlaceMgr().getSiteOrPlaceName(id) ||
  lpk("<Invalid>");
/**
 * No text is saved for a place, so it is always looked up by its id through placePathOf. That
 * tries the picker's path first, then the plain name, and shows "<Invalid>" if both are empty or
 * unknown.
 */
const placeFieldOptions = { required: true, savedText: false, show: placePathOf };

/**
 * The keys are also the names under which the values are saved, so "Orgin" must keep its spelling.
 * Destination refers to it by that key as well.
 */
const formSections = {
  "Travel Info": fieldSet("hr_am.travel.Travel Info", {
    Precursor: makePrecursorField(requestTypeIds.nTravelWftId),
    "MA Type": makeMealAllowanceField(),
    ...applicantFields,
    Orgin: placeField("hr_am.travel.Orgin:", { ...placeFieldOptions, optionalColumn: true }),
    Destination: placeField("hr_am.travel.Destination:", { ...placeFieldOptions, with: "Orgin" }),
    "Begin Day": date("hr_am.travel.Begin Day:"),
    "Begin Offset": alwaysSaved(timeOfDay("hr_am.travel.Begin Time:", { with: "Begin Day", start: () => 0 })),
    "End Day": date("hr_am.travel.End Day:"),
    "End Offset": alwaysSaved(endTime("hr_am.travel.End Time:", { with: "End Day", start: () => minutesPerDay })),
    "Travel Method": choice("dword", "hr_am.travel.Travel Method:", {
      required: true,
      optionalColumn: true,
      // A new trip already has travel method 0, so this required field doesn't stop the check
      // unless the user empties it.
      start: () => 0,
      choices: () => makeChoicesFromTexts("hr_am.travel.trvmtd_list", 5),
    }),
    "!Duration": alwaysSaved(
      makeDurationField(
        "hr_am.travel.Travel Duration:",
        { minutes: "~TravelDurationSaveMinutesValue", text: "~TravelDurationSaveRawValue" },
        { with: "Employee", name: "_TravelDuration", dayLength: 24 },
      ),
    ),
    Reason: textArea("hr_am.travel.Reason:", { optionalColumn: true }),
  }),
};

export class CWftTravel extends defineFormModel(formSections, {
  // The day getters return the stored form of a day and the offset getters a formatted time, so
  // callers can't treat the four results alike.
  GetBeginDay: ({ "Travel Info": trip }) => toStoredDay(trip["Begin Day"]),
  GetEndDay: ({ "Travel Info": trip }) => toStoredDay(trip["End Day"]),
  GetBeginOffsetTxt: ({ "Travel Info": trip }) => formatBeginTime(trip["Begin Offset"]),
  GetEndOffsetTxt: ({ "Travel Info": trip }) => formatEndTime(trip["End Offset"]),
}) {
  /** The name of the place without its country. */
  override GetDestinationTxt = (): string =>
    getPlaceMgr().getSiteOrPlaceName(this.fields["Travel Info"].Destination.value ?? 0);
}

/** The duration is all the time from begin to end, not only working hours. */
function addTravelRules(form: Form<typeof formSections>): void {
  const travelFields = form.fields["Travel Info"];
  const { "Begin Day": beginDay, "Begin Offset": begin, "End Day": endDay, "End Offset": end } = travelFields;
  addApplicantRules(form, travelFields);
  // An end day before the begin day is cleared, and within one day an end time before the begin
  // time. This keeps the duration below from becoming negative.
  clearInvalidEndOnChange(form, travelFields);
  // a trip without days needs no times
  const requireTimesIfDaysAreSet = () => {
    // Both days must be set before the times are required. With one day alone, or after an invalid
    // end day has been cleared, the times may stay empty.
    for (const timeField of [begin, end]) timeField.required = beginDay.value !== "" && endDay.value !== "";
  };
  form.on([beginDay, begin, endDay, end], requireTimesIfDaysAreSet);
  // The handler above runs on changes, so this call sets the state for the values the form was
  // opened with.
  requireTimesIfDaysAreSet();
  recomputeDurationOnChange(form, travelFields["!Duration"], [beginDay, begin, endDay, end], () => {
    // There are 60,000,000 microseconds in a minute. On one day this part is 0, so 09:00 to 15:00
    // gives 0 + 900 - 540 = 360 minutes. An end of 24:00 needs no special case, because 1440 is
    // the same moment as minute 0 of the next day.
    const minutesBetweenDays = (dayToMicroseconds(endDay.value) - dayToMicroseconds(beginDay.value)) / 60_000_000;
    // Both times must be answered when this is computed: a null would count as 0 here and give a
    // wrong duration. A day is 24 hours long, so 1440 minutes read as 1 day.
    return { minutes: minutesBetweenDays + end.value! - begin.value!, dayLength: 24 };
  });
}

export const travelRequestType = defineRequestType({
  id: requestTypeIds.nTravelWftId,
  title: "hr_am.Travel WF",
  revocable: true,
  model: CWftTravel,
  rules: { "Travel Info": addTravelRules },
});
