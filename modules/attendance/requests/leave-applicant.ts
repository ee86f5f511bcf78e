/** Asking for leave: the types that the employee may take, and how long it lasts. */
import { GetUTCSecond } from "#records";
import { attendance } from "../attendance.ts";
import type { LeaveForm } from "./leave.ts";
import { followLength } from "./length.ts";
import { offeredTypes, separator } from "./offered-types.ts";

const wholeDay = 1440;

export function applicantRules({ fields, on, task, options, scheme, models, isNew }: LeaveForm): void {
  const { Employee: employee, "Vacation Type": type, "!Duration": length, Precursor: precursor } = fields["Leave Info"];
  const { "Begin Day": beginDay, "Begin Offset": begin, "End Day": endDay, "End Offset": end } = fields["Leave Info"];
  const department = fields["Leave Info"]["!Dpt"];
  const typeOf = () =>
    attendance()
      .GetVaTypeMgr()
      .GetEntityById(type.value ?? 0);
  if (!employee.value) employee.value = models.GetAppMgr().GetLoginUserId();
  /** Hours of the employee's day; null until their record is there. */
  let dayLength: number | null = null;
  let loaded: Promise<void> | null = null;
  let wanted: number | null = null;
  let isOther = isNew || department.value === "";

  /** Whole days begin and end at midnight. */
  function followType(): void {
    if (type.value === separator.value) type.value = null;
    const isInDays = typeOf()?.bWithNatureDay === true;
    if (isInDays) [begin.value, end.value] = [0, wholeDay];
    for (const field of [begin, end]) field.readOnly = isInDays;
  }

  const loadEmployee = task(async (ask) => {
    dayLength = null;
    if (isOther) type.choices = [];
    const id = employee.value;
    if (!id) return;
    const types = attendance().GetVaTypeMgr();
    const isReader = id === models.GetAppMgr().GetLoginUserId();
    const all = isReader
      ? types.GetVaTypes().filter(Boolean)
      : await ask(types.RetriveListByUID(id), "hr_am.err.set.vat.loadcfg", () => {
          loaded = null;
          // what was stored stays
          if (!isOther) return;
          employee.value = null;
          precursor.reload({ nTarget: 0 });
        });
    const person = await ask(models.GetUserMgr().GetUserById(id), "err.basic.user.loadcfg", () => {
      loaded = null;
    });
    const ext = attendance().GetExtUserMgr().SetCurSelUserExtInfo(person);
    dayLength = attendance().GetSchdRuleMgr().dayLength(ext.iSchd._nSchdRule);
    if (isOther) department.value = models.GetUserMgr().GetGroupNameById(person.stDepartment);
    // an approver decides on the type, so people may ask for types of which they have nothing left
    const approves = scheme.GetApArgsCfgByName("Binding Vacation Type");
    const allowsOthers = approves?.ReadBool("Binding Vacation Type", "Binding Vacation Type") === true;
    type.choices = offeredTypes(all, ext, allowsOthers);
    if (wanted !== null && type.choices.some(({ value }) => value === wanted)) type.input(wanted);
  });
  /** Who could not be loaded is asked for once more. */
  function knownEmployee(): Promise<void> {
    loaded ??= loadEmployee();
    return loaded;
  }

  on([employee], () => {
    // what came from the employee before goes with them; the type comes back if it is offered
    isOther = true;
    wanted = type.value ?? wanted;
    department.value = "";
    type.value = null;
    followType();
    precursor.reload({ nTarget: employee.value ?? 0 });
    loaded = loadEmployee();
  });
  on([type], followType);
  on([type], knownEmployee, "focus");
  on([begin, end], () => {
    const isOneDay = beginDay.value !== "" && beginDay.value === endDay.value;
    if (isOneDay && (begin.value ?? 0) > (end.value ?? wholeDay)) end.value = null;
  });

  followType();
  precursor.query.nTarget = employee.value ?? 0;
  void knownEmployee();

  followLength({ on, task }, length, [employee, type, beginDay, begin, endDay, end], async (ask) => {
    await ask(knownEmployee().then(() => ({ bOk: true, value: undefined })));
    const chosen = typeOf();
    if (!chosen || dayLength === null) return null;
    const [from, to] = [GetUTCSecond(beginDay.value), GetUTCSecond(endDay.value)];
    if (chosen.bWithNatureDay) return { minutes: (to - from) / 60_000_000 + wholeDay, dayLength: 24 };
    const { nHolidayAlgorithm } = chosen;
    const asked = {
      UID: employee.value!,
      BeginDay: String(from),
      BeginOffset: begin.value!,
      EndDay: String(to),
      EndOffset: end.value!,
      nHDayOpt: nHolidayAlgorithm === -1 ? options.ReadDWord("", "Holiday Algorithm") : nHolidayAlgorithm,
    };
    return { minutes: await ask(attendance().GetSchdRuleMgr().CalcWorkingDuration(asked)), dayLength };
  });
}
