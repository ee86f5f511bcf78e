import { fileUrl } from "./address.ts";

/** What a company sets in settings.json beside the pages. */
export interface Settings {
  /** Goes into every login digest; the server must have the same. */
  schemeTag: string;
  /** Where a page goes whose host does not provide the service. */
  productSite: string;
  /** What the phone app offers behind the name of a host: ".erp.example.com". */
  serviceDomains: string[];
  /** Hosts with this label in their name are asked by https, those that somebody types by http. */
  serviceLabel: string;
  androidStore: string;
  appleStore: string;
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
};

let loading: Promise<Settings> | undefined;

export function loadSettings(): Promise<Settings> {
  loading ??= fetch(fileUrl("/mobile/settings.json"))
    .then((answer) => (answer.ok ? answer.json() : {}))
    .catch(() => ({}))
    .then((own: Partial<Settings>) => ({ ...defaultSettings, ...own }));
  return loading;
}
