/** The attendance sections in the records of employees and sites. */
import { defineExtension, ExtensionMgr, type Failure, models, type RecordExtInfo, Service } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  bool,
  double,
  formatStoredDay,
  formatStoredTime,
  qword,
  sentIf,
  sentIfGiven,
  TimeFormat,
  withDefault,
  withRights,
} from "#records";
import { VacationBalance } from "./balances.ts";
import { siteRecordSections, userRecordSections } from "./sections.ts";

// ---- employees ----

/** An employee's schedule rule, attendance type and vacation balances. */
export class CUserExt extends withRights(defineExtension(userRecordSections), {
  Vacation: "#user.hr.vacation.",
  Scheduling: "#user.hr.scheduling.",
  Attendtype: "#user.hr.attendtype.",
}) {
  /** `updateVisibleBalanceRows` updates the texts in these rows. */
  declare gVacation: VacationBalance["desktopRow"][];

  override Import(info: RecordExtInfo): void {
    super.Import(info);
    this.updateVisibleBalanceRows();
  }
  updateVisibleBalanceRows(): void {
    this.gVacation = this.visibleBalances.map(({ desktopRow }) => desktopRow);
  }

  /** All balances if the current user manages vacations, otherwise all that aren't hidden. */
  get visibleBalances(): VacationBalance[] {
    const canSeeHiddenBalances = models().getLoggedInUserMgr().HasPermission("#user.hr.vacation.", BIT_MANAGE);
    const allBalances = this.balances.map((values) => new VacationBalance(values, this.iSchd._nSchdRule));
    return allBalances.filter((balance) => canSeeHiddenBalances || !balance.isHidden);
  }
  get usableBalances(): VacationBalance[] {
    return this.visibleBalances.filter(({ isUsable }) => isUsable);
  }
}

addAliases(CUserExt, {
  TranslateVacationInfo: "updateVisibleBalanceRows",
});

export class CHRAMUserExtMgr extends ExtensionMgr<CUserExt> {
  recordClass = CUserExt;

  /** True if the employee has a balance of this type that isn't used up. */
  hasUsableBalance = (vacationTypeId: number | string, employee?: CUserExt): boolean =>
    Number(vacationTypeId) !== 0 &&
    (employee?.usableBalances.some(({ typeId }) => typeId === Number(vacationTypeId)) ?? false);
}

addAliases(CHRAMUserExtMgr, {
  GetCurUserExt: "getSelectedExtension",
  SetCurSelUserExtInfo: "selectExtension",
  CreateTempUseExtUser: "readExtension",
  IsVacationValid: "hasUsableBalance",
});

// ---- sites ----

/** The site's schedule rules, and where employees may punch. */
export class CExtSite extends withRights(defineExtension(siteRecordSections), {
  Scheduling: "#site.hr.scheduling.",
  GpsAtt: "#site.hr.gps-att.",
}) {}

class PunchService extends Service {
  apiPath = "HR/AM/SVO/Attend";
  sendPunch = this.defineRequest(
    "PUT GpsPunch",
    {
      fLatitude: withDefault(double("Latitude"), 0),
      fLongitude: withDefault(double("Longitude"), 0),
      bOnlyCalcAttDay: sentIfGiven(sentIf(bool("OnlyCalcAttDay"), Boolean)),
    },
    (response) => ({
      isAccepted: response.ReadBool("", "IsValid"),
      time: qword("PunchTime").read(response, ""),
      day: qword("AttDay").read(response, ""),
    }),
  );
}

/** `stTime` is "hh:mm". Both texts are empty if the server hasn't accepted the punch. */
interface GpsPunchResult {
  isAccepted: boolean;
  stTime: string;
  stDay: string;
  failure?: Failure;
}
interface PunchRequest {
  fLatitude?: number;
  fLongitude?: number;
  /** Doesn't punch, but only asks for which day a punch would count now. */
  bOnlyCalcAttDay?: boolean;
}
type PunchCallback = (
  isAccepted: boolean,
  stTime: string,
  stDay: string,
  bOk: boolean,
  stErrId: string,
  stErrMsg: string,
) => void;

export class CHRAMSiteExtMgr extends ExtensionMgr<CExtSite> {
  recordClass = CExtSite;
  private readonly punchService = new PunchService();

  async GpsPunch(request: PunchRequest, fnCb?: PunchCallback | null): Promise<GpsPunchResult> {
    const response = await this.punchService.sendPunch(request);
    const punchResult: GpsPunchResult = { isAccepted: false, stTime: "", stDay: "" };
    if (!response.bOk) punchResult.failure = response;
    else if (response.value.isAccepted) {
      const { time, day } = response.value;
      Object.assign(punchResult, {
        isAccepted: true,
        stTime: formatStoredTime(time, TimeFormat.HM),
        stDay: formatStoredDay(day),
      });
    }
    const { stErrId, stErrMsg } = punchResult.failure ?? { stErrId: "", stErrMsg: "" };
    fnCb?.(punchResult.isAccepted, punchResult.stTime, punchResult.stDay, response.bOk, stErrId, stErrMsg);
    return punchResult;
  }
}

addAliases(CHRAMSiteExtMgr, {
  GetCurSiteExt: "getSelectedExtension",
  CreateTempUseExtSite: "readExtension",
  SetCurSelSiteExtInfo: "selectExtension",
});
