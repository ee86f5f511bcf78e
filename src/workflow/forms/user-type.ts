import { models } from "../../app/models.ts";
import type { Field, Kind, Options } from "./field.ts";
import { choice } from "./kinds.ts";

const userTypes = () =>
  models()
    .GetUserMgr()
    .GetUserType()
    .map(([value, text]) => ({ value, text }));

/** The type of an employee. 0 is one in some companies; in others it says that there is none yet. */
export function userType(o?: Options<number | null>): Kind<Field<number | null>> {
  const kind = choice("dword", "usr.Type:", { choices: userTypes, ...o });
  return {
    ...kind,
    create(place) {
      const field = kind.create(place);
      if (field.value === 0 && !field.choices.some(({ value }) => value === 0)) field.value = null;
      return field;
    },
  };
}
