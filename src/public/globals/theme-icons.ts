/** Third-party modules have two sets of icons: "gen1" and "gen2". */
import { modelsOrNull } from "../../app/models.ts";

let iconSet = ""; // "gen1" or "gen2"

/** Sets the set of icons, whatever the user's theme is. */
export const SetThemeIconPath = (newIconSet: string): void => {
  iconSet = newIconSet;
};

/** Returns the set of icons for the user's theme, or "" before the settings have loaded. */
export function GetThemeIconGen(): string {
  const settingsMgr = modelsOrNull()?.getUserSettingsMgr();
  if (iconSet === "" && settingsMgr) {
    const theme = settingsMgr.getClientSettingText("Mobile", "theme");
    iconSet = ["", "cupertino", "mountainview", "tizen"].includes(theme) ? "gen2" : "gen1";
  }
  return iconSet;
}
