import { fileUrl, mediaUrl, place } from "./address.ts";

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

const path = "/mobile/settings.json";

/** A company need not have any; null when nobody knows that now. */
async function read(address: string): Promise<Partial<Settings> | null> {
  try {
    const answer = await fetch(address);
    if (answer.status === 404) return {};
    return answer.ok ? await answer.json() : null;
  } catch {
    return null;
  }
}

let own: Promise<Settings> | undefined;

/** On a phone the app's own: they are there before a host is chosen, and the same for every host. */
export function appSettings(): Promise<Settings> {
  own ??= read(fileUrl(path)).then((found) => {
    // whoever needs them next asks again
    if (!found) own = undefined;
    return { ...defaultSettings, ...found };
  });
  return own;
}

let ofHost: Promise<Settings> | undefined;

/** As the company of this host has set them. */
export function loadSettings(): Promise<Settings> {
  // a browser's pages come from the host itself
  if (place.carrier === "") return appSettings();
  ofHost ??= Promise.all([appSettings(), read(mediaUrl(path))]).then(([app, found]) => {
    if (!found) ofHost = undefined;
    return { ...app, ...found };
  });
  return ofHost;
}
