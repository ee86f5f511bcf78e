import { once, shareWorkPerKey } from "../core/shared-work.ts";
import { clientFileUrl, environment, mediaUrl } from "./address.ts";
import { fetchClientText, isNotFound } from "./page.ts";

/** The company's settings: /mobile/settings.json. docs/deploy.md describes them. */
export interface Settings {
  /** Part of every login digest. Must be the same as on the server. */
  schemeTag: string;
  /** Address that is opened if the host doesn't provide the service. */
  productSite: string;
  /** Endings of host names, such as ".erp.example.com". Users of the phone app choose one for their server's name. */
  serviceDomains: string[];
  /** Hosts with this label in their name are called by https. All other hosts that a user types are called by http. */
  serviceLabel: string;
  androidStore: string;
  appleStore: string;
  /** Address of the map's tiles, with {z}, {x}, {y} and {key}; "" shows markers without a map. */
  mapTiles: string;
  /** Coordinate system of the tiles. Markers are converted to it. */
  mapSystem: "WGS84" | "GCJ02" | "BD09";
  /** Source of the map's data, shown in the map's corner. */
  mapCredit: string;
  /**
   * Address that searches places by {keyword}, with {key}. The response is a list of `lat`, `lon` and `display_name`.
   */
  mapSearch: string;
  /** Address that returns the street address at {lat}, {lon}, with {key}. */
  mapAddress: string;
  mapKey: string;
  /** Allows `eval` on the pages, so that scripts of third-party modules can run before the function that loads them returns. */
  allowEval: boolean;
}

export const defaultSettings: Settings = {
  schemeTag: "QX01",
  productSite: "/",
  serviceDomains: [],
  serviceLabel: "",
  androidStore: "",
  appleStore: "",
  mapTiles: "",
  mapSystem: "WGS84",
  mapCredit: "",
  mapSearch: "",
  mapAddress: "",
  mapKey: "",
  allowEval: false,
};

const settingsPath = "/mobile/settings.json";

const loadSettingsFile = shareWorkPerKey(
  once,
  async (address: string): Promise<Partial<Settings>> => JSON.parse(await fetchClientText(address)),
);

/**
 * A missing file means default settings. This result isn't cached, because a server also answers 404 while it restarts.
 * Rejects after any other failure.
 */
const readSettingsFile = (address: string): Promise<Partial<Settings>> =>
  loadSettingsFile(address).catch((error) => {
    if (isNotFound(error)) return {};
    throw error;
  });

/** Settings of the host. Rejects if they can't be loaded. */
export async function loadHostSettings(): Promise<Settings> {
  const pageSettings = { ...defaultSettings, ...(await readSettingsFile(clientFileUrl(settingsPath))) };
  // in a browser both addresses are the same file
  return environment.mediaProxyUrl === ""
    ? pageSettings
    : { ...pageSettings, ...(await readSettingsFile(mediaUrl(settingsPath))) };
}

/** Settings of the host, or the app's own if those can't be loaded. */
export const loadSettings = (): Promise<Settings> => loadHostSettings().catch(() => loadAppSettings());

/** Settings that the phone app was built with: available before a host is chosen. */
export const loadAppSettings = async (): Promise<Settings> => ({
  ...defaultSettings,
  ...(await readSettingsFile(clientFileUrl(settingsPath)).catch(() => ({}))),
});
