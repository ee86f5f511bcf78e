import type { FunctionDirective } from "vue";

/** A field that was refused: marked for eyes, and for ears at the control into which the cursor goes. */
export const vWrong: FunctionDirective<HTMLElement, boolean> = (root, { value }) => {
  root.classList.toggle("wrong", value);
  const control = root.querySelector("input, textarea, button");
  if (value) control?.setAttribute("aria-invalid", "true");
  else control?.removeAttribute("aria-invalid");
};
