/** Fills in the forms of a request, and restores them as after a reload of the page. */
import { asFormField, type FormField } from "../../src/workflow/forms/form-field.ts";
import { isRows } from "../../src/workflow/forms/getters.ts";
import type { LiveForm } from "../../src/workflow/forms/live-form.ts";
import { cellsOfRow } from "../../src/workflow/forms/rows.ts";
import { requestStoreOf } from "../requests.ts";
import { lines, type PracticeClient, prepareForms } from "./try-forms.ts";

const valueByControl: Record<string, unknown> = {
  user: 5,
  department: "12",
  day: "2024-03-01",
  time: 570,
  check: true,
};
for (const controlName of ["site", "place", "costCenter", "jobPosition"]) valueByControl[controlName] = 2;

async function fillInField(form: LiveForm, field: FormField<unknown>): Promise<void> {
  const { control, choices, readOnly, isVisible } = field;
  if (readOnly || !isVisible || control === "request") return;
  if (choices[0]) field.input(choices.at(-1)!.value);
  else if (control in valueByControl) field.input(valueByControl[control]);
  else field.typeText(control === "number" ? "7" : "typed");
  // wait, because the value may fill in other fields
  await form.isReadyToSave();
}

const fieldsOf = (form: LiveForm): FormField<unknown>[] =>
  form.fieldGroups.flatMap(({ fields }) =>
    fields.flatMap((one) => (isRows(one) ? one.rows.flatMap(cellsOfRow) : asFormField(one))),
  );
const formContentOf = (form: LiveForm) => ({
  shown: fieldsOf(form).map(({ name, typedText, isVisible, readOnly, isMissing }) =>
    [name, typedText, isVisible, readOnly, isMissing].join(),
  ),
  sent: lines(form.toTree()),
});

/**
 * Opens the form of a new request, and then that of each approval step, and fills in its first fields. Returns the
 * content of each form before and after a reload of the page.
 */
export async function fillInAndReloadForms(practice: PracticeClient, type: object, filledFieldCount: number) {
  const { company } = practice.server;
  const requestType = type as { id: number; model: new () => object };
  const { steps } = requestStoreOf(company).schemes.find((one) => one.type === requestType.id)!;
  const originalPeople = [...company.people.values()].map((person) => [person, { ...person }] as const);
  const contentsBeforeReload: ReturnType<typeof formContentOf>[] = [];
  const contentsAfterReload: typeof contentsBeforeReload = [];
  let savedFormText = "";
  for (const approvalLevel of [0, ...steps.flatMap(({ fields }, index) => (fields ? [index + 1] : []))]) {
    const openForm = async (input?: LiveForm["input"]) => {
      const { open, exportColumns } = prepareForms(practice, requestType, requestType.model);
      if (approvalLevel > 0) await open(savedFormText, { editable: false });
      return open(exportColumns(approvalLevel > 0 ? approvalLevel - 1 : undefined), {
        isBlank: true,
        level: approvalLevel,
        input,
      });
    };
    const form = await openForm();
    for (let index = 0; index < Math.min(filledFieldCount, fieldsOf(form).length); index += 1)
      await fillInField(form, fieldsOf(form)[index]!);
    contentsBeforeReload.push(formContentOf(form));
    if (approvalLevel === 0) savedFormText = form.toTree().toIni();
    // change the people's data: the restored form must keep its values
    for (const [person] of originalPeople) Object.assign(person, { departmentId: "13", siteId: 3 });
    contentsAfterReload.push(formContentOf(await openForm(JSON.parse(JSON.stringify(form.input)))));
    for (const [person, own] of originalPeople) Object.assign(person, own);
  }
  return { before: contentsBeforeReload, after: contentsAfterReload };
}
