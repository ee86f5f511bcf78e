/** The causes of an adjustment: a leave that was shorter or longer than planned, a business trip, or a compensation. */
import { watch } from "vue";
import { lpk, ShowError } from "#client";
import { type AwaitResponse, autofill, codecs, type Field, type Picker, type PrecursorQuery } from "#forms";
import { type CConfig, dayToMicroseconds, dword, oneDayMicroseconds } from "#records";
import { requestTypeIds } from "../../request-types.ts";
import { type Duration, recomputeDurationOnChange } from "../duration-field.ts";
import { CWftLeave } from "../leave.ts";
import { countLeaveMinutes, updateOutdatedDuration } from "../leave-duration.ts";
import { clearEndIfBeforeBegin, clearInvalidEndOnChange, lockWholeDayTimes, minutesPerDay } from "../time-span.ts";
import { CWftTravel } from "../travel.ts";
import type { AdjustedBalance, AdjustmentForm } from "./balance.ts";

/** Returns the query for requests about the form's employee. */
function makePickableRequestsQuery({ fields, models }: AdjustmentForm): Partial<PrecursorQuery> {
  const employeeId = fields["Vacation Info"].Employee.value ?? 0;
  const isCurrentUser = employeeId === models.getLoggedInUserMgr().GetLoginUserId();
  return isCurrentUser ? { nExportFor: 4, nTarget: undefined } : { nExportFor: 3, nTarget: employeeId };
}

/** Fills `filledFields` from the request that the user picks. Choosing another employee clears the picker and these fields. */
function fillFieldsFromPickedRequest<M>(
  form: AdjustmentForm,
  picker: Picker<PrecursorQuery>,
  filledFields: readonly Field[],
  {
    type,
    Model,
    copyPickedRequest: fill,
  }: { type: number; Model: new (tree: CConfig) => M; copyPickedRequest(model: M, holidayCountingMode: number): void },
): void {
  const { Employee: employee } = form.fields["Vacation Info"];
  Object.assign(picker.query, makePickableRequestsQuery(form));
  const { load } = autofill(form, picker, {
    load: (id) => form.models.GetWorkFlowMgr().LoadEntityById(id.replaceAll("-", "")),
    errorKey: "err.wfe.load",
    filledFields,
    revertOnFailure: true,
    /** Fills the form from the picked request. */
    fill(request) {
      if (request.nSchemeType !== type) {
        ShowError(lpk("Error"), lpk("err.wft.invalid"));
        return false;
      }
      fill(new Model(request.cfgForm), dword.readAt(request.cfgScheme, "CUST", "Holiday Algorithm"));
    },
  });
  form.on([employee], () => {
    picker.reload(makePickableRequestsQuery(form));
    return load();
  });
}

// ---- leave ----

const subtractDurations = (planned: Duration | null, actual: Duration | null): number =>
  planned && actual ? planned.minutes - actual.minutes : 0;

/**
 * Clears unanswered times of a saved request. They are saved as 0, like "00:00". If the duration is also missing, a 0 means
 * "unanswered".
 */
function clearTimesNotEntered({ fields, trees, isNew }: AdjustmentForm): void {
  const leaveFields = fields["Leave Info"];
  if (isNew || leaveFields["!AdjLeaveDuration"].value?.minutes) return;
  const storedSection = trees.at(-1)!.getSubkeyOrEmpty("Leave Info");
  for (const fieldName of ["Begin Offset", "End Offset"] as const) {
    if (!codecs.dword.read(storedSection, fieldName)) leaveFields[fieldName].value = null;
  }
}

/** How holidays count according to the scheme of the picked leave. */
class SchemeHolidayCountingMode {
  /** Set when the user picks the leave. In a saved request it is null until `loadHolidayCountingMode` has loaded it. */
  holidayCountingMode: number | null = null;
  private readonly form: AdjustmentForm;

  constructor(form: AdjustmentForm) {
    this.form = form;
  }

  async loadHolidayCountingMode(ask: AwaitResponse): Promise<number> {
    const { value: leave } = this.form.fields["Leave Info"].Precursor;
    if (leave === "" || leave === "0") return -1;
    if (this.holidayCountingMode === null) {
      const request = await ask(this.form.models.GetWorkFlowMgr().LoadEntityById(leave.replaceAll("-", "")));
      this.holidayCountingMode = dword.readAt(request.cfgScheme, "CUST", "Holiday Algorithm");
    }
    return this.holidayCountingMode;
  }
}

/** Computes the actual duration of the leave. Returns a function that computes it again. */
function recomputeActualDurationOnChange(
  form: AdjustmentForm,
  balance: AdjustedBalance,
  schemeHolidayCountingMode: SchemeHolidayCountingMode,
): () => Promise<void> {
  const { "Vacation Info": info, "Leave Info": leave } = form.fields;
  const spanFields = [leave["Begin Day"], leave["Begin Offset"], leave["End Day"], leave["End Offset"]];
  const sourceFields = [info.Employee, info["Vacation Type"], ...spanFields];
  clearInvalidEndOnChange(form, leave);
  return recomputeDurationOnChange(form, leave["!AdjLeaveDuration"], sourceFields, async (ask) => {
    const { type } = balance;
    if (!type) return null;
    // whole days don't depend on the employee's schedule
    if (!type.bWithNatureDay) await balance.ensureEmployeeLoaded(ask);
    const leaveMinutes = await countLeaveMinutes(ask, leave, type, info.Employee.value!, () =>
      schemeHolidayCountingMode.loadHolidayCountingMode(ask),
    );
    return { minutes: leaveMinutes, dayLength: balance.dayLength };
  });
}

/** The picked leave sets the vacation type and the planned times. The user enters the actual times. */
export function addLeaveRules(form: AdjustmentForm, balance: AdjustedBalance, onTypeChange: () => void): void {
  const { "Vacation Info": info, "Leave Info": leave } = form.fields;
  const { "!LeaveDuration": planned, "!AdjLeaveDuration": actual, Precursor: picker } = leave;
  const vacationTypeField = info["Vacation Type"];
  if (!picker.present) return;
  const lockTimesOfWholeDayLeaves = () => lockWholeDayTimes(leave, balance.type?.bWithNatureDay === true);
  const schemeHolidayCountingMode = new SchemeHolidayCountingMode(form);

  clearTimesNotEntered(form);
  const computeActualDuration = recomputeActualDurationOnChange(form, balance, schemeHolidayCountingMode);
  // the adjustment is the difference of the two durations
  watch(
    [() => planned.value, () => actual.value],
    () => balance.setAdjustment(subtractDurations(planned.value, actual.value)),
    {
      flush: "sync",
    },
  );

  const plannedLeaveFields = [
    leave["!Begin Day"],
    leave["!Begin Offset"],
    leave["!End Day"],
    leave["!End Offset"],
    planned,
  ];
  fillFieldsFromPickedRequest(form, picker, [...plannedLeaveFields, vacationTypeField, actual], {
    type: requestTypeIds.nLeaveWftId,
    Model: CWftLeave,
    copyPickedRequest({ fields }, holidayCountingMode) {
      const pickedLeave = fields["Leave Info"];
      for (const fieldName of ["Begin Day", "Begin Offset", "End Day", "End Offset"] as const) {
        leave[`!${fieldName}`].value = pickedLeave[fieldName].value as never;
      }
      schemeHolidayCountingMode.holidayCountingMode = holidayCountingMode;
      vacationTypeField.value = pickedLeave["Vacation Type"].value;
      onTypeChange();
      lockTimesOfWholeDayLeaves();
      planned.value = pickedLeave["!Duration"].value;
      void computeActualDuration();
    },
  });
  form.on([info.Employee], lockTimesOfWholeDayLeaves);
  vacationTypeField.readOnly = true;
  // the picked leave sets the type, so the user needn't enter it
  vacationTypeField.required = false;
  lockTimesOfWholeDayLeaves();
  updateOutdatedDuration(actual, balance.type, computeActualDuration);
}

// ---- travel ----

export function addTravelRules(form: AdjustmentForm, balance: AdjustedBalance): void {
  const travelFields = form.fields["Travel Info"];
  const { Precursor: picker, "!Begin Day": begin, "!End Day": end, Days: days, "!Destinations": place } = travelFields;
  if (!days.present) return;

  function updateDayCount(): void {
    clearEndIfBeforeBegin(begin, end);
    const hasBothDays = begin.value !== "" && end.value !== "";
    days.value = hasBothDays
      ? (dayToMicroseconds(end.value) - dayToMicroseconds(begin.value)) / oneDayMicroseconds + 1
      : null;
  }
  form.on([begin, end], updateDayCount);
  watch(
    () => days.value,
    () => balance.setAdjustment((days.value ?? 0) * minutesPerDay),
    { flush: "sync" },
  );
  fillFieldsFromPickedRequest(form, picker, [begin, end, place, days], {
    type: requestTypeIds.nTravelWftId,
    Model: CWftTravel,
    copyPickedRequest(trip) {
      const pickedTrip = trip.fields["Travel Info"];
      begin.value = pickedTrip["Begin Day"].value;
      end.value = pickedTrip["End Day"].value;
      place.value = trip.GetDestinationTxt();
      updateDayCount();
    },
  });
}

// ---- all causes ----

/** Returns the adjustment that follows from the form's leave, trip or compensation, or null if there is none. */
export function computeAdjustmentMinutes({ fields }: AdjustmentForm): number | null {
  const { "!LeaveDuration": planned, "!AdjLeaveDuration": actual } = fields["Leave Info"];
  if (actual.present) return subtractDurations(planned.value, actual.value);
  const { Days: days } = fields["Travel Info"];
  if (days.present) return (days.value ?? 0) * minutesPerDay;
  return fields["Compensation Info"]["Comp. Minutes"].value;
}
