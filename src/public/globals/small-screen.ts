import { GetQueryStringByName } from "../../app/address.ts";
import { IsMobileRuntime, IsOnAndroid } from "../../app/page.ts";
import { pageUi } from "../../app/page-ui.ts";

/** Sends small screens to the mobile page, unless the address has "apt=n". */
export function CheckIsInMobile(mobilePath = "/mobile/login.html"): void {
  if (GetQueryStringByName("apt") === "n" || !IsMobileRuntime()) return;
  const { width, height } = window.screen;
  const isPortrait = width < height;
  // iPhones report the same width in portrait and landscape
  const isLandscape = window.matchMedia("(orientation: landscape)").matches;
  const pixelRatio = window.devicePixelRatio;
  const isDenseHuaweiScreen =
    IsOnAndroid() && navigator.userAgent.includes("HUAWEI") && (pixelRatio >= 3 || (pixelRatio > 2 && isPortrait));
  const [longSide, shortSide] = isLandscape ? [Math.max(width, height), Math.min(width, height)] : [width, height];
  if (isDenseHuaweiScreen || longSide < 900 || shortSide < 500) pageUi.goTo(location.origin + mobilePath);
}
