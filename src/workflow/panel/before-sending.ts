/** Who is asked and told when a request is stored, submitted or decided: its type, and the user about lines with gaps. */
import { chosen } from "../../app/boxes.ts";
import { hooks } from "../../app/hook-registry.ts";
import { fill, lpk, lpkTip } from "../../app/lpk.ts";
import { guarded } from "../../core/rethrow.ts";
import type { LiveForm } from "../forms/live-form.ts";

/** The events of one type; its own form comes behind the argument that every hook gets. */
export class TypeEvents {
  private readonly panel: object;
  private readonly type: number;
  private readonly form: LiveForm | undefined;

  constructor(panel: object, type: number, form: LiveForm | undefined) {
    this.panel = panel;
    this.type = type;
    this.form = form;
  }

  private run = (event: string, value?: object): unknown =>
    hooks.GetEventCb(this.type, event)?.call(this.panel, value, this.form);

  /** Exactly false stops what has not been sent yet. */
  allow = async (event: string, value: object): Promise<boolean> => (await this.run(event, value)) !== false;

  /** What has been sent stays sent: an exception is reported, and all else goes on. */
  tell = (event: string, value?: object): unknown => guarded(() => this.run(event, value));
}

/** Lines with gaps are left out of what is stored: the user agrees to it, or is shown the first of them. */
export async function acceptsGaps(form: LiveForm | undefined, showForm: () => void): Promise<boolean> {
  const gaps = form?.gaps ?? [];
  if (!form || !gaps[0]) return true;
  const key = "msg.wfe.lines_with_gaps";
  const choice = await chosen(lpk(key), fill(lpkTip(key), { COUNT: gaps.length }), [
    { id: "ok", text: lpk("mob.Fill them in") },
    { id: "cancel", text: lpk("mob.Save without them") },
  ]);
  if (choice === "ok") {
    showForm();
    form.goTo(gaps[0]);
  }
  return choice === "cancel";
}
