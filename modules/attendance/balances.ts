/** An employee's balance of one vacation type. */
import { lpk } from "#client";
import { type Fields, FormatColumnQTip } from "#records";
import { DisplayDayByMinutes } from "./durations.ts";
import { managers } from "./managers.ts";
import type { CPartVacationType } from "./records.ts";
import type { userSections } from "./sections.ts";

type BalanceValues = Fields<typeof userSections>["balances"][number];

const formatTimes = (count: number): string => `${count} ${lpk("hr_am.unit.Times")}`;

export class Balance {
  readonly values: BalanceValues;
  private readonly scheduleRule: number;

  constructor(values: BalanceValues, scheduleRule: number) {
    this.values = values;
    this.scheduleRule = scheduleRule;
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
  get isUsable(): boolean {
    return this.values.remaining > 0 && this.values.remainingTimes !== 0;
  }
  /** True for balances of hidden types and for empty balances. Only users who manage vacations see these. */
  get isHidden(): boolean {
    const { type } = this;
    const { usedTimes, remaining, frozen } = this.values;
    if (type?.bHidden) return true;
    return usedTimes === 0 && (!type?._bAutoBinding || (remaining === 0 && frozen === 0));
  }

  /** Hours that count as one day of this leave. */
  get dayLength(): number {
    if (!this.type) return 0;
    return this.type.bWithNatureDay ? 24 : managers().GetSchdRuleMgr().dayLength(this.scheduleRule);
  }
  format = (minutes: number): string => DisplayDayByMinutes(minutes, this.dayLength);

  get granted(): string {
    return DisplayDayByMinutes(this.values.init, this.dayLength, this.type ?? {});
  }
  get available(): string {
    const { used, remaining, frozen } = this.values;
    return this.format(used + remaining + frozen);
  }
  get availableTimes(): string {
    const { usedTimes, remainingTimes } = this.values;
    return remainingTimes === -1 ? lpk("<Any>") : formatTimes(usedTimes + remainingTimes);
  }
  private get rolledIn(): string {
    const { rollIn, rollInLastDay } = this.values;
    if (rollIn === 0) return lpk("<None>");
    const values = { "RI Dur.": this.format(rollIn), "RI LDay": rollInLastDay || lpk("<Any>") };
    return FormatColumnQTip(lpk("hr_am.user.va.Dur.: {RI Dur.}, Last Day: {RI LDay}", values));
  }

  /** The balance as a table row. Desktop pages read its cells by index. Durations have tooltips, because columns are narrow. */
  get exposedRow(): (string | number | boolean)[] {
    const { type, init, rollIn, rollInLastDay, used, remaining, frozen, fractions, oneShot } = this.values;
    const { usedTimes, remainingTimes, totalUsed, totalUsedTimes } = this.values;
    const withTip = (minutes: number) => FormatColumnQTip(this.format(minutes));
    return [
      type,
      init,
      this.rolledIn,
      withTip(used),
      remaining,
      withTip(frozen),
      formatTimes(usedTimes),
      remainingTimes,
      rollInLastDay,
      this.typeName,
      FormatColumnQTip(this.available),
      this.availableTimes,
      withTip(remaining),
      remainingTimes === -1 ? lpk("<Any>") : formatTimes(remainingTimes),
      totalUsed,
      totalUsedTimes,
      withTip(totalUsed),
      formatTimes(totalUsedTimes),
      FormatColumnQTip(this.granted),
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
