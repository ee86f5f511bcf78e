/** Functions of the desktop client's windows. This client opens none, but third-party code shares scripts between both. */
import { doNothing } from "./do-nothing.ts";

/** Returns the size in px of a pop-up window on this screen. */
function windowSizeOf({ width, height }: Screen, additionalShare = 0) {
  const widthShare = (width <= 1366 ? 0.7 : width <= 1680 ? 0.6 : 0.5) + additionalShare;
  const heightShare = (height <= 800 ? 0.7 : 0.6) + additionalShare;
  return { width: Math.round(width * widthShare), height: Math.round(height * heightShare) };
}

/** Returns the browser's name and main version, such as "chrome" and 120. */
function GetBrowserVersionInfo() {
  const [, name = "", version = "0"] = /(edg|firefox|chrome|version)\/(\d+)/i.exec(navigator.userAgent) ?? [];
  return { stName: name.toLowerCase().replace("version", "safari"), nVersion: Number(version) };
}

export const desktopWindowFunctions = {
  GetWinSize: () => windowSizeOf(screen),
  GetWinSizeForFrameWin: () => windowSizeOf(screen, 0.1),
  GetBrowserVersionInfo,
  IsLowVerIE: () => false, // Internet Explorer can't run this client
  OverrideTbarUpdateTitle: doNothing,
  ShowAttSaveAsMenu: doNothing,
  ShowPicWinResizeHandler: doNothing,
  ShowImportDataWin: doNothing,
  ShowAdvEditor: doNothing,
  OpenMap: doNothing,
};
