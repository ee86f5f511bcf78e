/**
 * Converts coordinates. Positions are measured and stored in WGS-84. Maps of China use other systems; `GeoMap` takes
 * BD-09.
 */
import { once } from "../core/shared-work.ts";

export interface Degrees {
  longitude: number;
  latitude: number;
}

export type CoordinateSystem = "WGS84" | "GCJ02" | "BD09";

type Converter = typeof import("gcoord").default;
let converter: Converter | null = null;
const load = once(async () => {
  converter = (await import("gcoord")).default;
});

/** Loads the conversion library on demand. If that fails, coordinates stay unconverted. */
export const loadConverter = (): Promise<void> => load().catch(() => {});

export const hasConverter = (): boolean => converter !== null;

export function convertDegrees(point: Degrees, from: CoordinateSystem, to: CoordinateSystem): Degrees {
  if (!converter || from === to) return { ...point };
  const [longitude, latitude] = converter.transform([point.longitude, point.latitude], converter[from], converter[to]);
  return { longitude, latitude };
}

/** Converting a point changes its `coords`, and sets `bIsTranslate`, so that it isn't converted a second time. */
export interface ConvertiblePoint {
  coords: Degrees;
  bIsTranslate?: boolean;
}

async function translate<P extends ConvertiblePoint>(
  point: P,
  fnCb: ((point: P) => void) | undefined,
  from: CoordinateSystem,
  to: CoordinateSystem,
): Promise<P> {
  if (!hasConverter()) await loadConverter();
  translateNow(point, from, to);
  fnCb?.(point);
  return point;
}

export function translateNow(point: ConvertiblePoint | undefined, from: CoordinateSystem, to: CoordinateSystem): void {
  if (!point || point.bIsTranslate || !hasConverter()) return;
  point.bIsTranslate = true;
  Object.assign(point.coords, convertDegrees(point.coords, from, to));
}

export const TransGpsPointToMapPoint = <P extends ConvertiblePoint>(point: P, fnCb?: (point: P) => void): Promise<P> =>
  translate(point, fnCb, "WGS84", "BD09");

export const TransMapPointToGpsPoint = <P extends ConvertiblePoint>(point: P, fnCb?: (point: P) => void): Promise<P> =>
  translate(point, fnCb, "BD09", "WGS84");

const earthRadius = 6378137;
const radians = 0.017453292519943295;

/** Returns the distance in metres. */
export function CalcDistanceOnMap(o?: {
  fDegLAT1: number;
  fDegLONG1: number;
  fDegLAT2: number;
  fDegLONG2: number;
}): number {
  if (!o) return 0;
  const [first, second] = [o.fDegLAT1 * radians, o.fDegLAT2 * radians];
  const a = Math.sin((first - second) / 2);
  const b = Math.sin(((o.fDegLONG1 - o.fDegLONG2) * radians) / 2);
  return 2 * Math.asin(Math.sqrt(a * a + Math.cos(first) * Math.cos(second) * b * b)) * earthRadius;
}
