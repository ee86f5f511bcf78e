/** Lets third-party forms show and save the fields that a company's scheme adds to them. */
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import type { RequestType, Sections } from "../../workflow/forms/field.ts";
import { defineFormModel } from "../../workflow/forms/form-model.ts";
import type { FormFieldEntry, RequestFormPanel } from "../../workflow/forms/form-panel.ts";
import { LiveForm } from "../../workflow/forms/live-form.ts";
import type { FormBuilderOptions } from "../../workflow/forms/register-workflow.ts";

interface AdditionalFieldEntry {
  stName: string;
  stRealName: string;
  nAdditionalFieldsType: number;
}

interface RenderOptions {
  iGenerateArgs: FormBuilderOptions;
  gFieldNames: FormFieldEntry[];
  pnlOutBaseParent: RequestFormPanel;
  giAdditionalFieldsNames: AdditionalFieldEntry[];
  /** The module's form model. */
  iWftModelEntity: { ResetAdditionalField(values: object[]): void; ExportAdditionalField(form: CConfig): void };
}

/** Has no sections: each form also shows the fields that the scheme adds. */
const EmptyFormModel = defineFormModel<Sections>({});
const emptyForm: RequestType = { id: 0, title: "", model: EmptyFormModel };

/** The forms with additional fields that can be edited, by the list of names that both functions get. */
const formsByNames = new WeakMap<AdditionalFieldEntry[], LiveForm>();

/** Adds the fields to the panel, and their names to both lists. `section` defines them, or has their stored values. */
export function WftRenderAdditional(name: string, section: CConfig, _parent: unknown, options: RenderOptions): void {
  const { iGenerateArgs: args, pnlOutBaseParent: panel, giAdditionalFieldsNames: names, iWftModelEntity } = options;
  const request = models().GetWorkFlowMgr().GetCurWf();
  const isNew = args.nGenerateStatus === 0 && request.stId === "";
  const isPendingStep = args.nGenerateStatus === 1 && args.bEditable;
  const tree = new CConfig();
  tree.Replace(name, section);
  const formModel = Object.assign(new EmptyFormModel(), {
    replaceAdditionalValues: (values: object[]) => iWftModelEntity.ResetAdditionalField(values),
    ExportAdditionalField: (form: CConfig) => iWftModelEntity.ExportAdditionalField(form),
  });
  const form = new LiveForm(emptyForm, formModel, {
    isNew,
    editable: args.bEditable,
    options: args.cfgCust,
    request,
    models: models(),
    level: isPendingStep ? request.iApr.nNextStep + 1 : args.nGenerateStatus,
    trees: [tree],
  });
  panel.forms.push(form);
  void form.buildFields(isNew || (isPendingStep && !request.HasApproveDraft())).then(() => {
    if (!args.bEditable) return;
    formsByNames.set(names, form);
    for (const { name: stName, type: nType } of form.additionalFields?.definitions ?? []) {
      const stRealName = `${name}_${stName}`;
      options.gFieldNames.push({ stName, nType, stRealName, stSubKey: name });
      names.push({ stName, stRealName, nAdditionalFieldsType: nType });
    }
  });
}

/** Writes the values of the fields into the tree if the section has been edited. */
export function WftExportAdditionalFieldsValues(
  tree: CConfig,
  editedSections: Record<string, unknown>,
  names: AdditionalFieldEntry[],
): void {
  if (editedSections["Additional Fields"]) formsByNames.get(names)?.additionalFields?.write(tree);
}
