/** Selects the whole text when a field gets the focus, because users mostly replace it. */
export function selectText(): void {
  const box = globalThis.document?.activeElement as Partial<HTMLInputElement> | null | undefined;
  // users rather continue a text of several lines, or one that a script has begun
  if (!box?.setSelectionRange || box.value?.includes("\n")) return;
  const isEmpty = box.value === "";
  // later, because the browser sets the caret after the focus event
  setTimeout(() => box.setSelectionRange!(isEmpty ? box.value!.length : 0, box.value!.length));
}
