/*
 * Runs position tracking on a fake clock, with the platform reported as iOS and a stubbed
 * geolocation object, so hours of measuring pass at once. Each test first installs managers
 * through `userWith`, then awaits `startLocationTracking`, and only then moves the clock, because
 * the interval starts after the user's settings have loaded. The two geolocation mocks are shared,
 * so their calls are cleared after each test.
 */
import { Capacitor } from "@capacitor/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { geoState } from "../app/context.ts";
import { setModels } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { startLocationTracking } from "./location-timer.ts";

const watchPosition = vi.fn();
const getCurrentPosition = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(Capacitor, "getPlatform").mockReturnValue("ios");
  vi.stubGlobal("navigator", { geolocation: { watchPosition, getCurrentPosition } });
});
afterEach(() => {
  vi.clearAllTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  setModels(null);
});

/**
 * `optionAndType` completes one line of INI text, such as "BOOL=yes". Without `wait` the server
 * setting stays unset, which selects the default interval.
 */
function userWith(optionAndType: string, wait?: number): void {
  const info = new CConfig();
  if (wait !== undefined) info.WriteDWord("Adv", "Get Location Wait Time", wait);
  const iOutUser = { cfgFendOpt: new CConfig() };
  iOutUser.cfgFendOpt.fillFromIni(`[CUST]\r\nGeoPos Tracking:${optionAndType}`);
  // Adds the user to the query object itself, because the tracking code reads `query.iOutUser` and
  // not the returned value.
  const loadUserWithoutSelecting = async (query: object) => ({ bOk: true, value: Object.assign(query, { iOutUser }) });
  const managers = {
    getUserSettingsMgr: () => ({ getServerSettings: () => info }),
    getLoggedInUserMgr: () => ({ GetLoginUserId: () => 1 }),
    GetUserMgr: () => ({ loadUserWithoutSelecting }),
  };
  setModels(managers as never);
}

// The position is still watched, with low accuracy and the 30-minute default as maximum age, but
// no timer measures it.
test.each(["STRING=", "BOOL=no", "STRING=false", "DWORD=0"])("the option %j turns tracking off", async (option) => {
  userWith(option);
  await startLocationTracking();
  vi.advanceTimersByTime(3_600_000);
  expect(watchPosition.mock.calls[0]![2]).toMatchObject({ maximumAge: 1_800_000, enableHighAccuracy: false });
  expect(getCurrentPosition).not.toHaveBeenCalled();
});

// The first measurement comes at once: 60 s gives 1 + 600/60 = 11, and 0 falls back to five
// minutes, so 1 + 2 = 3. 3,000,000 s exceeds the longest timer delay and is capped; uncapped, the
// timer would fire continuously.
test.each([
  [60, 11],
  [0, 3],
  [3_000_000, 1],
])("with a wait time of %i s the position is measured %i times in ten minutes", async (wait, times) => {
  userWith("BOOL=yes", wait);
  await startLocationTracking();
  vi.advanceTimersByTime(600_000);
  expect(getCurrentPosition).toHaveBeenCalledTimes(times);
});

test("tracking measures the position every five minutes, and keeps the recent positions", async () => {
  userWith("DWORD=1");
  await startLocationTracking();
  vi.advanceTimersByTime(600_000);
  expect(getCurrentPosition).toHaveBeenCalledTimes(3);
  const found = getCurrentPosition.mock.calls[0]![0];
  for (const longitude of [121.4, 121.5]) found({ coords: { longitude, latitude: 31.2, accuracy: 9 } });
  expect(geoState.lastPosition).toEqual({ fLongitude: 121.5, fAatitude: 31.2, fAccuracy: 9 });
  expect(geoState.recentPositions).toHaveLength(2);
});
