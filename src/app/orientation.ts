/** Locks the phone app's screen in portrait, except while a picture or document is open. */
import { phone } from "./phone.ts";

let isFree = false;
export const isOrientationFree = (): boolean => isFree;
export function LockOrientationP(): void {
  isFree = false;
  phone()?.lockPortrait();
}
export function UnLockOrientation(): void {
  isFree = true;
  phone()?.unlockOrientation();
}
