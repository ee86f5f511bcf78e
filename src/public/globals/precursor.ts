/** Hooks by which third-party request types link a request to an earlier one, its precursor. */
import type { CConfig } from "../../core/config.ts";
import { linkRequests, type RequestPicker } from "../../workflow/forms/request-picker.ts";
import type { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";

interface PrecursorOptions {
  stPrecursorId?: string; // name of the form's field in which users choose the precursor
}

const pickerOf = (panel: CWorkFlowPanel, name: string): RequestPicker | undefined => {
  const field = panel.findField(name);
  return field?.control === "request" ? (field as unknown as RequestPicker) : undefined;
};

/** For "OnSave" and "OnSubmit". */
export function GetSaveOrSubmitCb({ stPrecursorId }: PrecursorOptions) {
  if (!stPrecursorId) return undefined;
  return async function (this: CWorkFlowPanel, next: () => void): Promise<boolean> {
    const picker = pickerOf(this, stPrecursorId);
    const mayContinue = !picker || (await linkRequests([picker], this.requestMgr.GetCurWf().stId));
    if (mayContinue) next.call(this);
    return mayContinue;
  };
}

type PrecursorArguments = [panel: CWorkFlowPanel, name: string, id: string];

/** Chooses a precursor. Third-party forms pass the panel as the first argument, or call the function on the panel. */
export function SetWfePrecursorFromModel(
  this: unknown,
  ...args: PrecursorArguments | [name: string, id: string]
): void {
  const [panel, name, id] = (args.length < 3 ? [this, ...args] : args) as PrecursorArguments;
  pickerOf(panel, name)?.preset(id);
}

/** For "Renew from this": links the new request to the renewed one, or to `stPrecursor`. */
export function GetCreateFromModelCb({ stPrecursorId, stPrecursor }: PrecursorOptions & { stPrecursor?: string }) {
  if (!stPrecursorId) return undefined;
  return function (this: CWorkFlowPanel, { nModelWfeId }: { nModelWfeId: string; cfgModelForm: CConfig }): void {
    SetWfePrecursorFromModel(this, stPrecursorId, stPrecursor || nModelWfeId);
  };
}

/** Third-party code calls this before it searches a precursor. That isn't needed: the pickers find each one. */
export const MakeSurePrecursorOneRecord = (): boolean => false;
