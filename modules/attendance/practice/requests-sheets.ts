/** Requests about several people or days, on the practice server. */
import type { CConfig } from "#records";
import { Refusal } from "../../../server/area.ts";
import type { Company } from "../../../server/company.ts";
import { type Request, requestsOf, State } from "../../../server/requests.ts";
import { columns } from "../../../server/trees.ts";
import { requestTypes } from "../request-types.ts";
import type { DayBook } from "./days.ts";
import { addToBalance, employeeOf, markDays, targetIn } from "./requests-common.ts";
import { type Span, wholeDay } from "./time.ts";

const linesOf = ({ form }: Request, section: string): CConfig[] => {
  const sheet = form.ObtainSubkeyIfExist(section);
  return sheet.GetAllSubkeys(false).map((name) => sheet.ObtainSubkey(name));
};
const minutesOf = (micros: string): number => Number(micros) / 60_000_000;

export function addBatchOvertime(company: Company, days: DayBook): void {
  const [shifted, timeOff] = [1, 4];
  const sheetOf = (request: Request) => linesOf(request, "OT Sheet");
  requestsOf(company).addScheme({
    name: "批量加班",
    phrase: "group overtime several people",
    type: requestTypes.nBatchOtWftId,
    options: { "Lock OT Time": true, "Enable double end OT": false, "Present Type": ["在公司 [P]", "在家"] },
    columns: {
      "OT Info": { Precursor: "qword", Date: "qword", Reason: "text" },
      "OT Sheet": { "MA Type": "dword", "Present Type": "text", Remarks: "text" },
    },
    steps: [{ path: "TM,1" }, { path: "R,2" }],
    check(request) {
      const sheet = sheetOf(request);
      for (const line of sheet) employeeOf(company, line);
      if (!sheet.some((line) => line.ReadDWord("", "Duration") !== 0)) {
        throw new Refusal("err.hr.am.ot.zero_duration", "", 400);
      }
    },
    extInfo(request) {
      const sheet = sheetOf(request);
      const info = request.form.ObtainSubkeyIfExist("OT Info");
      const minutes = sheet.reduce((sum, line) => sum + line.ReadDWord("", "Duration"), 0);
      const [type, meal] = ["OT Type", "MA Type"].map((name) => sheet[0]?.ReadDWord("", name) ?? 0);
      const given = request.state === State.approved ? (type === shifted ? timeOff : 1.5) : 0;
      return [info.ReadQWord("", "Date"), type!, minutes, given, meal!, info.ReadString("", "Reason")];
    },
    approved(request) {
      const day = minutesOf(request.form.ReadQWord("OT Info", "Date"));
      for (const line of sheetOf(request)) {
        const person = employeeOf(company, line);
        const span = ["Begin Offset", "End Offset"].map((name) => day + line.ReadDWord("", name));
        markDays(days, person, request, span as unknown as Span);
        if (line.ReadDWord("", "OT Type") !== shifted) continue;
        addToBalance(person, timeOff, { "_Remaining Minutes": line.ReadDWord("", "Duration") });
      }
    },
  });
}

/** A day that is declared regular counts as a special one. */
export function addSimpleAttendance(company: Company, days: DayBook): void {
  const infoOf = ({ form }: Request) => form.ObtainSubkeyIfExist("Attend Info");
  requestsOf(company).addScheme({
    name: "考勤确认",
    phrase: "attendance confirmation",
    type: requestTypes.nSimpleCheckWftId,
    columns: {
      "Attend Info": { Precursor: "qword", Employee: "dword", "Begin Day": "qword", "End Day": "qword" },
      "Attend Sheet": { Day: "qword", Regular: "bool", Remarks: "text" },
    },
    steps: [{ path: "TM,1" }],
    target: targetIn("Attend Info"),
    check: (request) => void employeeOf(company, infoOf(request)),
    extInfo(request) {
      const [begin, end] = ["Begin Day", "End Day"].map((name) => infoOf(request).ReadQWord("", name));
      return [begin!, end!, linesOf(request, "Attend Sheet").length];
    },
    approved(request) {
      const person = employeeOf(company, infoOf(request));
      for (const line of linesOf(request, "Attend Sheet")) {
        const day = minutesOf(line.ReadQWord("", "Day"));
        if (line.ReadBool("", "Regular")) markDays(days, person, request, [day, day + wholeDay]);
      }
    },
  });
}

const startOfWork = 540;

/** Hours that no terminal has seen count for the day. */
export function addFloatingAttendance(company: Company, days: DayBook): void {
  requestsOf(company).addScheme({
    name: "浮动考勤",
    phrase: "floating attendance",
    type: requestTypes.nFlowCheckWftId,
    options: columns({
      Vars: {
        工时: ["double", 8],
        加班: "double",
        班组: ["texts", ["早班", "晚班", "..."]],
        合计: ["formula", "row['工时'] + row['加班']"],
        工资: ["formula", "row['合计'] * cfgWfs.ReadDWord('CUST', 'Rate')"],
        评语: ["formula", "//datatype_string\nrow['合计'] > 10 ? '注意休息' : '正常'"],
      },
      Rate: ["dword", 30],
    }),
    columns: {
      "Attend Info": { Precursor: "qword", Day: "qword" },
      "Attend Sheet": { Employee: "dword", Remarks: "text" },
    },
    steps: [{ path: "TM,1" }, { path: "R,2" }],
    check: (request) => linesOf(request, "Attend Sheet").forEach((line) => void employeeOf(company, line)),
    approved(request) {
      const begin = minutesOf(request.form.ReadQWord("Attend Info", "Day")) + startOfWork;
      for (const line of linesOf(request, "Attend Sheet")) {
        markDays(days, employeeOf(company, line), request, [begin, begin + line.ReadDouble("Vars", "合计") * 60]);
      }
    },
  });
}

export function addFreeStatistics(company: Company): void {
  requestsOf(company).addScheme({
    name: "计件统计",
    phrase: "piecework free statistics",
    type: requestTypes.nFreeStatisticsWftId,
    options: columns({
      Vars: {
        工序: ["texts", ["组装", "包装"]],
        件数: "dword",
        等级: ["formula", "//type choice_box\nrow['工序'] === '组装' ? ['A', 'B', 'C'] : ['A', 'B']"],
      },
    }),
    columns: {
      "Statistics Info": { Precursor: "qword", Day: "qword" },
      "Statistics Sheet": { Employee: "dword", Remarks: "text" },
    },
    steps: [{ path: "TM,1" }],
    check: (request) => linesOf(request, "Statistics Sheet").forEach((line) => void employeeOf(company, line)),
  });
}
