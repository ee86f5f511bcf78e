import { GetQueryStringByName } from "../../app/address.ts";
import { IsMobileRuntime, IsOnAndroid } from "../../app/page.ts";
import { screens } from "../../app/screens.ts";

/** For desktop pages: sends small screens to the mobile login page, unless the address has "apt=n". */
export function CheckIsInMobile(path = "/mobile/login.html"): void {
  if (GetQueryStringByName("apt") === "n" || !IsMobileRuntime()) return;
  const { width, height } = window.screen;
  const isPortrait = width < height;
  // iPhones report the same width in portrait and landscape
  const isSideways = window.matchMedia("(orientation: landscape)").matches;
  const ratio = window.devicePixelRatio;
  const isDense = IsOnAndroid() && navigator.userAgent.includes("HUAWEI") && (ratio >= 3 || (ratio > 2 && isPortrait));
  const [long, short] = isSideways ? [Math.max(width, height), Math.min(width, height)] : [width, height];
  if (isDense || long < 900 || short < 500) screens.goTo(location.origin + path);
}
