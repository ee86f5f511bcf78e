/** An employee's balance of one vacation type. */
import { lpk } from "#client";
import { addTooltip, type ValuesOf } from "#records";
import { formatMinutesAsDays } from "./durations.ts";
import { attendanceModel } from "./managers.ts";
import type { CPartVacationType } from "./records.ts";
import type { userRecordSections } from "./sections.ts";

export type VacationBalanceValues = ValuesOf<typeof userRecordSections>["balances"][number];

const formatNumberOfTimes = (count: number): string => `${count} ${lpk("hr_am.unit.Times")}`;

export class VacationBalance {
  readonly values: VacationBalanceValues;
  /**
   * Needed only for the day length: the same minutes can be a different number of days under
   * another schedule rule.
   */
  private readonly scheduleRuleId: number;

  constructor(values: VacationBalanceValues, scheduleRuleId: number) {
    this.values = values;
    this.scheduleRuleId = scheduleRuleId;
  }

  get typeId(): number {
    return Number(this.values.type);
  }
  /**
   * Null if the loaded tables don't have the type. The getters below must cope with that, because
   * a record can still hold a balance of such a type.
   */
  get type(): CPartVacationType | null {
    return attendanceModel().getVacationTypeMgr().GetEntityById(this.typeId);
  }
  get typeName(): string {
    return attendanceModel().getVacationTypeMgr().GetNameById(this.typeId);
  }
  get isUsable(): boolean {
    // Remaining times of -1 mean "no limit", so the test is for 0 and not for a positive count.
    // Minutes must be positive: an overdrawn balance of -60 isn't usable.
    return this.values.remainingMinutes > 0 && this.values.remainingTimes !== 0;
  }
  /** True for balances of hidden types and for empty balances. Only users who manage vacations see these. */
  get isHidden(): boolean {
    const { type } = this;
    const { usedTimes, remainingMinutes, frozenMinutes } = this.values;
    if (type?.bHidden) return true;
    // A balance that was used at least once stays visible unless its type is hidden. An unused one
    // is hidden if its type is unknown or lacks `_bAutoBinding`, even with minutes left; with
    // `_bAutoBinding`, remaining or frozen minutes keep it visible.
    return usedTimes === 0 && (!type?._bAutoBinding || (remainingMinutes === 0 && frozenMinutes === 0));
  }

  /** Hours that count as one day of this leave. */
  get dayLength(): number {
    // A length of 0 makes `formatMinutesAsDays` show hours only, and avoids a division by zero
    // there.
    if (!this.type) return 0;
    // 14400 minutes are 10 days for a type that counts natural days, but 30 days under a rule with
    // 8 hours per day.
    return this.type.bWithNatureDay ? 24 : attendanceModel().getScheduleRuleMgr().hoursPerDayOf(this.scheduleRuleId);
  }
  formatDuration = (minutes: number): string => formatMinutesAsDays(minutes, this.dayLength);

  get grantedText(): string {
    // Only this text passes the type on, which adds the interval of a staged grant, such as "every
    // 3 month(s)".
    return formatMinutesAsDays(this.values.initialMinutes, this.dayLength, this.type ?? {});
  }
  get availableText(): string {
    const { usedMinutes, remainingMinutes, frozenMinutes } = this.values;
    // Includes time that is already used or frozen: 0 used, 0 remaining and 480 frozen minutes
    // give 1 day of 8 hours.
    return this.formatDuration(usedMinutes + remainingMinutes + frozenMinutes);
  }
  get availableTimesText(): string {
    const { usedTimes, remainingTimes } = this.values;
    // The check for -1 has to come before the sum, or 2 used times without a limit would show as
    // 1.
    return remainingTimes === -1 ? lpk("<Any>") : formatNumberOfTimes(usedTimes + remainingTimes);
  }
  private get carriedOverText(): string {
    const { carriedOverMinutes, carriedOverLastDay } = this.values;
    // The minutes decide, not the day: a record without a last day can still have "1970-01-01" in
    // `carriedOverLastDay`.
    if (carriedOverMinutes === 0) return lpk("<None>");
    const placeholderValues = {
      "RI Dur.": this.formatDuration(carriedOverMinutes),
      "RI LDay": carriedOverLastDay || lpk("<Any>"),
    };
    return addTooltip(lpk("hr_am.user.va.Dur.: {RI Dur.}, Last Day: {RI LDay}", placeholderValues));
  }

  /** The balance as a table row. Desktop pages read its cells by index. Durations have tooltips, because columns are narrow. */
  get desktopRow(): (string | number | boolean)[] {
    const {
      type,
      initialMinutes,
      carriedOverMinutes,
      carriedOverLastDay,
      usedMinutes,
      remainingMinutes,
      frozenMinutes,
      fractionMinutes,
      oneShotMinutes,
    } = this.values;
    const { usedTimes, remainingTimes, totalUsedMinutes, totalUsedTimes } = this.values;
    const formatWithTooltip = (minutes: number) => addTooltip(this.formatDuration(minutes));
    // The order is a contract with the pages that read it. Inserting or removing a cell shifts the
    // later ones, so add new cells at the end. Several values appear twice, as a raw number and as
    // text: remaining minutes are cell 4, their text is cell 12.
    return [
      type,
      initialMinutes,
      this.carriedOverText,
      formatWithTooltip(usedMinutes),
      remainingMinutes,
      formatWithTooltip(frozenMinutes),
      formatNumberOfTimes(usedTimes),
      remainingTimes,
      carriedOverLastDay,
      this.typeName,
      addTooltip(this.availableText),
      this.availableTimesText,
      formatWithTooltip(remainingMinutes),
      remainingTimes === -1 ? lpk("<Any>") : formatNumberOfTimes(remainingTimes),
      totalUsedMinutes,
      totalUsedTimes,
      formatWithTooltip(totalUsedMinutes),
      formatNumberOfTimes(totalUsedTimes),
      addTooltip(this.grantedText),
      carriedOverMinutes,
      usedMinutes,
      frozenMinutes,
      this.isHidden,
      fractionMinutes,
      formatWithTooltip(fractionMinutes),
      oneShotMinutes,
      formatWithTooltip(oneShotMinutes),
    ];
  }
}
