/** Records the phone's recent positions, which business modules draw on their maps. Works only on iPhones. */
import {
  AddGeoLocation,
  type GeoLocation,
  GetDefaultLocationWaitTime,
  GetDefaultMaxLocationCount,
  GetEnableGeoPosTrackingKey,
  GetEnableGeoPosTrackingName,
  geoState,
  SetEnableGeoPosTracking,
} from "../app/context.ts";
import { models } from "../app/models.ts";
import { retryUntilDone } from "../app/retry.ts";
import { attempt, isIos } from "./native.ts";

export const IsNeedGetLocation = isIos;

/** Functions that are called with each measured position. */
export const afterLocation: ((position: GeoLocation) => unknown)[] = [];

function addPosition({ coords }: GeolocationPosition): void {
  const { longitude: fLongitude, latitude: fAatitude, accuracy: fAccuracy } = coords;
  geoState.lastPosition = { fLongitude, fAatitude, fAccuracy };
  AddGeoLocation(geoState.lastPosition);
  for (const listener of afterLocation) void attempt(() => listener(geoState.lastPosition));
}

const ignore = (): void => {};

/** In ms. Timers with a longer delay fire immediately. */
const maxTimerDelay = 2 ** 31 - 1;

export function GetLocation(): void {
  const settings = models().GetBrowserMgr().GetInfo();
  // 0 means the default: measuring without a pause would drain the battery
  const seconds = settings.ReadDWord("Adv", "Get Location Wait Time") || GetDefaultLocationWaitTime() * 60;
  const interval = Math.min(seconds * 1000, maxTimerDelay);
  geoState.maxRecentCount = settings.ReadDWord("Adv", "Max. Location Count", GetDefaultMaxLocationCount());
  if (!IsNeedGetLocation() || !navigator.geolocation) return;
  const timeout = 30_000;
  const watching = { maximumAge: interval, timeout, enableHighAccuracy: geoState.isTracking };
  navigator.geolocation.watchPosition(addPosition, ignore, watching);
  if (!geoState.isTracking) return;
  const measure = () => navigator.geolocation.getCurrentPosition(addPosition, ignore, { maximumAge: 150_000, timeout });
  measure();
  setInterval(measure, interval);
}

/** Turns tracking on if the user has allowed it in their settings. */
export async function startLocation(): Promise<void> {
  const users = models().GetUserMgr();
  const query: Parameters<typeof users.GetUserForTempUse>[0] = { nId: models().GetAppMgr().GetLoginUserId() };
  await retryUntilDone(() => users.GetUserForTempUse(query));
  const option = [GetEnableGeoPosTrackingKey(), GetEnableGeoPosTrackingName()] as const;
  SetEnableGeoPosTracking(["true", "1"].includes(String(query.iOutUser?.cfgFendOpt.ReadRawValue(...option))));
  GetLocation();
}
