/** Opens a company-defined form, for tests. */
import { CConfig } from "#records";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPractice } from "../../../server/for-tests/try-forms.ts";
import type { Field, FieldEvent, FormContext, Rows } from "../../../src/workflow/forms/field.ts";
import type { FormField } from "../../../src/workflow/forms/form-field.ts";
import { CWftCustom, customWorkflow } from "../custom-form.ts";
import { eventOptions } from "../practice/scheme.ts";

export const startPage = () => startPractice({ module: "company-forms" });

export async function open(form: CConfig, o: Partial<FormContext> = {}) {
  const { options = eventOptions, editable = true, level = 0, isNew = false } = o;
  const tree = form.Export();
  if (editable) customWorkflow.addOptionFields!(tree, options, level);
  const live = await openForm(customWorkflow, new CWftCustom(), tree, { isBlank: isNew, editable, level, options });
  const field = (name: string) => live.find(name) as Field;
  const lines = (set: string) => live.find(`Fields\\${set}_Lines`) as Rows;
  const cells = (set: string, line: number) =>
    Object.fromEntries(Object.entries(lines(set).rows[line]!).map(([key, cell]) => [key.slice(5), cell as Field]));
  return { live, field, lines, cells };
}

export const begin = (options = eventOptions) => open(new CConfig(), { options, isNew: true });

/** Simulates a focus, blur or key event. */
export const happen = (field: Field, event: Exclude<FieldEvent, "input">): void =>
  (field as unknown as FormField<unknown>).emit(event);
