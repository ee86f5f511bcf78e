/*
 * Gives a site its attendance data and sends an employee's GPS punch to the server. The manager
 * passes the request to its private service, which reads a flag, a time and a day from the answer.
 * The manager then turns the time and the day into texts, and hands the outcome first to the
 * optional callback and then to the awaiting caller.
 */
import { ExtensionMgr, extension, type Failure, Service } from "#client";
import {
  bool,
  double,
  qword,
  ReadDate,
  ReadTime,
  sentIf,
  sentIfGiven,
  TimeFormat,
  withDefault,
  withRights,
} from "#records";
import { siteSections } from "./sections.ts";

/** The module's data of a site: its schedule rules, and where employees may punch. */
export class CExtSite extends withRights(extension(siteSections), {
  Scheduling: "#site.hr.scheduling.",
  GpsAtt: "#site.hr.gps-att.",
}) {}

class PunchService extends Service {
  path = "HR/AM/SVO/Attend";
  send = this.request(
    "PUT GpsPunch",
    {
      fLatitude: withDefault(double("Latitude"), 0),
      fLongitude: withDefault(double("Longitude"), 0),
      bOnlyCalcAttDay: sentIfGiven(sentIf(bool("OnlyCalcAttDay"), Boolean)),
    },
    (answer) => ({
      isAccepted: answer.ReadBool("", "IsValid"),
      time: qword("PunchTime").read(answer, ""),
      day: qword("AttDay").read(answer, ""),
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
  record = CExtSite;
  private readonly punches = new PunchService();
  SetCurSelSiteExtInfo = this.set;
  GetCurSiteExt = this.get;
  CreateTempUseExtSite = this.create;

  async GpsPunch(request: PunchRequest, fnCb?: PunchCallback | null): Promise<GpsPunchResult> {
    const answer = await this.punches.send(request);
    const result: GpsPunchResult = { isAccepted: false, stTime: "", stDay: "" };
    // There are three outcomes. A failed request sets `failure`; an accepted punch fills in the
    // texts; a punch that the server answers but doesn't accept leaves the result as it was, so
    // only the missing `failure` tells it from an error.
    if (!answer.bOk) result.failure = answer;
    else if (answer.value.isAccepted) {
      const { time, day } = answer.value;
      Object.assign(result, { isAccepted: true, stTime: ReadTime(time, TimeFormat.HM), stDay: ReadDate(day) });
    }
    const { stErrId, stErrMsg } = result.failure ?? { stErrId: "", stErrMsg: "" };
    // `bOk` says that the request succeeded, not that the punch was accepted: an unaccepted punch
    // gives false, "", "", true, "", "". The callback runs before the promise resolves, so an
    // exception in it rejects the promise.
    fnCb?.(result.isAccepted, result.stTime, result.stDay, answer.bOk, stErrId, stErrMsg);
    return result;
  }
}
