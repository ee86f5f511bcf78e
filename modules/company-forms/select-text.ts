/** Who comes to a field mostly writes something new: the whole text is selected. A second tap sets the cursor. */
export function selectText(): void {
  const box = globalThis.document?.activeElement as Partial<HTMLInputElement> | null | undefined;
  // a text of several lines is rather continued, and so is what a script begins
  if (!box?.setSelectionRange || box.value?.includes("\n")) return;
  const isEmpty = box.value === "";
  // the rest of the tap would set the cursor
  setTimeout(() => box.setSelectionRange!(isEmpty ? box.value!.length : 0, box.value!.length));
}
