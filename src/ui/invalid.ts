import type { FunctionDirective } from "vue";

/** The element of a field that takes the focus. */
export const controlIn = (field: HTMLElement | null): HTMLElement | null =>
  field?.querySelector<HTMLElement>("input, textarea, button, [tabindex]") ?? null;

let errorCount = 0;

/** `v-invalid="isInvalid"` marks a field; its control is read out as invalid, together with the error in the field. */
export const vInvalid: FunctionDirective<HTMLElement, boolean> = (field, { value }) => {
  field.classList.toggle("invalid", value);
  const control = controlIn(field);
  if (!value) {
    control?.removeAttribute("aria-invalid");
    control?.removeAttribute("aria-describedby");
    return;
  }
  control?.setAttribute("aria-invalid", "true");
  const error = field.querySelector(".field-error");
  if (!error) return;
  if (error.id === "") {
    errorCount += 1;
    error.id = `idFieldError${errorCount}`;
  }
  control?.setAttribute("aria-describedby", error.id);
};
