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
import { managers } from "../managers.ts";
import type { RangeNotice } from "./range-notice.ts";
import { type PunchSite, Trail } from "./trail.ts";

const oneSecond = 1000;

/** The punch page, made anew at each opening. Measures the position each second while it shows. */
export class PunchPage {
  /** Static, because the user may have closed and opened the page since the tap. */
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
  private fix: MeasuredPoint;
  private isFixInRange = false;
  private readonly notice: RangeNotice | undefined;
  private map: GeoMap | null = null;
  private readonly trail: Trail;
  private clock: ReturnType<typeof setInterval> | undefined;
  private nextFix: ReturnType<typeof setTimeout> | undefined;
  private readonly runs = new LatestOnly();
  private readonly dayRequests = new LatestOnly();
  private today = GetNowDate();
  private isShown = true;

  constructor(site: PunchSite, first: MeasuredPoint, notice?: RangeNotice) {
    this.site = site;
    this.trail = new Trail(site);
    this.fix = first;
    this.notice = notice;
    this.take(first);
    this.tick();
    void this.askDay();
  }

  /** Shows the map in the element with this id. */
  async start(stRenderId: string): Promise<void> {
    this.stop();
    this.isShown = true;
    const isRunning = this.runs.start();
    this.clock = setInterval(() => this.tick(), oneSecond);
    this.trail.begin();
    this.waitForFix(isRunning);
    const map = await ShowGeoMap({ stRenderId, ...this.site, bReadOnly: true });
    if (!isRunning()) {
      map?.close();
      return;
    }
    this.map = map;
  }

  stop(): void {
    this.runs.cancel();
    this.isShown = false;
    clearInterval(this.clock);
    clearTimeout(this.nextFix);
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
    void this.askDay();
  }

  private waitForFix(isRunning: () => boolean): void {
    this.nextFix = setTimeout(async () => {
      const fix = await GetCurrentAccuracyPosition();
      if (!isRunning()) return;
      if (fix) this.take(fix);
      this.waitForFix(isRunning);
    }, oneSecond);
  }

  private take(fix: MeasuredPoint): void {
    const { site } = this;
    const distance = CalcDistanceOnMap({
      fDegLONG1: site.nLongitude,
      fDegLAT1: site.nLatitude,
      fDegLONG2: fix.nGps_Longitude,
      fDegLAT2: fix.nGps_Latitude,
    });
    this.fix = fix;
    this.isFixInRange = distance <= site.nPunchRange;
    this.notice?.follow(this.isFixInRange);
    this.updateRange();
    if (this.map) this.trail.draw(this.map, fix);
  }

  private updateRange(): void {
    this.state.isInRange = this.isFixInRange && !isStalePosition(this.fix);
  }

  private get place() {
    return { fLatitude: this.fix.nGps_Latitude, fLongitude: this.fix.nGps_Longitude };
  }

  /** Asks the server for which day a punch would count now, and shows the times of that day. */
  private async askDay(): Promise<void> {
    const answer = await managers()
      .GetExtSiteMgr()
      .GpsPunch({ ...this.place, bOnlyCalcAttDay: true });
    if (answer.isAccepted) await this.showTimes(answer.stDay);
  }

  private async showTimes(stAttendantDay = GetNowDate()): Promise<void> {
    const isWanted = this.dayRequests.start();
    const nUserId = models().GetAppMgr().GetLoginUserId();
    const answer = await managers().GetAttendantLogMgr().GetAttendantLogById({ nUserId, stAttendantDay }, null, null, {
      bShowLoadMask: false,
    });
    if (!answer.bOk || !isWanted()) return;
    const { nStartAttendant: StartTime, nStopAttendant } = answer.value;
    const words = { StartTime, StopTime: nStopAttendant || " - " };
    if (StartTime !== "") this.state.times = lpk("hr_am.user.eal.gps.Today: From {StartTime} To {StopTime}", words);
  }

  async punch(): Promise<void> {
    const { state } = this;
    if (PunchPage.isPunching) return;
    // after the phone has slept, a tap may come before the first tick
    this.updateRange();
    if (!state.isInRange) {
      ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.{Time} Out of Range", { Time: "" }));
      return;
    }
    PunchPage.isPunching = true;
    const answer = await managers().GetExtSiteMgr().GpsPunch(this.place);
    PunchPage.isPunching = false;
    if (!answer.isAccepted) {
      if (answer.failure?.stErrId === timeoutErrorId) showFailure("hr_am.user.eal.gps.Failed", answer.failure);
      else ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.Failed"));
      // if only the response got lost, the punch counts
      if (answer.failure) await this.showTimes();
      return;
    }
    // the user may have closed the page before the response
    if (this.isShown) state.punchedAt = answer.stTime;
    else ShowInfo(lpk("hr_am.user.eal.gps.Punched"), answer.stTime);
    await this.showTimes(answer.stDay);
  }

  forgetPunch(): void {
    this.state.punchedAt = "";
  }
}
