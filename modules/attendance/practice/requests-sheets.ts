/** Attendance requests about several people or days, on the practice server. */
import type { CConfig } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { Refusal } from "../../../server/routes.ts";
import { makeColumnTree } from "../../../server/trees.ts";
import { otherValuesAllowedMarker } from "../../../src/workflow/model/records.ts";
import { requestTypeIds } from "../request-types.ts";
import type { AttendanceDays } from "./days.ts";
import { addRequestToDays, addToBalance, employeeOf, makeEmployeeIdReader } from "./requests-common.ts";
import { minutesPerDay } from "./working-time.ts";

/**
 * Each row of a sheet is a subkey named like "0000" or "0001". The names only serve to reach the
 * rows; a sheet that isn't there counts as one without rows.
 */
const sheetRowsOf = ({ form }: StoredRequest, section: string): CConfig[] => {
  const requestSheetTree = form.getSubkeyOrEmpty(section);
  return requestSheetTree.listSubkeyNames(false).map((name) => requestSheetTree.ObtainSubkey(name));
};
/**
 * 64-bit values arrive as text in microseconds, and the attendance days count in minutes, hence
 * the division by 60 million.
 */
const toMinutes = (microseconds: string): number => Number(microseconds) / 60_000_000;

/**
 * One request covers several people, so the employee, times, overtime type and duration are read
 * from each row, while the date and the reason are shared. There is no single target employee,
 * which is why `targetIdOf` is left out.
 */
export function addBatchOvertimeScheme(company: Company, days: AttendanceDays): void {
  // The same pair as in single overtime: overtime type 1 is credited to leave type 4.
  const [timeOffOvertimeTypeId, timeOffVacationTypeId] = [1, 4];
  const overtimeRowsOf = (request: StoredRequest) => sheetRowsOf(request, "OT Sheet");
  requestStoreOf(company).addScheme({
    name: localize("批量加班|Group Overtime"),
    searchWords: "group overtime several people",
    type: requestTypeIds.nBatchOtWftId,
    options: {
      "Lock OT Time": true,
      "Enable double end OT": false,
      "Present Type": ["在公司 [P]|At the office [P]", "在家|At home"].map(localize),
    },
    columns: {
      "OT Info": { Precursor: "qword", Date: "qword", Reason: "text" },
      "OT Sheet": { "MA Type": "dword", "Present Type": "text", Remarks: "text" },
    },
    steps: [{ approverCode: "TM,1" }, { approverCode: "R,2" }],
    checkRequest(request) {
      const overtimeRows = overtimeRowsOf(request);
      for (const row of overtimeRows) employeeOf(company, row);
      // Single rows may have a duration of 0 as long as one row has more. A sheet without rows is
      // refused as well, because `some` is false for an empty list.
      if (!overtimeRows.some((row) => row.ReadDWord("", "Duration") !== 0)) {
        throw new Refusal("err.hr.am.ot.zero_duration", "", 400);
      }
    },
    makeSummaryValues(request) {
      const overtimeRows = overtimeRowsOf(request);
      const overtimeInfo = request.form.getSubkeyOrEmpty("OT Info");
      const totalMinutes = overtimeRows.reduce((sum, row) => sum + row.ReadDWord("", "Duration"), 0);
      // The summary has room for one type and one meal value, so the first row speaks for the
      // sheet; without rows both are 0. The minutes, in contrast, are summed over all rows.
      const [type, meal] = ["OT Type", "MA Type"].map((name) => overtimeRows[0]?.ReadDWord("", name) ?? 0);
      const vacationTypeOrPayRate =
        request.state === RequestState.approved ? (type === timeOffOvertimeTypeId ? timeOffVacationTypeId : 1.5) : 0;
      return [
        overtimeInfo.ReadQWord("", "Date"),
        type!,
        totalMinutes,
        vacationTypeOrPayRate,
        meal!,
        overtimeInfo.ReadString("", "Reason"),
      ];
    },
    onApproved(request) {
      // Offsets in the rows count from the start of this shared date, so it is converted once for
      // the whole sheet.
      const dayStartMinutes = toMinutes(request.form.ReadQWord("OT Info", "Date"));
      for (const row of overtimeRowsOf(request)) {
        const person = employeeOf(company, row);
        const beginMinutes = dayStartMinutes + row.ReadDWord("", "Begin Offset");
        const endMinutes = dayStartMinutes + row.ReadDWord("", "End Offset");
        addRequestToDays(days, person, request, [beginMinutes, endMinutes]);
        // The span has been recorded already, so skipping here only leaves out the credit. Rows of
        // other overtime types still appear in the person's days.
        if (row.ReadDWord("", "OT Type") !== timeOffOvertimeTypeId) continue;
        // The credit comes from the row's "Duration", not from its begin and end: 1080 to 1200
        // with a duration of 90 adds 90 minutes.
        addToBalance(person, timeOffVacationTypeId, { "_Remaining Minutes": row.ReadDWord("", "Duration") });
      }
    },
  });
}

/**
 * One employee confirms a range of days, with one row per day. The first and last day in the form
 * serve the summary; what approval records depends on the rows.
 */
export function addSimpleAttendanceScheme(company: Company, days: AttendanceDays): void {
  const attendanceInfoOf = ({ form }: StoredRequest) => form.getSubkeyOrEmpty("Attend Info");
  requestStoreOf(company).addScheme({
    name: localize("考勤确认|Attendance Confirmation"),
    searchWords: "attendance confirmation",
    type: requestTypeIds.nSimpleCheckWftId,
    columns: {
      "Attend Info": { Precursor: "qword", Employee: "dword", "Begin Day": "qword", "End Day": "qword" },
      "Attend Sheet": { Day: "qword", Regular: "bool", Remarks: "text" },
    },
    steps: [{ approverCode: "TM,1" }],
    targetIdOf: makeEmployeeIdReader("Attend Info"),
    checkRequest: (request) => void employeeOf(company, attendanceInfoOf(request)),
    makeSummaryValues(request) {
      const [begin, end] = ["Begin Day", "End Day"].map((name) => attendanceInfoOf(request).ReadQWord("", name));
      return [begin!, end!, sheetRowsOf(request, "Attend Sheet").length];
    },
    onApproved(request) {
      const person = employeeOf(company, attendanceInfoOf(request));
      for (const row of sheetRowsOf(request, "Attend Sheet")) {
        const dayStartMinutes = toMinutes(row.ReadQWord("", "Day"));
        // Only days marked as regular are recorded, each as a span from midnight to midnight. The
        // other rows change nothing.
        if (row.ReadBool("", "Regular"))
          addRequestToDays(days, person, request, [dayStartMinutes, dayStartMinutes + minutesPerDay]);
      }
    },
  });
}

/**
 * Minutes after midnight, that is 09:00. People who don't punch have no begin of their own, so
 * their hours are counted from here.
 */
const workStartMinutes = 540;
/**
 * These localized names are the keys of the columns, appear in the formulas and are used to read
 * the total on approval. They are made once so that all three places match. The cast is needed
 * because `map` returns an array of unknown length.
 */
const [hoursColumn, overtimeColumn, totalColumn] = ["工时|Hours", "加班|Overtime", "合计|Total"].map(localize) as [
  string,
  string,
  string,
];

/** Floating attendance: working hours of people who don't punch. */
export function addFloatingAttendanceScheme(company: Company, days: AttendanceDays): void {
  // The formulas build on each other by column name. With 8 hours and 3 hours of overtime the
  // total is 11, the pay at a rate of 30 is 330, and the remark asks for a rest because 11 is
  // above 10. Renaming a column therefore means changing the formulas that use it.
  requestStoreOf(company).addScheme({
    name: localize("浮动考勤|Flexible Attendance"),
    searchWords: "floating attendance",
    type: requestTypeIds.nFlowCheckWftId,
    options: makeColumnTree({
      Vars: {
        [hoursColumn]: ["double", 8],
        [overtimeColumn]: "double",
        [localize("班组|Shift")]: [
          "texts",
          [...["早班|Early shift", "晚班|Late shift"].map(localize), otherValuesAllowedMarker],
        ],
        [totalColumn]: ["formula", `row['${hoursColumn}'] + row['${overtimeColumn}']`],
        [localize("工资|Pay")]: ["formula", `row['${totalColumn}'] * cfgWfs.ReadDWord('CUST', 'Rate')`],
        [localize("评语|Remark")]: [
          "formula",
          `//datatype_string\nrow['${totalColumn}'] > 10 ? '${localize("注意休息|Needs a rest")}' : '${localize("正常|Normal")}'`,
        ],
      },
      Rate: ["dword", 30],
    }),
    columns: {
      "Attend Info": { Precursor: "qword", Day: "qword" },
      "Attend Sheet": { Employee: "dword", Remarks: "text" },
    },
    steps: [{ approverCode: "TM,1" }, { approverCode: "R,2" }],
    checkRequest: (request) => sheetRowsOf(request, "Attend Sheet").forEach((row) => void employeeOf(company, row)),
    onApproved(request) {
      // Everybody in the sheet gets the same begin on the same day; only the end differs.
      const beginMinutes = toMinutes(request.form.ReadQWord("Attend Info", "Day")) + workStartMinutes;
      for (const row of sheetRowsOf(request, "Attend Sheet")) {
        // The total is in hours and may have a fraction: 8.5 hours become 510 minutes, so the span
        // runs from 540 to 1050 minutes after midnight. Breaks aren't added.
        addRequestToDays(days, employeeOf(company, row), request, [
          beginMinutes,
          beginMinutes + row.ReadDouble("Vars", totalColumn) * 60,
        ]);
      }
    },
  });
}

/**
 * The grade formula compares the task column with this exact text, so the column, the choice and
 * the formula must share these values.
 */
const [taskColumn, assemblyTask] = [localize("工序|Task"), localize("组装|Assembly")];

/**
 * Takes no attendance days and has no `onApproved`, as approved piecework changes neither days nor
 * balances here. The choice of grades depends on the task in the same row: assembly offers A, B
 * and C, other tasks A and B.
 */
export function addPieceworkScheme(company: Company): void {
  requestStoreOf(company).addScheme({
    name: localize("计件统计|Piecework Statistics"),
    searchWords: "piecework free statistics",
    type: requestTypeIds.nFreeStatisticsWftId,
    options: makeColumnTree({
      Vars: {
        [taskColumn]: ["texts", [assemblyTask, localize("包装|Packing")]],
        [localize("件数|Pieces")]: "dword",
        [localize("等级|Grade")]: [
          "formula",
          `//type choice_box\nrow['${taskColumn}'] === '${assemblyTask}' ? ['A', 'B', 'C'] : ['A', 'B']`,
        ],
      },
    }),
    columns: {
      "Statistics Info": { Precursor: "qword", Day: "qword" },
      "Statistics Sheet": { Employee: "dword", Remarks: "text" },
    },
    steps: [{ approverCode: "TM,1" }],
    // Every row needs an employee, and the first one without stops the check. A sheet without rows
    // passes.
    checkRequest: (request) => sheetRowsOf(request, "Statistics Sheet").forEach((row) => void employeeOf(company, row)),
  });
}
