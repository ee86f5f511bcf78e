/** Selects the whole text when a field gets the focus, because users mostly replace it. */
export function selectText(): void {
  const box = globalThis.document?.activeElement as Partial<HTMLInputElement> | null | undefined;
  // in a text of several lines, users mostly add something
  if (!box?.setSelectionRange || box.value?.includes("\n")) return;
  // if a script fills in an empty field now, users add to that text
  const isEmpty = box.value === "";
  // wait, because the browser sets the caret after the focus event
  setTimeout(() => box.setSelectionRange!(isEmpty ? box.value!.length : 0, box.value!.length));
}
