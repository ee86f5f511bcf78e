import type { FunctionDirective } from "vue";

/** Where the cursor goes in a field. */
export const controlIn = (field: HTMLElement | null): HTMLElement | null =>
  field?.querySelector<HTMLElement>("input, textarea, button, [tabindex]") ?? null;

/** A field that was refused is marked for eyes, and its control for ears. */
export const vWrong: FunctionDirective<HTMLElement, boolean> = (field, { value }) => {
  field.classList.toggle("wrong", value);
  if (value) controlIn(field)?.setAttribute("aria-invalid", "true");
  else controlIn(field)?.removeAttribute("aria-invalid");
};
