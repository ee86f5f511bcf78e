/** Opens one form of a request without a page. */
import { models } from "../../src/app/models.ts";
import { CConfig } from "../../src/core/config.ts";
import type { FormContext } from "../../src/workflow/forms/field.ts";
import { type FormInput, inputToRestoreByRequest } from "../../src/workflow/forms/form-input.ts";
import { LiveForm } from "../../src/workflow/forms/live-form.ts";
import { CWorkFlow } from "../../src/workflow/model/workflow.ts";

/** `isBlank`: nothing is saved in the form yet. `input`: unsaved input of an earlier page. */
export async function openForm(
  type: object,
  model: object,
  tree: CConfig,
  { isBlank = false, input, ...given }: Partial<FormContext> & { isBlank?: boolean; input?: FormInput | null } = {},
): Promise<LiveForm> {
  const contextValues = { editable: true, level: 0, options: new CConfig(), request: CWorkFlow.createFor(1), ...given };
  const isNewRequest = isBlank && contextValues.level === 0;
  const context = { isNew: isNewRequest, models: models(), trees: [tree], ...contextValues };
  const form = new LiveForm(type as never, model as never, context);
  if (input) inputToRestoreByRequest.set(contextValues.request, input);
  await form.buildFields(isBlank);
  return form;
}
