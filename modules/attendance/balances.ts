/** An employee's balance of one vacation type. */
import { lpk } from "#client";
import { type Fields, FormatColumnQTip } from "#records";
import { DisplayDayByMinutes } from "./durations.ts";
import { attendanceModel } from "./managers.ts";
import type { CPartVacationType } from "./records.ts";
import type { userSections } from "./sections.ts";

export type BalanceValues = Fields<typeof userSections>["balances"][number];

const formatNumberOfTimes = (count: number): string => `${count} ${lpk("hr_am.unit.Times")}`;

export class VacationBalance {
  readonly values: BalanceValues;
  private readonly scheduleRuleId: number;

  constructor(values: BalanceValues, scheduleRuleId: number) {
    this.values = values;
    this.scheduleRuleId = scheduleRuleId;
  }

  get typeId(): number {
    return Number(this.values.type);
  }
  get type(): CPartVacationType | null {
    return attendanceModel().GetVaTypeMgr().GetEntityById(this.typeId);
  }
  get typeName(): string {
    return attendanceModel().GetVaTypeMgr().GetNameById(this.typeId);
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
    return this.type.bWithNatureDay ? 24 : attendanceModel().GetSchdRuleMgr().dayLengthOf(this.scheduleRuleId);
  }
  formatDuration = (minutes: number): string => DisplayDayByMinutes(minutes, this.dayLength);

  get grantedText(): string {
    return DisplayDayByMinutes(this.values.init, this.dayLength, this.type ?? {});
  }
  get availableText(): string {
    const { used, remaining, frozen } = this.values;
    return this.formatDuration(used + remaining + frozen);
  }
  get availableTimesText(): string {
    const { usedTimes, remainingTimes } = this.values;
    return remainingTimes === -1 ? lpk("<Any>") : formatNumberOfTimes(usedTimes + remainingTimes);
  }
  private get rolledInText(): string {
    const { rollIn, rollInLastDay } = this.values;
    if (rollIn === 0) return lpk("<None>");
    const values = { "RI Dur.": this.formatDuration(rollIn), "RI LDay": rollInLastDay || lpk("<Any>") };
    return FormatColumnQTip(lpk("hr_am.user.va.Dur.: {RI Dur.}, Last Day: {RI LDay}", values));
  }

  /** The balance as a table row. Desktop pages read its cells by index. Durations have tooltips, because columns are narrow. */
  get desktopRow(): (string | number | boolean)[] {
    const { type, init, rollIn, rollInLastDay, used, remaining, frozen, fractions, oneShot } = this.values;
    const { usedTimes, remainingTimes, totalUsed, totalUsedTimes } = this.values;
    const formatWithTooltip = (minutes: number) => FormatColumnQTip(this.formatDuration(minutes));
    return [
      type,
      init,
      this.rolledInText,
      formatWithTooltip(used),
      remaining,
      formatWithTooltip(frozen),
      formatNumberOfTimes(usedTimes),
      remainingTimes,
      rollInLastDay,
      this.typeName,
      FormatColumnQTip(this.availableText),
      this.availableTimesText,
      formatWithTooltip(remaining),
      remainingTimes === -1 ? lpk("<Any>") : formatNumberOfTimes(remainingTimes),
      totalUsed,
      totalUsedTimes,
      formatWithTooltip(totalUsed),
      formatNumberOfTimes(totalUsedTimes),
      FormatColumnQTip(this.grantedText),
      rollIn,
      used,
      frozen,
      this.isHidden,
      fractions,
      formatWithTooltip(fractions),
      oneShot,
      formatWithTooltip(oneShot),
    ];
  }
}
