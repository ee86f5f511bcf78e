/** Tells whether a page from the back/forward cache may be shown as it was left. The main page replaces the function. */
export const bfcache = { canKeepPage: (): boolean => false };

/** A page from the back/forward cache may show data of a session that has ended, or a typed password. */
export function reloadWhenRestored(): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted && !bfcache.canKeepPage()) location.reload();
  });
}
