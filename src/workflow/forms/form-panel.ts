/** The place in a request's view where a type's forms stand. */
import { shallowReactive } from "vue";
import { CConfig } from "../../core/config.ts";
import type { Field } from "./field.ts";
import type { CBaseWft } from "./form-model.ts";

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
  focused: Field | undefined;
  settled(): Promise<boolean>;
  check(): boolean;
  close(): void;
}

export class WftFormPanel<F extends ShownForm = ShownForm> {
  gFieldNames: FormFieldEntry[] = [];
  readonly forms: F[] = shallowReactive([]);
  private readonly shared: { model: CBaseWft | null };
  private formValue: () => CConfig | undefined = () => undefined;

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
  DoGetFormValueCb = (): CConfig => this.formValue() ?? new CConfig();

  clear(): void {
    for (const form of this.forms) form.close();
    this.forms.length = 0;
    this.gFieldNames = [];
    this.formValue = () => undefined;
  }

  /** Until all is built, nothing may be saved: an empty form would replace a stored one. */
  get isReady(): boolean {
    return this.forms.every((form) => form.state === "ready");
  }

  /** What is computed from the user's last change stands in its field. */
  async settled(): Promise<boolean> {
    const outcomes = await Promise.all(this.forms.filter((form) => form.editable).map((form) => form.settled()));
    return !outcomes.includes(false);
  }

  /** The first field that is missing or wrong gets the focus. */
  check(): boolean {
    return this.forms.every((form) => !form.editable || form.check());
  }
}
