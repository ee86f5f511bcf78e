/** Map functions for third-party code. Our own views use `GeoMap` itself. */
import { lpk } from "../../app/lpk.ts";
import { loadSettings } from "../../app/settings.ts";
import type { Drawing, GeoMap } from "../../device/map/geo-map.ts";
import type { MapPoint } from "../../device/map/map-point.ts";
import { addressOf } from "../../device/map/places.ts";

/** Calls `fnCb` when the map has stopped moving. */
export function SetViewportOnMap(o: { iMap?: GeoMap; giViewportPoints?: MapPoint[]; fnCb?(): void }): void {
  if (!o.iMap || !o.giViewportPoints?.length) return;
  o.iMap.fit(o.giViewportPoints);
  if (o.fnCb) setTimeout(o.fnCb, 500);
}

export const SetCenterAndZoomOnMap = ({ iMap, ...point }: MapPoint & { iMap: GeoMap }): void => iMap.center(point);

export const AddCircleToMap = (o: { iMap: GeoMap; iPoint: MapPoint; nPunchRange: number }): Drawing =>
  o.iMap.circle(o.iPoint, o.nPunchRange);

export const AddMarkerToMap = ({ iMap, ...point }: MapPoint & { iMap: GeoMap }): Drawing => iMap.marker(point);

export async function OpenInfoWindowOnMap(o: { iMap: GeoMap; iPoint: MapPoint; stCnt?: string }): Promise<void> {
  const text = o.stCnt || (await addressOf(await loadSettings(), o.iPoint));
  if (!o.iMap.isClosed) o.iMap.info(o.iPoint, lpk("Address:"), text);
}
