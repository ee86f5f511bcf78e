/** A map on the screen. Its functions take BD-09 coordinates, and convert them to the system of the map tiles. */
import "leaflet/dist/leaflet.css";
import "./map.css";
import L from "leaflet";
import { mediaUrl } from "../../app/address.ts";
import type { Settings } from "../../app/settings.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { escapeHtml } from "../../core/text.ts";
import type { CoordinateSystem } from "../coordinates.ts";
import { convertPoint, type MapPoint } from "./map-point.ts";

export const defaultZoom = 16;
const circleStyle: L.PathOptions = { color: "blue", weight: 1, opacity: 0.3, fillColor: "blue", fillOpacity: 0.3 };
/**
 * The anchor is the middle of the bottom edge (13 of 26, 34 of 34), so the pin's foot stands on
 * the point.
 */
const pinIcon = L.divIcon({ className: "map-pin", iconSize: [26, 34], iconAnchor: [13, 34], html: "<i></i>" });

/** Pass it to `removeDrawing`. */
export type Drawing = L.Layer; // a marker, circle or line

export class GeoMap {
  readonly placeChoiceTracker = new LatestOnly(); // only the latest picked place or search counts
  isClosed = false;
  private readonly map: L.Map;
  /**
   * Holds markers, circles and lines apart from the tiles, so that clearing them leaves the map
   * itself alone. Popups aren't in it.
   */
  private readonly drawingLayer = L.layerGroup();
  private readonly tileCoordinateSystem: CoordinateSystem;
  /** Adapts the map to its element, which has no size yet while its panel opens. */
  private readonly sizeObserver = new ResizeObserver(() => this.map.invalidateSize({ pan: true }));

  constructor(element: HTMLElement, settings: Settings) {
    this.tileCoordinateSystem = settings.mapSystem;
    this.map = L.map(element, { zoomAnimation: false, fadeAnimation: false });
    this.map.attributionControl.setPrefix(false);
    // Without a tile address the map stays blank, but markers, taps and zooming still work.
    if (settings.mapTiles !== "") {
      // Leaflet inserts the attribution as HTML, so the credit is escaped. `key` fills the {key}
      // placeholder of the tile address.
      const options = { maxZoom: 18, attribution: escapeHtml(settings.mapCredit), key: settings.mapKey };
      const tiles = L.tileLayer(settings.mapTiles, options);
      // Keep the original method, bound to its layer, before replacing it; otherwise the
      // replacement would call itself.
      const getTileUrl = tiles.getTileUrl.bind(tiles);
      tiles.getTileUrl = (tile) => mediaUrl(getTileUrl(tile));
      tiles.addTo(this.map);
    }
    this.drawingLayer.addTo(this.map);
    this.sizeObserver.observe(element);
  }

  center(point: MapPoint, zoom = defaultZoom): void {
    this.map.setView(this.toTilePoint(point), zoom, { animate: false });
  }

  /** Zooms so that all points are visible. */
  fitPoints(points: readonly MapPoint[]): void {
    const tilePoints = points.map((point) => this.toTilePoint(point));
    // An empty list leaves the view unchanged, since empty bounds can't be fitted. A single point
    // has bounds without size, and `maxZoom` keeps it at 16 and not at the closest zoom.
    if (tilePoints.length > 0)
      this.map.fitBounds(L.latLngBounds(tilePoints), { padding: [36, 36], maxZoom: defaultZoom, animate: false });
  }

  addMarker(point: MapPoint, title = ""): Drawing {
    return L.marker(this.toTilePoint(point), { icon: pinIcon, title, alt: title, keyboard: false }).addTo(
      this.drawingLayer,
    );
  }

  addCircle(point: MapPoint, metres: number): Drawing {
    // The radius is in metres, so the circle grows and shrinks with the zoom. It isn't
    // interactive, so a tap inside it reaches the map and can still pick a place.
    return L.circle(this.toTilePoint(point), { ...circleStyle, radius: metres, interactive: false }).addTo(
      this.drawingLayer,
    );
  }

  addLine(points: readonly MapPoint[]): Drawing {
    const tilePoints = points.map((point) => this.toTilePoint(point));
    return L.polyline(tilePoints, { color: "blue", weight: 3, opacity: 0.6, interactive: false }).addTo(
      this.drawingLayer,
    );
  }

  /**
   * Accepts null, so callers needn't check whether they have drawn anything yet.
   */
  removeDrawing(drawing: Drawing | null | undefined): void {
    if (drawing) this.drawingLayer.removeLayer(drawing);
  }

  /** Removes all markers, circles and lines. */
  removeAllDrawings(): void {
    this.drawingLayer.clearLayers();
  }

  showInfo(point: MapPoint, title: string, text: string): void {
    const content = document.createElement("div");
    // `textContent` and `append` insert plain text, so tags in a title or text are shown and not
    // interpreted.
    content.append(Object.assign(document.createElement("b"), { textContent: title }), ` ${text}`);
    const options = { minWidth: 200, maxWidth: 200, offset: L.point(6, -20) };
    // `openOn` closes the popup that was open before, so one is visible at a time.
    L.popup(options).setLatLng(this.toTilePoint(point)).setContent(content).openOn(this.map);
  }

  onTap(onPointTapped: (point: MapPoint) => void): void {
    // After scrolling past the date line Leaflet reports longitudes beyond 180. `wrap` brings them
    // back before the conversion, for example 476.4 to 116.4.
    this.map.on("click", ({ latlng }) => onPointTapped(this.toMapPoint(latlng.wrap())));
  }

  /** Removes the map. Its element can be used for another map. */
  close(): void {
    // A second call must do nothing, because Leaflet throws when a map is removed twice. A search
    // that is still running reads `isClosed` and then leaves the map alone.
    if (this.isClosed) return;
    this.isClosed = true;
    // Stop observing first, so that a late size change can't reach a removed map.
    this.sizeObserver.disconnect();
    this.map.remove();
  }

  /**
   * Leaflet expects latitude first, the reverse of the field order in `MapPoint`.
   */
  private toTilePoint(point: MapPoint): L.LatLngTuple {
    const { nLongitude, nLatitude } = convertPoint(point, "BD09", this.tileCoordinateSystem);
    return [nLatitude, nLongitude];
  }

  /**
   * The inverse of `toTilePoint`: callers get taps in BD-09, whatever system the tiles use.
   */
  private toMapPoint({ lat: nLatitude, lng: nLongitude }: L.LatLng): MapPoint {
    return convertPoint({ nLongitude, nLatitude }, this.tileCoordinateSystem, "BD09");
  }
}
