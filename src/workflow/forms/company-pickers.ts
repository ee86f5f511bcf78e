/** The searchable lists of people, departments and places behind a form's fields. */

import { models } from "../../app/models.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { ctlWidgetCreator as creator, type EditorConfig, searchablePicker } from "../widget-creator.ts";
import type { FormField } from "./form-field.ts";

const costCenters = () => models().GetCostCenterMgr().GetCostCenterInfoForWfeCombo();

const editors: Record<string, (config: EditorConfig) => MultiContentSelectField> = {
  user: (config) => creator.GetUserEditor(config).GetOwner(),
  department: (config) => creator.GetDptEditor(config).GetOwner(),
  site: (config) => creator.GetSiteEditor(config).GetOwner(),
  place: (config) => creator.GetGeoEditor(config).GetOwner(),
  costCenter: (config) => searchablePicker(config, costCenters, { bUseSimpleFields: true }),
  jobPosition: (config) => creator.GetJobPositionEditor(config).GetOwner(),
};

/** The page in which the field's value is picked; null for other kinds. */
export function companyPicker(field: FormField<unknown>): MultiContentSelectField | null {
  const { label, required, none, value } = field;
  const own: EditorConfig = {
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
  // "OK" without a choice leaves the answer as it is: to take it back, the field has a button of its own
  editor.config.bHideOkBtn = required;
  return editor;
}
