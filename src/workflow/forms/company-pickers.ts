/** Pages with a searchable list in which the user picks a person, department, place or another record of the company. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { jobPositions } from "../../model/job-positions.ts";
import { MultiContentSelectField, type PickConfig, type PickRow } from "../../ui/multi-content-select.ts";
import type { FormField } from "./form-field.ts";

export interface PickerConfig extends PickConfig {
  fnGetCmbData?(): readonly PickRow[];
  bAddNone?: boolean;
}

export const noneOf = ({ bAddNone }: { bAddNone?: boolean }): PickRow[] => (bAddNone ? [["0", lpk("<None>"), ""]] : []);

const picker =
  (rows: () => readonly PickRow[], own: PickConfig) =>
  (config: PickerConfig = {}): MultiContentSelectField => {
    const ggmixInitData = [...noneOf(config), ...(config.fnGetCmbData ?? rows)()];
    return new MultiContentSelectField({ ...own, ...config, ggmixInitData });
  };

/** Options for records that have only a name. Departments and places also have a path. */
const withoutPath = { bUseSimpleFields: true, bShowSearchList: false };
const withPath = { displayField: "path" };

export const companyPickers = {
  user: picker(() => models().GetUserMgr().GetMobileSelectFieldUserInfo(), {
    ...withoutPath,
    isPeople: true,
    fnTransDsiplayValue: (id) => models().GetUserMgr().GetUserNameById(Number(id)),
  }),
  department: picker(() => models().GetUserMgr().GetMobileSelectFieldDptInfo(), withPath),
  site: picker(() => models().GetSiteGeoMgr().GetMobileSiteInfo(), withPath),
  place: picker(() => models().GetSiteGeoMgr().GetMobileSiteGeoComboInfo(), withPath),
  costCenter: picker(() => models().GetCostCenterMgr().GetCostCenterInfoForWfeCombo(), { bUseSimpleFields: true }),
  jobPosition: picker(() => jobPositions()?.GetMobileJobPositionInfo() ?? [], withoutPath),
  scheme: picker(() => [], {
    ...withoutPath,
    fnTransDsiplayValue: (id) => models().GetWFSMgr().GetNameById(Number(id)),
  }),
};

/** Creates the page in which users pick the field's value. Returns null for fields with other controls, such as text. */
export function companyPicker(
  field: FormField<unknown>,
  choose: (value: unknown, text: string) => void,
): MultiContentSelectField | null {
  const { label, required, none, value } = field;
  const own: PickerConfig = {
    bUseSimpleFields: true,
    displayField: "text",
    fnGetCmbData: () => field.choices.map((one) => [one.value as string | number, one.text, one.phrase ?? ""]),
  };
  const config = { label, required, bAddNone: none !== undefined, ...(field.hasOwnChoices ? own : {}) };
  const editor = companyPickers[field.control as keyof typeof companyPickers]?.(config);
  if (!editor) return null;
  if (value) editor.SetValue({ value: value as string | number });
  editor.config.fnEveryListTapCb = () => {
    const picked = editor.GetValue();
    choose(String(picked) === String(none) ? none : picked, editor.state.text);
  };
  // for optional fields the page has an "OK" button, which keeps the value. The button to clear it is in the form
  editor.config.bHideOkBtn = required;
  return editor;
}
