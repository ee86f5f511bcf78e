/** The searchable lists of people, departments and places behind a form's fields. */
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { ctlWidgetCreator } from "../widget-creator.ts";
import type { FormField } from "./form-field.ts";

type Config = NonNullable<Parameters<typeof ctlWidgetCreator.GetUserEditor>[0]>;

const editors: Record<string, (config: Config) => MultiContentSelectField> = {
  user: (config) => ctlWidgetCreator.GetUserEditor(config),
  department: ctlWidgetCreator.GetDptEditor,
  site: ctlWidgetCreator.GetSiteEditor,
  place: ctlWidgetCreator.GetGeoEditor,
  costCenter: ctlWidgetCreator.GetCostCenterEditor,
  jobPosition: ctlWidgetCreator.GetJobPositionEditor,
};

/** The page in which the field's value is picked; null for other kinds. */
export function companyPicker(field: FormField<unknown>): MultiContentSelectField | null {
  const { label, required, none, value } = field;
  const own: Config = {
    bUseSimpleFields: true,
    displayField: "text",
    fnGetCmbData: () => field.choices.map((one) => [one.value as string | number, one.text, one.phrase ?? ""]),
  };
  const config = { label, required, bAddNone: none !== undefined, ...(field.hasOwnChoices ? own : {}) };
  const editor = editors[field.control]?.(config);
  if (!editor) return null;
  if (value) editor.SetValue({ value: value as string | number });
  editor.config.fnEveryListTapCb = () => {
    const picked = editor.GetValue();
    field.input(String(picked) === String(none) ? none : picked, editor.state.text);
  };
  return editor;
}
