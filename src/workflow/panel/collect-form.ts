/** Reads the form that an action sends, unless something is missing. */
import { askChoice } from "../../app/boxes.ts";
import { fillPlaceholders, lpk, lpkTip } from "../../app/lpk.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { OpenRequest } from "./open-request.ts";

/** Returns the form to send, or null if a value is missing or invalid. Then the user has been told, or the form shows errors. */
export async function collectFormToSend(open: OpenRequest, purpose: "draft" | "final"): Promise<FilledForm | null> {
  const filledForm = await open.forms.collectEditedForm(purpose);
  const { form } = filledForm ?? {};
  if (!form) return filledForm;
  if (purpose === "draft") return (await confirmIncompleteRows(open, form)) ? filledForm : null;
  if (form.check()) return filledForm;
  open.showInfoTab();
  return null;
}

/** A draft is saved without its incomplete rows: asks the user to agree, or marks the missing values. */
async function confirmIncompleteRows(open: OpenRequest, form: LiveForm): Promise<boolean> {
  const { firstMissingCells } = form;
  if (!firstMissingCells[0]) return true;
  // the question would cover another view
  if (open.isInBackground) return false;
  const textKey = "msg.wfe.lines_with_gaps";
  const choice = await askChoice(lpk(textKey), fillPlaceholders(lpkTip(textKey), { COUNT: firstMissingCells.length }), [
    { id: "ok", text: lpk("mob.Fill them in") },
    { id: "cancel", text: lpk("mob.Save without them") },
  ]);
  if (choice === "ok") {
    open.showInfoTab();
    form.markMissingCells();
  }
  return choice === "cancel";
}
