import { models } from "#client";
import { type Drawing, type GeoMap, type MapPoint, type MeasuredPoint, toMap } from "#forms";

const maxPoints = 20;

/** Coordinates are in WGS-84, like those of stored sites and measured positions. */
export interface PunchSite extends MapPoint {
  /** Meters. */
  nPunchRange: number;
  /** The map also shows the user's latest positions, connected by a line. */
  bCanTrack: boolean;
}

const toPoint = ({ coords }: MeasuredPoint): MapPoint => ({
  nLongitude: coords.longitude,
  nLatitude: coords.latitude,
});

/** A marker with a title looks different from the site's marker. */
const markUser = (map: GeoMap, point: MapPoint): Drawing =>
  map.marker(point, models().GetUserMgr().GetUserNameById(models().GetAppMgr().GetLoginUserId()) || "-");

/** Draws the user's position on the map of a site, and the latest positions if `bCanTrack` is set. */
export class PositionMarkers {
  private readonly site: PunchSite;
  private readonly points: MapPoint[] = [];
  private position: Drawing | null = null;
  private drawCount = 0;

  constructor(site: PunchSite) {
    this.site = site;
  }

  /** Call this when a new map is created. */
  startNewMap(): void {
    this.drawCount = 0;
  }

  draw(map: GeoMap, measured: MeasuredPoint): void {
    const { site, points } = this;
    const [center, point] = [toMap(site), toPoint(measured)];
    if (site.bCanTrack) {
      points.push(point);
      if (points.length > maxPoints) points.shift();
      map.clear();
      map.marker(center);
      map.circle(center, site.nPunchRange);
      for (const one of points) markUser(map, one);
      map.line(points);
    } else {
      map.remove(this.position);
      this.position = markUser(map, point);
    }
    // show both places only at first: later the user may have moved the map
    this.drawCount += 1;
    if (this.drawCount <= 2) map.fit([center, point]);
  }
}
