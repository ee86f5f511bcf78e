/** The section "Vacation Adj.": the employee's balance of the chosen type, before and after the adjustment. */
import type { AwaitResponse, Form, Person } from "#forms";
import type { CUserExt } from "../../extensions.ts";
import { attendanceModel } from "../../managers.ts";
import type { CPartVacationType } from "../../records.ts";
import { requireDuration } from "../duration-field.ts";
import { vacationTypeOf } from "../offered-types.ts";
import { minutesPerDay } from "../time-span.ts";
import {
  adjustCarriedOverMinutes,
  adjustRemainingVacationUses,
  toServerVacationUses,
  unlimitedUsesMarker,
} from "./amounts.ts";
import { minutesPerHour } from "./field-types.ts";
import type { adjustmentFormSections } from "./sections.ts";

export type AdjustmentForm = Form<typeof adjustmentFormSections>;

export class AdjustedBalance {
  private readonly form: AdjustmentForm;
  private employeeAttendanceData: CUserExt | null = null;
  private employeeId = 0;
  /** The remaining uses of a balance that the user may not see. The server needs their sum with the adjustment. */
  private hiddenRemainingUses: number | null = null;
  /** The change that the user has entered. The field may show less, see `adjustCarriedOverMinutes`. */
  private enteredCarryOverAdjustment = 0;

  /** Returns the adjustment that follows from a leave, a trip or a compensation, or null. */
  private readonly computeAdjustmentMinutes: () => number | null;

  constructor(form: AdjustmentForm, computeAdjustmentMinutes: () => number | null) {
    this.form = form;
    this.computeAdjustmentMinutes = computeAdjustmentMinutes;
  }

  private get fields() {
    return this.form.fields["Vacation Adj."];
  }
  get type(): CPartVacationType | null {
    return vacationTypeOf(this.form.fields["Vacation Info"]["Vacation Type"]);
  }
  /** Minutes in the unit that the user enters: a day for types that count whole days, else an hour. */
  get unit(): number {
    return this.type?.bWithNatureDay ? minutesPerDay : minutesPerHour;
  }
  /** Hours that count as a day for this employee and type. */
  get dayLength(): number {
    if (this.type?.bWithNatureDay) return 24;
    return attendanceModel()
      .getScheduleRuleMgr()
      .hoursPerDayOf(this.employeeAttendanceData?.iSchd._nSchdRule ?? 0);
  }

  setEmployee(person: Person | null): void {
    this.employeeAttendanceData = person && attendanceModel().getEmployeeAttendanceMgr().readExtension(person);
    this.employeeId = person?.nId ?? 0;
  }
  /** Loads the form's employee, if necessary. Returns false if the user has selected another one in the meantime. */
  async ensureEmployeeLoaded(ask: AwaitResponse): Promise<boolean> {
    const { Employee: employee } = this.form.fields["Vacation Info"];
    const employeeId = employee.value ?? 0;
    if (employeeId === 0 || employeeId === this.employeeId) return true;
    const person = await ask(this.form.models.GetUserMgr().loadUser(employeeId), "err.basic.user.loadcfg");
    if (employee.value !== employeeId) return false;
    this.setEmployee(person);
    return true;
  }

  /** Shows the current balance, and resets the adjustment to the value that follows from a leave, a trip or a compensation. */
  resetAdjustment(): void {
    const { type, employeeAttendanceData, dayLength } = this;
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = this.fields;
    // a read-only section keeps its saved values
    if (adjustment.readOnly) return;
    this.configureAdjustmentFields();
    const balance = employeeAttendanceData?.visibleBalances.find(({ typeId }) => typeId === type?.nId)?.values;
    const hiddenBalance = balance
      ? undefined
      : employeeAttendanceData?.balances.find((one) => Number(one.type) === type?.nId);
    const toDuration = (minutes = 0) => (type && employeeAttendanceData ? { minutes, dayLength } : null);
    this.fields["!Before Adj Remaining Minutes"].value = toDuration(balance?.remainingMinutes);
    this.fields["!Before Adj Roll Minutes"].value = toDuration(balance?.carriedOverMinutes);
    const toFormUses = (remainingTimes = 0) =>
      type?._bAutoBinding || remainingTimes === -1 ? unlimitedUsesMarker : remainingTimes;
    this.fields["!Remaining Times"].value = type && employeeAttendanceData ? toFormUses(balance?.remainingTimes) : null;
    this.hiddenRemainingUses = hiddenBalance ? toFormUses(hiddenBalance.remainingTimes) : null;
    adjustment.value = this.computeAdjustmentMinutes() ?? 0;
    rollIn.value = 0;
    this.enteredCarryOverAdjustment = 0;
    times.value = type?._bAutoBinding ? null : 0;
    this.computeNewBalance();
  }

  /** Shows the current balance, and keeps the adjustment that the user has entered. */
  refreshBalance(): void {
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = this.fields;
    if (adjustment.readOnly) return;
    const enteredValues = [adjustment.value, rollIn.value, times.value] as const;
    this.resetAdjustment();
    adjustment.value = enteredValues[0] ?? this.computeAdjustmentMinutes() ?? 0;
    this.enteredCarryOverAdjustment = enteredValues[1] ?? 0;
    rollIn.value = this.enteredCarryOverAdjustment;
    times.value = times.readOnly ? null : (enteredValues[2] ?? 0);
    this.computeNewBalance();
  }

  /**
   * Types that the server grants automatically have a carried-over part that can be adjusted. Other types have a number of
   * uses instead.
   */
  private configureAdjustmentFields(): void {
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = this.fields;
    for (const field of [adjustment, rollIn]) field.unit = this.unit;
    rollIn.readOnly = this.type?._bAutoBinding === false;
    times.readOnly = this.type?._bAutoBinding === true;
  }

  /** Sets the adjustment after a change of the leave, trip or compensation that causes it. */
  setAdjustment(minutes: number): void {
    const { "Remaining Minutes Detla": adjustment } = this.fields;
    if (!adjustment.present || adjustment.readOnly) return;
    adjustment.value = minutes;
    this.computeRemainingMinutes();
  }

  private computeNewBalance(): void {
    this.computeRemainingMinutes();
    this.computeRemainingUses();
  }

  private computeRemainingMinutes(): void {
    const { "!Before Adj Remaining Minutes": before, "Remaining Minutes Detla": adjustment } = this.fields;
    this.fields["!AdjDurationsResult"].value = before.value && {
      minutes: before.value.minutes + (adjustment.value ?? 0),
      dayLength: before.value.dayLength,
    };
    this.computeCarriedOverMinutes();
  }

  private computeCarriedOverMinutes(): void {
    const { "!Before Adj Roll Minutes": before, "Roll-in Minutes Detla": rollIn } = this.fields;
    const { "!AdjDurationsResult": remaining, "!AdjRollDurationsResult": result } = this.fields;
    if (!before.value || !remaining.value) {
      result.value = null;
      return;
    }
    const { minutes, dayLength } = before.value;
    const { adjustment, result: newMinutes } = adjustCarriedOverMinutes(
      minutes,
      this.enteredCarryOverAdjustment,
      remaining.value.minutes,
      this.type?._bAutoBinding === true,
    );
    if (adjustment !== (rollIn.value ?? 0)) rollIn.value = adjustment;
    result.value = { minutes: newMinutes, dayLength };
  }

  private computeRemainingUses(): void {
    const { "!Remaining Times": count, "!AdjTimes": times, "!AdjTimesResult": result } = this.fields;
    const [currentTimes, enteredTimes] = [count.value ?? 0, times.value ?? 0];
    // the real balance limits the adjustment, also if the user may not see it
    const realTimes = this.hiddenRemainingUses ?? currentTimes;
    const { adjustment, result: newTimes } = adjustRemainingVacationUses(realTimes, enteredTimes);
    if (adjustment !== enteredTimes) times.value = adjustment;
    const isLimitRemoved = realTimes + adjustment === -1;
    // a hidden balance shows as 0, and so does its result unless times are added
    const shownTimes = realTimes === currentTimes || isLimitRemoved ? newTimes : Math.max(adjustment, 0);
    result.value = count.value === null ? null : shownTimes;
    this.fields["Remaining Times Detla"].value = toServerVacationUses(newTimes);
  }

  /** Runs if the section is editable. A draft shows today's balance; an approval step keeps the saved one. */
  addAdjustmentRules(): void {
    const { form, fields } = this;
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = fields;
    form.on([adjustment], () => this.computeRemainingMinutes());
    form.on([rollIn], () => {
      this.enteredCarryOverAdjustment = rollIn.value ?? 0;
      this.computeCarriedOverMinutes();
    });
    form.on([times], () => this.computeRemainingUses());
    this.configureAdjustmentFields();
    this.enteredCarryOverAdjustment = rollIn.value ?? 0;
    const loadBalance = form.task(async (ask) => {
      if (!(await this.ensureEmployeeLoaded(ask))) return;
      this.refreshBalance();
    });
    const remainingMinutesField = fields["!Before Adj Remaining Minutes"];
    const { Employee: employee, "Vacation Type": type } = form.fields["Vacation Info"];
    // the form can't be sent without the balance, because the new number of times would be wrong
    requireDuration(form, remainingMinutesField, [employee, type], loadBalance);
    // in a new form, `addApplicantRules` loads the employee, and then the balance shows
    if (!form.isNew && (form.level === 0 || remainingMinutesField.value === null)) void loadBalance();
  }
}
