/** Where the phone is, measured when somebody asks. */
import { type PositionFix, phone } from "../app/phone.ts";
import { type ConvertiblePoint, loadConverter, translateNow } from "./coordinates.ts";

/** Compare distances with `nGps_…` (WGS-84, as measured); draw on a map with `coords`. */
export interface MeasuredPoint extends ConvertiblePoint {
  nGps_Longitude: number;
  nGps_Latitude: number;
  coords: PositionFix;
}

type Found = (point: MeasuredPoint) => void;
type Failed = (error: unknown) => void;

const patience = 30_000;
/** While somebody keeps asking, the provider runs on and the next answer comes at once. */
const runsOn = 10_000;

function measured({ longitude, latitude, accuracy }: PositionFix): MeasuredPoint {
  const point = { nGps_Longitude: longitude, nGps_Latitude: latitude, coords: { longitude, latitude, accuracy } };
  translateNow(point, "WGS84", "BD09");
  return point;
}

/** The phone's own provider: started by the first question, stopped when nobody asks any more. */
class ProviderRun {
  private lastFix: PositionFix | null = null;
  private stopTimer: ReturnType<typeof setTimeout> | undefined;
  private stopProvider: (() => void) | null = null;
  private waiting: { found: Found; failed: Failed; timer: ReturnType<typeof setTimeout> }[] = [];

  ask(found: Found, failed: Failed): void {
    if (this.stopTimer !== undefined && this.lastFix) {
      this.runOn();
      found(measured(this.lastFix));
      return;
    }
    const timer = setTimeout(() => this.fail(new Error("No position in time"), timer), patience);
    this.waiting.push({ found, failed, timer });
    if (!this.stopProvider) this.start();
  }

  private start(): void {
    let isOver = false;
    let stop = () => {};
    this.stopProvider = () => {
      isOver = true;
      stop();
    };
    const update = (fix: PositionFix) => {
      if (!isOver) this.take(fix);
    };
    phone()!.watchPosition!(update).then(
      (stopWatching) => {
        stop = stopWatching;
        if (isOver) stop();
      },
      (error) => {
        if (!isOver) this.fail(error);
      },
    );
  }

  private take(fix: PositionFix): void {
    // some providers begin with zeros
    if (fix.longitude !== 0 && fix.latitude !== 0) this.lastFix = fix;
    if (!this.lastFix) return;
    if (this.stopTimer === undefined) this.runOn();
    for (const { found, timer } of this.waiting.splice(0)) {
      clearTimeout(timer);
      found(measured(this.lastFix));
    }
  }

  private runOn(): void {
    clearTimeout(this.stopTimer);
    this.stopTimer = setTimeout(() => this.stop(), runsOn);
  }

  private stop(): void {
    clearTimeout(this.stopTimer);
    this.stopTimer = undefined;
    this.stopProvider?.();
    this.stopProvider = null;
  }

  /** One question has waited too long, or the provider cannot run at all. */
  private fail(error: unknown, only?: ReturnType<typeof setTimeout>): void {
    const failing = this.waiting.filter(({ timer }) => only === undefined || timer === only);
    this.waiting = this.waiting.filter((one) => !failing.includes(one));
    if (this.waiting.length === 0) this.stop();
    for (const { failed, timer } of failing) {
      clearTimeout(timer);
      failed(error);
    }
  }
}

const provider = new ProviderRun();

function askWebView(found: Found, failed: Failed): void {
  if (!globalThis.navigator?.geolocation) {
    failed(new Error("This browser measures no position"));
    return;
  }
  navigator.geolocation.getCurrentPosition(({ coords }) => found(measured(coords)), failed, {
    maximumAge: 1000,
    timeout: patience,
    enableHighAccuracy: true,
  });
}

function ask(found: Found, failed: Failed): void {
  if (phone()?.watchPosition) provider.ask(found, failed);
  else askWebView(found, failed);
}

/** One position as it is now; null when there is none. Each question is answered once. */
export async function GetCurrentAccuracyPosition(fnOk?: Found, fnError?: Failed): Promise<MeasuredPoint | null> {
  await loadConverter();
  return new Promise((resolve) => {
    ask(
      (point) => {
        fnOk?.(point);
        resolve(point);
      },
      (error) => {
        fnError?.(error);
        resolve(null);
      },
    );
  });
}
