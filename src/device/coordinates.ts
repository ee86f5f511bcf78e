/**
 * Converts coordinates. Positions are measured and stored in WGS-84. Maps of China use other systems; `GeoMap` takes
 * BD-09.
 */
import { once } from "../core/shared-work.ts";

export interface Coordinates {
  longitude: number;
  latitude: number;
}

export type CoordinateSystem = "WGS84" | "GCJ02" | "BD09";

type CoordinateConverter = typeof import("gcoord").default;
let converter: CoordinateConverter | null = null;
const loadGcoord = once(async () => {
  converter = (await import("gcoord")).default;
});

/** Loads the conversion library on demand. If that fails, coordinates stay unconverted. */
export const loadCoordinateConverter = (): Promise<void> => loadGcoord().catch(() => {});

export const hasCoordinateConverter = (): boolean => converter !== null;

export function convertCoordinates(point: Coordinates, from: CoordinateSystem, to: CoordinateSystem): Coordinates {
  if (!converter || from === to) return { ...point };
  const [longitude, latitude] = converter.transform([point.longitude, point.latitude], converter[from], converter[to]);
  return { longitude, latitude };
}

/** Converting a point changes its `coords`. It can't be converted a second time. */
export interface ConvertiblePoint {
  coords: Coordinates;
  bIsTranslate?: boolean; // true if the coordinates have been converted to another system
}

async function loadConverterAndConvertPoint<P extends ConvertiblePoint>(
  point: P,
  fnCb: ((point: P) => void) | undefined,
  from: CoordinateSystem,
  to: CoordinateSystem,
): Promise<P> {
  if (!hasCoordinateConverter()) await loadCoordinateConverter();
  convertPointIfConverterLoaded(point, from, to);
  fnCb?.(point);
  return point;
}

export function convertPointIfConverterLoaded(
  point: ConvertiblePoint | undefined,
  from: CoordinateSystem,
  to: CoordinateSystem,
): void {
  if (!point || point.bIsTranslate || !hasCoordinateConverter()) return;
  point.bIsTranslate = true;
  Object.assign(point.coords, convertCoordinates(point.coords, from, to));
}

export const TransGpsPointToMapPoint = <P extends ConvertiblePoint>(point: P, fnCb?: (point: P) => void): Promise<P> =>
  loadConverterAndConvertPoint(point, fnCb, "WGS84", "BD09");

export const TransMapPointToGpsPoint = <P extends ConvertiblePoint>(point: P, fnCb?: (point: P) => void): Promise<P> =>
  loadConverterAndConvertPoint(point, fnCb, "BD09", "WGS84");

const earthRadiusMetres = 6378137;
const radiansPerDegree = 0.017453292519943295;

/** Returns the distance in metres. */
export function CalcDistanceOnMap(o?: {
  fDegLAT1: number;
  fDegLONG1: number;
  fDegLAT2: number;
  fDegLONG2: number;
}): number {
  if (!o) return 0;
  const [first, second] = [o.fDegLAT1 * radiansPerDegree, o.fDegLAT2 * radiansPerDegree];
  const sineOfHalfLatitudeDifference = Math.sin((first - second) / 2);
  const sineOfHalfLongitudeDifference = Math.sin(((o.fDegLONG1 - o.fDegLONG2) * radiansPerDegree) / 2);
  return (
    2 *
    Math.asin(
      Math.sqrt(
        sineOfHalfLatitudeDifference * sineOfHalfLatitudeDifference +
          Math.cos(first) * Math.cos(second) * sineOfHalfLongitudeDifference * sineOfHalfLongitudeDifference,
      ),
    ) *
    earthRadiusMetres
  );
}
