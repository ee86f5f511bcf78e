/** `canKeepPage` returns true if a page from the back/forward cache needs no reload. The main page replaces this function. */
export const backForwardCacheRules = { canKeepPage: (): boolean => false };

/** Reloads pages from the back/forward cache, because they may show a typed password or data of a session that has ended. */
export function reloadPageWhenRestored(): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted && !backForwardCacheRules.canKeepPage()) location.reload();
  });
}
