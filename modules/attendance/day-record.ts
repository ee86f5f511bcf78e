/** The attendance of one employee on one day. The server computes it. */
import { day, double, dword, exists, key, nested, qword, record, rows, signed, text, time } from "#records";
import { clock } from "./records.ts";

/** The value of a missing time. Other times are minutes after midnight. */
export const noTime = -1440;

const head = {
  stTimestamp: time("Timestamp"),
  nEmployee: dword("Employee"),
  stAttendantDay: day("Attendant Day"),
  /** The day's states, one letter for each. states.ts has their names. */
  stStateDesc: text("StateDesc"),
  nAttendantType: dword("Attendant Type"),
};
const rest = {
  nLateEarly: dword("Late & Early"),
  nAbsent: dword("Absent"),
  stEmployeeDpt: text("Employee Dpt."),
  nEmployeeSite: dword("Employee Site"),
  nSchdRule: dword("SchdRule"),
  nLastModifier: dword("Last Modifier"),
};

export class CPartAttendantLog extends record({
  nId: key(),
  ...head,
  nStartAttendant: signed("Start Attendant", noTime),
  nStopAttendant: signed("Stop Attendant", noTime),
  ...rest,
  nStartWork: signed("Punchs\\Start Work", noTime),
  nStopWork: signed("Punchs\\Stop Work", noTime),
}) {}

const coordinates = { fLongitude: double("Longitude"), fLatitude: double("Latitude") };

/** The record of a single day. Unlike in the list, times are texts, and a missing start or end of attendance is "00:00". */
export const fullDayRecord = record({
  ...head,
  nStartAttendant: clock("Start Attendant"),
  nStopAttendant: clock("Stop Attendant"),
  ...rest,
  iPunch: nested("Punchs", {
    nStartWork: clock("Start Work", noTime),
    nStopWork: clock("Stop Work", noTime),
    stStartDev: text("Start Dev."),
    stStopDev: text("Stop Dev."),
    bExistStartGPS: exists("Start GPS"),
    bExistStopGPS: exists("Stop GPS"),
    iStartGPS: nested("Start GPS", coordinates),
    iStopGPS: nested("Stop GPS", coordinates),
  }),
  gWorkflows: rows(
    "Workflows",
    {
      stProcID: qword("ProcID"),
      nProcType: dword("ProcType"),
      stExtInfo: text("ExtInfo"),
      iAffectRange: nested("Affect Range", {
        nBeginOffset: clock("Begin Offset"),
        nEndOffset: clock("End Offset"),
        nEffectDuration: signed("Effect Duration"),
      }),
    },
    "index",
  ),
});
