/** Rules of the leave form: they offer the employee's vacation types, and compute the duration. */
import { models, type Result } from "#client";
import { attendanceModel } from "../managers.ts";
import type { CPartVacationType } from "../records.ts";
import { bindApplicant } from "./applicant.ts";
import { bindDuration } from "./duration-field.ts";
import type { LeaveForm } from "./leave.ts";
import { countLeaveMinutes } from "./leave-duration.ts";
import { offeredTypes, separator, typeIn } from "./offered-types.ts";
import { bindSpan, lockWholeDayTimes } from "./time-span.ts";

function bindVacationType(form: LeaveForm): void {
  const leave = form.fields["Leave Info"];
  const { "Vacation Type": type } = leave;
  const updateTimes = () => {
    if (type.value === separator.value) type.value = null;
    const chosen = typeIn(type);
    if (chosen) lockWholeDayTimes(leave, chosen.bWithNatureDay);
  };
  form.on([type], updateTimes);
  updateTimes();
}

/** Returns the employee's vacation types. Those of the current user are already in the table. */
async function loadVacationTypes(employee: number): Promise<Result<CPartVacationType[]>> {
  const types = attendanceModel().GetVaTypeMgr();
  if (employee !== models().GetAppMgr().GetLoginUserId()) return types.RetriveListByUID(employee);
  return { bOk: true, value: types.GetVaTypes().filter(Boolean) };
}

/** True if an approval step decides whether the vacation type is granted. Then employees may also choose types without a balance. */
function allowsTypesWithoutBalance({ scheme }: LeaveForm): boolean {
  const decision = "Binding Vacation Type";
  return scheme.GetApArgsCfgByName(decision)?.ReadBool("", decision) === true;
}

/**
 * Updates the offered types when the employee changes. Keeps the chosen type if the new employee may also take it. Returns a
 * function that waits for the employee's record and returns their day length, or null if the record can't be loaded.
 */
function bindLeaveApplicant(form: LeaveForm): () => Promise<number | null> {
  const leave = form.fields["Leave Info"];
  const { Employee: employee, "Vacation Type": type } = leave;
  let previousType: number | null = null;
  let dayLength: number | null = null;

  // offer nothing until the employee's record has been loaded
  if (leave["!Dpt"].value === "") type.choices = [];
  form.on([employee], () => {
    previousType = type.value ?? previousType;
    dayLength = null;
    type.choices = [];
    type.input(null);
  });
  const ensureLoaded = bindApplicant(form, leave, {
    needsRecord: true,
    async fill(person, isSaved, ask) {
      const all = await ask(loadVacationTypes(person.nId), "hr_am.err.set.vat.loadcfg", () => {
        // keep the employee of a saved draft
        if (!isSaved) employee.input(null);
      });
      const ext = attendanceModel().GetExtUserMgr().SetCurSelUserExtInfo(person);
      dayLength = attendanceModel().GetSchdRuleMgr().dayLengthOf(ext.iSchd._nSchdRule);
      type.choices = offeredTypes(all, ext, allowsTypesWithoutBalance(form));
      if (type.choices.some(({ value }) => value === previousType)) type.input(previousType);
    },
  });
  form.on([type], ensureLoaded, "focus");
  return async () => {
    await ensureLoaded();
    return dayLength;
  };
}

export function leaveRules(form: LeaveForm): void {
  const leave = form.fields["Leave Info"];
  const { Employee: employee, "Vacation Type": type, "!Duration": duration } = leave;
  const loadDayLength = bindLeaveApplicant(form);
  bindVacationType(form);
  bindSpan(form, leave);

  const span = [leave["Begin Day"], leave["Begin Offset"], leave["End Day"], leave["End Offset"]];
  bindDuration(form, duration, [employee, type, ...span], async (ask) => {
    const dayLength = await ask<number | null>(loadDayLength().then((value) => ({ bOk: true, value })));
    const chosen = typeIn(type);
    // the record could not be loaded
    if (!chosen || dayLength === null) return null;
    const schemeHolidays = () => form.options.ReadDWord("", "Holiday Algorithm");
    const minutes = await countLeaveMinutes(ask, leave, chosen, employee.value!, schemeHolidays);
    return { minutes, dayLength: chosen.bWithNatureDay ? 24 : dayLength };
  });
}
