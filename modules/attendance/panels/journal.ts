import { shallowReactive } from "vue";
import { lpk, models, phone, ShowError, showFailure } from "#client";
import { markComponentRaw, measurePosition, PageList, type Panel, requestPermission, viewport } from "#forms";
import { bool } from "#records";
import { formatAttendanceDay } from "../day-texts.ts";
import { attendanceModel } from "../managers.ts";
import JournalView from "./JournalView.vue";
import type { PunchSite } from "./position-markers.ts";
import { PunchPage } from "./punch.ts";
import { PunchRangeNotification } from "./range-notification.ts";

const withoutLoadingIndicator = { bShowLoadMask: false };
/** The attendance type of employees who punch by GPS. */
const gpsAttendanceType = 4;

export interface JournalDay extends ReturnType<typeof formatAttendanceDay> {
  id: string;
  date: string;
}

/** The user's attendance days, latest first, and the button for punching by GPS. */
export class JournalPanel implements Panel {
  readonly name = "AmMain";
  readonly component = markComponentRaw(JournalView);
  readonly state = shallowReactive({
    /** The site at which the user may punch; null hides the button. */
    site: null as PunchSite | null,
    /** The user has tapped the button, and the phone is determining its position. */
    isLocating: false,
    punchPage: null as PunchPage | null,
  });
  private punchRangeNotification: PunchRangeNotification | undefined;
  private readonly punchSiteLoadPromise = phone() ? this.loadPunchSite() : Promise.resolve();

  readonly days = new PageList<JournalDay>({
    load: async (page) => {
      const employeeId = models().getLoggedInUserMgr().GetLoginUserId();
      const result = await attendanceModel()
        .getAttendanceDayMgr()
        .RetriveList({ ...page, nEmployee: employeeId, mixStatus: -1 });
      if (!result.bOk) return result;
      // today's texts leave out provisional states, so they must not be made again tomorrow from the same record
      const days = result.value.map((day) => ({ ...formatAttendanceDay(day), id: day.nId, date: day.stAttendantDay }));
      return { bOk: true, value: days };
    },
    id: ({ id }) => id,
    failed: (result) => showFailure("hr_am.err.user.al.loadcfg", result),
  });

  /** Loads the view's first data: the latest days. */
  LoadFirst = () => this.days.load(withoutLoadingIndicator);
  refresh = () => this.days.refresh();

  /** Loads the site at which the user may punch by GPS. Errors aren't shown, because most employees don't punch by GPS. */
  async loadPunchSite(): Promise<void> {
    const userResult = await models()
      .GetUserMgr()
      .loadUserWithoutSelecting({ nId: models().getLoggedInUserMgr().GetLoginUserId() });
    if (!userResult.bOk) return;
    const user = userResult.value;
    const { iAttendType } = attendanceModel().getEmployeeAttendanceMgr().selectExtension(user);
    if (iAttendType.nAttendantType !== gpsAttendanceType) return;
    const siteResult = await models().getSiteAndPlaceMgr().loadSite(user.nSite, null, null, withoutLoadingIndicator);
    if (!siteResult.bOk) return;
    const { fLongitude, fLatitude, fPunchRange } = attendanceModel()
      .getSiteAttendanceSettingsMgr()
      .selectExtension(siteResult.value).iGpsAtt;
    if (fPunchRange === 0) return;
    if (bool.readAt(user.cfgFendOpt, "CUST\\HrAm", "Punch Tips"))
      this.punchRangeNotification = new PunchRangeNotification();
    const bCanTrack = bool.readAt(user.cfgFendOpt, "CUST", "GeoPos Tracking");
    this.state.site = { nLongitude: fLongitude, nLatitude: fLatitude, nPunchRange: fPunchRange, bCanTrack };
  }

  /** Waits for the phone's position, and then opens the punch page. Further taps are ignored in the meantime. */
  async openPunchPage(): Promise<void> {
    const { site, isLocating, punchPage } = this.state;
    if (!site || isLocating || punchPage) return;
    this.state.isLocating = true;
    try {
      if (!(await requestPermission("ACCESS_FINE_LOCATION"))) return;
      const position = await measurePosition();
      // the user has left the panel
      if (viewport.active !== this) return;
      if (position) this.state.punchPage = new PunchPage(site, position, this.punchRangeNotification);
      else ShowError(lpk("Error"), lpk("hr_am.user.eal.gps.error_get_position"));
    } finally {
      this.state.isLocating = false;
    }
  }

  /** Called after a tap on the notification. The tap may have started the app, so this waits until the site is loaded. */
  async openPunchPageWhenLoaded(): Promise<void> {
    await this.punchSiteLoadPromise;
    await this.openPunchPage();
  }

  closePunchPage(): void {
    this.state.punchPage = null;
  }
}
