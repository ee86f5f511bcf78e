/** Measures the phone's position on request. */
import { type PositionFix, phone } from "../app/phone.ts";
import { pause } from "../core/pause.ts";
import { type ConvertiblePoint, convertIfLoaded, loadConverter } from "./coordinates.ts";

/**
 * `nGps_…` are the measured coordinates (WGS-84), for computing distances. `coords` are for drawing on a map (BD-09).
 */
export interface MeasuredPoint extends ConvertiblePoint {
  nGps_Longitude: number;
  nGps_Latitude: number;
  coords: PositionFix;
  /** In ms, as `Date.now()`. */
  measuredAt: number;
}

/** In ms. */
const timeout = 30_000;
/** In ms. The provider keeps running after a request, so that another request gets a position immediately. */
const keepRunning = 10_000;
const oneMinute = 60_000;

const ageOf = ({ measuredAt }: Pick<MeasuredPoint, "measuredAt">): number => Date.now() - measuredAt;

/** True if the position is too old to show where the user is, for example because the phone was in standby. */
export const isStalePosition = (point: MeasuredPoint): boolean => ageOf(point) > 5 * oneMinute;

type Fix = PositionFix & Pick<MeasuredPoint, "measuredAt">;

const withTime = ({ longitude, latitude, accuracy }: PositionFix): Fix => ({
  longitude,
  latitude,
  accuracy,
  measuredAt: Date.now(),
});

function asPoint({ measuredAt, ...coords }: Fix): MeasuredPoint {
  const point = { nGps_Longitude: coords.longitude, nGps_Latitude: coords.latitude, coords, measuredAt };
  convertIfLoaded(point, "WGS84", "BD09");
  return point;
}

let lastFix: Fix | null = null;

/** The phone's position provider while it is running. */
interface Run {
  found: Promise<void>;
  stop(): void;
}
let run: Run | null = null;
let openRequests = 0;
let stopTimer: ReturnType<typeof setTimeout> | undefined;

function start(): Run {
  let watching: Promise<() => void>;
  const found = new Promise<void>((resolve, reject) => {
    watching = phone()!.watchPosition!((fix) => {
      // some providers report zeros first
      if (fix.longitude !== 0 && fix.latitude !== 0) lastFix = withTime(fix);
      if (lastFix) resolve();
    });
    watching.catch(reject);
  });
  const stop = () => {
    run = null;
    watching.then((stopWatching) => stopWatching()).catch(() => {});
  };
  return { found, stop };
}

async function askPhone(): Promise<Fix> {
  clearTimeout(stopTimer);
  if (lastFix && ageOf(lastFix) > oneMinute) {
    // the provider has been silent, so restart it: it may have stopped while the phone was in standby
    lastFix = null;
    run?.stop();
  }
  run ??= start();
  const { found, stop } = run;
  const timedOut = pause(timeout).then(() => Promise.reject(new Error("No position in time")));
  openRequests += 1;
  let delay = 0;
  try {
    await Promise.race([found, timedOut]);
    delay = keepRunning;
    return lastFix!;
  } finally {
    openRequests -= 1;
    if (openRequests === 0) stopTimer = setTimeout(stop, delay);
  }
}

const askWebView = (): Promise<Fix> =>
  new Promise((resolve, reject) => {
    if (!globalThis.navigator?.geolocation) throw new Error("This browser measures no position");
    const options = { maximumAge: 1000, timeout, enableHighAccuracy: true };
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(withTime(coords)), reject, options);
  });

/** Returns the current position, or null after a failure. Also calls `fnOk` or `fnError`. */
export async function GetCurrentAccuracyPosition(
  fnOk?: (point: MeasuredPoint) => void,
  fnError?: (error: unknown) => void,
): Promise<MeasuredPoint | null> {
  await loadConverter();
  let point: MeasuredPoint;
  try {
    point = asPoint(await (phone()?.watchPosition ? askPhone() : askWebView()));
  } catch (error) {
    fnError?.(error);
    return null;
  }
  fnOk?.(point);
  return point;
}
