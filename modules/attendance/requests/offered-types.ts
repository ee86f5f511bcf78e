/** The vacation types that an employee can choose. */
import { type Choice, choice, type Field } from "#forms";
import type { CUserExt } from "../extensions.ts";
import { attendanceModel } from "../managers.ts";
import type { CPartVacationType } from "../vacation-type.ts";

export const asChoice = ({ nId, stName }: CPartVacationType): Choice<number> => ({ value: nId, text: stName });
const types = () => attendanceModel().GetVaTypeMgr();
export const allTypes = (): Choice<number>[] => {
  const known = types().GetVaTypes();
  return known.filter(({ bIsDeprecated }) => !bIsDeprecated).map(asChoice);
};

/** The field for the vacation type. It offers all types, but a form's rules may reduce the choices. */
export const vacationType = choice("id", "hr_am.wf.Vacation Type:", {
  required: true,
  savedText: true,
  choices: allTypes,
  show: (id) => types().GetNameById(id),
});
export const typeIn = ({ value }: Field<number | null>): CPartVacationType | null => types().GetEntityById(value ?? 0);

/** The line in the list between types with a balance and types without one. Choosing it clears the field. */
export const separator = { value: -1, text: "-".repeat(24), isSeparator: true };

/** First the types with a remaining balance, then the types without one, if the scheme allows them. */
export function offeredTypes(
  all: readonly CPartVacationType[],
  ext: CUserExt,
  allowsTypesWithoutBalance: boolean,
): Choice<number>[] {
  const canUse = (type: CPartVacationType | undefined): type is CPartVacationType =>
    type?._bCanUse === true && types().CanUse(type.nId, ext);
  const withBalance = new Set(ext.visibleBalances.map(({ typeId }) => typeId));
  const usable = ext.usableBalances.map(({ typeId }) => all.find(({ nId }) => nId === typeId)).filter(canUse);
  const others = allowsTypesWithoutBalance ? all.filter((type) => !withBalance.has(type.nId)).filter(canUse) : [];
  return [...usable.map(asChoice), ...(usable.length > 0 ? [separator] : []), ...others.map(asChoice)];
}
