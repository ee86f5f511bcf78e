import { environment } from "../../app/address.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import type { PhonePage } from "../../device/start.ts";

/** Starts the services of the phone app. Browsers don't load this code. */
export async function startPhoneServices(page: PhonePage): Promise<void> {
  // `isNative` comes from localStorage, where a desktop browser can also have it
  if (!IsMobileRuntime()) environment.isNative = false;
  if (!environment.isNative) return;
  const { isPhoneApp, setUpPhoneFunctions } = await import("../../device/start.ts");
  environment.isNative = isPhoneApp();
  if (environment.isNative) await setUpPhoneFunctions(page);
}
