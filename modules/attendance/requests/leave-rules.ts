/** Rules of the leave form: they offer the employee's vacation types, and compute the duration. */
import { models, type Result } from "#client";
import type { AwaitResponse } from "#forms";
import { bool, dword } from "#records";
import { attendanceModel } from "../managers.ts";
import type { CPartVacationType } from "../records.ts";
import { addApplicantRules } from "./applicant.ts";
import { recomputeDurationOnChange } from "./duration-field.ts";
import type { LeaveForm } from "./leave.ts";
import { countLeaveMinutes, updateOutdatedDuration } from "./leave-duration.ts";
import { listOfferedTypeChoices, separatorChoice, vacationTypeOf } from "./offered-types.ts";
import { clearInvalidEndOnChange, lockWholeDayTimes } from "./time-span.ts";

function addVacationTypeRules(form: LeaveForm): void {
  const leaveFields = form.fields["Leave Info"];
  const { "Vacation Type": type } = leaveFields;
  const lockTimesOfWholeDayLeaves = () => {
    if (type.value === separatorChoice.value) type.value = null;
    const chosenType = vacationTypeOf(type);
    if (chosenType) lockWholeDayTimes(leaveFields, chosenType.bWithNatureDay);
  };
  form.on([type], lockTimesOfWholeDayLeaves);
  lockTimesOfWholeDayLeaves();
}

/** Returns the employee's vacation types. Those of the current user are already in the table. */
async function loadVacationTypes(employeeId: number): Promise<Result<CPartVacationType[]>> {
  const vacationTypeMgr = attendanceModel().getVacationTypeMgr();
  if (employeeId !== models().getLoggedInUserMgr().GetLoginUserId())
    return vacationTypeMgr.loadVacationTypesOfEmployee(employeeId);
  return { bOk: true, value: vacationTypeMgr.getVacationTypesIndexedById().filter(Boolean) };
}

/** True if an approval step decides whether the vacation type is granted. Then employees may also choose types without a balance. */
function allowsTypesWithoutBalance({ scheme }: LeaveForm): boolean {
  const approvalArgumentName = "Binding Vacation Type";
  const stepArguments = scheme.getApprovalStepArguments(approvalArgumentName);
  return stepArguments !== null && bool.readAt(stepArguments, "", approvalArgumentName);
}

/**
 * Updates the offered types when the employee changes. Keeps the chosen type if the new employee may also take it. The
 * returned `loadHoursPerDay` waits for the employee's record. It returns null if the record can't be loaded.
 */
function addLeaveApplicantRules(form: LeaveForm): { loadHoursPerDay(): Promise<number | null> } {
  const leaveFields = form.fields["Leave Info"];
  const { Employee: employee, "Vacation Type": type } = leaveFields;
  let previousTypeId: number | null = null;
  let hoursPerDay: number | null = null;

  // offer nothing until the employee's record has been loaded
  if (leaveFields["!Dpt"].value === "") type.choices = [];
  form.on([employee], () => {
    previousTypeId = type.value ?? previousTypeId;
    hoursPerDay = null;
    type.choices = [];
    type.input(null);
  });
  const ensureEmployeeLoaded = addApplicantRules(form, leaveFields, {
    needsRecord: true,
    async fill(person, isSaved, ask) {
      const vacationTypes = await ask(loadVacationTypes(person.nId), "hr_am.err.set.vat.loadcfg", () => {
        // keep the employee of a saved draft
        if (!isSaved) employee.input(null);
      });
      const employeeAttendanceData = attendanceModel().getEmployeeAttendanceMgr().selectExtension(person);
      hoursPerDay = attendanceModel().getScheduleRuleMgr().hoursPerDayOf(employeeAttendanceData.iSchd._nSchdRule);
      type.choices = listOfferedTypeChoices(vacationTypes, employeeAttendanceData, allowsTypesWithoutBalance(form));
      if (type.choices.some(({ value }) => value === previousTypeId)) type.input(previousTypeId);
    },
  });
  form.on([type], ensureEmployeeLoaded, "focus");
  return {
    async loadHoursPerDay() {
      await ensureEmployeeLoaded();
      return hoursPerDay;
    },
  };
}

/** Returns 0 if the vacation type doesn't exist any more. */
export async function countRequestedMinutes(ask: AwaitResponse, { fields, options }: LeaveForm): Promise<number> {
  const { "Leave Info": leave } = fields;
  const type = vacationTypeOf(leave["Vacation Type"]);
  const readHolidayCountingModeOfScheme = () => dword.readAt(options, "", "Holiday Algorithm");
  return type ? countLeaveMinutes(ask, leave, type, leave.Employee.value!, readHolidayCountingModeOfScheme) : 0;
}

export function addLeaveRules(form: LeaveForm): void {
  const leaveFields = form.fields["Leave Info"];
  const { Employee: employee, "Vacation Type": type, "!Duration": duration } = leaveFields;
  const { loadHoursPerDay } = addLeaveApplicantRules(form);
  addVacationTypeRules(form);
  clearInvalidEndOnChange(form, leaveFields);

  const spanFields = [
    leaveFields["Begin Day"],
    leaveFields["Begin Offset"],
    leaveFields["End Day"],
    leaveFields["End Offset"],
  ];
  const recomputeDuration = recomputeDurationOnChange(form, duration, [employee, type, ...spanFields], async (ask) => {
    const hoursPerDay = await ask<number | null>(loadHoursPerDay().then((value) => ({ bOk: true, value })));
    const chosenType = vacationTypeOf(type);
    // the record could not be loaded
    if (!chosenType || hoursPerDay === null) return null;
    return {
      minutes: await countRequestedMinutes(ask, form),
      dayLength: chosenType.bWithNatureDay ? 24 : hoursPerDay,
    };
  });
  updateOutdatedDuration(duration, vacationTypeOf(type), recomputeDuration);
}
