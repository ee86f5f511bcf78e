import { shallowReactive } from "vue";
import { LatestOnly, lpk, models, ShowError, ShowInfo, showFailure, timeoutErrorId } from "#client";
import {
  CalcDistanceOnMap,
  type GeoMap,
  isStalePosition,
  type MeasuredPoint,
  measurePosition,
  ShowGeoMap,
} from "#forms";
import { FormatTime, GetNowDate, TimeFormat } from "#records";
import { attendanceModel } from "../managers.ts";
import { PositionMarkers, type PunchSite } from "./position-markers.ts";
import type { PunchRangeNotification } from "./range-notification.ts";

const oneSecondMs = 1000;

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
    workTimesText: "",
    /** "hh:mm" of the punch that has just been accepted. */
    punchedAt: "",
  });
  private userPosition: MeasuredPoint;
  private isPositionInRange = false;
  private readonly punchRangeNotification: PunchRangeNotification | undefined;
  private map: GeoMap | null = null;
  private readonly positionMarkers: PositionMarkers;
  private clockTimer: ReturnType<typeof setInterval> | undefined;
  private nextPositionTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly latestPageUpdates = new LatestOnly();
  private readonly latestDayRequest = new LatestOnly();
  private today = GetNowDate();
  /** The day whose times were last loaded. A night shift belongs to the day on which it begins. */
  private workDay: string | undefined;
  private isPageShown = true;

  constructor(site: PunchSite, first: MeasuredPoint, notification?: PunchRangeNotification) {
    this.site = site;
    this.positionMarkers = new PositionMarkers(site);
    this.userPosition = first;
    this.punchRangeNotification = notification;
    this.setUserPosition(first);
    this.onClockTick();
    void this.showWorkTimesOfCurrentDay();
  }

  /** Starts the clock and the position updates, and shows the map in the element with this id. */
  async startPageUpdates(stRenderId: string): Promise<void> {
    this.stopPageUpdates();
    this.isPageShown = true;
    const areUpdatesActive = this.latestPageUpdates.start();
    this.clockTimer = setInterval(() => this.onClockTick(), oneSecondMs);
    this.positionMarkers.zoomOnNextDraw();
    this.schedulePositionUpdate(areUpdatesActive);
    const map = await ShowGeoMap({ stRenderId, ...this.site, bReadOnly: true });
    if (!areUpdatesActive()) {
      map?.close();
      return;
    }
    this.map = map;
  }

  stopPageUpdates(): void {
    this.latestPageUpdates.cancel();
    this.isPageShown = false;
    clearInterval(this.clockTimer);
    clearTimeout(this.nextPositionTimer);
    this.map?.close();
    this.map = null;
  }

  private onClockTick(): void {
    this.state.now = FormatTime(new Date(), TimeFormat.HMS);
    this.updateIsInRange();
    if (this.today === GetNowDate()) return;
    // the page may stay open overnight: remove yesterday's times
    this.today = GetNowDate();
    this.latestDayRequest.cancel();
    this.state.workTimesText = "";
    this.workDay = undefined;
    void this.showWorkTimesOfCurrentDay();
  }

  private schedulePositionUpdate(areUpdatesActive: () => boolean): void {
    this.nextPositionTimer = setTimeout(async () => {
      const newPosition = await measurePosition();
      if (!areUpdatesActive()) return;
      if (newPosition) this.setUserPosition(newPosition);
      this.schedulePositionUpdate(areUpdatesActive);
    }, oneSecondMs);
  }

  private setUserPosition(newPosition: MeasuredPoint): void {
    const { site } = this;
    const distanceToSite = CalcDistanceOnMap({
      fDegLONG1: site.nLongitude,
      fDegLAT1: site.nLatitude,
      fDegLONG2: newPosition.nGps_Longitude,
      fDegLAT2: newPosition.nGps_Latitude,
    });
    this.userPosition = newPosition;
    this.isPositionInRange = distanceToSite <= site.nPunchRange;
    this.punchRangeNotification?.updatePunchRangeNotification(this.isPositionInRange);
    this.updateIsInRange();
    if (this.map) this.positionMarkers.drawUserPosition(this.map, newPosition);
  }

  private updateIsInRange(): void {
    this.state.isInRange = this.isPositionInRange && !isStalePosition(this.userPosition);
  }

  private get punchCoordinates() {
    return { fLatitude: this.userPosition.nGps_Latitude, fLongitude: this.userPosition.nGps_Longitude };
  }

  /** Asks the server for which day a punch would count now, and shows the times of that day. */
  private async showWorkTimesOfCurrentDay(): Promise<void> {
    const punchDayResult = await attendanceModel()
      .getSiteAttendanceSettingsMgr()
      .GpsPunch({ ...this.punchCoordinates, bOnlyCalcAttDay: true });
    if (punchDayResult.isAccepted) await this.showWorkTimesOfDay(punchDayResult.stDay);
  }

  private async showWorkTimesOfDay(stAttendantDay = GetNowDate()): Promise<void> {
    this.workDay = stAttendantDay;
    const isLatestDayRequest = this.latestDayRequest.start();
    const nUserId = models().getLoggedInUserMgr().GetLoginUserId();
    const dayResult = await attendanceModel()
      .getAttendanceDayMgr()
      .loadAttendanceDayOfEmployee({ nUserId, stAttendantDay }, null, null, {
        bShowLoadMask: false,
      });
    if (!dayResult.bOk || !isLatestDayRequest()) return;
    const { nStartAttendant: StartTime, nStopAttendant } = dayResult.value;
    const placeholderValues = { StartTime, StopTime: nStopAttendant || " - " };
    if (StartTime !== "")
      this.state.workTimesText = lpk("hr_am.user.eal.gps.Today: From {StartTime} To {StopTime}", placeholderValues);
  }

  async punch(): Promise<void> {
    const { state } = this;
    if (PunchPage.isPunching) return;
    // when the phone wakes up, the user may tap before `onClockTick` has updated the range
    this.updateIsInRange();
    if (!state.isInRange) {
      ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.{Time} Out of Range", { Time: "" }));
      return;
    }
    PunchPage.isPunching = true;
    const punchResult = await attendanceModel().getSiteAttendanceSettingsMgr().GpsPunch(this.punchCoordinates);
    PunchPage.isPunching = false;
    if (!punchResult.isAccepted) {
      if (punchResult.failure?.stErrId === timeoutErrorId)
        showFailure("hr_am.user.eal.gps.Failed", punchResult.failure);
      else ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.Failed"));
      // the server may have accepted the punch although the response got lost, so load the times again
      if (punchResult.failure) await this.showWorkTimesOfDay(this.workDay);
      return;
    }
    // the user may have closed the page before the response
    if (this.isPageShown) state.punchedAt = punchResult.stTime;
    else ShowInfo(lpk("hr_am.user.eal.gps.Punched"), punchResult.stTime);
    await this.showWorkTimesOfDay(punchResult.stDay);
  }

  closePunchConfirmation(): void {
    this.state.punchedAt = "";
  }
}
