/** The attendance of one employee on one day. The server computes it. */
import { day, defineRecord, double, dword, exists, key, nested, qword, rows, signed, text, time } from "#records";
import { timeOfDayColumn } from "./records.ts";

/** The value of a missing time. Other times are minutes after midnight. */
export const missingTimeMarker = -1440;

const dayAndStateColumns = {
  stTimestamp: time("Timestamp"),
  nEmployee: dword("Employee"),
  stAttendantDay: day("Attendant Day"),
  /** The day's states, one letter for each. states.ts has their names. */
  stStateDesc: text("StateDesc"),
  nAttendantType: dword("Attendant Type"),
};
const absenceAndEmployeeColumns = {
  nLateEarly: dword("Late & Early"),
  nAbsent: dword("Absent"),
  stEmployeeDpt: text("Employee Dpt."),
  nEmployeeSite: dword("Employee Site"),
  nSchdRule: dword("SchdRule"),
  nLastModifier: dword("Last Modifier"),
};

export class CPartAttendantLog extends defineRecord({
  nId: key(),
  ...dayAndStateColumns,
  nStartAttendant: signed("Start Attendant", missingTimeMarker),
  nStopAttendant: signed("Stop Attendant", missingTimeMarker),
  ...absenceAndEmployeeColumns,
  nStartWork: signed("Punchs\\Start Work", missingTimeMarker),
  nStopWork: signed("Punchs\\Stop Work", missingTimeMarker),
}) {}

const coordinateColumns = { fLongitude: double("Longitude"), fLatitude: double("Latitude") };

/** The record of a single day. Unlike in the list, times are texts, and a missing start or end of attendance is "00:00". */
export const detailedDayRecordClass = defineRecord({
  ...dayAndStateColumns,
  nStartAttendant: timeOfDayColumn("Start Attendant"),
  nStopAttendant: timeOfDayColumn("Stop Attendant"),
  ...absenceAndEmployeeColumns,
  iPunch: nested("Punchs", {
    nStartWork: timeOfDayColumn("Start Work", missingTimeMarker),
    nStopWork: timeOfDayColumn("Stop Work", missingTimeMarker),
    stStartDev: text("Start Dev."),
    stStopDev: text("Stop Dev."),
    bExistStartGPS: exists("Start GPS"),
    bExistStopGPS: exists("Stop GPS"),
    iStartGPS: nested("Start GPS", coordinateColumns),
    iStopGPS: nested("Stop GPS", coordinateColumns),
  }),
  gWorkflows: rows(
    "Workflows",
    {
      stProcID: qword("ProcID"),
      nProcType: dword("ProcType"),
      stExtInfo: text("ExtInfo"),
      iAffectRange: nested("Affect Range", {
        nBeginOffset: timeOfDayColumn("Begin Offset"),
        nEndOffset: timeOfDayColumn("End Offset"),
        nEffectDuration: signed("Effect Duration"),
      }),
    },
    "index",
  ),
});
