import type { CConfig } from "#records";
import { Refusal } from "../../../server/routes.ts";

/** Refuses a form in which one of these values is empty or 0. */
export function requireValues(section: CConfig, names: readonly string[]): void {
  const missingName = names.find((name) => ["", "0"].includes(String(section.ReadRawValue("", name) ?? "")));
  if (missingName) throw new Refusal("err.hr.stf.wf.incomplete", missingName, 400);
}
