/** Text fields are as high as their text. A turned phone breaks its lines elsewhere: they are measured again. */
export function resizeTextareasOnRotate(): void {
  let width = innerWidth;
  window.addEventListener("resize", () => {
    if (innerWidth === width) return;
    width = innerWidth;
    for (const field of document.querySelectorAll("textarea")) {
      // the others keep the height that their page gives them
      if (!field.style.height) continue;
      field.style.height = "auto";
      field.style.height = `${field.scrollHeight}px`;
    }
  });
}
