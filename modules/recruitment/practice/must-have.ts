/*
 * Checks the named values of a form section and stops with a 400 refusal that names the first
 * missing one.
 */
import type { CConfig } from "#records";
import { Refusal } from "../../../server/area.ts";

/** A form without these is refused. */
export function mustHave(section: CConfig, names: readonly string[]): void {
  // A value that is absent, empty or 0 counts as missing.
  const missing = names.find((name) => ["", "0"].includes(String(section.ReadRawValue("", name) ?? "")));
  if (missing) throw new Refusal("err.hr.stf.wf.incomplete", missing, 400);
}
