/**
 * Map service of a made-up city, so that maps work without the internet. Its coordinates are GCJ-02, as on maps of China.
 * It needs no session.
 */
import gcoord from "gcoord";
import { defaultSettings, type Settings } from "../../src/app/settings.ts";
import { localize } from "../localize.ts";
import type { Reply } from "../routes.ts";
import type { PublicApiCall } from "./client.ts";

/**
 * Positions are kept in WGS-84 and converted by `toMapPoint` wherever they leave this module.
 */
interface Place {
  name: string;
  /** Coordinates are WGS-84. */
  longitude: number;
  latitude: number;
  street: string;
}

/** The company's sites, and a station near them. */
export const samplePlaces: readonly Place[] = [
  {
    name: localize("Head Office 总部|Head Office"),
    longitude: 121.4737,
    latitude: 31.2304,
    street: localize("人民大道|People's Avenue"),
  },
  {
    name: localize("Plant 工厂|Plant"),
    longitude: 121.5012,
    latitude: 31.2418,
    street: localize("世纪大道|Century Avenue"),
  },
  {
    name: localize("Station 车站|Station"),
    longitude: 121.4803,
    latitude: 31.2361,
    street: localize("北京东路|East Beijing Road"),
  },
];

/**
 * Tiles, search results and address lookups must all go through this conversion. In China the two
 * systems differ by some hundreds of metres, so a place that skipped it would appear beside its
 * marker.
 */
const toMapPoint = ({ longitude, latitude }: Place): [x: number, y: number] =>
  gcoord.transform([longitude, latitude], gcoord.WGS84, gcoord.GCJ02) as [number, number];

const tileSize = 256;

/**
 * Web Mercator projection: x grows to the east, y to the south. At zoom 0 the world is 256 pixels
 * wide and longitude 0, latitude 0 lies at (128, 128); each further zoom level doubles that.
 */
function toWorldPixels([longitude, latitude]: [number, number], zoom: number): [x: number, y: number] {
  const latitudeSine = Math.sin((latitude * Math.PI) / 180);
  const worldSize = tileSize * 2 ** zoom;
  return [
    ((longitude + 180) / 360) * worldSize,
    (0.5 - Math.log((1 + latitudeSine) / (1 - latitudeSine)) / (4 * Math.PI)) * worldSize,
  ];
}

/** Draws a tile of made-up blocks and streets, with the company's places. */
function drawTile(query: URLSearchParams): Reply {
  // Missing or non-numeric values count as 0, and fractions are cut off.
  const [z = 0, x = 0, y = 0] = ["z", "x", "y"].map((name) => Math.trunc(Number(query.get(name)) || 0));
  const cityBlocks = [0, 1, 2, 3].map((n) => {
    // Four blocks of 112 pixels stand in cells of 128 with a margin of 8. This leaves streets of
    // 16 pixels, also across the borders of tiles.
    const [left, top] = [(n % 2) * 128 + 8, Math.floor(n / 2) * 128 + 8];
    // Depends only on the tile and the block, so a tile looks the same each time it is drawn. In
    // tile x=1, y=0, block 3 is a park: 7 + 0 + 15 = 22, a multiple of 11.
    const isPark = (x * 7 + y * 13 + n * 5) % 11 === 0;
    return `<rect x="${left}" y="${top}" width="112" height="112" rx="6" fill="${isPark ? "#cfe6c8" : "#ebe7e0"}"/>`;
  });
  const placeMarkers = samplePlaces.map((place) => {
    // Subtracts the tile's origin: world pixel 800 in tile 3 is at 800 - 768 = 32. Every tile
    // draws all places, and those outside fall beyond the view box. A marker on a border is thus
    // drawn by both tiles, each showing its part.
    const [left, top] = toWorldPixels(toMapPoint(place), z).map((pixel, axis) => pixel - [x, y][axis]! * tileSize) as [
      number,
      number,
    ];
    return `<g transform="translate(${left.toFixed(1)} ${top.toFixed(1)})"><rect x="-12" y="-12" width="24" height="24" rx="3" fill="#8a96a8"/>
<text y="28" text-anchor="middle" font-family="sans-serif" font-size="12" fill="#4a5361">${place.name}</text></g>`;
  });
  const body = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256" width="256" height="256">
<rect width="256" height="256" fill="#fbfaf8"/>${cityBlocks.join("")}${placeMarkers.join("")}</svg>`;
  return { headers: { "Content-Type": "image/svg+xml", "Cache-Control": "max-age=86400" }, body };
}

const makeJsonReply = (value: unknown): Reply => ({
  headers: { "Content-Type": "application/json; charset=utf-8", "Cache-Control": "no-cache" },
  body: JSON.stringify(value),
});

function searchPlaces(query: URLSearchParams): Reply {
  const keyword = (query.get("q") ?? "").trim().toLowerCase();
  const matchingPlaces = samplePlaces.filter(({ name }) => name.toLowerCase().includes(keyword));
  // An empty keyword is contained in every name, so without this check it would return all places.
  return makeJsonReply(
    (keyword === "" ? [] : matchingPlaces).map((place) => {
      const [lon, lat] = toMapPoint(place).map(String);
      return { lon, lat, display_name: place.name };
    }),
  );
}

function findAddressAt(query: URLSearchParams): Reply {
  const [longitude, latitude] = [Number(query.get("lon")), Number(query.get("lat"))];
  // A distance in degrees, good enough for ranking places but not a length. It expects the query
  // in GCJ-02, like the points of the map.
  const distanceTo = (place: Place) => Math.hypot(toMapPoint(place)[0] - longitude, toMapPoint(place)[1] - latitude);
  // Sorts a copy, because `sort` works in place and `samplePlaces` is shared with the other
  // routes.
  const [nearest] = [...samplePlaces].sort((one, other) => distanceTo(one) - distanceTo(other));
  const { street: road } = nearest!;
  const city = localize("上海市|Shanghai");
  return makeJsonReply({
    address: { state: city, city, city_district: localize("黄浦区|Huangpu"), road, house_number: localize("1号|1") },
  });
}

/** Settings that clients get instead of those in the built client, which may belong to a real company. */
const practiceSettings: Settings = {
  ...defaultSettings,
  mapTiles: "/practice/map/tile?z={z}&x={x}&y={y}",
  mapSystem: "GCJ02",
  mapSearch: "/practice/map/search?limit=10&q={keyword}",
  mapAddress: "/practice/map/address?lat={lat}&lon={lon}",
};

/**
 * Later spreads win, so the caller's settings override the practice settings, which override the
 * defaults.
 */
export const createMapRoutes = (settings: Partial<Settings>): Record<string, (call: PublicApiCall) => Reply> => ({
  "GET /mobile/settings.json": () => makeJsonReply({ ...practiceSettings, ...settings }),
  "GET /practice/map/tile": ({ query }) => drawTile(query),
  "GET /practice/map/search": ({ query }) => searchPlaces(query),
  "GET /practice/map/address": ({ query }) => findAddressAt(query),
});
