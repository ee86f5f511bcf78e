/** Opens maps. The code that draws them is loaded when the first map opens. */
import { loadSettings } from "../../app/settings.ts";
import { loadCoordinateConverter } from "../coordinates.ts";
import type { GeoMap } from "./geo-map.ts";
import { convertPoint, type MapOptions, type MapPoint } from "./map-point.ts";
import { findPlaces } from "./places.ts";

export type { Drawing, GeoMap } from "./geo-map.ts";
export type { MapOptions, MapPoint } from "./map-point.ts";

const defaultCenter: MapPoint = { nLongitude: 116.403866, nLatitude: 39.915535 };
const mapByElement = new WeakMap<Element, GeoMap>();

/** Converts a measured or stored point for `GeoMap`. */
export const gpsToMapPoint = (point: MapPoint): MapPoint => convertPoint(point, "WGS84", "BD09");
export const mapToGpsPoint = (point: MapPoint): MapPoint => convertPoint(point, "BD09", "WGS84");

/** Creates a map in an element. Returns null, without a callback, if the element is missing or loading has failed. */
export async function CreateGeoMap(o: {
  stRenderId: string;
  fnCreatedProxy?(map: GeoMap): void;
}): Promise<GeoMap | null> {
  if (!o.stRenderId) return null;
  let map: GeoMap;
  try {
    const [{ GeoMap }, settings] = await Promise.all([
      import("./geo-map.ts"),
      loadSettings(),
      loadCoordinateConverter(),
    ]);
    // find the element after loading, because the screen may have closed meanwhile
    const element = document.getElementById(o.stRenderId);
    if (!element) return null;
    mapByElement.get(element)?.close();
    map = new GeoMap(element, settings);
    mapByElement.set(element, map);
    map.center(defaultCenter);
  } catch {
    return null;
  }
  o.fnCreatedProxy?.(map);
  return map;
}

/**
 * Searches a place, and centres the map on the first result, or on the default centre. The map doesn't change if the
 * user has picked a place meanwhile.
 */
export async function SearchKeywordInGeoMap(o: {
  iMap: GeoMap;
  stSearchKeyword?: string;
  nPunchRange?: number;
  fnNotFindCb?(): void;
  fnSearchFinishProxy?(point?: MapPoint): void;
}): Promise<void> {
  const { iMap, stSearchKeyword = "" } = o;
  const isLatest = iMap.placeChoiceTracker.start();
  const places = stSearchKeyword === "" ? null : await findPlaces(await loadSettings(), stSearchKeyword);
  if (iMap.isClosed) return;
  if (!isLatest()) {
    o.fnSearchFinishProxy?.();
    return;
  }
  for (const place of places ?? []) iMap.addMarker(place, place.name);
  const firstPlace = places?.[0];
  iMap.center(firstPlace ?? defaultCenter);
  if (!firstPlace) o.fnNotFindCb?.();
  else if (o.nPunchRange) iMap.addCircle(firstPlace, o.nPunchRange);
  o.fnSearchFinishProxy?.({ ...(firstPlace ?? defaultCenter) });
}

function markPoint(map: GeoMap, point: MapPoint, rangeMetres = 0): void {
  map.addMarker(point);
  if (rangeMetres > 0) map.addCircle(point, rangeMetres);
}

function enablePicking(map: GeoMap, options: MapOptions): void {
  map.onTap((point) => {
    map.placeChoiceTracker.cancel();
    options.fnMapClickCb?.(mapToGpsPoint(point));
    map.removeAllDrawings();
    markPoint(map, point, options.nPunchRange);
  });
}

/** Shows a map with a marker on the given point, or on the place that the keyword finds. */
export async function ShowGeoMap(options: MapOptions): Promise<GeoMap | null> {
  const { stRenderId, nPunchRange, nLongitude = 0, nLatitude = 0 } = options;
  const map = await CreateGeoMap({ stRenderId });
  if (!map) return null;
  const onSearched = (point?: MapPoint): void => {
    document.getElementById(stRenderId)?.style.setProperty("visibility", "visible");
    options.fnSearchFinish?.(point && mapToGpsPoint(point));
  };
  if (!options.bReadOnly) enablePicking(map, options);
  if (options.stSearchKeyword) void SearchKeywordInGeoMap({ ...options, iMap: map, fnSearchFinishProxy: onSearched });
  else onSearched();
  if (nLongitude !== 0 && nLatitude !== 0) {
    const point = gpsToMapPoint({ nLongitude, nLatitude });
    map.center(point);
    markPoint(map, point, nPunchRange);
    options.fnLngLatFinish?.({ iMap: map, iPoint: point });
  }
  options.fnCreatedCb?.(map);
  return map;
}
