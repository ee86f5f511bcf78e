/** Adapts the height of text areas to their text when the phone is turned, because the lines then wrap differently. */
export function resizeTextareasOnRotate(): void {
  let width = innerWidth;
  window.addEventListener("resize", () => {
    if (innerWidth === width) return;
    width = innerWidth;
    for (const field of document.querySelectorAll("textarea")) {
      // without this style, the height is fixed by CSS
      if (!field.style.height) continue;
      field.style.height = "auto";
      field.style.height = `${field.scrollHeight}px`;
    }
  });
}
