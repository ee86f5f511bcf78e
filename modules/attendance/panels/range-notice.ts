import { CancelNotification, lpk, raiseNotification } from "#client";

/** The small numbers are those of the shell's own notifications. */
export const rangeNotice = "1000";

/** Tells once that the user has come into the range, and takes it back when they leave. */
export class RangeNotice {
  private isShown = false;

  follow(isInRange: boolean): void {
    if (isInRange === this.isShown) return;
    this.isShown = isInRange;
    const text = lpk("hr_am.You have entered the valid range, please do the attendance punch");
    if (isInRange) raiseNotification(rangeNotice, lpk("hr_am.site.GPS Attendance"), () => text, "punch");
    else CancelNotification(rangeNotice);
  }
}
