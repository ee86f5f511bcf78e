/** The place in a request's view where a type's forms stand. */
import { shallowReactive } from "vue";
import { CConfig } from "../../core/config.ts";
import type { CBaseWft } from "./base-wft.ts";
import type { Field } from "./field.ts";

export interface FormFieldEntry {
  stName: string;
  nType: number;
  stRealName: string;
  stSubKey: string;
}

/** One form as the view shows it. */
export interface ShownForm {
  readonly title: string;
  readonly editable: boolean;
  readonly state: "loading" | "ready" | "failed";
  /** The user has changed something. */
  readonly isTouched: boolean;
  focused: Field | undefined;
  /** The first missing value of each line that would not be stored. */
  readonly gaps: readonly Field[];
  /** All is built and computed; false for a form that failed: it would replace a stored one. */
  settled(): Promise<boolean>;
  /** The same, and nothing is missing that should have been loaded: without it the form is not submitted. */
  complete(): Promise<boolean>;
  check(): boolean;
  goTo(field: Field): void;
  close(): void;
}

/** What one action sends: who leaves the view meanwhile does not take it away. */
export interface FilledForm<F extends ShownForm> {
  /** None when a module has built its own. */
  form: F | undefined;
  /** Whoever built the form has said how to read it: without that there is nothing to store. */
  isReadable: boolean;
  read(): CConfig;
}

export class WftFormPanel<F extends ShownForm = ShownForm> {
  gFieldNames: FormFieldEntry[] = [];
  readonly forms: F[] = shallowReactive([]);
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

  get edited(): F | undefined {
    return this.forms.filter((form) => form.editable).at(-1);
  }

  take(): FilledForm<F> {
    const { formValue } = this;
    return { form: this.edited, isReadable: formValue !== null, read: () => formValue?.() ?? new CConfig() };
  }
}
