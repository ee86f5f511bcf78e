/** What the callers of maps and the map itself talk about; the drawing is in geo-map.ts, which comes when a map opens. */
import { type CoordinateSystem, convertDegrees } from "../coordinates.ts";
import type { GeoMap } from "./geo-map.ts";

/** Degrees: WGS-84 where a map is asked for or answers, BD-09 for what is put on it. */
export interface MapPoint {
  nLongitude: number;
  nLatitude: number;
}

export function convertPoint(point: MapPoint, from: CoordinateSystem, to: CoordinateSystem): MapPoint {
  const { longitude, latitude } = convertDegrees({ longitude: point.nLongitude, latitude: point.nLatitude }, from, to);
  return { nLongitude: longitude, nLatitude: latitude };
}

export interface MapOptions extends Partial<MapPoint> {
  /** The id of the element that becomes the map. */
  stRenderId: string;
  /** A place to look for. */
  stSearchKeyword?: string;
  /** Metres around the point; 0 draws no circle. */
  nPunchRange?: number;
  /** Taps pick nothing. */
  bReadOnly?: boolean;
  fnCreatedCb?(map: GeoMap): void;
  fnMapClickCb?(point: MapPoint): void;
  fnSearchFinish?(point?: MapPoint): void;
  fnLngLatFinish?(found: { iMap: GeoMap; iPoint: MapPoint }): void;
  fnNotFindCb?(): void;
}
