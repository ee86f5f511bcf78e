import type { FunctionDirective } from "vue";

/** The element of a field that takes the focus. */
export const findControlIn = (field: HTMLElement | null): HTMLElement | null =>
  field?.querySelector<HTMLElement>("input, textarea, button, [tabindex]") ?? null;

let lastErrorElementNumber = 0;

/** `v-invalid="isInvalid"` marks a field; its control is read out as invalid, together with the error in the field. */
export const vInvalid: FunctionDirective<HTMLElement, boolean> = (field, { value }) => {
  field.classList.toggle("invalid", value);
  const control = findControlIn(field);
  if (!value) {
    control?.removeAttribute("aria-invalid");
    control?.removeAttribute("aria-describedby");
    return;
  }
  control?.setAttribute("aria-invalid", "true");
  const errorElement = field.querySelector(".field-error");
  if (!errorElement) return;
  if (errorElement.id === "") {
    lastErrorElementNumber += 1;
    errorElement.id = `idFieldError${lastErrorElementNumber}`;
  }
  control?.setAttribute("aria-describedby", errorElement.id);
};
