/** Helpers for calls to the phone's plugins. The app may have been built without some of them. */
import { Capacitor } from "@capacitor/core";
import { lpk } from "../app/lpk.ts";

export const hasPlugin = (name: string): boolean => Capacitor.isPluginAvailable(name);

/** Returns the result of a call, or undefined if it fails. */
export async function attempt<T>(action: () => Promise<T> | T): Promise<T | undefined> {
  try {
    return await action();
  } catch {
    return undefined;
  }
}

/** In ms. */
const pluginTimeoutMs = 3000;

/**
 * Rejects after 3 seconds: some plugins never respond. Don't use it for calls that may take long, such as saving a
 * recording, opening a file or asking for a permission.
 */
export function withTimeout<T>(call: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error("The phone doesn't answer")), pluginTimeoutMs);
    call.finally(() => clearTimeout(timer)).then(resolve, reject);
  });
}

/** Returns undefined if the call fails or takes longer than 3 seconds. */
export const attemptWithTimeout = <T>(action: () => Promise<T>): Promise<T | undefined> =>
  attempt(() => withTimeout(action()));

/** Returns the text of a plugin's error. Some plugins reject without an error. */
export const errorTextOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error ?? lpk("Unable to accomplish the specified operation"));

export const isAndroid = (): boolean => Capacitor.getPlatform() === "android";
export const isIos = (): boolean => Capacitor.getPlatform() === "ios";

/** Returns the address at which the page can read a file of the phone. */
export const urlOfPhoneFile = (uri: string): string => Capacitor.convertFileSrc(uri);

export function toBase64(content: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    // for an empty file older web views return "data:" without a comma
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,?/, ""));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(content);
  });
}
