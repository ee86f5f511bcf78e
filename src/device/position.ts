/** Where the phone is, measured when somebody asks. */
import { type PositionFix, phone } from "../app/phone.ts";
import { pause } from "../core/pause.ts";
import { type ConvertiblePoint, loadConverter, translateNow } from "./coordinates.ts";

/** Compare distances with `nGps_…` (WGS-84, as measured); draw on a map with `coords`. */
export interface MeasuredPoint extends ConvertiblePoint {
  nGps_Longitude: number;
  nGps_Latitude: number;
  coords: PositionFix;
}

const patience = 30_000;
/** While somebody keeps asking, the provider runs on and the next answer comes at once. */
const runsOn = 10_000;

function measured({ longitude, latitude, accuracy }: PositionFix): MeasuredPoint {
  const point = { nGps_Longitude: longitude, nGps_Latitude: latitude, coords: { longitude, latitude, accuracy } };
  translateNow(point, "WGS84", "BD09");
  return point;
}

/** Held as long as the page lives. */
let lastFix: PositionFix | null = null;

/** The phone's own provider: started by the first question, stopped when nobody asks any more. */
interface Run {
  found: Promise<void>;
  stop(): void;
}
let run: Run | null = null;
let questions = 0;
let stopTimer: ReturnType<typeof setTimeout> | undefined;

function start(): Run {
  let watching: Promise<() => void>;
  const found = new Promise<void>((resolve, reject) => {
    watching = phone()!.watchPosition!((fix) => {
      // some providers begin with zeros
      if (fix.longitude !== 0 && fix.latitude !== 0) lastFix = fix;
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

async function askPhone(): Promise<PositionFix> {
  clearTimeout(stopTimer);
  run ??= start();
  const { found, stop } = run;
  const tooLate = pause(patience).then(() => Promise.reject(new Error("No position in time")));
  questions += 1;
  let rest = 0;
  try {
    await Promise.race([found, tooLate]);
    rest = runsOn;
    return lastFix!;
  } finally {
    questions -= 1;
    if (questions === 0) stopTimer = setTimeout(stop, rest);
  }
}

const askWebView = (): Promise<PositionFix> =>
  new Promise((resolve, reject) => {
    if (!globalThis.navigator?.geolocation) throw new Error("This browser measures no position");
    const options = { maximumAge: 1000, timeout: patience, enableHighAccuracy: true };
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, options);
  });

/** One position as it is now; null when there is none. Each question is answered once. */
export async function GetCurrentAccuracyPosition(
  fnOk?: (point: MeasuredPoint) => void,
  fnError?: (error: unknown) => void,
): Promise<MeasuredPoint | null> {
  await loadConverter();
  let point: MeasuredPoint;
  try {
    point = measured(await (phone()?.watchPosition ? askPhone() : askWebView()));
  } catch (error) {
    fnError?.(error);
    return null;
  }
  fnOk?.(point);
  return point;
}
