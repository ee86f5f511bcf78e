/** What the module keeps in the records of people and sites. */
import {
  mapColumn,
  bool,
  type Column,
  double,
  dword,
  GetUTCSecond,
  key,
  qword,
  ReadDate,
  rows,
  section,
  receiveOnly,
  signed,
  ToFixedStr,
  text,
} from "#records";

/** The server sets all of it, and all but the totals may be negative. */
const balance = {
  type: key(),
  init: signed("_Init Minutes"),
  rollIn: signed("_Roll-in Minutes"),
  /** The last day on which the part that was rolled in can be used; "" for any. */
  rollInLastDay: mapColumn(
    qword("_Roll-in Last Day"),
    (time) => ReadDate(time),
    (date) => String(GetUTCSecond(date)),
  ),
  used: signed("_Used Minutes"),
  remaining: signed("_Remaining Minutes"),
  frozen: signed("_Freezed Minutes"),
  fractions: signed("_Fractions"),
  oneShot: signed("_Init One-shot"),
  usedTimes: signed("_Used Times"),
  /** -1: any number. */
  remainingTimes: signed("_Remaining Times"),
  totalUsed: dword("_Total Used Minutes"),
  totalUsedTimes: dword("_Total Used Times"),
};

export const userSections = {
  iSchd: receiveOnly(section("#user.hr.scheduling.", { _nSchdRule: dword("_Schd Rule") })),
  iAttendType: section("#user.hr.attendtype.", {
    /** 0 as the server decides, 1 automatic, 2 simplified, 3 strict, 4 by position. */
    nAttendantType: dword("Attendant Type"),
    bManualSchd: bool("Manual Schd."),
  }),
  balances: receiveOnly(rows("#user.hr.vacation.", balance)),
};

const asText: Column<string> = receiveOnly(
  mapColumn(
    double("PunchRange"),
    (metres) => ToFixedStr(metres, { bAuto: true }),
    (metres) => Number(metres),
  ),
);

export const siteSections = {
  iSchd: section("#site.hr.scheduling.", { nDftRule: dword("DftRule"), stAvaRules: text("AvaRules") }),
  /** People punch within so many metres of the site; 0: not at all. */
  iGpsAtt: section("#site.hr.gps-att.", {
    fLatitude: double("Latitude"),
    fLongitude: double("Longitude"),
    fPunchRange: double("PunchRange"),
    stPunchRange: asText,
  }),
};
