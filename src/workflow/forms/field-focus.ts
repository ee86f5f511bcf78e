import { nextTick } from "vue";
import type { Field } from "./field.ts";
import { asFormField } from "./form-field.ts";

/** Every field is entered, changed and left, whether people type into it or pick. */
export class FieldFocus {
  isEntered = false;
  private readonly field: Field;

  constructor(field: Field) {
    this.field = field;
  }

  enter = (): void => {
    if (this.isEntered) return;
    this.isEntered = true;
    asFormField(this.field).emit("focus");
  };
  leave = (): void => {
    if (!this.isEntered) return;
    this.isEntered = false;
    asFormField(this.field).emit("blur");
  };
  /** What was picked comes while its list closes. */
  leaveSoon = (): void => void nextTick(this.leave);
  /** Choosing what is chosen already changes nothing. */
  change = (value: unknown, text?: string): void => {
    this.enter();
    if (String(value) === String(this.field.value)) asFormField(this.field).emit("same");
    else this.field.input(value, text);
    this.leaveSoon();
  };
}
