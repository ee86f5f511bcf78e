/** A part of the request view that shows the forms of the request's type. */
import { shallowReactive } from "vue";
import { addAliases } from "../../core/aliases.ts";
import { CConfig } from "../../core/config.ts";
import type { CBaseWft } from "./base-wft.ts";
import type { LiveForm } from "./live-form.ts";

export interface FormFieldEntry {
  stName: string;
  nType: number;
  stRealName: string;
  stSubKey: string;
}

/** The form that an action sends. It stays valid if the user leaves the view meanwhile. */
export interface FilledForm {
  /** Undefined if a third-party module has built its own form. */
  form: LiveForm | undefined;
  /** False if no function to read the form was registered; then nothing can be saved. */
  isReadable: boolean;
  read(): CConfig;
}

export class RequestFormPanel {
  fieldDescriptions: FormFieldEntry[] = []; // of the edited form
  readonly forms: LiveForm[] = shallowReactive([]);
  /** Elements with which third-party code shows its forms. */
  readonly ownElements: HTMLElement[] = shallowReactive([]);
  private readonly sharedFormModel: { model: CBaseWft | null };
  private readFormValue: (() => CConfig | undefined) | null = null;

  /** The two panels of a request, for its form and the approval steps, share one model. */
  constructor(other?: RequestFormPanel) {
    this.sharedFormModel = other?.sharedFormModel ?? { model: null };
  }

  setFormModel = (model: CBaseWft | null): void => {
    this.sharedFormModel.model = model;
  };
  getFormModel = (): CBaseWft | null => this.sharedFormModel.model;
  setFormReader = (readForm: () => CConfig | undefined): void => {
    this.readFormValue = readForm;
  };
  readFormInput = (): CConfig => this.readFormValue?.() ?? new CConfig();

  clearForms(): void {
    for (const form of this.forms) form.close();
    this.forms.length = 0;
    this.ownElements.length = 0;
    this.fieldDescriptions = [];
    this.readFormValue = null;
  }

  get editedForm(): LiveForm | undefined {
    return this.forms.filter((form) => form.editable).at(-1);
  }

  getFilledForm(): FilledForm {
    const { readFormValue } = this;
    return {
      form: this.editedForm,
      isReadable: readFormValue !== null,
      read: () => readFormValue?.() ?? new CConfig(),
    };
  }
}

addAliases(RequestFormPanel, {
  gFieldNames: "fieldDescriptions",
  SetWftModelEntity: "setFormModel",
  GetWftModelEntity: "getFormModel",
  SetGetFormValueCb: "setFormReader",
  DoGetFormValueCb: "readFormInput",
});
