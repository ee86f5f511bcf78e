/** Selects the whole text when a field gets the focus, because users mostly replace it. */
export function selectText(): void {
  const input = globalThis.document?.activeElement as Partial<HTMLInputElement> | null | undefined;
  // in a text of several lines, users mostly add something
  if (!input?.setSelectionRange || input.value?.includes("\n")) return;
  // if a script fills in an empty field now, users add to that text
  const isEmpty = input.value === "";
  // wait, because the browser sets the caret after the focus event
  setTimeout(() => input.setSelectionRange!(isEmpty ? input.value!.length : 0, input.value!.length));
}
