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
const timeoutMs = 30_000;
/** In ms. The provider keeps running after a request, so that another request gets a position immediately. */
const keepWatchingMs = 10_000;
const oneMinuteMs = 60_000;

const ageMsOf = ({ measuredAt }: Pick<MeasuredPoint, "measuredAt">): number => Date.now() - measuredAt;

/** True if the position is too old to show where the user is, for example because the phone was in standby. */
export const isStalePosition = (point: MeasuredPoint): boolean => ageMsOf(point) > 5 * oneMinuteMs;

type TimedPosition = PositionFix & Pick<MeasuredPoint, "measuredAt">;

const addTime = ({ longitude, latitude, accuracy }: PositionFix): TimedPosition => ({
  longitude,
  latitude,
  accuracy,
  measuredAt: Date.now(),
});

function toMeasuredPoint({ measuredAt, ...coords }: TimedPosition): MeasuredPoint {
  const point = { nGps_Longitude: coords.longitude, nGps_Latitude: coords.latitude, coords, measuredAt };
  convertIfLoaded(point, "WGS84", "BD09");
  return point;
}

let lastPosition: TimedPosition | null = null;

/** The phone's position provider while it is running. */
interface PositionWatch {
  firstPosition: Promise<void>;
  stop(): void;
}
let positionWatch: PositionWatch | null = null;
let waitingCallerCount = 0;
let stopTimer: ReturnType<typeof setTimeout> | undefined;

function startWatch(): PositionWatch {
  let stopFunctionPromise: Promise<() => void>;
  const firstPosition = new Promise<void>((resolve, reject) => {
    stopFunctionPromise = phone()!.watchPosition!((fix) => {
      // some providers report zeros first
      if (fix.longitude !== 0 && fix.latitude !== 0) lastPosition = addTime(fix);
      if (lastPosition) resolve();
    });
    stopFunctionPromise.catch(reject);
  });
  const stop = () => {
    positionWatch = null;
    stopFunctionPromise.then((stopWatching) => stopWatching()).catch(() => {});
  };
  return { firstPosition, stop };
}

async function measureWithPhone(): Promise<TimedPosition> {
  clearTimeout(stopTimer);
  if (lastPosition && ageMsOf(lastPosition) > oneMinuteMs) {
    // the provider has been silent, so restart it: it may have stopped while the phone was in standby
    lastPosition = null;
    positionWatch?.stop();
  }
  positionWatch ??= startWatch();
  const { firstPosition, stop } = positionWatch;
  const rejectionAfterTimeout = pause(timeoutMs).then(() => Promise.reject(new Error("No position in time")));
  waitingCallerCount += 1;
  let stopDelayMs = 0;
  try {
    await Promise.race([firstPosition, rejectionAfterTimeout]);
    stopDelayMs = keepWatchingMs;
    return lastPosition!;
  } finally {
    waitingCallerCount -= 1;
    if (waitingCallerCount === 0) stopTimer = setTimeout(stop, stopDelayMs);
  }
}

const measureWithWebView = (): Promise<TimedPosition> =>
  new Promise((resolve, reject) => {
    if (!globalThis.navigator?.geolocation) throw new Error("This browser measures no position");
    const options = { maximumAge: 1000, timeout: timeoutMs, enableHighAccuracy: true };
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(addTime(coords)), reject, options);
  });

/** Returns the current position, or null after a failure. Also calls `fnOk` or `fnError`. */
export async function measurePosition(
  fnOk?: (point: MeasuredPoint) => void,
  fnError?: (error: unknown) => void,
): Promise<MeasuredPoint | null> {
  await loadConverter();
  let point: MeasuredPoint;
  try {
    point = toMeasuredPoint(await (phone()?.watchPosition ? measureWithPhone() : measureWithWebView()));
  } catch (error) {
    fnError?.(error);
    return null;
  }
  fnOk?.(point);
  return point;
}
