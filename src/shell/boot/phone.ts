import { place } from "../../app/address.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import type { PhonePage } from "../../device/start.ts";

/** In the phone app everything waits for the phone's services; a browser never loads them. */
export async function startDeviceIfNative(page: PhonePage): Promise<void> {
  // an app on something else than a phone has none of them
  if (!IsMobileRuntime()) place.isNative = false;
  if (!place.isNative) return;
  const device = await import("../../device/start.ts");
  place.isNative = device.isPhoneApp();
  if (place.isNative) await device.startPhone(page);
}
