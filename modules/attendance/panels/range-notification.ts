import { CancelNotification, lpk, raiseNotification } from "#client";

/** Id of the notification. The shell's own notifications have smaller ids. */
export const punchRangeNotificationId = "1000";

/** Shows a notification when the user enters the site's range, and removes it when they leave. */
export class PunchRangeNotification {
  private isNotificationShown = false;

  updatePunchRangeNotification(isInRange: boolean): void {
    if (isInRange === this.isNotificationShown) return;
    this.isNotificationShown = isInRange;
    const text = lpk("hr_am.You have entered the valid range, please do the attendance punch");
    if (isInRange) raiseNotification(punchRangeNotificationId, lpk("hr_am.site.GPS Attendance"), () => text, "punch");
    else CancelNotification(punchRangeNotificationId);
  }
}
