/** Opens a company-defined form, for tests. */
import { CConfig } from "#records";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import type { Field, FieldEvent, FormContext, Rows } from "../../../src/workflow/forms/field.ts";
import { asFormField } from "../../../src/workflow/forms/form-field.ts";
import { CWftCustom, customWorkflow } from "../custom-form.ts";
import { eventSchemeOptions } from "../practice/scheme.ts";

export const startCompanyFormsClient = () => startPracticeClient({ module: "company-forms" });

/**
 * Opens the form as editable and not new unless the context says otherwise.
 */
export async function openCustomForm(form: CConfig, context: Partial<FormContext> = {}) {
  const { options = eventSchemeOptions, editable = true, level = 0, isNew = false } = context;
  // A copy, so that adding the option fields leaves the caller's tree as it was, and tests can
  // compare or reopen it.
  const formTree = form.copySubtree();
  // Must come before openForm, which receives the completed tree.
  if (editable) customWorkflow.addOptionFields!(formTree, options, level);
  const openedForm = await openForm(customWorkflow, new CWftCustom(), formTree, {
    isBlank: isNew,
    editable,
    level,
    options,
  });
  const findField = (name: string) => openedForm.findField(name) as Field;
  const findRows = (sectionName: string) => openedForm.findField(`Fields\\${sectionName}_Lines`) as Rows;
  // The row must exist. Keys lose their first five characters, so "Vars\A" becomes "A". The cells
  // are looked up at the time of the call, so call it again after rows were replaced.
  const findCells = (sectionName: string, rowIndex: number) =>
    Object.fromEntries(
      Object.entries(findRows(sectionName).rows[rowIndex]!).map(([key, cell]) => [key.slice(5), cell as Field]),
    );
  return { openedForm, findField, findRows, findCells };
}

/**
 * Starts from an empty tree, so whatever the form contains comes from the options.
 */
export const openBlankForm = (options = eventSchemeOptions) => openCustomForm(new CConfig(), { options, isNew: true });

/** Simulates a focus, blur or key event. */
export const emitEvent = (field: Field, event: Exclude<FieldEvent, "input">): void => asFormField(field).emit(event);
