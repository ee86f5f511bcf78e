/** The client stands upright; pictures and documents may be turned while they show. */
import { phone } from "./phone.ts";

let mayTurn = false;
export const isOrientationFree = (): boolean => mayTurn;
export function LockOrientationP(): void {
  mayTurn = false;
  phone()?.lockPortrait();
}
export function UnLockOrientation(): void {
  mayTurn = true;
  phone()?.unlockOrientation();
}
