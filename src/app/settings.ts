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
}

export const defaultSettings: Settings = {
  schemeTag: "QX01",
  productSite: "/",
  serviceDomains: [],
  serviceLabel: "",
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
