import { CancelNotification, lpk, RegistNotificationClickCb, raiseNotification } from "#client";

/** Tells once that the user has come into the range, and takes it back when they leave. */
export class RangeNotice {
  private id = "";
  private readonly tapped: () => void;

  constructor(tapped: () => void) {
    this.tapped = tapped;
  }

  follow(isInRange: boolean): void {
    if (isInRange && this.id === "") {
      // the small numbers are those of the shell's own notifications
      this.id = String(1000 + Math.floor(Math.random() * 1e9));
      const text = lpk("hr_am.You have entered the valid range, please do the attendance punch");
      RegistNotificationClickCb({ mixType: this.id, fnCb: this.tapped });
      raiseNotification(this.id, lpk("hr_am.site.GPS Attendance"), () => text);
    } else if (!isInRange && this.id !== "") {
      CancelNotification(this.id);
      this.id = "";
    }
  }
}
