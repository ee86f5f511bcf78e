import { loadSettings } from "../../app/settings.ts";

/** The map service, as settings.json names it. */
export interface MapSettings {
  /** Where maps get their pictures, with {z}, {x}, {y} and {key}; "" draws none. */
  mapTiles: string;
  /** In which system the pictures are drawn: "WGS84", "GCJ02" or "BD09". Points are moved accordingly. */
  mapSystem: "WGS84" | "GCJ02" | "BD09";
  /** Whom the map names as its source. */
  mapCredit: string;
  /** Looks for a place, with {keyword} and {key}; answers a list of `lat`, `lon`, `display_name`. */
  mapSearch: string;
  /** Gives the address of a place, with {lat}, {lon} and {key}. */
  mapAddress: string;
  mapKey: string;
}

const none: MapSettings = {
  mapTiles: "",
  mapSystem: "WGS84",
  mapCredit: "",
  mapSearch: "",
  mapAddress: "",
  mapKey: "",
};

export const mapSettings = async (): Promise<MapSettings> => ({
  ...none,
  ...((await loadSettings()) as Partial<MapSettings>),
});
