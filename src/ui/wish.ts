/**
 * The one rule for all that opens late, such as a record that is still on its way: it opens only for who is still
 * waiting for it. Whoever has tapped something else meanwhile, gone back or begun to type has gone on.
 */
let steps = 0;

export const goneOn = (): void => {
  steps += 1;
};

/** Taken when the user taps; the answer tells later whether they still wait. Showing a view fulfils the wish and ends it. */
export function wish(): () => boolean {
  goneOn();
  const own = steps;
  return () => own === steps;
}

globalThis.document?.addEventListener("input", ({ isTrusted }) => {
  if (isTrusted) goneOn();
});
