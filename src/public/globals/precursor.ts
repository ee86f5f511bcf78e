/** Citing an earlier request, for forms of others: the hooks that their types register. */
import type { CConfig } from "../../core/config.ts";
import { linkRequests, type RequestPicker } from "../../workflow/forms/request-picker.ts";
import type { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";

interface FieldName {
  stPrecursorId?: string;
}

const pickerOf = (panel: CWorkFlowPanel, name: string): RequestPicker | undefined => {
  const field = panel.findField(name);
  return field?.control === "request" ? (field as unknown as RequestPicker) : undefined;
};

/** For "OnSave" and "OnSubmit": links what was newly chosen, then lets the action go on. */
export function GetSaveOrSubmitCb({ stPrecursorId }: FieldName) {
  if (!stPrecursorId) return undefined;
  return async function (this: CWorkFlowPanel, goOn: () => void): Promise<boolean> {
    const picker = pickerOf(this, stPrecursorId);
    const isCited = !picker || (await linkRequests([picker], this.mdlWorkFlow.GetCurWf().stId));
    if (isCited) goOn.call(this);
    return isCited;
  };
}

type Preset = [panel: CWorkFlowPanel, name: string, id: string];

/** With the panel in front, or called on the panel: forms of others do both. */
export function SetWfePrecursorFromModel(this: unknown, ...given: Preset | [name: string, id: string]): void {
  const [panel, name, id] = (given.length < 3 ? [this, ...given] : given) as Preset;
  pickerOf(panel, name)?.preset(id);
}

/** For "Renew from this": the new request cites the one from which it was made, or the one that is named here. */
export function GetCreateFromModelCb({ stPrecursorId, stPrecursor }: FieldName & { stPrecursor?: string }) {
  if (!stPrecursorId) return undefined;
  return function (this: CWorkFlowPanel, { nModelWfeId }: { nModelWfeId: string; cfgModelForm: CConfig }): void {
    SetWfePrecursorFromModel(this, stPrecursorId, stPrecursor || nModelWfeId);
  };
}

/** The pickers page through all requests, so there is nothing to make sure of. */
export const MakeSurePrecursorOneRecord = (): boolean => false;
