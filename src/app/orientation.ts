/** Locks the phone app's screen in portrait, except while a picture or document is open. */
import { phone } from "./phone.ts";

let mayScreenRotate = false;
export const isOrientationUnlocked = (): boolean => mayScreenRotate;
export function lockPortrait(): void {
  mayScreenRotate = false;
  phone()?.lockPortrait();
}
export function unlockOrientation(): void {
  mayScreenRotate = true;
  phone()?.unlockOrientation();
}
