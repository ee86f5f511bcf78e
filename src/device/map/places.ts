/**
 * Searches places and addresses with the services from the settings. They use the coordinate system of the map tiles.
 */
import { serverUrl } from "../../app/address.ts";
import { timeouts } from "../../app/network.ts";
import type { Settings } from "../../app/settings.ts";
import { send } from "../../net/transport.ts";
import { convertPoint, type MapPoint } from "./map-point.ts";

export interface FoundPlace extends MapPoint {
  name: string;
}

const maxPlaces = 10;

/** Returns null if there is no valid response. */
async function fetchJson(urlTemplate: string, values: Record<string, string | number>): Promise<unknown> {
  // An empty template means that the service isn't configured, which callers see as a missing
  // response.
  if (urlTemplate === "") return null;
  // Values are encoded, so "a&b" becomes "a%26b" and can't add a parameter. A placeholder without
  // a value becomes empty.
  const url = urlTemplate.replace(/\{(\w+)\}/g, (_, name: string) => encodeURIComponent(values[name] ?? ""));
  try {
    // send no cookies to third-party services
    if (url.includes("://")) {
      const signal = AbortSignal.timeout(timeouts.idle);
      return await (await fetch(url, { credentials: "omit", signal })).json();
    }
    // An address without "://" is a path on the app's own server, so it goes through the common
    // transport.
    const reply = await send({ method: "GET", url: serverUrl(url) });
    return reply.status === 200 ? JSON.parse(reply.text) : null;
  } catch {
    return null;
  }
}

interface SearchResult {
  lat?: string | number;
  lon?: string | number;
  display_name?: string;
}

/**
 * Returns null if the service gave no list, and an empty list if it found nothing usable. The
 * points are in BD-09, ready for `GeoMap`.
 */
export async function findPlaces(settings: Settings, keyword: string): Promise<FoundPlace[] | null> {
  const response = await fetchJson(settings.mapSearch, { keyword, key: settings.mapKey });
  if (!Array.isArray(response)) return null;
  return (response as SearchResult[]).slice(0, maxPlaces).flatMap(({ lat, lon, display_name: name = "" }) => {
    // `Number(null)` is 0, so a missing coordinate is turned into NaN first. The entry is then
    // dropped and not placed at 0 degrees.
    const [nLatitude, nLongitude] = [Number(lat ?? Number.NaN), Number(lon ?? Number.NaN)];
    if (!Number.isFinite(nLatitude) || !Number.isFinite(nLongitude)) return [];
    return [{ ...convertPoint({ nLongitude, nLatitude }, settings.mapSystem, "BD09"), name }];
  });
}

/** Returns an address in the Chinese order: province, city, district, street, number. */
export async function findAddress(settings: Settings, point: MapPoint): Promise<string> {
  const { nLatitude: lat, nLongitude: lon } = convertPoint(point, "BD09", settings.mapSystem);
  const response = (await fetchJson(settings.mapAddress, { lat, lon, key: settings.mapKey })) as {
    address?: Record<string, string>;
  } | null;
  // Some cities are also provinces. If both fields say "北京市", it appears once. `join` treats
  // missing parts as empty, so without an address the result is "".
  const { state, city, city_district: district, road, house_number: number } = response?.address ?? {};
  return [state, city === state ? "" : city, district, road, number].join("");
}
