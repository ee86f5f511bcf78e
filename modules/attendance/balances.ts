/** What an employee has of one kind of leave. */
import { lpk } from "#client";
import { type Fields, FormatColumnQTip } from "#records";
import { DisplayDayByMinutes } from "./durations.ts";
import { managers } from "./managers.ts";
import type { CPartVacationType } from "./records.ts";
import type { userSections } from "./sections.ts";

type Values = Fields<typeof userSections>["balances"][number];

const timesOf = (count: number): string => `${count} ${lpk("hr_am.unit.Times")}`;

export class Balance {
  readonly values: Values;
  private readonly rule: number;

  constructor(values: Values, rule: number) {
    this.values = values;
    this.rule = rule;
  }

  get typeId(): number {
    return Number(this.values.type);
  }
  get type(): CPartVacationType | null {
    return managers().GetVaTypeMgr().GetEntityById(this.typeId);
  }
  get typeName(): string {
    return managers().GetVaTypeMgr().GetNameById(this.typeId);
  }
  get isLeft(): boolean {
    return this.values.remaining > 0 && this.values.remainingTimes !== 0;
  }
  /** Says nothing to an employee. */
  get isHidden(): boolean {
    const { type } = this;
    const { usedTimes, remaining, frozen } = this.values;
    if (type?.bHidden) return true;
    return usedTimes === 0 && (!type?._bAutoBinding || (remaining === 0 && frozen === 0));
  }

  /** Hours of a day in which this leave is counted. */
  get dayLength(): number {
    if (!this.type) return 0;
    return this.type.bWithNatureDay ? 24 : managers().GetSchdRuleMgr().dayLength(this.rule);
  }
  text = (minutes: number): string => DisplayDayByMinutes(minutes, this.dayLength);

  get qualified(): string {
    return DisplayDayByMinutes(this.values.init, this.dayLength, this.type ?? {});
  }
  get available(): string {
    const { used, remaining, frozen } = this.values;
    return this.text(used + remaining + frozen);
  }
  get availableTimes(): string {
    const { usedTimes, remainingTimes } = this.values;
    return remainingTimes === -1 ? lpk("<Any>") : timesOf(usedTimes + remainingTimes);
  }
  private get rolledIn(): string {
    const { rollIn, rollInLastDay } = this.values;
    if (rollIn === 0) return lpk("<None>");
    const words = { "RI Dur.": this.text(rollIn), "RI LDay": rollInLastDay || lpk("<Any>") };
    return FormatColumnQTip(lpk("hr_am.user.va.Dur.: {RI Dur.}, Last Day: {RI LDay}", words));
  }

  /** By the places that desktop pages know; their grids are narrow, so lengths have tips. */
  get row(): (string | number | boolean)[] {
    const { type, init, rollIn, rollInLastDay, used, remaining, frozen, fractions, oneShot } = this.values;
    const { usedTimes, remainingTimes, totalUsed, totalUsedTimes } = this.values;
    const withTip = (minutes: number) => FormatColumnQTip(this.text(minutes));
    return [
      type,
      init,
      this.rolledIn,
      withTip(used),
      remaining,
      withTip(frozen),
      timesOf(usedTimes),
      remainingTimes,
      rollInLastDay,
      this.typeName,
      FormatColumnQTip(this.available),
      this.availableTimes,
      withTip(remaining),
      remainingTimes === -1 ? lpk("<Any>") : timesOf(remainingTimes),
      totalUsed,
      totalUsedTimes,
      withTip(totalUsed),
      timesOf(totalUsedTimes),
      FormatColumnQTip(this.qualified),
      rollIn,
      used,
      frozen,
      this.isHidden,
      fractions,
      withTip(fractions),
      oneShot,
      withTip(oneShot),
    ];
  }
}
