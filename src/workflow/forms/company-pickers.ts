/** Pages with a searchable list in which the user picks a person, department, place or another record of the company. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { jobPositionMgr } from "../../model/job-positions.ts";
import {
  type ChoiceRow,
  type MultiContentSelectConfig,
  MultiContentSelectField,
} from "../../ui/multi-content-select.ts";
import type { FormField } from "./form-field.ts";

export interface PickerConfig extends MultiContentSelectConfig {
  fnGetCmbData?(): readonly ChoiceRow[];
  bAddNone?: boolean;
}

export const makeNoneRowIfWanted = ({ bAddNone }: { bAddNone?: boolean }): ChoiceRow[] =>
  bAddNone ? [["0", lpk("<None>"), ""]] : [];

const makePickerFactory =
  (rows: () => readonly ChoiceRow[], defaultConfig: MultiContentSelectConfig) =>
  (config: PickerConfig = {}): MultiContentSelectField => {
    const pickerRows = [...makeNoneRowIfWanted(config), ...(config.fnGetCmbData ?? rows)()];
    return new MultiContentSelectField({ ...defaultConfig, ...config, ggmixInitData: pickerRows });
  };

/** Options for records that have only a name. Departments and places also have a path. */
const nameOnlyPickerConfig = { bUseSimpleFields: true, bShowSearchList: false };
const pathPickerConfig = { displayField: "path" };

export const companyPickerFactories = {
  user: makePickerFactory(() => models().GetUserMgr().listUserChoices(), {
    ...nameOnlyPickerConfig,
    isPeople: true,
    fnTransDsiplayValue: (id) => models().GetUserMgr().GetUserNameById(Number(id)),
  }),
  department: makePickerFactory(() => models().GetUserMgr().listDepartmentChoices(), pathPickerConfig),
  site: makePickerFactory(() => models().getSiteAndPlaceMgr().listSiteChoices(), pathPickerConfig),
  place: makePickerFactory(() => models().getSiteAndPlaceMgr().listPlaceChoices(), pathPickerConfig),
  costCenter: makePickerFactory(() => models().GetCostCenterMgr().listCostCenterChoices(), {
    bUseSimpleFields: true,
  }),
  jobPosition: makePickerFactory(() => jobPositionMgr()?.choices() ?? [], nameOnlyPickerConfig),
  scheme: makePickerFactory(() => [], {
    ...nameOnlyPickerConfig,
    fnTransDsiplayValue: (id) => models().GetWFSMgr().GetNameById(Number(id)),
  }),
};

/** Creates the page in which users pick the field's value. Returns null for fields with other controls, such as text. */
export function createRecordPicker(
  field: FormField<unknown>,
  choose: (value: unknown, text: string) => void,
): MultiContentSelectField | null {
  const { label, required, noneValue, value } = field;
  const choicesConfig: PickerConfig = {
    bUseSimpleFields: true,
    displayField: "text",
    fnGetCmbData: () => field.choices.map((one) => [one.value as string | number, one.text, one.phrase ?? ""]),
  };
  const pickerConfig = {
    label,
    required,
    bAddNone: noneValue !== undefined,
    ...(field.hasOwnChoices ? choicesConfig : {}),
  };
  const picker = companyPickerFactories[field.control as keyof typeof companyPickerFactories]?.(pickerConfig);
  if (!picker) return null;
  if (value) picker.SetValue({ value: value as string | number });
  picker.config.fnEveryListTapCb = () => {
    const pickedValue = picker.GetValue();
    choose(String(pickedValue) === String(noneValue) ? noneValue : pickedValue, picker.state.text);
  };
  // for optional fields the page has an "OK" button, which keeps the value. The button to clear it is in the form
  picker.config.bHideOkBtn = required;
  return picker;
}
