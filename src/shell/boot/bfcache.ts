/** `canKeepPage` returns true if a page from the back/forward cache needs no reload. The main page replaces this function. */
export const bfcache = { canKeepPage: (): boolean => false };

/** Reloads pages from the back/forward cache, because they may show a typed password or data of a session that has ended. */
export function reloadWhenRestored(): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted && !bfcache.canKeepPage()) location.reload();
  });
}
