/** For tests: opens a company's form as the page does. */
import { CConfig } from "#records";
import mainPack from "../../../lpk/en/main/shell.json";
import { answerInProcess } from "../../../server/in-process.ts";
import { openForm } from "../../../server/open-form.ts";
import { setMainPack } from "../../../src/app/lpk.ts";
import { models, setModels } from "../../../src/app/models.ts";
import { CLangPack } from "../../../src/core/lang-pack.ts";
import { CModelMgr } from "../../../src/model/model-mgr.ts";
import type { Field, FieldEvent, Rows, Setting } from "../../../src/workflow/forms/field.ts";
import type { FormField } from "../../../src/workflow/forms/form-field.ts";
import { withWorkflowModels } from "../../../src/workflow/model/workflow-models.ts";
import { CWftCustom, customWorkflow } from "../custom-form.ts";
import pack from "../lpk/en/main.json";
import { eventOptions } from "../practice-scheme.ts";

/**
 * Await this before opening a form. It sets the texts, the answering server and the models for the
 * whole process.
 */
export async function startPage(): Promise<void> {
  // The module's own texts are spread last, so they win over main texts with the same key.
  setMainPack(new CLangPack({ ...mainPack, ...pack }));
  answerInProcess([]);
  setModels(withWorkflowModels(new CModelMgr()));
  // This must come last, because `models()` returns what `setModels` has just installed.
  await models().BatchRetriveList();
}

/**
 * Opens the form's exported tree and returns it with finders for its fields, lists and cells.
 * Without options it is an editable, existing request at level 0.
 */
export async function open(form: CConfig, o: Partial<Setting> = {}) {
  const { options = eventOptions, editable = true, level = 0, isNew = false } = o;
  const tree = form.Export();
  // Only a form that can be edited is completed for its level first; a read-only one opens as
  // stored.
  if (editable) customWorkflow.complete!(tree, options, level);
  const live = await openForm(customWorkflow, new CWftCustom(), tree, { isBlank: isNew, editable, level, options });
  const field = (name: string) => live.find(name) as Field;
  const lines = (set: string) => live.find(`Fields\\${set}_Lines`) as Rows;
  // Counts rows from 0 and throws if the row doesn't exist. Cell names lose their first five
  // characters.
  const cells = (set: string, line: number) =>
    Object.fromEntries(Object.entries(lines(set).items[line]!).map(([key, cell]) => [key.slice(5), cell as Field]));
  return { live, field, lines, cells };
}

/**
 * Starts from a new, empty tree at each call, so tests share no values.
 */
export const begin = (options = eventOptions) => open(new CConfig(), { options, isNew: true });

/** The cursor comes or goes, or a key is pressed. */
export const happen = (field: Field, event: Exclude<FieldEvent, "input">): void =>
  (field as unknown as FormField<unknown>).happen(event);
