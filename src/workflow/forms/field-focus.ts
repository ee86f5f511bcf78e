import { nextTick } from "vue";
import type { Field } from "./field.ts";
import { asFormField } from "./form-field.ts";

/** Sends the events "focus", "input" and "blur" in this order for all fields, whether users type or pick a value. */
export class FieldFocus {
  hasFocus = false;
  private readonly field: Field;

  constructor(field: Field) {
    this.field = field;
  }

  enterField = (): void => {
    if (this.hasFocus) return;
    this.hasFocus = true;
    asFormField(this.field).emit("focus");
  };
  leaveField = (): void => {
    if (!this.hasFocus) return;
    this.hasFocus = false;
    asFormField(this.field).emit("blur");
  };
  /** Waits for the next tick, because a list of choices closes before it reports the chosen value. */
  leaveFieldOnNextTick = (): void => void nextTick(this.leaveField);
  changeValue = (value: unknown, text?: string): void => {
    this.enterField();
    if (String(value) === String(this.field.value)) asFormField(this.field).emit("same");
    else this.field.input(value, text);
    this.leaveFieldOnNextTick();
  };
}
