/** Third-party modules have two sets of icons: "gen1" and "gen2". */
import { modelsOrNull } from "../../app/models.ts";

let iconSet = ""; // "gen1" or "gen2"

const setIconSet = (newIconSet: string): void => {
  iconSet = newIconSet;
};

/** Returns the set of icons for the user's theme, or "" before the settings have loaded. */
function getIconSetName(): string {
  const settingsMgr = modelsOrNull()?.getUserSettingsMgr();
  if (iconSet === "" && settingsMgr) {
    const theme = settingsMgr.getClientSettingText("Mobile", "theme");
    iconSet = ["", "cupertino", "mountainview", "tizen"].includes(theme) ? "gen2" : "gen1";
  }
  return iconSet;
}

export { getIconSetName as GetThemeIconGen, setIconSet as SetThemeIconPath };
