/** What only others ask of those who keep requests. */
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { CWorkFlowMgr } from "../../workflow/model/workflow-mgr.ts";

const revocable = new Map<number, () => boolean>();

export function addRequestOperations(): void {
  Object.assign(CWorkflowCtl.prototype, {
    /** For pages on a computer: a phone opens requests in its panel. */
    EditWorkFlow() {},
    RegistWftEntityIsCanRevoke: (type: number, test: () => boolean): unknown => revocable.set(type, test),
    GetCurWftEntityIsCanRevoke: () => revocable.get(models().GetWorkFlowMgr().GetCurWf().nSchemeType)?.() ?? true,
  });
  Object.assign(CWorkFlowMgr.prototype, {
    SaveFormDraftByCopyData(this: CWorkFlowMgr, from: { cfgModelForm: CConfig; stWfeId: string }, ...rest: []) {
      return this.SaveFormDraft({ nWfID: from.stWfeId, cfgFormData: from.cfgModelForm }, ...rest);
    },
  });
}
