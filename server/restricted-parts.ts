/** Parts of a record that need a permission of their own. */
import type { CConfig } from "../src/core/config.ts";
import { type ApiCall, permissionBitsOf } from "./routes.ts";

/** A permission's name, such as "basic", or the name and the values that need it: `["salary", "Low", "High"]`. */
export type RestrictedPart = string | readonly [part: string, ...valueNames: string[]];

/** Returns a copy of the record without the values that the user may not read. */
export function redactForReader(
  call: ApiCall,
  right: string,
  parts: readonly RestrictedPart[],
  record: CConfig,
): CConfig {
  const visibleRecord = record.copySubtree();
  const includesPermissions = call.body.ReadBool("", "WithPermInfo");
  for (const [part, ...valueNames] of parts.map((one) => [one].flat() as string[])) {
    const permissionKey = `${right}${part}.`;
    const permissionBits = permissionBitsOf(call, permissionKey);
    if (includesPermissions) visibleRecord.WriteDWord("_PermInfo", permissionKey, permissionBits);
    if (permissionBits !== 0) continue;
    for (const name of part === "cust" ? ["CUST"] : valueNames) {
      visibleRecord.RemoveValue("", name);
      visibleRecord.RemoveSubkey(name);
    }
  }
  return visibleRecord;
}
