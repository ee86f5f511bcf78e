/** A text field with a list of suggestions that accepts any text. */

import { shallowReactive } from "vue";
import { type SuggestSelectConfig, SuggestSelectField } from "./suggest-select.ts";

export interface ComboBoxConfig extends Omit<SuggestSelectConfig, "fnChange" | "fnRender"> {
  placeHolder?: string;
  /** Called once, after the field has been created. */
  fnRender?(field: ComboBoxField): void;
  /** Called after each change of the text. */
  fnChange?(field: ComboBoxField): void;
}

export class ComboBoxField {
  readonly config: ComboBoxConfig;
  readonly state = shallowReactive({ text: "", readOnly: false });
  private readonly choiceListField: SuggestSelectField;

  constructor(config: ComboBoxConfig = {}) {
    this.config = config;
    this.state.readOnly = config.readOnly ?? false;
    this.state.text = String(config.value ?? "");
    const { gstFields, bUseSimpleFields, displayField, valueField, nSpFieldIndex, readOnly } = config;
    this.choiceListField = new SuggestSelectField({
      ...{ gstFields, bUseSimpleFields, displayField, valueField, nSpFieldIndex, readOnly },
      // use the chosen row's value, which can differ from its text in the list
      fnChange: (list) => this.setValue(String(list.getValue())),
      fnRender: () => config.fnRender?.(this),
    });
  }

  getValue = (): string => this.state.text;
  setValue(text: string): void {
    if (text === this.state.text) return;
    this.state.text = text;
    this.config.fnChange?.(this);
  }

  ShowPicker(): void {
    const rows = this.config.ggmixData ?? [];
    if (rows.length === 0 || this.state.readOnly) return;
    this.choiceListField.setChoiceRows(rows);
    this.choiceListField.setValue(this.state.text);
    this.choiceListField.open();
  }

  setReadOnly(readOnly: boolean): void {
    this.state.readOnly = readOnly;
    this.choiceListField.state.readOnly = readOnly;
  }

  /** Returns the state of the text box. */
  GetTxt = (): { text: string; readOnly: boolean } => this.state;
  GetSelectField = (): SuggestSelectField => this.choiceListField;
}
