/** Errors that scripts have thrown when they first ran, by the scripts' full addresses. */
const scriptErrors = new Map<string, string>();
/** Returns the address of the running script. Don't use the error event's file name: in Firefox it can be another file. */
export const getRunningScriptUrl = (): string => (document.currentScript as HTMLScriptElement | null)?.src ?? "";
globalThis.addEventListener?.("error", ({ message }) => scriptErrors.set(getRunningScriptUrl(), message), true);
export const scriptErrorOf = (address: string): string | undefined =>
  scriptErrors.get(new URL(address, location.href).href);
