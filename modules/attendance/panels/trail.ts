import { models } from "#client";
import { type Drawing, type GeoMap, type MapPoint, type MeasuredPoint, toMap } from "#forms";

const longestTrail = 20;

/** In WGS-84, as sites are stored and positions measured. */
export interface PunchSite extends MapPoint {
  /** Metres. */
  nPunchRange: number;
  /** The user's way is drawn, not only where they are. */
  bCanTrack: boolean;
}

const onMap = ({ coords }: MeasuredPoint): MapPoint => ({
  nLongitude: coords.longitude,
  nLatitude: coords.latitude,
});

/** The name makes it another mark than the site's. */
const markUser = (map: GeoMap, point: MapPoint): Drawing =>
  map.marker(point, models().GetUserMgr().GetUserNameById(models().GetAppMgr().GetLoginUserId()) || "-");

/** The user on the map of a site, and the way that they have come. */
export class Trail {
  private readonly site: PunchSite;
  private readonly points: MapPoint[] = [];
  private position: Drawing | null = null;
  private fitted = 0;

  constructor(site: PunchSite) {
    this.site = site;
  }

  /** On a new map. */
  begin(): void {
    this.fitted = 0;
  }

  draw(map: GeoMap, fix: MeasuredPoint): void {
    const { site, points } = this;
    const [center, point] = [toMap(site), onMap(fix)];
    if (site.bCanTrack) {
      points.push(point);
      if (points.length > longestTrail) points.shift();
      map.clear();
      map.marker(center);
      map.circle(center, site.nPunchRange);
      for (const place of points) markUser(map, place);
      map.line(points);
    } else {
      map.remove(this.position);
      this.position = markUser(map, point);
    }
    // later the user may have moved the map
    this.fitted += 1;
    if (this.fitted <= 2) map.fit([center, point]);
  }
}
