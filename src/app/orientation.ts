/** Locks the phone app's screen in portrait, except while a picture or document is open. */
import { phone } from "./phone.ts";

let isUnlocked = false;
export const isOrientationUnlocked = (): boolean => isUnlocked;
export function LockOrientationP(): void {
  isUnlocked = false;
  phone()?.lockPortrait();
}
export function UnLockOrientation(): void {
  isUnlocked = true;
  phone()?.unlockOrientation();
}
