/** Modules of others have their pictures in two generations. */
import { modelsIfAny } from "../../app/models.ts";

let chosen = "";

export const SetThemeIconPath = (generation: string): void => {
  chosen = generation;
};

/** "gen1" or "gen2"; worked out from the chosen theme once the settings are there. */
export function GetThemeIconGen(): string {
  const settings = modelsIfAny()?.GetBrowserMgr();
  if (chosen === "" && settings) {
    const theme = settings.GetCustString("Mobile", "theme");
    chosen = ["", "cupertino", "mountainview", "tizen"].includes(theme) ? "gen2" : "gen1";
  }
  return chosen;
}
