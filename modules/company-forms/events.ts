/** Scripts of a company's scheme that run before and after a request is submitted or decided. */
import { lpk, lpkTip, rethrowLater, ShowError, showException } from "#client";
import { type Field, type Form, loadScripts, type Outcome, type WorkflowEvents } from "#forms";
import { CConfig } from "#records";
import { rowsOf } from "./cell-values.ts";
import { readSectionDefinitions } from "./definitions.ts";
import { emptyInputs } from "./interpreter.ts";

interface FormEvent {
  cfgFormData: CConfig;
}

const processor = ({ options }: Form, name: string): string =>
  options.ObtainSubkeyIfExist("Fend Processor").ReadString("", name);

async function runProcessor<E extends object>(
  form: Form,
  name: string,
  event: E,
): Promise<Pick<Outcome<{ event: E }>, "value" | "inputs" | "readNames">> {
  const script = processor(form, name);
  if (script === "") return { value: "", inputs: {}, readNames: [] };
  const scripts = await loadScripts();
  return scripts.run(script, { ...emptyInputs, event }, { args: ["event"], returnInputs: ["event"] });
}

/** Tells the user that a script has stopped the request. Lists the fields that the script has read, and marks one of them. */
function showRejection(form: Form, read: readonly string[]): void {
  const cells = readSectionDefinitions(form).flatMap((set) => rowsOf(form, set).flatMap(Object.entries<Field>));
  const readCells = cells.filter(([name]) => read.includes(name));
  const names = new Set(readCells.map(([name]) => name));
  ShowError(lpk("gen_cwf.msg.refused"), `${lpkTip("gen_cwf.msg.refused")}<br/>${[...names].join(", ")}`);
  const shown = readCells.flatMap(([, field]) => (field.hidden ? [] : field));
  const marked = shown.findLast(({ readOnly }) => !readOnly) ?? shown.at(-1);
  if (marked) form.markInvalid(marked);
}

/** Runs a script before a request is sent. It may change the sent data. Only `false` or an exception stops the request. */
async function runCheck(form: Form, name: string, event: FormEvent): Promise<boolean> {
  try {
    const { value, inputs, readNames } = await runProcessor(form, name, event);
    const changed = inputs.event?.cfgFormData;
    if (changed instanceof CConfig) event.cfgFormData = changed;
    if (value !== false) return true;
    showRejection(form, readNames);
  } catch (error) {
    // shown even if the user's settings hide uncaught errors, because the request wasn't sent
    showException("err.uncaught_exception", error);
  }
  return false;
}

/** Runs a script after a request was sent. Exceptions are only reported, because they can't stop the request any more. */
async function runAfterwards(form: Form, name: string, event: object): Promise<void> {
  try {
    await runProcessor(form, name, event);
  } catch (error) {
    rethrowLater(error);
  }
}

export const events: WorkflowEvents<never> = {
  BeforeSubmit: (form: Form, value) => runCheck(form, "Before Submit", value),
  OnAfterSubmit: (form: Form) => runAfterwards(form, "After Submitted", {}),
  OnBeforeApprove: (form: Form, value) => runCheck(form, "Before Approve", value),
  OnAfterApproved: (form: Form, value) => runAfterwards(form, "After Approved", value),
  OnFinished: (form: Form, value) => runAfterwards(form, "On Finished", value),
};
