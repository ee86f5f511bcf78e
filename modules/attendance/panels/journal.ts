import { shallowReactive } from "vue";
import { lpk, models, phone, ShowError, showFailure } from "#client";
import { GetCurrentAccuracyPosition, isAllowed, PageList, type Panel, panelComponent, viewport } from "#forms";
import type { CPartAttendantLog } from "../day-record.ts";
import { managers } from "../managers.ts";
import JournalView from "./JournalView.vue";
import { PunchPage } from "./punch.ts";
import { RangeNotice } from "./range-notice.ts";
import type { PunchSite } from "./trail.ts";

const quietly = { bShowLoadMask: false };
/** The attendance type of people who punch with their phone. */
const byPosition = 4;

/** One's days, the newest first, and the way to punch with the phone's position. */
export class AmIFramePanel implements Panel {
  readonly name = "AmMain";
  readonly component = panelComponent(JournalView);
  readonly state = shallowReactive({
    /** Where the user may punch; null hides the button. */
    site: null as PunchSite | null,
    /** The first position is being looked for. */
    isLocating: false,
    punch: null as PunchPage | null,
  });
  private notice: RangeNotice | undefined;
  private readonly mayPunch = phone() ? this.JudeCanPunchGps() : Promise.resolve();

  readonly days = new PageList<CPartAttendantLog>({
    load: (page) => {
      const nEmployee = models().GetAppMgr().GetLoginUserId();
      return managers()
        .GetAttendantLogMgr()
        .RetriveList({ ...page, nEmployee, mixStatus: -1 });
    },
    id: ({ nId }) => nId,
    failed: (answer) => showFailure("hr_am.err.user.al.loadcfg", answer),
  });

  LoadFirst = () => this.days.load(quietly);
  LoadAmInfo = () => this.days.refresh();

  /** Decided once, and without a word to those who may not. */
  async JudeCanPunchGps(): Promise<void> {
    const own = { nId: models().GetAppMgr().GetLoginUserId() };
    const answer = await models().GetUserMgr().GetUserForTempUse(own);
    if (!answer.bOk) return;
    const user = answer.value;
    const { iAttendType } = managers().GetExtUserMgr().SetCurSelUserExtInfo(user);
    if (iAttendType.nAttendantType !== byPosition) return;
    const site = await models().GetSiteGeoMgr().GetSiteById(user.nSite, null, null, quietly);
    if (!site.bOk) return;
    const { fLongitude, fLatitude, fPunchRange } = managers().GetExtSiteMgr().SetCurSelSiteExtInfo(site.value).iGpsAtt;
    if (fPunchRange === 0) return;
    if (user.cfgFendOpt.ReadBool("CUST\\HrAm", "Punch Tips")) this.notice = new RangeNotice();
    const bCanTrack = user.cfgFendOpt.ReadRawValue("CUST", "GeoPos Tracking") === true;
    this.state.site = { nLongitude: fLongitude, nLatitude: fLatitude, nPunchRange: fPunchRange, bCanTrack };
  }

  /** The page opens with the first position; until then another tap does nothing. */
  async StartShowGpsHandler(): Promise<void> {
    const { site, isLocating, punch } = this.state;
    if (!site || isLocating || punch) return;
    this.state.isLocating = true;
    try {
      if (!(await isAllowed("ACCESS_FINE_LOCATION"))) return;
      const fix = await GetCurrentAccuracyPosition();
      // the user has left meanwhile
      if (viewport.active !== this) return;
      if (fix) this.state.punch = new PunchPage(site, fix, this.notice);
      else ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.error_get_position"));
    } finally {
      this.state.isLocating = false;
    }
  }

  /** For the tap on the notice, which may have started the app. */
  async openPunch(): Promise<void> {
    await this.mayPunch;
    await this.StartShowGpsHandler();
  }

  closePunch(): void {
    this.state.punch = null;
  }
}
