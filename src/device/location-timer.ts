/** Records the phone's recent positions, which business modules draw on their maps. Works only on iPhones. */
import {
  AddGeoLocation,
  type GeoLocation,
  GetDefaultLocationWaitTime,
  GetDefaultMaxLocationCount,
  geoState,
  getTrackingSettingName,
  getTrackingSettingSection,
  SetEnableGeoPosTracking,
} from "../app/context.ts";
import { models } from "../app/models.ts";
import { retryUntilDone } from "../app/retry.ts";
import { bool, dword } from "../core/columns.ts";
import { attempt, isIos } from "./native.ts";

/** Functions that are called with each measured position. */
export const locationListeners: ((position: GeoLocation) => unknown)[] = [];

function addPosition({ coords }: GeolocationPosition): void {
  const { longitude: fLongitude, latitude: fAatitude, accuracy: fAccuracy } = coords;
  geoState.lastPosition = { fLongitude, fAatitude, fAccuracy };
  AddGeoLocation(geoState.lastPosition);
  for (const listener of locationListeners) void attempt(() => listener(geoState.lastPosition));
}

const ignoreError = (): void => {};

/** In ms. Timers with a longer delay fire immediately. */
const maxTimerDelayMs = 2 ** 31 - 1;

export function startRecordingPositions(): void {
  const serverSettings = models().getUserSettingsMgr().getServerSettings();
  // 0 means the default: measuring without a pause would drain the battery
  const intervalSeconds =
    dword.readAt(serverSettings, "Adv", "Get Location Wait Time") || GetDefaultLocationWaitTime() * 60;
  const intervalMs = Math.min(intervalSeconds * 1000, maxTimerDelayMs);
  geoState.maxRecentCount = dword.readAt(serverSettings, "Adv", "Max. Location Count", GetDefaultMaxLocationCount());
  if (!isIos() || !navigator.geolocation) return;
  const timeoutMs = 30_000;
  const watchOptions = { maximumAge: intervalMs, timeout: timeoutMs, enableHighAccuracy: geoState.isTracking };
  navigator.geolocation.watchPosition(addPosition, ignoreError, watchOptions);
  if (!geoState.isTracking) return;
  const measurePosition = () =>
    navigator.geolocation.getCurrentPosition(addPosition, ignoreError, { maximumAge: 150_000, timeout: timeoutMs });
  measurePosition();
  setInterval(measurePosition, intervalMs);
}

/** Turns tracking on if the user has allowed it in their settings. */
export async function startLocationTracking(): Promise<void> {
  const userMgr = models().GetUserMgr();
  const query: Parameters<typeof userMgr.loadUserWithoutSelecting>[0] = {
    nId: models().getLoggedInUserMgr().GetLoginUserId(),
  };
  await retryUntilDone(() => userMgr.loadUserWithoutSelecting(query));
  SetEnableGeoPosTracking(
    bool.readAt(query.iOutUser!.cfgFendOpt, getTrackingSettingSection(), getTrackingSettingName()),
  );
  startRecordingPositions();
}
