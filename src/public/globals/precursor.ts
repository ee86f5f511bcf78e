/** Hooks by which third-party request types link a request to an earlier one, its precursor. */
import type { CConfig } from "../../core/config.ts";
import { linkRequests, type RequestPicker } from "../../workflow/forms/request-picker.ts";
import type { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";

interface PrecursorField {
  stPrecursorId?: string;
}

const pickerOf = (panel: CWorkFlowPanel, name: string): RequestPicker | undefined => {
  const field = panel.findField(name);
  return field?.control === "request" ? (field as unknown as RequestPicker) : undefined;
};

/** For "OnSave" and "OnSubmit". */
export function GetSaveOrSubmitCb({ stPrecursorId }: PrecursorField) {
  // links the chosen precursor before the request is saved
  if (!stPrecursorId) return undefined;
  return async function (this: CWorkFlowPanel, next: () => void): Promise<boolean> {
    const picker = pickerOf(this, stPrecursorId);
    const mayContinue = !picker || (await linkRequests([picker], this.mdlWorkFlow.GetCurWf().stId));
    if (mayContinue) next.call(this);
    return mayContinue;
  };
}

type PresetArguments = [panel: CWorkFlowPanel, name: string, id: string];

/** Chooses a precursor. Third-party forms pass the panel as the first argument, or call the function on the panel. */
export function SetWfePrecursorFromModel(this: unknown, ...args: PresetArguments | [name: string, id: string]): void {
  const [panel, name, id] = (args.length < 3 ? [this, ...args] : args) as PresetArguments;
  pickerOf(panel, name)?.preset(id);
}

/** For "Renew from this": links the new request to the renewed one, or to `stPrecursor`. */
export function GetCreateFromModelCb({ stPrecursorId, stPrecursor }: PrecursorField & { stPrecursor?: string }) {
  if (!stPrecursorId) return undefined;
  return function (this: CWorkFlowPanel, { nModelWfeId }: { nModelWfeId: string; cfgModelForm: CConfig }): void {
    SetWfePrecursorFromModel(this, stPrecursorId, stPrecursor || nModelWfeId);
  };
}

export const MakeSurePrecursorOneRecord = (): boolean => false; // not needed: the pickers find every precursor
