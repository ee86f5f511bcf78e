/** Asking for leave: the types that the employee may take, and how long it lasts. */
import { attendance } from "../attendance.ts";
import type { LeaveForm } from "./leave.ts";
import { leaveMinutes } from "./leave-length.ts";
import { followLength } from "./length.ts";
import { offeredTypes, separator } from "./offered-types.ts";
import { followSpan, lockTimes } from "./span.ts";

export function applicantRules({ fields, on, task, options, scheme, models, isNew }: LeaveForm): void {
  const leave = fields["Leave Info"];
  const { Employee: employee, "Vacation Type": type, "!Duration": length, Precursor: precursor } = leave;
  const department = leave["!Dpt"];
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

  function followType(): void {
    if (type.value === separator.value) type.value = null;
    lockTimes(leave, typeOf()?.bWithNatureDay === true);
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
  followSpan({ on }, leave);

  followType();
  precursor.query.nTarget = employee.value ?? 0;
  void knownEmployee();

  const span = [leave["Begin Day"], leave["Begin Offset"], leave["End Day"], leave["End Offset"]];
  followLength({ on, task }, length, [employee, type, ...span], async (ask) => {
    await ask(knownEmployee().then(() => ({ bOk: true, value: undefined })));
    const chosen = typeOf();
    if (!chosen || dayLength === null) return null;
    const schemeHolidays = () => options.ReadDWord("", "Holiday Algorithm");
    const minutes = await leaveMinutes(ask, leave, chosen, employee.value!, schemeHolidays);
    return { minutes, dayLength: chosen.bWithNatureDay ? 24 : dayLength };
  });
}
