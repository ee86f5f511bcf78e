/*
 * Draws maps through the page's global TOOLS.ShowGeoMap and checks them by where things lie on the
 * screen. One server, one phone and one full-screen container serve all tests, which run in order
 * and draw into the same element. mapPositions reads the tiles, pins and circles from the DOM, and
 * the tests compare them with positions computed independently or with the point that was tapped.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { PracticeServer } from "../server/practice.ts";
import { samplePlaces } from "../server/routes/map.ts";
import { closeBrowser, openPhone, type Phone, startServer } from "./harness.ts";

let server: PracticeServer;
let phone: Phone;
beforeAll(async () => {
  server = await startServer();
  phone = await openPhone(server, { account: "employee" });
  // The ?? {} is needed because the operator "in" throws on undefined, and TOOLS may not exist
  // yet.
  await phone.page.waitForFunction(() => "ShowGeoMap" in ((globalThis as { TOOLS?: object }).TOOLS ?? {}));
  await phone.page.evaluate(() => {
    // The container covers the whole screen, so a position inside the map is also a position on
    // the screen. The last test relies on this.
    document.body.insertAdjacentHTML("beforeend", '<div id="map" style="position:fixed;inset:0;z-index:9999"></div>');
  });
});
afterAll(async () => {
  await closeBrowser();
  await server.close();
});

/** Returns the positions on the screen of a map tile and of the markers' tips. */
const mapPositions = () =>
  phone.page.evaluate(() => {
    // Throws if no tile has loaded yet, so there must be a loaded tile before this is called.
    const tile = document.querySelector<HTMLImageElement>("#map img.leaflet-tile-loaded")!;
    const [z, x, y] = ["z", "x", "y"].map((name) => Number(new URL(tile.src).searchParams.get(name)));
    const corner = tile.getBoundingClientRect();
    return {
      tile: [z!, x!, y!, corner.left, corner.top] as const,
      pins: [...document.querySelectorAll("#map .map-pin")].map((pin) => {
        const box = pin.getBoundingClientRect();
        // The tip of a pin is the middle of its lower edge, not the center of its box.
        return [box.left + box.width / 2, box.bottom] as const;
      }),
      circles: document.querySelectorAll("#map path").length,
    };
  });

/** The head office in GCJ-02, the coordinate system of the tiles. */
const officeOnTiles = { longitude: 121.478223, latitude: 31.228458 };

test("a marker is at the place's position on the tiles, with the range as a circle around it", async () => {
  const [office] = samplePlaces;
  const point = { stRenderId: "map", nLongitude: office!.longitude, nLatitude: office!.latitude, nPunchRange: 200 };
  await phone.page.evaluate(async (options) => {
    const { TOOLS } = globalThis as unknown as { TOOLS: { ShowGeoMap(o: object): Promise<unknown> } };
    await TOOLS.ShowGeoMap({ ...options, bReadOnly: true });
  }, point);
  await phone.page.locator("#map img.leaflet-tile-loaded").first().waitFor();
  const { tile, pins, circles } = await mapPositions();
  const [z, x, y, left, top] = tile;
  // The width of the whole world in pixels: 2 ** z tiles of 256 pixels each, which is 16,777,216
  // at zoom 16.
  const size = 256 * 2 ** z;
  const sine = Math.sin((officeOnTiles.latitude * Math.PI) / 180);
  // Web Mercator: the place's pixel in the world, minus that of the tile's corner, plus the
  // corner's position on the screen. At zoom 16, for example, the longitude gives pixel
  // 14,049,903.5. Tile column 54882 starts at 14,049,792, so the tip belongs 111.5 pixels to the
  // right of that tile's left edge.
  const expected = [
    left + ((officeOnTiles.longitude + 180) / 360) * size - x * 256,
    top + (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * size - y * 256,
  ];
  expect(pins).toHaveLength(1);
  expect(Math.hypot(pins[0]![0] - expected[0]!, pins[0]![1] - expected[1]!)).toBeLessThan(3);
  expect(circles).toBe(1);
  expect(phone.complaints).toEqual([]);
});

test("a map that is fitted to a single point still shows the range around it", async () => {
  const [office] = samplePlaces;
  const site = { stRenderId: "map", nLongitude: office!.longitude, nLatitude: office!.latitude, nPunchRange: 200 };
  const circleWidth = await phone.page.evaluate(async (options) => {
    const { TOOLS } = globalThis as unknown as {
      TOOLS: Record<"ShowGeoMap" | "SetViewportOnMap", (o: object) => unknown>;
    };
    // A single point has no extent from which a zoom could follow, so fitting the map to it is the
    // edge case here.
    const fnLngLatFinish = ({ iMap, iPoint }: Record<string, unknown>) =>
      TOOLS.SetViewportOnMap({ iMap, giViewportPoints: [iPoint] });
    await TOOLS.ShowGeoMap({ ...options, fnLngLatFinish });
    return document.querySelector("#map path")!.getBoundingClientRect().width;
  }, site);
  // a pixel is 2 meters
  expect(Math.abs(circleWidth - 200)).toBeLessThan(10);
});

test("the map shows the search result, or a default place if there is none; a tap moves the marker", async () => {
  const search = (keyword: string) =>
    phone.page.evaluate(async (stSearchKeyword) => {
      const { TOOLS } = globalThis as unknown as { TOOLS: { ShowGeoMap(o: object): Promise<unknown> } };
      const calls: unknown[] = [];
      // Waits for fnSearchFinish rather than for the promise of ShowGeoMap, because the calls are
      // complete only when the search has ended.
      await new Promise<void>((resolve) => {
        void TOOLS.ShowGeoMap({
          stRenderId: "map",
          stSearchKeyword,
          fnNotFindCb: () => calls.push("not found"),
          // The tap comes after this evaluate has returned, so the point is left on globalThis for
          // a later evaluate to read.
          fnMapClickCb: (point: unknown) => Object.assign(globalThis, { tapped: point }),
          fnSearchFinish(point: { nLongitude: number; nLatitude: number }) {
            calls.push([point.nLongitude.toFixed(3), point.nLatitude.toFixed(3)]);
            resolve();
          },
        });
      });
      return calls;
    }, keyword);
  // The order counts: first the failure is told, then the search still finishes, with the default
  // place. A successful search must not call fnNotFindCb at all.
  expect(await search("nowhere")).toEqual(["not found", ["116.391", "39.908"]]);
  expect(await search("head")).toEqual([["121.474", "31.230"]]);
  await phone.page.locator("#map").click({ position: { x: 100, y: 300 } });
  const tapped = await phone.page.evaluate(() => (globalThis as { tapped?: { nLongitude: number } }).tapped);
  // 95 pixels to the left of the center; a pixel is 1.7 meters
  expect(tapped!.nLongitude).toBeCloseTo(121.4737 - (95 * 360) / (256 * 2 ** 16), 3);
  expect((await mapPositions()).pins).toHaveLength(1);
});

test("a late search result changes neither a picked place nor a newer map", async () => {
  const search = () =>
    phone.page.evaluate(async () => {
      const { TOOLS } = globalThis as unknown as { TOOLS: { ShowGeoMap(o: object): Promise<unknown> } };
      await TOOLS.ShowGeoMap({ stRenderId: "map", stSearchKeyword: "head" });
    });
  // One delay for each of the two searches below. The pause of 1000 ms after the tap gives both
  // late answers time to arrive.
  server.faults.add({ path: "/practice/map/search", delayMs: 500, times: 2 });
  await search();
  await search();
  await phone.page.locator("#map").click({ position: { x: 100, y: 300 } });
  await phone.page.waitForTimeout(1000);
  // The pin's tip has to be exactly where the tap was. A late result that was still applied would
  // have moved it to the head office or added a second pin.
  expect((await mapPositions()).pins).toEqual([[100, 300]]);
  expect(await phone.page.getByRole("alertdialog").count()).toBe(0);
});
