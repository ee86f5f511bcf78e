/** What stands in a form when somebody saves or sends it. */
import { askChoice } from "../../app/boxes.ts";
import { fill, lpk, lpkTip } from "../../app/lpk.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { OpenRequest } from "./open-request.ts";

/** null when something is missing first: its author has been told, or sees it in the form. */
export async function filledIn(open: OpenRequest, purpose: "draft" | "final"): Promise<FilledForm | null> {
  const filled = await open.forms.take(purpose);
  const { form } = filled ?? {};
  if (!form) return filled;
  if (purpose === "draft") return (await acceptsGaps(open, form)) ? filled : null;
  if (form.check()) return filled;
  open.showInfo();
  return null;
}

/** Lines with gaps are left out of what is stored: the user agrees to it, or is shown the first of them. */
async function acceptsGaps(open: OpenRequest, form: LiveForm): Promise<boolean> {
  const { missingCells } = form;
  if (!missingCells[0]) return true;
  // the question would stand over something else
  if (open.isLeft) return false;
  const key = "msg.wfe.lines_with_gaps";
  const choice = await askChoice(lpk(key), fill(lpkTip(key), { COUNT: missingCells.length }), [
    { id: "ok", text: lpk("mob.Fill them in") },
    { id: "cancel", text: lpk("mob.Save without them") },
  ]);
  if (choice === "ok") {
    open.showInfo();
    form.markMissingCells();
  }
  return choice === "cancel";
}
