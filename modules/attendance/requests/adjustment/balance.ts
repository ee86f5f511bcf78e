/** The employee's balance of the chosen type, and what the adjustment makes of it. */
import type { Ask, Form, Person } from "#forms";
import { managers } from "../../managers.ts";
import type { CPartVacationType } from "../../records.ts";
import type { CUserExt } from "../../user-sections.ts";
import { requireDuration } from "../duration-field.ts";
import { typeIn } from "../offered-types.ts";
import { wholeDay } from "../time-span.ts";
import { adjustRollIn, adjustTimes, sentTimes, unlimitedTimes } from "./amounts.ts";
import { hour } from "./field-types.ts";
import type { sections } from "./sections.ts";

export type AdjustmentForm = Form<typeof sections>;

/** Hidden types show only to those who manage them. */
function balanceOf(holder: CUserExt | null, type: CPartVacationType) {
  const shown = holder?.visibleBalances.find(({ typeId }) => typeId === type.nId)?.values;
  return shown ?? (type.bHidden ? undefined : holder?.balances.find((one) => Number(one.type) === type.nId));
}

export class AdjustedBalance {
  private readonly form: AdjustmentForm;
  private holder: CUserExt | null = null;
  private holderId = 0;
  /** What people entered; less of it counts while less remains. */
  private wantedRollIn = 0;

  /** The size that a leave, a trip or a compensation gives the adjustment; null without any. */
  private readonly minutesFromCause: () => number | null;

  constructor(form: AdjustmentForm, caused: () => number | null) {
    this.form = form;
    this.minutesFromCause = caused;
  }

  private get fields() {
    return this.form.fields["Vacation Adj."];
  }
  get type(): CPartVacationType | null {
    return typeIn(this.form.fields["Vacation Info"]["Vacation Type"]);
  }
  /** Days for types that are counted in whole days, else hours. */
  get unit(): number {
    return this.type?.bWithNatureDay ? wholeDay : hour;
  }
  /** Hours of the employee's day. */
  get dayLength(): number {
    if (this.type?.bWithNatureDay) return 24;
    return managers()
      .GetSchdRuleMgr()
      .dayLength(this.holder?.iSchd._nSchdRule ?? 0);
  }

  setEmployee(person: Person | null): void {
    this.holder = person && managers().GetExtUserMgr().CreateTempUseExtUser(person);
    this.holderId = person?.nId ?? 0;
  }
  /** The employee in the form, who may have been named long ago; false when it is about somebody else by now. */
  async ensureEmployee(ask: Ask): Promise<boolean> {
    const { Employee: employee } = this.form.fields["Vacation Info"];
    const id = employee.value ?? 0;
    if (id === 0 || id === this.holderId) return true;
    const person = await ask(this.form.models.GetUserMgr().GetUserById(id), "err.basic.user.loadcfg");
    if (employee.value !== id) return false;
    this.setEmployee(person);
    return true;
  }

  /** The balance as it is now, and nothing adjusted that does not follow from elsewhere. */
  reset(): void {
    const { type, holder, dayLength } = this;
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = this.fields;
    // an earlier form keeps what it says
    if (adjustment.readOnly) return;
    this.configureFields();
    const balance = type && balanceOf(holder, type);
    const length = (minutes = 0) => (type && holder ? { minutes, dayLength } : null);
    this.fields["!Before Adj Remaining Minutes"].value = length(balance?.remaining);
    this.fields["!Before Adj Roll Minutes"].value = length(balance?.rollIn);
    const count =
      type?._bAutoBinding || balance?.remainingTimes === -1 ? unlimitedTimes : (balance?.remainingTimes ?? 0);
    this.fields["!Remaining Times"].value = type && holder ? count : null;
    adjustment.value = this.minutesFromCause() ?? 0;
    rollIn.value = 0;
    this.wantedRollIn = 0;
    times.value = type?._bAutoBinding ? null : 0;
    this.compute();
  }

  /** The same for a balance that comes late: what people have entered stays. */
  refresh(): void {
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = this.fields;
    if (adjustment.readOnly) return;
    const entered = [adjustment.value, rollIn.value, times.value] as const;
    this.reset();
    adjustment.value = entered[0] ?? this.minutesFromCause() ?? 0;
    this.wantedRollIn = entered[1] ?? 0;
    rollIn.value = this.wantedRollIn;
    times.value = times.readOnly ? null : (entered[2] ?? 0);
    this.compute();
  }

  /** What the server grants by itself is adjusted in length and in what was rolled in, all else in length and times. */
  private configureFields(): void {
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = this.fields;
    for (const field of [adjustment, rollIn]) field.unit = this.unit;
    rollIn.readOnly = this.type?._bAutoBinding === false;
    times.readOnly = this.type?._bAutoBinding === true;
  }

  /** By how much a leave, a trip or a compensation changes the balance. */
  setAdjustment(minutes: number): void {
    const { "Remaining Minutes Detla": adjustment } = this.fields;
    if (!adjustment.present || adjustment.readOnly) return;
    adjustment.value = minutes;
    this.computeRemaining();
  }

  private compute(): void {
    this.computeRemaining();
    this.computeTimes();
  }

  private computeRemaining(): void {
    const { "!Before Adj Remaining Minutes": before, "Remaining Minutes Detla": adjustment } = this.fields;
    this.fields["!AdjDurationsResult"].value = before.value && {
      minutes: before.value.minutes + (adjustment.value ?? 0),
      dayLength: before.value.dayLength,
    };
    this.computeRollIn();
  }

  private computeRollIn(): void {
    const { "!Before Adj Roll Minutes": before, "Roll-in Minutes Detla": rollIn } = this.fields;
    const { "!AdjDurationsResult": remaining, "!AdjRollDurationsResult": result } = this.fields;
    if (!before.value || !remaining.value) {
      result.value = null;
      return;
    }
    const { minutes, dayLength } = before.value;
    const { adjustment, after } = adjustRollIn(
      minutes,
      this.wantedRollIn,
      remaining.value.minutes,
      this.type?._bAutoBinding === true,
    );
    if (adjustment !== (rollIn.value ?? 0)) rollIn.value = adjustment;
    result.value = { minutes: after, dayLength };
  }

  private computeTimes(): void {
    const { "!Remaining Times": count, "!AdjTimes": times, "!AdjTimesResult": result } = this.fields;
    const [before, given] = [count.value ?? 0, times.value ?? 0];
    const { adjustment, after } = adjustTimes(before, given);
    if (adjustment !== given) times.value = adjustment;
    result.value = count.value === null ? null : after;
    this.fields["Remaining Times Detla"].value = sentTimes(after);
  }

  /** Where the balance is adjusted. What was saved by a step stays; a draft is worked out from today's balance. */
  bind(): void {
    const { form, fields } = this;
    const { "Remaining Minutes Detla": adjustment, "Roll-in Minutes Detla": rollIn, "!AdjTimes": times } = fields;
    form.on([adjustment], () => this.computeRemaining());
    form.on([rollIn], () => {
      this.wantedRollIn = rollIn.value ?? 0;
      this.computeRollIn();
    });
    form.on([times], () => this.computeTimes());
    this.configureFields();
    this.wantedRollIn = rollIn.value ?? 0;
    const load = form.task(async (ask) => {
      if (!(await this.ensureEmployee(ask))) return;
      this.refresh();
    });
    const before = fields["!Before Adj Remaining Minutes"];
    // without it the server would be told a wrong number of times
    const { Employee: employee, "Vacation Type": type } = form.fields["Vacation Info"];
    requireDuration(form, before, [employee, type], load);
    // on a new form the employee's record is on its way, and brings the balance
    if (!form.isNew && (form.level === 0 || before.value === null)) void load();
  }
}
