/** Third-party modules have two generations of icons. */
import { modelsIfAny } from "../../app/models.ts";

let chosen = "";

export const SetThemeIconPath = (generation: string): void => {
  chosen = generation;
};

/** Returns "gen1" or "gen2", depending on the theme; "" before the settings have loaded. */
export function GetThemeIconGen(): string {
  const settings = modelsIfAny()?.GetBrowserMgr();
  if (chosen === "" && settings) {
    const theme = settings.GetCustString("Mobile", "theme");
    chosen = ["", "cupertino", "mountainview", "tizen"].includes(theme) ? "gen2" : "gen1";
  }
  return chosen;
}
