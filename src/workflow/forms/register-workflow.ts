/** Hangs a type's declaration into the shell, as every business module does it: its forms, and what happens around them. */
import { hooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import type { CWorkFlowPanel } from "../panel/workflow-panel.ts";
import type { Sections, Workflow } from "./field.ts";
import { fieldEntries } from "./field-entries.ts";
import type { WftFormPanel } from "./form-panel.ts";
import { LiveForm } from "./live-form.ts";
import type { AnyModel } from "./read-form.ts";
import { linkRequests } from "./request-picker.ts";

export interface GenerateArgs {
  nWft?: number;
  /** 0 request form, 1 approval forms. */
  nGenerateStatus: number;
  bEditable: boolean;
  cfgCust: CConfig;
}

/** The forms of one request have their fields in common, so these are made in the forms' order. */
const newest = new WeakMap<AnyModel, LiveForm>();

/** The request's form alone, or one for each given approval step: what each of them knows of those before it. */
function settingsOf(request: CWorkFlow, form: CConfig | ApprovalStepRow[], args: GenerateArgs, owner: WftFormPanel) {
  const isNew = args.nGenerateStatus === 0 && request.stId === "";
  const common = { isNew, editable: args.bEditable, options: args.cfgCust, request, models: models() };
  if (!Array.isArray(form)) return [{ ...common, level: 0, trees: [form], step: undefined }];
  const before = [request.GetRequestFormInfo(), ...owner.forms.map(({ tree }) => tree)];
  return form.map((step, index) => ({
    ...common,
    // only the waiting step can be filled in
    level: args.bEditable ? request.iApr.nNextStep + 1 : before.length + index,
    trees: [...before, ...form.slice(0, index + 1).map((one) => one[6])],
    step: args.bEditable ? undefined : step,
  }));
}

/** What the panel calls for a type: with a tree, or with a row for each approval step. */
export function formBuilder(type: Workflow) {
  return function (
    this: Pick<CWorkFlowPanel, "iCurWf">,
    form: CConfig | ApprovalStepRow[],
    args: GenerateArgs,
    owner: WftFormPanel,
  ): void {
    const model = (owner.GetWftModelEntity() ?? new type.model()) as AnyModel;
    owner.SetWftModelEntity(model);
    for (const { step, ...setting } of settingsOf(this.iCurWf, form, args, owner)) {
      const { isNew, editable, level, request } = setting;
      const live = new LiveForm(type, model, setting, step);
      owner.forms.push(live);
      if (editable) owner.SetGetFormValueCb(() => live.export());
      const isBlank = isNew || (level > 0 && editable && !request.HasApproveDraft());
      void live.build(isBlank, newest.get(model)).then(() => {
        if (editable) owner.gFieldNames = fieldEntries(live);
      });
      newest.set(model, live);
    }
  };
}

const lastForm = (panel: WftFormPanel): LiveForm | undefined => panel.forms.at(-1);

export function defineWorkflow<S extends Sections>(type: Workflow<S>): Workflow<S> {
  return type;
}

const eventNames = ["BeforeSubmit", "OnAfterSubmit", "OnBeforeApprove", "OnAfterApproved", "OnFinished"] as const;

/** The type's own say before a request is filed; a link that the server refuses ends it. */
async function linkPrecursors(this: CWorkFlowPanel, goOn: () => void): Promise<boolean> {
  const isCited = await linkRequests(lastForm(this.pnlRequestInfoForm)?.pickers ?? [], this.iCurWf.stId);
  if (isCited) goOn();
  return isCited;
}

export function registerWorkflow(type: Workflow): void {
  const {
    id,
    title,
    category: stCategory = "",
    revocable: bCanRevoke = false,
    events = {},
    complete,
    prepareSuccessor: renew,
  } = type;
  hooks.AddWfsType({ stName: lpk(title), nId: id, bCanRevoke, stCategory });
  hooks.AddWfsTypeRenderFormCallback(id, formBuilder(type));
  hooks.AddWftEventCb(id, "OnSave", linkPrecursors);
  hooks.AddWftEventCb(id, "OnSubmit", linkPrecursors);
  for (const name of eventNames) {
    const run = events[name] as ((form: LiveForm, value: unknown) => unknown) | undefined;
    if (run) hooks.AddWftEventCb(id, name, (value: unknown, form?: LiveForm) => run(form!, value));
  }
  if (complete) {
    hooks.AddEditWfeGetApplicantFormCallBack(id, ({ cfgForm, cfgCust }) => complete(cfgForm, cfgCust, 0));
    hooks.AddEditWfeGetApproveFormCallBack(id, ({ cfgForm, cfgScheme, nUseNextStep }) =>
      complete(cfgForm, cfgScheme.ObtainSubkeyIfExist("CUST"), nUseNextStep),
    );
  }
  if (renew === false) return;
  hooks.AddEditWfeFromModelCallback(id, function (from) {
    const form = lastForm(this.pnlRequestInfoForm);
    if (!form) return;
    if (renew) renew(form, from);
    else form.precursor?.preset(from.nModelWfeId);
  });
}
