import { each, once } from "../core/shared-work.ts";
import { fileUrl, mediaUrl, place } from "./address.ts";
import { isMissing, textAt } from "./page.ts";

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

const load = each(once, async (address: string): Promise<Partial<Settings>> => JSON.parse(await textAt(address)));

/**
 * A company need not have any; that is never remembered, for a server that is being renewed has none, either. Rejects when
 * nobody can tell now what stands in them.
 */
const read = (address: string): Promise<Partial<Settings>> =>
  load(address).catch((error) => {
    if (isMissing(error)) return {};
    throw error;
  });

/** As the company of this host has set them; rejects when they can't be had. */
export async function companySettings(): Promise<Settings> {
  const own = { ...defaultSettings, ...(await read(fileUrl(path))) };
  // a browser's pages come from the host itself
  return place.carrier === "" ? own : { ...own, ...(await read(mediaUrl(path))) };
}

/** For what can do without them. */
export const loadSettings = (): Promise<Settings> => companySettings().catch(() => appSettings());

/** On a phone the app's own: they are there before a host is chosen, and the same for every host. */
export const appSettings = async (): Promise<Settings> => ({
  ...defaultSettings,
  ...(await read(fileUrl(path)).catch(() => ({}))),
});
