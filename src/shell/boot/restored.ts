/** A page out of the browser's memory shows what belongs to a session that may be over, or a typed password. */
export function reloadWhenRestored(): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted) location.reload();
  });
}
