/** Who comes to a field mostly writes something new: the whole text is selected. A second tap sets the cursor. */
export function selectText(): void {
  const box = globalThis.document?.activeElement as Partial<HTMLInputElement> | null | undefined;
  // a text of several lines is rather continued
  if (!box?.select || !box.value || box.value.includes("\n")) return;
  // the rest of the tap would set the cursor
  setTimeout(() => box.select!());
}
