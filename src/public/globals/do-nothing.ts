/** For functions that third-party code calls, although this client doesn't need them. */
export const doNothing = (): void => {};
