/** The scripts that a company's scheme runs around the sending of a request. */
import { lpk, lpkTip, rethrowLater, ShowError, showException } from "#client";
import { type Field, type Form, loadScripts, type Outcome, type WorkflowEvents } from "#forms";
import { CConfig } from "#records";
import { linesOf } from "./cell-values.ts";
import { setsOf } from "./definitions.ts";
import { outsideFormulas } from "./interpreter.ts";

interface Sent {
  cfgFormData: CConfig;
}

const processor = ({ options }: Form, name: string): string =>
  options.ObtainSubkeyIfExist("Fend Processor").ReadString("", name);

async function runProcessor<E extends object>(
  form: Form,
  name: string,
  event: E,
): Promise<Pick<Outcome<{ event: E }>, "value" | "left" | "read">> {
  const script = processor(form, name);
  if (script === "") return { value: "", left: {}, read: [] };
  const scripts = await loadScripts();
  return scripts.run(script, { ...outsideFormulas, event }, { args: ["event"], back: ["event"] });
}

/** Says which values the rule has looked at, and marks one of them. */
function refuse(form: Form, read: readonly string[]): void {
  const cells = setsOf(form).flatMap((set) => linesOf(form, set).flatMap(Object.entries<Field>));
  const looked = cells.filter(([name]) => read.includes(name));
  const names = new Set(looked.map(([name]) => name));
  ShowError(lpk("gen_cwf.msg.refused"), `${lpkTip("gen_cwf.msg.refused")}<br/>${[...names].join(", ")}`);
  const shown = looked.flatMap(([, field]) => (field.hidden ? [] : field));
  const marked = shown.findLast(({ readOnly }) => !readOnly) ?? shown.at(-1);
  if (marked) form.refuse(marked);
}

/** What the script leaves in the form is sent. Exactly false stops it, and so does a script that fails. */
async function allows(form: Form, name: string, event: Sent): Promise<boolean> {
  try {
    const { value, left, read } = await runProcessor(form, name, event);
    const changed = left.event?.cfgFormData;
    if (changed instanceof CConfig) event.cfgFormData = changed;
    if (value !== false) return true;
    refuse(form, read);
  } catch (error) {
    // also for users who don't want to hear of other errors: nothing was sent
    showException("err.uncaught_exception", error);
  }
  return false;
}

/** The request has been sent: whatever happens here changes nothing about it. */
async function tell(form: Form, name: string, event: object): Promise<void> {
  try {
    await runProcessor(form, name, event);
  } catch (error) {
    rethrowLater(error);
  }
}

export const events: WorkflowEvents<never> = {
  BeforeSubmit: (form: Form, value) => allows(form, "Before Submit", value),
  OnAfterSubmit: (form: Form) => tell(form, "After Submitted", {}),
  OnBeforeApprove: (form: Form, value) => allows(form, "Before Approve", value),
  OnAfterApproved: (form: Form, value) => tell(form, "After Approved", value),
  OnFinished: (form: Form, value) => tell(form, "On Finished", value),
};
