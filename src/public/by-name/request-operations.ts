/** What only others ask of those who keep requests. */
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { CWorkFlowMgr } from "../../workflow/model/workflow-mgr.ts";
import { addOperations } from "./add-operations.ts";

const revocable = new Map<number, () => boolean>();

export function addRequestOperations(): void {
  addOperations(CWorkflowCtl.prototype, {
    /** For pages on a computer: a phone opens requests in its panel. */
    EditWorkFlow() {},
    RegistWftEntityIsCanRevoke: (_ctl, type: number, test: () => boolean): unknown => revocable.set(type, test),
    GetCurWftEntityIsCanRevoke: () => revocable.get(models().GetWorkFlowMgr().GetCurWf().nSchemeType)?.() ?? true,
  });
  addOperations(CWorkFlowMgr.prototype, {
    SaveFormDraftByCopyData: (mdl: CWorkFlowMgr, from: { cfgModelForm: CConfig; stWfeId: string }, ...rest: []) =>
      mdl.SaveFormDraft({ nWfID: from.stWfeId, cfgFormData: from.cfgModelForm }, ...rest),
  });
}
