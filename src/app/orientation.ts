/** The phone app is shown in portrait. Only pictures and documents may be turned. */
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
