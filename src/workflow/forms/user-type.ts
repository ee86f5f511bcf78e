import { models } from "../../app/models.ts";
import type { Field, Kind, Options } from "./field.ts";
import { choice } from "./kinds.ts";

const userTypes = () =>
  models()
    .GetUserMgr()
    .GetUserType()
    .map(([value, text]) => ({ value, text }));

/** The type of an employee. 0 is one in some companies; in others it says that there is none yet. */
export const userType = (o?: Options<number | null>): Kind<Field<number | null>> =>
  choice("dword", "usr.Type:", { choices: userTypes, onlyListed: true, ...o });
