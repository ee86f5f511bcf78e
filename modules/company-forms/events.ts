/** Scripts of a company's scheme that run before and after a request is submitted or decided. */
import { joinList, lpk, lpkTip, rethrowLater, ShowError, showException } from "#client";
import { type Field, type Form, loadScriptRunner, type ScriptResult, type WorkflowEvents } from "#forms";
import { CConfig, text } from "#records";
import { rowsOf } from "./cell-values.ts";
import { readSectionDefinitions } from "./definitions.ts";
import { emptyScriptInputs } from "./interpreter.ts";

interface BeforeSendEvent {
  cfgFormData: CConfig;
}

const readEventScript = ({ options }: Form, name: string): string => text.readAt(options, "Fend Processor", name);

async function runEventScript<E extends object>(
  form: Form,
  name: string,
  event: E,
): Promise<Pick<ScriptResult<{ event: E }>, "value" | "inputs" | "readNames">> {
  const script = readEventScript(form, name);
  if (script === "") return { value: "", inputs: {}, readNames: [] };
  const interpreter = await loadScriptRunner();
  return interpreter.run(script, { ...emptyScriptInputs, event }, { args: ["event"], returnInputs: ["event"] });
}

/** Tells the user that a script has stopped the request. Lists the fields that the script has read, and marks one of them. */
function showFieldsRejectedByScript(form: Form, readNames: readonly string[]): void {
  const namedFields = readSectionDefinitions(form).flatMap((section) =>
    rowsOf(form, section).flatMap(Object.entries<Field>),
  );
  const fieldsReadByScript = namedFields.filter(([name]) => readNames.includes(name));
  const labels = new Set(fieldsReadByScript.map(([name]) => name));
  ShowError(lpk("gen_cwf.msg.refused"), `${lpkTip("gen_cwf.msg.refused")}<br/>${joinList(labels)}`);
  const visibleFields = fieldsReadByScript.flatMap(([, field]) => (field.hidden ? [] : field));
  const fieldToMark = visibleFields.findLast(({ readOnly }) => !readOnly) ?? visibleFields.at(-1);
  if (fieldToMark) form.markInvalid(fieldToMark);
}

/** Runs a script before a request is sent. It may change the sent data. Only `false` or an exception stops the request. */
async function runScriptBeforeSending(form: Form, name: string, event: BeforeSendEvent): Promise<boolean> {
  try {
    const { value, inputs, readNames } = await runEventScript(form, name, event);
    const changedFormData = inputs.event?.cfgFormData;
    if (changedFormData instanceof CConfig) event.cfgFormData = changedFormData;
    if (value !== false) return true;
    showFieldsRejectedByScript(form, readNames);
  } catch (error) {
    // shown even if the user's settings hide uncaught errors, because the request wasn't sent
    showException("err.uncaught_exception", error);
  }
  return false;
}

/** Runs a script after a request was sent. Exceptions are only reported, because they can't stop the request any more. */
async function runScriptAfterSending(form: Form, name: string, event: object): Promise<void> {
  try {
    await runEventScript(form, name, event);
  } catch (error) {
    rethrowLater(error);
  }
}

export const eventHandlers: WorkflowEvents<never> = {
  BeforeSubmit: (form: Form, value) => runScriptBeforeSending(form, "Before Submit", value),
  OnAfterSubmit: (form: Form) => runScriptAfterSending(form, "After Submitted", {}),
  OnBeforeApprove: (form: Form, value) => runScriptBeforeSending(form, "Before Approve", value),
  OnAfterApproved: (form: Form, value) => runScriptAfterSending(form, "After Approved", value),
  OnFinished: (form: Form, value) => runScriptAfterSending(form, "On Finished", value),
};
