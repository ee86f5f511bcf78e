/** Whether a page out of the browser's memory may stay as it was left. */
export const bfcache = { canKeepPage: (): boolean => false };

/** Such a page shows what belongs to a session that may be over, or a typed password. */
export function reloadWhenRestored(): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted && !bfcache.canKeepPage()) location.reload();
  });
}
