import { shallowReactive } from "vue";
import { LatestOnly, lpk, models, ShowError, ShowInfo, showFailure, timeoutErrorId } from "#client";
import {
  CalcDistanceOnMap,
  type GeoMap,
  GetCurrentAccuracyPosition,
  isStalePosition,
  type MeasuredPoint,
  ShowGeoMap,
} from "#forms";
import { FormatTime, GetNowDate, TimeFormat } from "#records";
import { attendanceModel } from "../managers.ts";
import { PositionMarkers, type PunchSite } from "./position-markers.ts";
import type { RangeNotification } from "./range-notification.ts";

const oneSecond = 1000;

/** The state of the punch page. Each opening creates a new one. While the page shows, it updates the position every second. */
export class PunchPage {
  /** True while a punch is in flight. Static, because the user may close the page and open a new one in the meantime. */
  private static isPunching = false;
  readonly site: PunchSite;
  readonly state = shallowReactive({
    /** False also when the last position is too old. */
    isInRange: false,
    now: "",
    /** Start and end of today's work; "" hides the line. */
    times: "",
    /** "hh:mm" of the punch that has just been accepted. */
    punchedAt: "",
  });
  private position: MeasuredPoint;
  private isPositionInRange = false;
  private readonly notification: RangeNotification | undefined;
  private map: GeoMap | null = null;
  private readonly markers: PositionMarkers;
  private clock: ReturnType<typeof setInterval> | undefined;
  private nextPositionTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly runs = new LatestOnly();
  private readonly dayRequests = new LatestOnly();
  private today = GetNowDate();
  private isShown = true;

  constructor(site: PunchSite, first: MeasuredPoint, notification?: RangeNotification) {
    this.site = site;
    this.markers = new PositionMarkers(site);
    this.position = first;
    this.notification = notification;
    this.setPosition(first);
    this.tick();
    void this.loadCurrentDay();
  }

  /** Starts the clock and the position updates, and shows the map in the element with this id. */
  async start(stRenderId: string): Promise<void> {
    this.stop();
    this.isShown = true;
    const isLatest = this.runs.start();
    this.clock = setInterval(() => this.tick(), oneSecond);
    this.markers.startNewMap();
    this.schedulePositionUpdate(isLatest);
    const map = await ShowGeoMap({ stRenderId, ...this.site, bReadOnly: true });
    if (!isLatest()) {
      map?.close();
      return;
    }
    this.map = map;
  }

  stop(): void {
    this.runs.cancel();
    this.isShown = false;
    clearInterval(this.clock);
    clearTimeout(this.nextPositionTimer);
    this.map?.close();
    this.map = null;
  }

  private tick(): void {
    this.state.now = FormatTime(new Date(), TimeFormat.HMS);
    this.updateRange();
    if (this.today === GetNowDate()) return;
    // the page may stay open overnight: remove yesterday's times
    this.today = GetNowDate();
    this.dayRequests.cancel();
    this.state.times = "";
    void this.loadCurrentDay();
  }

  private schedulePositionUpdate(isLatest: () => boolean): void {
    this.nextPositionTimer = setTimeout(async () => {
      const measured = await GetCurrentAccuracyPosition();
      if (!isLatest()) return;
      if (measured) this.setPosition(measured);
      this.schedulePositionUpdate(isLatest);
    }, oneSecond);
  }

  private setPosition(measured: MeasuredPoint): void {
    const { site } = this;
    const distance = CalcDistanceOnMap({
      fDegLONG1: site.nLongitude,
      fDegLAT1: site.nLatitude,
      fDegLONG2: measured.nGps_Longitude,
      fDegLAT2: measured.nGps_Latitude,
    });
    this.position = measured;
    this.isPositionInRange = distance <= site.nPunchRange;
    this.notification?.update(this.isPositionInRange);
    this.updateRange();
    if (this.map) this.markers.draw(this.map, measured);
  }

  private updateRange(): void {
    this.state.isInRange = this.isPositionInRange && !isStalePosition(this.position);
  }

  private get coordinates() {
    return { fLatitude: this.position.nGps_Latitude, fLongitude: this.position.nGps_Longitude };
  }

  /** Asks the server for which day a punch would count now, and shows the times of that day. */
  private async loadCurrentDay(): Promise<void> {
    const answer = await attendanceModel()
      .GetExtSiteMgr()
      .GpsPunch({ ...this.coordinates, bOnlyCalcAttDay: true });
    if (answer.isAccepted) await this.showTimes(answer.stDay);
  }

  private async showTimes(stAttendantDay = GetNowDate()): Promise<void> {
    const isLatest = this.dayRequests.start();
    const nUserId = models().GetAppMgr().GetLoginUserId();
    const result = await attendanceModel()
      .GetAttendantLogMgr()
      .GetAttendantLogById({ nUserId, stAttendantDay }, null, null, {
        bShowLoadMask: false,
      });
    if (!result.bOk || !isLatest()) return;
    const { nStartAttendant: StartTime, nStopAttendant } = result.value;
    const values = { StartTime, StopTime: nStopAttendant || " - " };
    if (StartTime !== "") this.state.times = lpk("hr_am.user.eal.gps.Today: From {StartTime} To {StopTime}", values);
  }

  async punch(): Promise<void> {
    const { state } = this;
    if (PunchPage.isPunching) return;
    // when the phone wakes up, the user may tap before `tick` has updated the range
    this.updateRange();
    if (!state.isInRange) {
      ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.{Time} Out of Range", { Time: "" }));
      return;
    }
    PunchPage.isPunching = true;
    const answer = await attendanceModel().GetExtSiteMgr().GpsPunch(this.coordinates);
    PunchPage.isPunching = false;
    if (!answer.isAccepted) {
      if (answer.failure?.stErrId === timeoutErrorId) showFailure("hr_am.user.eal.gps.Failed", answer.failure);
      else ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.Failed"));
      // the server may have accepted the punch although the response got lost, so load the times again
      if (answer.failure) await this.showTimes();
      return;
    }
    // the user may have closed the page before the response
    if (this.isShown) state.punchedAt = answer.stTime;
    else ShowInfo(lpk("hr_am.user.eal.gps.Punched"), answer.stTime);
    await this.showTimes(answer.stDay);
  }

  closeConfirmation(): void {
    this.state.punchedAt = "";
  }
}
