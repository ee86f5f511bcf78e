/** The searchable lists of people, departments and places: behind a form's fields, and for whoever else picks one. */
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

/** For rows without a path. */
const simple = { bUseSimpleFields: true, bShowSearchList: false };
const byPath = { displayField: "path" };

export const companyPickers = {
  user: picker(() => models().GetUserMgr().GetMobileSelectFieldUserInfo(), {
    ...simple,
    isPeople: true,
    fnTransDsiplayValue: (id) => models().GetUserMgr().GetUserNameById(Number(id)),
  }),
  department: picker(() => models().GetUserMgr().GetMobileSelectFieldDptInfo(), byPath),
  site: picker(() => models().GetSiteGeoMgr().GetMobileSiteInfo(), byPath),
  place: picker(() => models().GetSiteGeoMgr().GetMobileSiteGeoComboInfo(), byPath),
  costCenter: picker(() => models().GetCostCenterMgr().GetCostCenterInfoForWfeCombo(), { bUseSimpleFields: true }),
  jobPosition: picker(() => jobPositions()?.GetMobileJobPositionInfo() ?? [], simple),
  scheme: picker(() => [], {
    ...simple,
    fnTransDsiplayValue: (id) => models().GetWFSMgr().GetNameById(Number(id)),
  }),
};

/** The page in which the field's value is picked; null for other kinds. */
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
  // "OK" without a choice leaves the answer as it is: to take it back, the field has a button of its own
  editor.config.bHideOkBtn = required;
  return editor;
}
