// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { MovingPhone } from "../../../server/for-tests/moving-phone.ts";
import { models, setModels } from "../../../src/app/models.ts";
import { measurePosition } from "../../../src/device/position.ts";
import { CModelMgr } from "../../../src/model/model-mgr.ts";
import { CHRAMModelMgr } from "../model-mgr.ts";
import createAttendanceRoutes from "../practice.ts";
import { PunchPage } from "./punch.ts";

let walk: MovingPhone;
/**
 * Callbacks of the resize observers that are connected now. A map that is closed properly leaves
 * none behind, so the size shows whether an old map survives.
 */
const watching = new Set<() => void>();
beforeEach(async () => {
  vi.useFakeTimers();
  watching.clear();
  vi.stubGlobal(
    "ResizeObserver",
    class {
      private readonly run: () => void;
      constructor(run: () => void) {
        this.run = run;
      }
      observe() {
        watching.add(this.run);
      }
      disconnect() {
        watching.delete(this.run);
      }
    },
  );
  document.body.innerHTML = '<div id="map"></div>';
  startInProcessServer([createAttendanceRoutes]);
  // The manager registry is put together by hand, with only the attendance module added. The user
  // must be loaded next, because each user marker looks up the logged-in user's id and name.
  setModels(Object.assign(new CModelMgr(), { mdlHRAMMgr: new CHRAMModelMgr() }));
  await models().getLoggedInUserMgr().loadLoggedInUser();
  walk = new MovingPhone();
  walk.moveTo(121.5, 31.2);
});
afterEach(async () => {
  // wait until the position provider stops, 10 seconds after the last request
  await vi.advanceTimersByTimeAsync(60_000);
  // Comes after the wait above, which can only advance fake timers.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// Without tracking, a single user marker is replaced at each step, giving 2 pins with the site's,
// and the circle is the only path. With tracking, 25 steps exceed the limit of 20 track points, so
// 20 user pins and the site's make 21, and the line is the second path.
it.each([
  [false, 2, 1],
  [true, 21, 2],
])("a walk with tracking = %s: markers and lines on the map", async (bCanTrack, pins, paths) => {
  const site = { nLongitude: 121.5, nLatitude: 31.2, nPunchRange: 100, bCanTrack };
  const page = new PunchPage(site, (await measurePosition())!);
  await page.startPageUpdates("map");
  for (let step = 1; step <= 25; step += 1) {
    // Each step is about 10 m to the east, so the walk ends some 240 m away, outside the range of
    // 100 m. The 1100 ms leave time for the page's one-second position timer.
    walk.moveTo(121.5 + step / 10_000, 31.2);
    await vi.advanceTimersByTimeAsync(1100);
  }
  expect(document.querySelectorAll(".map-pin").length).toBe(pins);
  expect(document.querySelectorAll("path").length).toBe(paths);
  expect(page.state.isInRange).toBe(false);
  page.stopPageUpdates();
  // Back at the site, the state must stay false, because a stopped page no longer measures.
  walk.moveTo(121.5, 31.2);
  await vi.advanceTimersByTimeAsync(3000);
  expect(page.state.isInRange).toBe(false);
});

it("the punch page creates a new map whenever it is shown again, and removes the old one; closing the page removes the map", async () => {
  const site = { nLongitude: 121.5, nLatitude: 31.2, nPunchRange: 100, bCanTrack: false };
  const page = new PunchPage(site, (await measurePosition())!);
  await page.startPageUpdates("map");
  await vi.advanceTimersByTimeAsync(1100);
  page.stopPageUpdates();
  await page.startPageUpdates("map");
  await vi.advanceTimersByTimeAsync(1100);
  // One site pin and one user pin belong to a single map; pins left over from the first one would
  // raise the count.
  expect(document.querySelectorAll(".map-pin").length).toBe(2);
  expect(watching.size).toBe(1);
  page.stopPageUpdates();
  expect(watching.size).toBe(0);
});
