const long = 5_400_000;

/** A page that a phone has put to sleep for long, or out of the browser's memory, may hold a dead connection that never fails. */
export function renewAfterAbsence(renew: () => void): void {
  let left = 0;
  window.addEventListener("pageshow", ({ persisted }) => persisted && renew());
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") left = Date.now();
    else if (left > 0 && Date.now() - left >= long) renew();
  });
}
