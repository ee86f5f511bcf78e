import { models } from "#client";
import { type Drawing, type GeoMap, gpsToMapPoint, type MapPoint, type MeasuredPoint } from "#forms";

const maxTrackPoints = 20;

/** A site at which the user may punch. Its coordinates are in WGS-84, like measured positions. */
export interface PunchSite extends MapPoint {
  /** Maximum distance from the site in meters. */
  nPunchRange: number;
  /** The map also shows the user's latest positions, connected by a line. */
  bCanTrack: boolean;
}

const toMapPoint = ({ coords }: MeasuredPoint): MapPoint => ({
  nLongitude: coords.longitude,
  nLatitude: coords.latitude,
});

/** Marks a position of the user. The marker has a title, because the style sheet shows markers with a title as dots. */
const addUserMarker = (map: GeoMap, point: MapPoint): Drawing =>
  map.addMarker(point, models().GetUserMgr().GetUserNameById(models().getLoggedInUserMgr().GetLoginUserId()) || "-");

/** Draws the user's position on the map of a site, and the latest positions if `bCanTrack` is set. */
export class PositionMarkers {
  private readonly site: PunchSite;
  private readonly trackPoints: MapPoint[] = [];
  private userMarker: Drawing | null = null;
  private positionDrawCount = 0;

  constructor(site: PunchSite) {
    this.site = site;
  }

  /** Call this when a new map is created, so that `drawUserPosition` zooms to the site and the user again. */
  zoomOnNextDraw(): void {
    this.positionDrawCount = 0;
  }

  drawUserPosition(map: GeoMap, measuredPoint: MeasuredPoint): void {
    const { site, trackPoints } = this;
    const [center, point] = [gpsToMapPoint(site), toMapPoint(measuredPoint)];
    if (site.bCanTrack) {
      trackPoints.push(point);
      if (trackPoints.length > maxTrackPoints) trackPoints.shift();
      map.removeAllDrawings();
      map.addMarker(center);
      map.addCircle(center, site.nPunchRange);
      for (const trackPoint of trackPoints) addUserMarker(map, trackPoint);
      map.addLine(trackPoints);
    } else {
      map.removeDrawing(this.userMarker);
      this.userMarker = addUserMarker(map, point);
    }
    // zoom to the site and the user only at first, because the user may move the map later
    this.positionDrawCount += 1;
    if (this.positionDrawCount <= 2) map.fitPoints([center, point]);
  }
}
