/** Measures the phone's position on request. */
import { type PositionFix, phone } from "../app/phone.ts";
import { pause } from "../core/pause.ts";
import { type ConvertiblePoint, convertPointIfConverterLoaded, loadCoordinateConverter } from "./coordinates.ts";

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
const timeoutMs = 30_000;
/** In ms. The provider keeps running after a request, so that another request gets a position immediately. */
const keepWatchingMs = 10_000;
const oneMinuteMs = 60_000;

const ageMsOf = ({ measuredAt }: Pick<MeasuredPoint, "measuredAt">): number => Date.now() - measuredAt;

/** True if the position is too old to show where the user is, for example because the phone was in standby. */
export const isStalePosition = (point: MeasuredPoint): boolean => ageMsOf(point) > 5 * oneMinuteMs;

type TimedPosition = PositionFix & Pick<MeasuredPoint, "measuredAt">;

const addMeasuringTime = ({ longitude, latitude, accuracy }: PositionFix): TimedPosition => ({
  longitude,
  latitude,
  accuracy,
  measuredAt: Date.now(),
});

function toMeasuredPoint({ measuredAt, ...coords }: TimedPosition): MeasuredPoint {
  const point = { nGps_Longitude: coords.longitude, nGps_Latitude: coords.latitude, coords, measuredAt };
  convertPointIfConverterLoaded(point, "WGS84", "BD09");
  return point;
}

let lastPosition: TimedPosition | null = null;

/** The phone's position provider while it is running. */
interface PositionWatch {
  firstPositionArrival: Promise<void>;
  stop(): void;
}
let positionWatch: PositionWatch | null = null;
let waitingCallerCount = 0;
let positionWatchTimeout: ReturnType<typeof setTimeout> | undefined;

function startWatch(): PositionWatch {
  let stopWatchingPromise: Promise<() => void>;
  const firstPositionArrival = new Promise<void>((resolve, reject) => {
    stopWatchingPromise = phone()!.watchPosition!((fix) => {
      // some providers report zeros first
      if (fix.longitude !== 0 && fix.latitude !== 0) lastPosition = addMeasuringTime(fix);
      if (lastPosition) resolve();
    });
    stopWatchingPromise.catch(reject);
  });
  const stop = () => {
    positionWatch = null;
    stopWatchingPromise.then((stopWatching) => stopWatching()).catch(() => {});
  };
  return { firstPositionArrival, stop };
}

async function measurePositionWithPhone(): Promise<TimedPosition> {
  clearTimeout(positionWatchTimeout);
  if (lastPosition && ageMsOf(lastPosition) > oneMinuteMs) {
    // the provider has been silent, so restart it: it may have stopped while the phone was in standby
    lastPosition = null;
    positionWatch?.stop();
  }
  positionWatch ??= startWatch();
  const { firstPositionArrival, stop } = positionWatch;
  const rejectionAfterTimeout = pause(timeoutMs).then(() => Promise.reject(new Error("No position in time")));
  waitingCallerCount += 1;
  let remainingWatchMs = 0;
  try {
    await Promise.race([firstPositionArrival, rejectionAfterTimeout]);
    remainingWatchMs = keepWatchingMs;
    return lastPosition!;
  } finally {
    waitingCallerCount -= 1;
    if (waitingCallerCount === 0) positionWatchTimeout = setTimeout(stop, remainingWatchMs);
  }
}

const measurePositionWithWebView = (): Promise<TimedPosition> =>
  new Promise((resolve, reject) => {
    if (!globalThis.navigator?.geolocation) throw new Error("This browser measures no position");
    const options = { maximumAge: 1000, timeout: timeoutMs, enableHighAccuracy: true };
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(addMeasuringTime(coords)), reject, options);
  });

/** Returns the current position, or null after a failure. Also calls `fnOk` or `fnError`. */
export async function measurePosition(
  fnOk?: (point: MeasuredPoint) => void,
  fnError?: (error: unknown) => void,
): Promise<MeasuredPoint | null> {
  await loadCoordinateConverter();
  let point: MeasuredPoint;
  try {
    point = toMeasuredPoint(await (phone()?.watchPosition ? measurePositionWithPhone() : measurePositionWithWebView()));
  } catch (error) {
    fnError?.(error);
    return null;
  }
  fnOk?.(point);
  return point;
}
