import { place } from "../../app/address.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import type { PhonePage } from "../../device/start.ts";

/** Makes the phone's services available. A browser doesn't load their code. */
export async function startDeviceIfNative(page: PhonePage): Promise<void> {
  // the stored setting says "phone app", but this is a desktop browser
  if (!IsMobileRuntime()) place.isNative = false;
  if (!place.isNative) return;
  const device = await import("../../device/start.ts");
  place.isNative = device.isPhoneApp();
  if (place.isNative) await device.startPhone(page);
}
