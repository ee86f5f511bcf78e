/*
 * Tests the coordinate functions, and measuring on request against a fake phone that the tests
 * move. Fake timers drive the 30-second timeout and the 10 seconds for which the provider keeps
 * running. The watch and the last position live in module variables of position.ts, so they
 * outlast a single test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { MovingPhone } from "../../server/for-tests/moving-phone.ts";
import { setPhone } from "../app/phone.ts";
import { CalcDistanceOnMap, TransGpsPointToMapPoint } from "./coordinates.ts";
import { measurePosition } from "./position.ts";

let phone: MovingPhone;
beforeEach(async () => {
  vi.useFakeTimers();
  phone = new MovingPhone();
});
afterEach(() => {
  // Must come before the real timers return: it runs the pending timeouts, so that no watch is
  // left for the next test.
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  setPhone(null);
});

test("distances are calculated in metres", () => {
  const from = (fDegLONG2: number) => ({ fDegLAT1: 0, fDegLONG1: 0, fDegLAT2: 0, fDegLONG2 });
  expect(CalcDistanceOnMap(from(1))).toBeCloseTo(111319.49, 2);
  expect(CalcDistanceOnMap(from(0))).toBe(0);
  expect(CalcDistanceOnMap()).toBe(0);
});

test("a point is converted to the map's coordinates only once", async () => {
  const point = { coords: { longitude: 116.404, latitude: 39.915 } };
  await TransGpsPointToMapPoint(point);
  // A copy is needed because the conversion changes the point itself. The second call must leave
  // these values as they are.
  const moved = { ...point.coords };
  // 1.2 km away
  expect(moved.longitude).toBeCloseTo(116.4166, 3);
  expect(moved.latitude).toBeCloseTo(39.9227, 3);
  await TransGpsPointToMapPoint(point);
  expect(point.coords).toEqual(moved);
});

test("a request without a position fails after 30 seconds, and the provider stops", async () => {
  const failed = vi.fn();
  const result = measurePosition(undefined, failed);
  await vi.advanceTimersByTimeAsync(29_000);
  // A position of zeros isn't accepted, so the request keeps waiting.
  phone.moveTo(0, 0);
  expect(phone.isWatched).toBe(true);
  // 29,000 + 1,001 ms is just past the limit of 30,000.
  await vi.advanceTimersByTimeAsync(1_001);
  expect(await result).toBeNull();
  expect(failed).toHaveBeenCalledOnce();
  expect(phone.isWatched).toBe(false);
});

test("the provider keeps running for 10 seconds after a request, and answers the next one immediately", async () => {
  const first = measurePosition();
  await vi.advanceTimersByTimeAsync(500);
  phone.moveTo(121.4, 31.2);
  expect(await first).toMatchObject({ nGps_Longitude: 121.4, nGps_Latitude: 31.2, bIsTranslate: true });
  await vi.advanceTimersByTimeAsync(5_000);
  phone.moveTo(121.5, 31.3);
  // One zero coordinate is enough to discard a position, so the next request still gets 121.5 and
  // 31.3.
  phone.moveTo(0, 31.4);
  expect(await measurePosition()).toMatchObject({ nGps_Longitude: 121.5, nGps_Latitude: 31.3 });
  // The 10 seconds count from the second request. Counted from the first, they would have ended
  // after 5,000 of these 9,000 ms.
  await vi.advanceTimersByTimeAsync(9_000);
  expect(phone.isWatched).toBe(true);
  await vi.advanceTimersByTimeAsync(1_001);
  expect(phone.isWatched).toBe(false);
});

test("a provider that has been silent for a minute is restarted", async () => {
  phone.moveTo(121.4, 31.2);
  await measurePosition();
  // the phone is in standby: its timers don't run
  vi.setSystemTime(Date.now() + 3_600_000);
  // Zeros don't renew the last position, so it is still an hour old, and the next request drops it
  // and starts a new watch.
  phone.moveTo(0, 0);
  const next = measurePosition();
  await vi.advanceTimersByTimeAsync(500);
  phone.moveTo(121.5, 31.3);
  expect(await next).toMatchObject({ nGps_Longitude: 121.5, measuredAt: Date.now() });
  expect(phone.isWatched).toBe(true);
});

test("without the user's permission a request fails immediately", async () => {
  // The rejection reaches the request through the promise for the first position, so no timer has
  // to be advanced here.
  setPhone({ watchPosition: () => Promise.reject(new Error("denied")) } as never);
  const failed = vi.fn();
  expect(await measurePosition(undefined, failed)).toBeNull();
  expect(failed.mock.calls[0]![0]).toMatchObject({ message: "denied" });
});
