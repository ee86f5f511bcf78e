/** Leave: an employee asks, a manager approves the vacation type, HR adjusts the length. */
import { lpk, models, ShowError } from "#client";
import {
  choice,
  date,
  defineWorkflow,
  endTime,
  type Form,
  fieldSet,
  formModel,
  info,
  number,
  request,
  textArea,
  timeOfDay,
  user,
} from "#forms";
import { FormatTimeByOffsetMinutes, GetUTCSecond } from "#records";
import module from "../module.json";
import type { CPartVacationType } from "../vacation-type.ts";
import { length } from "./length.ts";
import { asChoice, offeredTypes, separator } from "./offered-types.ts";

const leaveType = 66579;
const [hour, wholeDay] = [60, 1440];
const attendance = () => models().mdlHRAMMgr!;
const typeOf = (id: number | null): CPartVacationType | null =>
  attendance()
    .GetVaTypeMgr()
    .GetEntityById(id ?? 0);
const yesOrNo = () => [true, false].map((value) => ({ value, text: lpk(value ? "Yes" : "No") }));

const sections = {
  "Leave Info": fieldSet("hr_am.leave.Leave Info", {
    Precursor: request(
      "hr_am.wf.Precursor:",
      { nState: 4, nWfType: leaveType },
      { required: true, optionalColumn: true },
    ),
    Employee: user("usr.Name:", {
      required: true,
      start: ({ request }) => request.nApplicant || models().GetAppMgr().GetLoginUserId(),
    }),
    "!Dpt": info("hr_am.wf.Department:", { with: "Employee", older: "~UserDptSaveRawValue", name: "_UserDpt" }),
    "Vacation Type": choice("id", "hr_am.wf.Vacation Type:", {
      required: true,
      savedText: true,
      choices: () =>
        attendance()
          .GetVaTypeMgr()
          .GetVaTypes()
          .filter((type) => !type.bIsDeprecated)
          .map(asChoice),
      show: (id) => attendance().GetVaTypeMgr().GetNameById(id),
    }),
    "Begin Day": date("hr_am.Leave.Begin Day:"),
    "Begin Offset": timeOfDay("hr_am.Leave.Begin Time:", { with: "Begin Day", name: "Begin Offset", start: () => 0 }),
    "End Day": date("hr_am.Leave.End Day:"),
    "End Offset": endTime("hr_am.Leave.End Time:", { with: "End Day", name: "End Offset", start: () => wholeDay }),
    "!Duration": length(
      "hr_am.Leave.Leave Duration:",
      { minutes: "~LeaveInfo_LeaveDurationSaveValue", text: "~LeaveDurationSaveRawValue" },
      { with: "Employee", name: "_LeaveDuration" },
    ),
    Reason: textArea("hr_am.Leave.Reason:", { optionalColumn: true }),
  }),
  "HR Confirm": fieldSet("hr_am.leave.HR Confirm", {
    "Adj. Mintues": number("dword", "hr_am.Leave.Adj. Durations:", {
      required: true,
      optionalColumn: true,
      unit: hour,
    }),
    "!AdjResult": length(
      "hr_am.Leave.Confirmed Duration:",
      { text: "~HRConfirm_LeaveDurationSaveRawValue" },
      { with: "Adj. Mintues", name: "_HRConfirm_LeaveDuration" },
    ),
    Remarks: textArea("Remarks:", { optionalColumn: true }),
  }),
  "Vacation Approve": fieldSet("hr_am.leave.Vacation Approve", {
    "Binding Vacation Type": choice("bool", "hr_am.Leave.Actual Duration:", {
      required: true,
      start: () => false,
      choices: yesOrNo,
    }),
  }),
};
type LeaveForm = Form<typeof sections>;

export class CWftLeave extends formModel(sections) {
  private get info() {
    return this.fields["Leave Info"];
  }
  GetEmployee = () => this.info.Employee.value ?? 0;
  GetDptTxt = () => this.info["!Dpt"].value;
  GetVacationType = () => this.info["Vacation Type"].value ?? 0;
  GetBeginDay = () => String(GetUTCSecond(this.info["Begin Day"].value));
  GetBeginDayTxt = () => this.info["Begin Day"].value;
  GetBeginOffsetTxt = () => FormatTimeByOffsetMinutes(this.info["Begin Offset"].value);
  GetEndDay = () => String(GetUTCSecond(this.info["End Day"].value));
  GetEndDayTxt = () => this.info["End Day"].value;
  GetEndOffsetTxt = () => FormatTimeByOffsetMinutes(this.info["End Offset"].value, true);
  GetReason = () => this.info.Reason.value;
  GetDuration = () => this.info["!Duration"].value?.minutes ?? 0;
  GetDurationDayLen = () => this.info["!Duration"].value?.dayLength ?? 8;
  GetDurationTxt = () => this.info["!Duration"].text;
  GetAdjMintues = () => this.fields["HR Confirm"]["Adj. Mintues"].value ?? 0;
  GetAdjRemarks = () => this.fields["HR Confirm"].Remarks.value;
  GetAdjResultTxt = () => this.fields["HR Confirm"]["!AdjResult"].text;
  GetBindingVacationType = () => this.fields["Vacation Approve"]["Binding Vacation Type"].value ?? false;
}

function applicantRules({ fields, on, task, options, scheme, models }: LeaveForm): void {
  const { Employee: employee, "Vacation Type": type, "!Duration": length, Precursor: precursor } = fields["Leave Info"];
  const { "Begin Day": beginDay, "Begin Offset": begin, "End Day": endDay, "End Offset": end } = fields["Leave Info"];
  const department = fields["Leave Info"]["!Dpt"];
  let dayLength = 0;
  let wanted: number | null = null;
  let isOther = false;
  let employeeLoaded = Promise.resolve();

  /** It belongs to its employee, type, days and times: while one is missing or the server fails, there is none. */
  const measure = task(async (ask) => {
    length.value = null;
    await ask(employeeLoaded.then(() => ({ bOk: true, value: undefined })));
    const chosen = typeOf(type.value);
    if (!chosen || !employee.value || !beginDay.value || !endDay.value) return;
    const [BeginDay, EndDay] = [GetUTCSecond(beginDay.value), GetUTCSecond(endDay.value)];
    if (chosen.bWithNatureDay) {
      length.value = { minutes: (EndDay - BeginDay) / 60_000_000 + wholeDay, dayLength: 24 };
      return;
    }
    if (begin.value === null || end.value === null) return;
    const { nHolidayAlgorithm } = chosen;
    const asked = {
      UID: employee.value,
      BeginDay: String(BeginDay),
      BeginOffset: begin.value,
      EndDay: String(EndDay),
      EndOffset: end.value,
      nHDayOpt: nHolidayAlgorithm === -1 ? options.ReadDWord("", "Holiday Algorithm") : nHolidayAlgorithm,
    };
    const minutes = await ask(attendance().GetSchdRuleMgr().CalcWorkingDuration(asked));
    length.value = { minutes, dayLength };
  });

  /** Whole days begin and end at midnight. */
  function followType(): void {
    if (type.value === separator.value) type.value = null;
    const isInDays = typeOf(type.value)?.bWithNatureDay === true;
    if (isInDays) [begin.value, end.value] = [0, wholeDay];
    for (const field of [begin, end]) field.readOnly = isInDays;
  }

  const loadEmployee = task(async (ask) => {
    const id = employee.value;
    if (!id) return;
    const types = attendance().GetVaTypeMgr();
    const all =
      id === models.GetAppMgr().GetLoginUserId()
        ? types.GetVaTypes().filter(Boolean)
        : await ask(types.RetriveListByUID(id), "hr_am.err.set.vat.loadcfg", () => {
            // what was stored stays
            if (isOther) employee.value = null;
          });
    const person = await ask(models.GetUserMgr().GetUserById(id), "err.basic.user.loadcfg");
    const ext = attendance().GetExtUserMgr().SetCurSelUserExtInfo(person);
    dayLength = attendance().GetSchdRuleMgr().dayLength(ext.iSchd._nSchdRule);
    department.value = models.GetUserMgr().GetGroupNameById(person.stDepartment);
    // an approver decides on the type, so people may ask for types of which they have nothing left
    const approves = scheme.GetApArgsCfgByName("Binding Vacation Type");
    const allowsOthers = approves?.ReadBool("Binding Vacation Type", "Binding Vacation Type") === true;
    type.choices = offeredTypes(all, ext, allowsOthers);
    if (wanted === null || !type.choices.some(({ value }) => value === wanted)) return;
    type.input(wanted);
  });

  on([employee], () => {
    // what came from the employee before goes with them; the type comes back if it is offered
    isOther = true;
    wanted = type.value ?? wanted;
    department.value = "";
    type.value = null;
    type.choices = [];
    precursor.readOnly = false;
    precursor.reload({ nTarget: employee.value ?? 0 });
    employeeLoaded = loadEmployee();
    return measure();
  });
  on([type], () => {
    followType();
    return measure();
  });
  on([begin, end], () => {
    const isOneDay = beginDay.value !== "" && beginDay.value === endDay.value;
    if (isOneDay && (begin.value ?? 0) > (end.value ?? wholeDay)) end.value = null;
  });
  on([beginDay, begin, endDay, end], measure);

  followType();
  precursor.query.nTarget = employee.value ?? 0;
  employeeLoaded = loadEmployee();
}

/** HR changes the length by days or hours, as the type is counted. */
function confirmationRules({ fields, on }: LeaveForm): void {
  const { "Leave Info": leave, "HR Confirm": confirm } = fields;
  const [adjustment, result] = [confirm["Adj. Mintues"], confirm["!AdjResult"]];
  // 0 is what an open question is saved as
  if (adjustment.value === 0) adjustment.value = null;
  const add = () => {
    const minutes = (leave["!Duration"].value?.minutes ?? 0) + (adjustment.value ?? 0);
    result.value = { minutes, dayLength: 0 };
  };
  on([adjustment], add);
  if (adjustment.value === null || result.text === "") add();
}

export const leave = defineWorkflow({
  id: leaveType,
  title: "hr_am.Leave WF",
  category: module.name,
  revocable: true,
  model: CWftLeave,
  rules: { "Leave Info": applicantRules, "HR Confirm": confirmationRules },
  shownRules: {
    "HR Confirm"({ fields }) {
      const type = typeOf(fields["Leave Info"]["Vacation Type"].value);
      fields["HR Confirm"]["Adj. Mintues"].unit = type?.bWithNatureDay ? wholeDay : hour;
    },
  },
  events: {
    BeforeSubmit({ fields }) {
      const { present, value } = fields["Leave Info"]["!Duration"];
      if (!present || (value && value.minutes >= hour)) return true;
      ShowError(lpk("Error"), lpk("err.hr.am.leave.zero_duration"));
      return false;
    },
  },
});
