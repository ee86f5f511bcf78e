/** Registers request types: their forms, events and the links to other requests. */
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import type { CWorkFlowPanel } from "../panel/workflow-panel.ts";
import type { RequestType, Sections } from "./field.ts";
import { describeFields } from "./field-descriptions.ts";
import type { RequestFormPanel } from "./form-panel.ts";
import { LiveForm } from "./live-form.ts";
import type { AnyFormModel } from "./read-form.ts";
import { linkRequests } from "./request-picker.ts";

export interface FormBuilderOptions {
  nWft?: number;
  /** 0 for the request form, 1 for the forms of approval steps. */
  nGenerateStatus: number;
  bEditable: boolean;
  cfgCust: CConfig;
}

/** The last form of each model. The forms of a request share one model, so they must be built one after another. */
const latestFormByModel = new WeakMap<AnyFormModel, LiveForm>();

/** The contexts of the request form, or of the given approval steps. Each step also gets the forms before it. */
function makeFormContexts(
  request: CWorkFlow,
  form: CConfig | ApprovalStepRow[],
  args: FormBuilderOptions,
  owner: RequestFormPanel,
) {
  const isNew = args.nGenerateStatus === 0 && request.stId === "";
  const commonContext = { isNew, editable: args.bEditable, options: args.cfgCust, request, models: models() };
  if (!Array.isArray(form)) return [{ ...commonContext, level: 0, trees: [form], step: undefined }];
  const previousTrees = [request.getRequestForm(), ...owner.forms.map(({ tree }) => tree)];
  return form.map((step, index) => ({
    ...commonContext,
    // only the pending step can be edited
    level: args.bEditable ? request.iApr.nNextStep + 1 : previousTrees.length + index,
    trees: [...previousTrees, ...form.slice(0, index + 1).map((one) => one[6])],
    step: args.bEditable ? undefined : step,
  }));
}

/** Returns the function that builds a type's forms, from the request's tree or from the rows of approval steps. */
export function makeFormBuilder(type: RequestType) {
  return function (
    this: Pick<CWorkFlowPanel, "iCurWf">,
    form: CConfig | ApprovalStepRow[],
    args: FormBuilderOptions,
    owner: RequestFormPanel,
  ): void {
    const ownerModel = owner.getFormModel();
    // third-party modules may use the default form with a model and a reader of their own
    const sharedFormModel = (ownerModel instanceof type.model ? ownerModel : new type.model()) as AnyFormModel;
    if (!ownerModel) owner.setFormModel(sharedFormModel);
    for (const { step, ...context } of makeFormContexts(this.iCurWf, form, args, owner)) {
      const { isNew, editable, level, request } = context;
      const newForm = new LiveForm(type, sharedFormModel, context, step);
      owner.forms.push(newForm);
      if (editable && !owner.getFilledForm().isReadable) owner.setFormReader(() => newForm.toTree());
      const isBlank = isNew || (level > 0 && editable && !request.HasApproveDraft());
      void newForm.buildFields(isBlank, latestFormByModel.get(sharedFormModel)).then(() => {
        if (editable) owner.fieldDescriptions = describeFields(newForm);
      });
      latestFormByModel.set(sharedFormModel, newForm);
    }
  };
}

const latestFormOf = (panel: RequestFormPanel): LiveForm | undefined => panel.forms.at(-1);

export function defineRequestType<S extends Sections>(requestType: RequestType<S>): RequestType<S> {
  return requestType;
}

const hookNames = ["BeforeSubmit", "OnAfterSubmit", "OnBeforeApprove", "OnAfterApproved", "OnFinished"] as const;

/** Hook that links the chosen requests to this one when it is saved or submitted. The action stops if the server refuses. */
async function linkPrecursors(this: CWorkFlowPanel, continueAction: () => void): Promise<boolean> {
  const areLinked = await linkRequests(latestFormOf(this.pnlRequestInfoForm)?.requestPickers ?? [], this.iCurWf.stId);
  if (areLinked) continueAction();
  return areLinked;
}

export function registerRequestType(type: RequestType): void {
  const {
    id,
    title,
    category: stCategory = "",
    revocable: bCanRevoke = false,
    events = {},
    addOptionFields,
    prepareSuccessor,
  } = type;
  moduleHooks.addRequestType({ stName: lpk(title), nId: id, bCanRevoke, stCategory });
  moduleHooks.addFormBuilder(id, makeFormBuilder(type));
  moduleHooks.addActionHook(id, "OnSave", linkPrecursors);
  moduleHooks.addActionHook(id, "OnSubmit", linkPrecursors);
  for (const name of hookNames) {
    const runHook = events[name] as ((form: LiveForm, value: unknown) => unknown) | undefined;
    if (runHook) moduleHooks.addActionHook(id, name, (value: unknown, form?: LiveForm) => runHook(form!, value));
  }
  if (addOptionFields) {
    moduleHooks.addApplicantFormHook(id, ({ cfgForm, cfgCust }) => addOptionFields(cfgForm, cfgCust, 0));
    moduleHooks.addApproveFormHook(id, ({ cfgForm, cfgScheme, nUseNextStep }) =>
      addOptionFields(cfgForm, cfgScheme.getSubkeyOrEmpty("CUST"), nUseNextStep),
    );
  }
  if (prepareSuccessor === false) return;
  moduleHooks.addFollowUpRequestHook(id, function (from) {
    const latestForm = latestFormOf(this.pnlRequestInfoForm);
    if (!latestForm) return;
    if (prepareSuccessor) prepareSuccessor(latestForm, from);
    else latestForm.precursorPicker?.preset(from.nModelWfeId);
  });
}
