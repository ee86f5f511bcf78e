/** Types for maps. They aren't in geo-map.ts, because that file is loaded only when a map opens. */
import { type CoordinateSystem, convertCoordinates } from "../coordinates.ts";
import type { GeoMap } from "./geo-map.ts";

/** In degrees. `MapOptions` and their callbacks use WGS-84, `GeoMap` uses BD-09. */
export interface MapPoint {
  nLongitude: number;
  nLatitude: number;
}

export function convertPoint(point: MapPoint, from: CoordinateSystem, to: CoordinateSystem): MapPoint {
  const { longitude, latitude } = convertCoordinates(
    { longitude: point.nLongitude, latitude: point.nLatitude },
    from,
    to,
  );
  return { nLongitude: longitude, nLatitude: latitude };
}

export interface MapOptions extends Partial<MapPoint> {
  /** The id of the element that becomes the map. */
  stRenderId: string;
  /** Searches this place and centres the map on it. */
  stSearchKeyword?: string;
  /** Radius of the circle around the point in metres; 0 for none. */
  nPunchRange?: number;
  /** If true, the user can't pick a place. */
  bReadOnly?: boolean;
  fnCreatedCb?(map: GeoMap): void;
  fnMapClickCb?(point: MapPoint): void;
  fnSearchFinish?(point?: MapPoint): void;
  fnLngLatFinish?(found: { iMap: GeoMap; iPoint: MapPoint }): void;
  fnNotFindCb?(): void;
}
