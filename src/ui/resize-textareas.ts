/** Adapts the height of text areas to their text when the phone is turned, because the lines then wrap differently. */
export function resizeTextareasOnRotate(): void {
  let lastWidth = innerWidth;
  window.addEventListener("resize", () => {
    if (innerWidth === lastWidth) return;
    lastWidth = innerWidth;
    for (const textArea of document.querySelectorAll("textarea")) {
      // without this style, the height is fixed by CSS
      if (!textArea.style.height) continue;
      textArea.style.height = "auto";
      textArea.style.height = `${textArea.scrollHeight}px`;
    }
  });
}
