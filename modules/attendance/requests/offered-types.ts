/** The vacation types that an employee can choose. */
import { type Choice, choice, type Field } from "#forms";
import type { CUserExt } from "../extensions.ts";
import { attendanceModel } from "../managers.ts";
import type { CPartVacationType } from "../vacation-type.ts";

export const toTypeChoice = ({ nId, stName }: CPartVacationType): Choice<number> => ({ value: nId, text: stName });
const getVacationTypeMgr = () => attendanceModel().getVacationTypeMgr();
export const listActiveVacationTypeChoices = (): Choice<number>[] => {
  const vacationTypes = getVacationTypeMgr().getVacationTypesIndexedById();
  return vacationTypes.filter(({ bIsDeprecated }) => !bIsDeprecated).map(toTypeChoice);
};

/** The field for the vacation type. It offers all types, but a form's rules may reduce the choices. */
export const vacationTypeField = choice("id", "hr_am.wf.Vacation Type:", {
  required: true,
  savedText: true,
  choices: listActiveVacationTypeChoices,
  show: (id) => getVacationTypeMgr().GetNameById(id),
});
export const vacationTypeOf = ({ value }: Field<number | null>): CPartVacationType | null =>
  getVacationTypeMgr().GetEntityById(value ?? 0);

/** The line in the list between types with a balance and types without one. Choosing it clears the field. */
export const separatorChoice = { value: -1, text: "-".repeat(24), isSeparator: true };

/** First the types with a remaining balance, then the types without one, if the scheme allows them. */
export function listOfferedTypeChoices(
  vacationTypes: readonly CPartVacationType[],
  employeeAttendanceData: CUserExt,
  allowsTypesWithoutBalance: boolean,
): Choice<number>[] {
  const canUseType = (type: CPartVacationType | undefined): type is CPartVacationType =>
    type?._bCanUse === true && getVacationTypeMgr().CanUse(type.nId, employeeAttendanceData);
  const typeIdsWithBalance = new Set(employeeAttendanceData.visibleBalances.map(({ typeId }) => typeId));
  const usableTypes = employeeAttendanceData.usableBalances
    .map(({ typeId }) => vacationTypes.find(({ nId }) => nId === typeId))
    .filter(canUseType);
  const offeredTypesWithoutBalance = allowsTypesWithoutBalance
    ? vacationTypes.filter((type) => !typeIdsWithBalance.has(type.nId)).filter(canUseType)
    : [];
  return [
    ...usableTypes.map(toTypeChoice),
    ...(usableTypes.length > 0 ? [separatorChoice] : []),
    ...offeredTypesWithoutBalance.map(toTypeChoice),
  ];
}
