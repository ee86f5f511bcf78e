/** Selects the whole text when a field gets the focus, because users mostly replace it. */
export function selectText(): void {
  const box = globalThis.document?.activeElement as Partial<HTMLInputElement> | null | undefined;
  // users rather add to a text of several lines
  if (!box?.setSelectionRange || box.value?.includes("\n")) return;
  // a script may now fill in an empty field: then users add to that text
  const isEmpty = box.value === "";
  // later, because the browser sets the caret after the focus event
  setTimeout(() => box.setSelectionRange!(isEmpty ? box.value!.length : 0, box.value!.length));
}
