import { fileUrl } from "./address.ts";

/** What a company sets in settings.json beside the pages. */
export interface Settings {
  /** Goes into every login digest; the server must have the same. */
  schemeTag: string;
  /** Where a page goes whose host does not provide the service. */
  productSite: string;
  serviceDomains: string[];
  androidStore: string;
  appleStore: string;
}

export const defaultSettings: Settings = {
  schemeTag: "QX01",
  productSite: "/",
  serviceDomains: [],
  androidStore: "",
  appleStore: "",
};

let loading: Promise<Settings> | undefined;

export function loadSettings(): Promise<Settings> {
  loading ??= fetch(fileUrl("/mobile/settings.json"))
    .then((answer) => (answer.ok ? answer.json() : {}))
    .catch(() => ({}))
    .then((own: Partial<Settings>) => ({ ...defaultSettings, ...own }));
  return loading;
}
