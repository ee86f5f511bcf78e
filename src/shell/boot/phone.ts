import { environment } from "../../app/address.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import type { PhonePage } from "../../device/start.ts";

/** Makes the phone's services available. A browser doesn't load their code. */
export async function startDeviceIfNative(page: PhonePage): Promise<void> {
  // the stored setting says "phone app", but this is a desktop browser
  if (!IsMobileRuntime()) environment.isNative = false;
  if (!environment.isNative) return;
  const device = await import("../../device/start.ts");
  environment.isNative = device.isPhoneApp();
  if (environment.isNative) await device.startPhone(page);
}
