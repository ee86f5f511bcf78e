/** Asking for leave: the types that the employee may take, and how long it lasts. */
import { models, type Result } from "#client";
import { managers } from "../managers.ts";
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
  const follow = () => {
    if (type.value === separator.value) type.value = null;
    const chosen = typeIn(type);
    if (chosen) lockWholeDayTimes(leave, chosen.bWithNatureDay);
  };
  form.on([type], follow);
  follow();
}

/** One's own came at the start; those of others are asked for. */
async function loadVacationTypes(employee: number): Promise<Result<CPartVacationType[]>> {
  const types = managers().GetVaTypeMgr();
  if (employee !== models().GetAppMgr().GetLoginUserId()) return types.RetriveListByUID(employee);
  return { bOk: true, value: types.GetVaTypes().filter(Boolean) };
}

/** Where an approver decides on the type, people may also ask for types of which they have nothing left. */
function allowsTypesWithoutBalance({ scheme }: LeaveForm): boolean {
  const decision = "Binding Vacation Type";
  return scheme.GetApArgsCfgByName(decision)?.ReadBool("", decision) === true;
}

/**
 * Another employee may take other types; the one that was chosen comes back if it is among them. The result gives the
 * hours of their day, or null when their record can't be loaded.
 */
function bindLeaveApplicant(form: LeaveForm): () => Promise<number | null> {
  const leave = form.fields["Leave Info"];
  const { Employee: employee, "Vacation Type": type } = leave;
  let wanted: number | null = null;
  let dayLength: number | null = null;

  // nothing is offered before it is sure who asks
  if (leave["!Dpt"].value === "") type.choices = [];
  form.on([employee], () => {
    wanted = type.value ?? wanted;
    dayLength = null;
    type.choices = [];
    type.input(null);
  });
  const known = bindApplicant(form, leave, {
    needsRecord: true,
    async fill(person, isStored, ask) {
      const all = await ask(loadVacationTypes(person.nId), "hr_am.err.set.vat.loadcfg", () => {
        // what was stored stays
        if (!isStored) employee.input(null);
      });
      const ext = managers().GetExtUserMgr().SetCurSelUserExtInfo(person);
      dayLength = managers().GetSchdRuleMgr().dayLength(ext.iSchd._nSchdRule);
      type.choices = offeredTypes(all, ext, allowsTypesWithoutBalance(form));
      if (type.choices.some(({ value }) => value === wanted)) type.input(wanted);
    },
  });
  form.on([type], known, "focus");
  return async () => {
    await known();
    return dayLength;
  };
}

export function leaveRules(form: LeaveForm): void {
  const leave = form.fields["Leave Info"];
  const { Employee: employee, "Vacation Type": type, "!Duration": length } = leave;
  const hoursOfDay = bindLeaveApplicant(form);
  bindVacationType(form);
  bindSpan(form, leave);

  const span = [leave["Begin Day"], leave["Begin Offset"], leave["End Day"], leave["End Offset"]];
  bindDuration(form, length, [employee, type, ...span], async (ask) => {
    const dayLength = await ask<number | null>(hoursOfDay().then((value) => ({ bOk: true, value })));
    const chosen = typeIn(type);
    if (!chosen || dayLength === null) return null;
    const schemeHolidays = () => form.options.ReadDWord("", "Holiday Algorithm");
    const minutes = await countLeaveMinutes(ask, leave, chosen, employee.value!, schemeHolidays);
    return { minutes, dayLength: chosen.bWithNatureDay ? 24 : dayLength };
  });
}
