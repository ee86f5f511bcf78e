/** Columns of the attendance sections in the records of employees and sites. They are sent in this order. */
import {
  bool,
  type Column,
  dayToMicroseconds,
  double,
  dword,
  formatStoredDay,
  key,
  mapColumn,
  qword,
  receiveOnly,
  rows,
  section,
  signed,
  ToFixedStr,
  text,
} from "#records";

/** Only the server changes these values. All except the totals may be negative. */
const balanceColumns = {
  type: key(),
  initialMinutes: signed("_Init Minutes"),
  /** The part that remained from the previous period. */
  carriedOverMinutes: signed("_Roll-in Minutes"),
  /** The last day on which the employee can use `carriedOverMinutes`; "" for no limit. */
  carriedOverLastDay: mapColumn(
    qword("_Roll-in Last Day"),
    (time) => formatStoredDay(time),
    (date) => String(dayToMicroseconds(date)),
  ),
  usedMinutes: signed("_Used Minutes"),
  remainingMinutes: signed("_Remaining Minutes"),
  frozenMinutes: signed("_Freezed Minutes"),
  fractionMinutes: signed("_Fractions"),
  oneShotMinutes: signed("_Init One-shot"),
  usedTimes: signed("_Used Times"),
  /** How often the employee may still take this leave; -1 for no limit. */
  remainingTimes: signed("_Remaining Times"),
  totalUsedMinutes: dword("_Total Used Minutes"),
  totalUsedTimes: dword("_Total Used Times"),
};

export const userRecordSections = {
  iSchd: receiveOnly(section("#user.hr.scheduling.", { _nSchdRule: dword("_Schd Rule") })),
  iAttendType: section("#user.hr.attendtype.", {
    /** 0: the server decides, 1: automatic, 2: simplified, 3: strict, 4: GPS. */
    nAttendantType: dword("Attendant Type"),
    bManualSchd: bool("Manual Schd."),
  }),
  balances: receiveOnly(rows("#user.hr.vacation.", balanceColumns)),
};

const punchRangeTextColumn: Column<string> = receiveOnly(
  mapColumn(
    double("PunchRange"),
    (metres) => ToFixedStr(metres, { bAuto: true }),
    (metres) => Number(metres),
  ),
);

export const siteRecordSections = {
  iSchd: section("#site.hr.scheduling.", { nDftRule: dword("DftRule"), stAvaRules: text("AvaRules") }),
  /** `fPunchRange`: employees may punch within this distance from the site, in meters. 0 if they can't punch by GPS. */
  iGpsAtt: section("#site.hr.gps-att.", {
    fLatitude: double("Latitude"),
    fLongitude: double("Longitude"),
    fPunchRange: double("PunchRange"),
    stPunchRange: punchRangeTextColumn,
  }),
};
