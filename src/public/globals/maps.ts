/** Map functions for third-party code. Our own views use `GeoMap` itself. */
import { lpk } from "../../app/lpk.ts";
import { loadSettings } from "../../app/settings.ts";
import type { Drawing, GeoMap } from "../../device/map/geo-map.ts";
import type { MapPoint } from "../../device/map/map-point.ts";
import { findAddress } from "../../device/map/places.ts";

/** Calls `fnCb` when the map has stopped moving. */
export function SetViewportOnMap(options: { iMap?: GeoMap; giViewportPoints?: MapPoint[]; fnCb?(): void }): void {
  // Without a map or points, the callback is never called, so callers can't rely on it to
  // continue.
  if (!options.iMap || !options.giViewportPoints?.length) return;
  options.iMap.fitPoints(options.giViewportPoints);
  // The delay is fixed; no event of the map is awaited.
  if (options.fnCb) setTimeout(options.fnCb, 500);
}

/**
 * Everything in the options except the map is passed on as the point.
 */
export const SetCenterAndZoomOnMap = ({ iMap, ...point }: MapPoint & { iMap: GeoMap }): void => iMap.center(point);

export const AddCircleToMap = (options: { iMap: GeoMap; iPoint: MapPoint; nPunchRange: number }): Drawing =>
  options.iMap.addCircle(options.iPoint, options.nPunchRange);

export const AddMarkerToMap = ({ iMap, ...point }: MapPoint & { iMap: GeoMap }): Drawing => iMap.addMarker(point);

export async function OpenInfoWindowOnMap(options: { iMap: GeoMap; iPoint: MapPoint; stCnt?: string }): Promise<void> {
  // An empty stCnt also leads to the search for an address.
  const address = options.stCnt || (await findAddress(await loadSettings(), options.iPoint));
  // The user can close the map while the settings and the address are loading, so this has to be
  // checked after the await.
  if (!options.iMap.isClosed) options.iMap.showInfo(options.iPoint, lpk("Address:"), address);
}
