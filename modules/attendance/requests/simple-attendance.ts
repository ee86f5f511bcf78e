/** Simplified attendance: an employee checks the days of a range, and explains those with late, early or absent hours. */
import { lpk } from "#client";
import {
  type AwaitResponse,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  type Form,
  fieldSet,
  readOnlyText,
  rowList,
  textArea,
} from "#forms";
import { dayToMicroseconds, oneDayMicroseconds } from "#records";
import type { CPartAttendantLog } from "../day-record.ts";
import { attendanceModel } from "../managers.ts";
import { requestTypeIds } from "../request-types.ts";
import { formatStatesWithoutProblems, formatStatesWithRedProblems } from "../states.ts";
import { addApplicantRules, applicantFields, makePrecursorField } from "./applicant.ts";

/**
 * Columns pass 0 to 3, so the index belongs to the column's label and has to move with the column
 * if the order changes.
 */
const columnLabelKeyOf = (titleIndex: number) => ["hr_am.simple.sheet.grid", titleIndex, ":"] as const;
/**
 * This is a function, so the texts are looked up when the choices are requested and not when the
 * module loads. The value true gets the "Regular" text and false the "Absent" one.
 */
const listPresenceChoices = () =>
  [true, false].map((value) => ({ value, text: lpk(`hr_am.simple.${value ? "Regular" : "Absent"}`) }));

const formSections = {
  "Attend Info": fieldSet("hr_am.simple.Attendance Info", {
    Precursor: makePrecursorField(requestTypeIds.nSimpleCheckWftId),
    ...applicantFields,
    "Begin Day": date("hr_am.simple.Begin Day:"),
    "End Day": date("hr_am.simple.End Day:"),
  }),
  "Attend Sheet": fieldSet("hr_am.simple.Attendance Sheet", {
    Grid: rowList(
      {
        Day: date(columnLabelKeyOf(0), { readOnly: true }),
        "!StateDesc": readOnlyText(columnLabelKeyOf(1), { legacyNames: "~StateDesc" }),
        Regular: choice("bool", columnLabelKeyOf(2), { legacyNames: "~AttendantOption", choices: listPresenceChoices }),
        Remarks: textArea(columnLabelKeyOf(3)),
      },
      {
        allColumns: true,
        keepsColumns: false,
        grows: false,
        digits: 3,
        sendsAll: true,
        summary: { title: "Day", amount: ["!StateDesc"] },
      },
    ),
  }),
};
type SimpleAttendanceForm = Form<typeof formSections>;

/**
 * The positions are the contract here: GetAttendSheetGridInfo fills them in this order, and
 * ResetAttendSheet reads them back by position and skips the first two. A new element in the
 * middle would shift what both sides see.
 */
type AttendanceRowForThirdParties = [
  key: string,
  employee: number,
  day: string,
  states: string,
  isRegular: boolean | null,
  remarks: string,
];

export class CWftSimpleCheckAttend extends defineFormModel(formSections) {
  /**
   * Without a stored begin day the result is "0", not an empty string. The read passes through the
   * _ReadProperty override below, which hands this record on to the base class.
   */
  override GetBeginDay = () => this._ReadProperty<string>("iAttendInfo", "stBeginDay", "0");
  override GetEndDay = () => this._ReadProperty<string>("iAttendInfo", "stEndDay", "0");
  /**
   * Builds the rows from the current fields on every call, so changes in the form show up at once.
   * An employee who isn't chosen reads as 0, and an unanswered Regular cell reads as false, so
   * callers can't tell "unanswered" from "absent".
   */
  GetAttendSheetGridInfo = (): AttendanceRowForThirdParties[] => {
    const employeeId = this.fields["Attend Info"].Employee.value ?? 0;
    return this.fields["Attend Sheet"].Grid.rows.map(({ Day, "!StateDesc": states, Regular, Remarks }, index) => {
      // The key is the row's position with at least three digits: index 7 gives "007". It changes
      // when rows are added or removed before it, so it doesn't identify a day.
      const rowKey = String(index).padStart(3, "0");
      return [rowKey, employeeId, Day.value, states.value, Regular.value ?? false, Remarks.value];
    });
  };

  /** Replaces the rows of the attendance sheet. */
  override ResetAttendSheet = ({ ggmixData: newRows = [] }: { ggmixData?: AttendanceRowForThirdParties[] }): void =>
    this.fields["Attend Sheet"].Grid.set(
      newRows.map(([, , Day, states, Regular, Remarks]) => ({ Day, "!StateDesc": states, Regular, Remarks })),
    );
  override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
    // The grid is answered from the live rows, so a read by property name and a call of
    // GetAttendSheetGridInfo give the same result. Any other name goes to the base class.
    if (record === "iAttendSheet" && property === "ggmixData") return this.GetAttendSheetGridInfo() as T;
    return super._ReadProperty(record, property, otherwise);
  }
}

/**
 * Days are compared as text, which works because they are written year first, as in "2024-03-01".
 * An empty end needs no check of its own, since no begin day is less than or equal to "". A range
 * of one day is valid.
 */
const hasValidDateRange = ({ fields }: SimpleAttendanceForm): boolean => {
  const { "Begin Day": begin, "End Day": end } = fields["Attend Info"];
  return begin.value !== "" && begin.value <= end.value;
};

const loadErrorKey = "hr_am.err.user.al.loadcfg";

/** Loads the days of the range, earliest first. A long range takes several pages. Some days may have no record. */
async function loadDays({ fields }: SimpleAttendanceForm, ask: AwaitResponse): Promise<CPartAttendantLog[]> {
  const { Employee, "Begin Day": begin, "End Day": end } = fields["Attend Info"];
  const lastDayMicroseconds = dayToMicroseconds(end.value);
  // Both ends count: from 2024-03-01 to 2024-03-03 the difference is 2 days, and + 1 gives 3.
  // Callers check hasValidDateRange first, because a reversed range would give zero or a negative
  // count.
  const dayCount = (lastDayMicroseconds - dayToMicroseconds(begin.value)) / oneDayMicroseconds + 1;
  const dayQuery = { mixStatus: -1, nEmployee: Employee.value ?? 0, nLastDay: String(lastDayMicroseconds) };
  const attendanceDayMgr = attendanceModel().getAttendanceDayMgr();
  const days: CPartAttendantLog[] = [];
  let daysOfPage: CPartAttendantLog[];
  do {
    // The offset is the number of days received so far, not a page number, so a server that
    // returns fewer days than asked for doesn't cause gaps.
    const paging = { nOffset: days.length, nLimit: dayCount - days.length };
    daysOfPage = await ask(attendanceDayMgr.RetriveList({ ...dayQuery, ...paging }), loadErrorKey);
    days.push(...daysOfPage);
  } while (daysOfPage.length > 0 && days.length < dayCount && daysOfPage.at(-1)!.stAttendantDay > begin.value);
  // Pages run from the last day backwards, and a day without a record lets the list reach past the
  // begin. If 2 March has no record, asking for 3 days up to 3 March can give 3 March, 1 March and
  // 29 February. The filter drops February, and reverse puts 1 March first.
  return days.filter(({ stAttendantDay }) => stAttendantDay >= begin.value).reverse();
}

/** Lists the days of the employee and the range. A change of either clears the list at once. */
function addAttendanceInfoRules(form: SimpleAttendanceForm): void {
  const attendanceFields = form.fields["Attend Info"];
  const { Employee: employee, "Begin Day": begin, "End Day": end } = attendanceFields;
  const { Grid: sheet } = form.fields["Attend Sheet"];
  // The employee whose record the applicant rules have finished loading. It is null between a
  // change of the employee and the next call of fill, and loadSheetRows loads nothing while it
  // differs from the field.
  let loadedEmployeeId = employee.value;

  const loadSheetRows = form.task(async (ask) => {
    // Clearing comes before the checks and the first await, so rows of another employee or range
    // don't stay visible while loading or when the range is invalid.
    sheet.set([]);
    // wait until the employee's record has been loaded
    if (!employee.value || employee.value !== loadedEmployeeId || !hasValidDateRange(form)) return;
    const employeeAndDateRange = { nUserId: employee.value, stStart: begin.value, stEnd: end.value };
    // This is awaited before the days are listed, so that the list is read after the computation
    // for the range has ended.
    await ask(attendanceModel().getAttendanceDayMgr().computeAttendanceDays(employeeAndDateRange), loadErrorKey);
    const days = await loadDays(form, ask);
    // Just the day and its states are set. Regular and Remarks are left for the employee to
    // answer.
    sheet.set(days.map(({ stAttendantDay, stStateDesc }) => ({ Day: stAttendantDay, "!StateDesc": stStateDesc })));
  });

  // With the id set to null, loadSheetRows does no more than clear the sheet. The real load
  // follows from fill, once the new employee's record is there.
  form.on([employee], () => {
    loadedEmployeeId = null;
    return loadSheetRows();
  });
  addApplicantRules(form, attendanceFields, {
    /** Fills the sheet with the employee's days. */
    fill({ nId: employeeId }, isSaved) {
      // A saved form keeps its rows, because loading them again would discard the answers they
      // hold.
      if (isSaved) return;
      loadedEmployeeId = employeeId;
      void loadSheetRows();
    },
  });
  // A new range leaves the employee's record valid, so the rows can be loaded directly. If the
  // employee is still being loaded, the check in loadSheetRows stops this call and fill starts the
  // load later.
  form.on([begin, end], loadSheetRows);
  // the draft has no rows if the days could not be loaded before it was saved
  if (sheet.rows.length === 0) void loadSheetRows();
}

/** True if the employee must explain the day: it has late (E), early (Y) or absent (A) hours. */
const needsExplanation = (states: string): boolean => /[EYA]/.test(states);

function addAttendanceSheetRules(form: SimpleAttendanceForm): void {
  const { Grid: sheet } = form.fields["Attend Sheet"];
  sheet.each(({ "!StateDesc": states, Regular: declared, Remarks: remarks }) => {
    // Problem letters are red until the employee declares the day regular.
    states.show = (letters) =>
      declared.value ? formatStatesWithoutProblems(letters) : formatStatesWithRedProblems(letters);
    // Days without late, early or absent hours need no answer, so both of their input cells are
    // locked below.
    if (needsExplanation(states.value)) return;
    for (const field of [declared, remarks]) field.readOnly = true;
    // an unanswered cell is saved as false
    if (declared.value === false) declared.value = null;
  });
  // States are refreshed just for a submitted request that is being viewed. In an editable form or
  // a draft they come from loading the sheet, and without a valid range loadDays can't count the
  // days.
  if (form.editable || form.request.isDraft() || !hasValidDateRange(form)) return;
  const refreshStates = form.task(async (ask) => {
    const stateByDay = new Map((await loadDays(form, ask)).map((one) => [one.stAttendantDay, one.stStateDesc]));
    // Only the states are replaced, never the employee's answers. A day that no longer has a
    // record keeps the states saved with the request.
    for (const { Day, "!StateDesc": states } of sheet.rows) states.value = stateByDay.get(Day.value) ?? states.value;
  });
  void refreshStates();
}

/**
 * The sheet rules are under shownRules because they also have work to do in a form that can't be
 * edited: they format the states there and refresh them.
 */
export const simpleAttendanceRequestType = defineRequestType({
  id: requestTypeIds.nSimpleCheckWftId,
  title: "hr_am.Simple Attendance WF",
  model: CWftSimpleCheckAttend,
  rules: { "Attend Info": addAttendanceInfoRules },
  shownRules: { "Attend Sheet": addAttendanceSheetRules },
});
