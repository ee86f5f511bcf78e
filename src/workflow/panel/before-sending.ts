import { chosen } from "../../app/boxes.ts";
import { fill, lpk, lpkTip } from "../../app/lpk.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { OpenRequest } from "./open-request.ts";

/** Lines with gaps are left out of what is stored: the user agrees to it, or is shown the first of them. */
export async function acceptsGaps(open: OpenRequest, form: LiveForm | undefined): Promise<boolean> {
  const gaps = form?.gaps ?? [];
  if (!form || !gaps[0]) return true;
  // the question would stand over something else
  if (open.isLeft) return false;
  const key = "msg.wfe.lines_with_gaps";
  const choice = await chosen(lpk(key), fill(lpkTip(key), { COUNT: gaps.length }), [
    { id: "ok", text: lpk("mob.Fill them in") },
    { id: "cancel", text: lpk("mob.Save without them") },
  ]);
  if (choice === "ok") {
    open.showInfo();
    form.goTo(gaps[0]);
  }
  return choice === "cancel";
}
