/** Parts of a record that have rights of their own. */
import type { CConfig } from "../src/core/config.ts";
import { type Call, permissionBits } from "./area.ts";

/** "basic", or with the values and subkeys that only its readers get: `["salary", "Low", "High"]`. */
export type RestrictedPart = string | readonly [part: string, ...names: string[]];

/** A copy of the record with what its reader may see of it. */
export function redactForReader(call: Call, right: string, parts: readonly RestrictedPart[], record: CConfig): CConfig {
  const tree = record.Export();
  const isAsked = call.body.ReadBool("", "WithPermInfo");
  for (const [part, ...names] of parts.map((one) => [one].flat() as string[])) {
    const key = `${right}${part}.`;
    const bits = permissionBits(call, key);
    if (isAsked) tree.WriteDWord("_PermInfo", key, bits);
    if (bits !== 0) continue;
    for (const name of part === "cust" ? ["CUST"] : names) {
      tree.RemoveValue("", name);
      tree.RemoveSubkey(name);
    }
  }
  return tree;
}
