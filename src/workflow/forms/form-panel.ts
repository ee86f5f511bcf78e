/** The place in a request's view where a type's forms stand. */
import { shallowReactive } from "vue";
import { CConfig } from "../../core/config.ts";
import type { CBaseWft } from "./base-wft.ts";
import type { LiveForm } from "./live-form.ts";

export interface FormFieldEntry {
  stName: string;
  nType: number;
  stRealName: string;
  stSubKey: string;
}

/** What one action sends: who leaves the view meanwhile does not take it away. */
export interface FilledForm {
  /** None when a module has built its own. */
  form: LiveForm | undefined;
  /** Whoever built the form has said how to read it: without that there is nothing to store. */
  isReadable: boolean;
  read(): CConfig;
}

export class WftFormPanel {
  gFieldNames: FormFieldEntry[] = [];
  readonly forms: LiveForm[] = shallowReactive([]);
  private readonly shared: { model: CBaseWft | null };
  private formValue: (() => CConfig | undefined) | null = null;

  /** Both panels of a request have one model. */
  constructor(other?: WftFormPanel) {
    this.shared = other?.shared ?? { model: null };
  }

  SetWftModelEntity = (model: CBaseWft | null): void => {
    this.shared.model = model;
  };
  GetWftModelEntity = (): CBaseWft | null => this.shared.model;
  SetGetFormValueCb = (formValue: () => CConfig | undefined): void => {
    this.formValue = formValue;
  };
  DoGetFormValueCb = (): CConfig => this.formValue?.() ?? new CConfig();

  clear(): void {
    for (const form of this.forms) form.close();
    this.forms.length = 0;
    this.gFieldNames = [];
    this.formValue = null;
  }

  get edited(): LiveForm | undefined {
    return this.forms.filter((form) => form.editable).at(-1);
  }

  collect(): FilledForm {
    const { formValue } = this;
    return { form: this.edited, isReadable: formValue !== null, read: () => formValue?.() ?? new CConfig() };
  }
}
