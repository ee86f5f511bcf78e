/** What an adjustment follows from: leave that was shorter or longer than planned, a trip, or a compensation. */
import { watch } from "vue";
import { lpk, ShowError } from "#client";
import { type Ask, autofill, codecs, type Field, type Picker, type PrecursorQuery } from "#forms";
import { GetUTCSecond, nOneDayMs } from "#records";
import { requestTypes } from "../../request-types.ts";
import { bindDuration, type Duration } from "../duration-field.ts";
import { CWftLeave } from "../leave.ts";
import { countLeaveMinutes } from "../leave-duration.ts";
import { bindSpan, clearEndBeforeBegin, lockWholeDayTimes, wholeDay } from "../time-span.ts";
import { CWftTravel } from "../travel.ts";
import type { AdjustedBalance, AdjustmentForm } from "./balance.ts";

/** Requests about the employee, or about oneself. */
function queryFor({ fields, models }: AdjustmentForm): Partial<PrecursorQuery> {
  const employee = fields["Vacation Info"].Employee.value ?? 0;
  const isReader = employee === models.GetAppMgr().GetLoginUserId();
  return isReader ? { nExportFor: 4, nTarget: undefined } : { nExportFor: 3, nTarget: employee };
}

/** A request that is picked fills in its facts; with another employee both go. */
function bindPicker<M>(
  form: AdjustmentForm,
  picker: Picker<PrecursorQuery>,
  facts: readonly Field[],
  { type, Model, fill }: { type: number; Model: new (tree: never) => M; fill(model: M, holidayOption: number): void },
): void {
  const { Employee: employee } = form.fields["Vacation Info"];
  Object.assign(picker.query, queryFor(form));
  const { load } = autofill(form, picker, {
    load: (id) => form.models.GetWorkFlowMgr().LoadEntityById(id.replaceAll("-", "")),
    errorKey: "err.wfe.load",
    filledFields: facts,
    revertOnFailure: true,
    fill(request) {
      if (request.nSchemeType !== type) {
        ShowError(lpk("Error"), lpk("err.wft.invalid"));
        return false;
      }
      fill(new Model(request.cfgForm as never), request.cfgScheme.ReadDWord("CUST", "Holiday Algorithm"));
    },
  });
  form.on([employee], () => {
    picker.reload(queryFor(form));
    return load();
  });
}

// ---- leave ----

const difference = (planned: Duration | null, actual: Duration | null): number =>
  planned && actual ? planned.minutes - actual.minutes : 0;

/** Beside the times of the plan a 0 can't say that it is open, but a length that is missing can. */
function clearUnansweredTimes({ fields, trees, isNew }: AdjustmentForm): void {
  const leave = fields["Leave Info"];
  if (isNew || leave["!AdjLeaveDuration"].value?.minutes) return;
  const stored = trees.at(-1)!.ObtainSubkeyIfExist("Leave Info");
  for (const name of ["Begin Offset", "End Offset"] as const) {
    if (!codecs.dword.read(stored, name)) leave[name].value = null;
  }
}

/** What the scheme of the picked leave says of holidays. */
class HolidayOption {
  /** Of one that has just been picked; one that was picked long ago is asked for it. */
  known: number | null = null;
  private readonly form: AdjustmentForm;

  constructor(form: AdjustmentForm) {
    this.form = form;
  }

  async get(ask: Ask): Promise<number> {
    const { value: leave } = this.form.fields["Leave Info"].Precursor;
    if (leave === "" || leave === "0") return -1;
    if (this.known === null) {
      const request = await ask(this.form.models.GetWorkFlowMgr().LoadEntityById(leave.replaceAll("-", "")));
      this.known = request.cfgScheme.ReadDWord("CUST", "Holiday Algorithm");
    }
    return this.known;
  }
}

/** How long the leave really was; what is returned counts it anew. */
function bindActualDuration(
  form: AdjustmentForm,
  balance: AdjustedBalance,
  holidays: HolidayOption,
): () => Promise<void> {
  const { "Vacation Info": info, "Leave Info": leave } = form.fields;
  const span = [leave["Begin Day"], leave["Begin Offset"], leave["End Day"], leave["End Offset"]];
  const madeOf = [info.Employee, info["Vacation Type"], ...span];
  bindSpan(form, leave);
  return bindDuration(form, leave["!AdjLeaveDuration"], madeOf, async (ask) => {
    const { type } = balance;
    if (!type) return null;
    // whole days are the same for everybody
    if (!type.bWithNatureDay) await balance.ensureEmployee(ask);
    const minutes = await countLeaveMinutes(ask, leave, type, info.Employee.value!, () => holidays.get(ask));
    return { minutes, dayLength: balance.dayLength };
  });
}

/** Leave comes with its type; how long it really was says the form. */
export function bindLeave(form: AdjustmentForm, balance: AdjustedBalance, typeChanged: () => void): void {
  const { "Vacation Info": info, "Leave Info": leave } = form.fields;
  const { "!LeaveDuration": planned, "!AdjLeaveDuration": actual, Precursor: picker } = leave;
  const type = info["Vacation Type"];
  if (!picker.present) return;
  const followType = () => lockWholeDayTimes(leave, balance.type?.bWithNatureDay === true);
  const holidays = new HolidayOption(form);

  clearUnansweredTimes(form);
  const count = bindActualDuration(form, balance, holidays);
  // an adjustment follows from lengths that are known
  watch(
    [() => planned.value, () => actual.value],
    () => balance.setAdjustment(difference(planned.value, actual.value)),
    {
      flush: "sync",
    },
  );

  const plan = [leave["!Begin Day"], leave["!Begin Offset"], leave["!End Day"], leave["!End Offset"], planned];
  bindPicker(form, picker, [...plan, type, actual], {
    type: requestTypes.nLeaveWftId,
    Model: CWftLeave,
    fill({ fields }, holidayOption) {
      const cited = fields["Leave Info"];
      for (const name of ["Begin Day", "Begin Offset", "End Day", "End Offset"] as const) {
        leave[`!${name}`].value = cited[name].value as never;
      }
      holidays.known = holidayOption;
      type.value = cited["Vacation Type"].value;
      typeChanged();
      followType();
      planned.value = cited["!Duration"].value;
      void count();
    },
  });
  form.on([info.Employee], followType);
  type.readOnly = true;
  // who picks the leave has answered it
  type.required = false;
  followType();
}

// ---- travel ----

export function bindTravel(form: AdjustmentForm, balance: AdjustedBalance): void {
  const travel = form.fields["Travel Info"];
  const { Precursor: picker, "!Begin Day": begin, "!End Day": end, Days: days, "!Destinations": place } = travel;
  if (!days.present) return;

  function count(): void {
    clearEndBeforeBegin(begin, end);
    const isKnown = begin.value !== "" && end.value !== "";
    days.value = isKnown ? (GetUTCSecond(end.value) - GetUTCSecond(begin.value)) / nOneDayMs + 1 : null;
  }
  form.on([begin, end], count);
  watch(
    () => days.value,
    () => balance.setAdjustment((days.value ?? 0) * wholeDay),
    { flush: "sync" },
  );
  bindPicker(form, picker, [begin, end, place, days], {
    type: requestTypes.nTravelWftId,
    Model: CWftTravel,
    fill(trip) {
      const asked = trip.fields["Travel Info"];
      begin.value = asked["Begin Day"].value;
      end.value = asked["End Day"].value;
      place.value = trip.GetDestinationTxt();
      count();
    },
  });
}

// ---- all of them ----

/** The size of the adjustment, for a step in which nobody has said it yet. */
export function minutesFromCause({ fields }: AdjustmentForm): number | null {
  const { "!LeaveDuration": planned, "!AdjLeaveDuration": actual } = fields["Leave Info"];
  if (actual.present) return difference(planned.value, actual.value);
  const { Days: days } = fields["Travel Info"];
  if (days.present) return (days.value ?? 0) * wholeDay;
  return fields["Compensation Info"]["Comp. Minutes"].value;
}
