import { shallowReactive } from "vue";
import { lpk, models, ShowError, ShowInfo, showFailure, timeoutErrorId, LatestOnly } from "#client";
import { CalcDistanceOnMap, type GeoMap, GetCurrentAccuracyPosition, type MeasuredPoint, ShowGeoMap } from "#forms";
import { FormatTime, GetNowDate, TimeFormat } from "#records";
import { managers } from "../managers.ts";
import type { RangeNotice } from "./range-notice.ts";
import { type PunchSite, Trail } from "./trail.ts";

const oneSecond = 1000;

/** One opening of the punch page: it follows the phone while it shows. */
export class PunchPage {
  /** A punch is on its way; it may be that of an earlier opening. */
  private static isPunching = false;
  readonly site: PunchSite;
  readonly state = shallowReactive({
    isInRange: false,
    now: "",
    /** The day's times; "" hides the line. */
    times: "",
    /** "hh:mm" of the punch that has just been accepted. */
    punchedAt: "",
  });
  private fix: MeasuredPoint;
  private readonly notice: RangeNotice | undefined;
  private map: GeoMap | null = null;
  private readonly trail: Trail;
  private clock: ReturnType<typeof setInterval> | undefined;
  private nextFix: ReturnType<typeof setTimeout> | undefined;
  /** What was asked before a start or a stop is dropped. */
  private readonly runs = new LatestOnly();
  private readonly dayQuestions = new LatestOnly();
  private today = GetNowDate();
  private isShown = true;

  constructor(site: PunchSite, first: MeasuredPoint, notice?: RangeNotice) {
    this.site = site;
    this.trail = new Trail(site);
    this.fix = first;
    this.notice = notice;
    this.checkRange();
    this.tick();
    void this.askDay();
  }

  /** The element of that id becomes the map. Without one there is only the first position. */
  async start(stRenderId: string): Promise<void> {
    this.stop();
    this.isShown = true;
    const isRunning = this.runs.start();
    this.clock = setInterval(() => this.tick(), oneSecond);
    this.trail.begin();
    const map = await ShowGeoMap({ stRenderId, ...this.site, bReadOnly: true });
    if (!isRunning()) {
      map?.close();
      return;
    }
    this.map = map;
    if (map) this.waitForFix(isRunning);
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
    if (this.today === GetNowDate()) return;
    // on a phone that slept with the page open, yesterday's times would pass for today's
    this.today = GetNowDate();
    this.dayQuestions.cancel();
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
    this.fix = fix;
    this.checkRange();
    if (this.map) this.trail.draw(this.map, fix);
  }

  private checkRange(): void {
    const { site, fix } = this;
    const away = CalcDistanceOnMap({
      fDegLONG1: site.nLongitude,
      fDegLAT1: site.nLatitude,
      fDegLONG2: fix.nGps_Longitude,
      fDegLAT2: fix.nGps_Latitude,
    });
    this.state.isInRange = away <= site.nPunchRange;
    this.notice?.follow(this.state.isInRange);
  }

  private get place() {
    return { fLatitude: this.fix.nGps_Latitude, fLongitude: this.fix.nGps_Longitude };
  }

  /** For which day a punch would count now. */
  private async askDay(): Promise<void> {
    const answer = await managers()
      .GetExtSiteMgr()
      .GpsPunch({ ...this.place, bOnlyCalcAttDay: true });
    if (answer.isAccepted) await this.showTimes(answer.stDay);
  }

  private async showTimes(stAttendantDay = GetNowDate()): Promise<void> {
    const isWanted = this.dayQuestions.start();
    const nUserId = models().GetAppMgr().GetLoginUserId();
    const answer = await managers().GetAttendantLogMgr().GetAttendantLogById({ nUserId, stAttendantDay }, null, null, {
      bShowLoadMask: false,
    });
    if (!answer.bOk || !isWanted()) return;
    const { nStartAttendant: StartTime, nStopAttendant } = answer.value;
    const words = { StartTime, StopTime: nStopAttendant || " - " };
    if (StartTime !== "") this.state.times = lpk("hr_am.user.eal.gps.Today: From {StartTime} To {StopTime}", words);
  }

  /** Two taps never make two punches. */
  async punch(): Promise<void> {
    const { state } = this;
    if (PunchPage.isPunching) return;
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
      // when only the answer was lost, the punch counts
      if (answer.failure) await this.showTimes();
      return;
    }
    // who has closed the page meanwhile wants to know it, too
    if (this.isShown) state.punchedAt = answer.stTime;
    else ShowInfo(lpk("hr_am.user.eal.gps.Punched"), answer.stTime);
    await this.showTimes(answer.stDay);
  }

  forgetPunch(): void {
    this.state.punchedAt = "";
  }
}
