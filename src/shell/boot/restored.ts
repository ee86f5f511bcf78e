/** Whether a page out of the browser's memory may stay as it was left. */
export const restored = { isStillGood: (): boolean => false };

/** Such a page shows what belongs to a session that may be over, or a typed password. */
export function reloadWhenRestored(): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted && !restored.isStillGood()) location.reload();
  });
}
