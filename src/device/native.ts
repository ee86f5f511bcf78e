/** What all services of the phone stand on. A plugin that the app was built without leaves its step out. */
import { Capacitor } from "@capacitor/core";
import { lpk } from "../app/lpk.ts";

export const hasPlugin = (name: string): boolean => Capacitor.isPluginAvailable(name);

/** Runs a step of the phone whose failure must stop nothing else. */
export async function attempt<T>(step: () => Promise<T> | T): Promise<T | undefined> {
  try {
    return await step();
  } catch {
    return undefined;
  }
}

const longest = 3000;

/**
 * For what others wait for, and can do without or ask for again: a plugin that doesn't answer counts as one that fails.
 * What the user has said or is to read is in nobody's way, and may take as long as it takes.
 */
export function inTime<T>(answer: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error("The phone doesn't answer")), longest);
    answer.finally(() => clearTimeout(timer)).then(resolve, reject);
  });
}

/** The same where others go on without it. */
export const promptly = <T>(step: () => Promise<T>): Promise<T | undefined> => attempt(() => inTime(step()));

/** Why a step has failed; some plugins don't tell. */
export const reasonOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error ?? lpk("Unable to accomplish the specified operation"));

export const isAndroid = (): boolean => Capacitor.getPlatform() === "android";
export const isIos = (): boolean => Capacitor.getPlatform() === "ios";

/** The address under which the page can read a file of the phone. */
export const pageAddress = (uri: string): string => Capacitor.convertFileSrc(uri);

export function toBase64(content: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    // older web views give no comma for nothing
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,?/, ""));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(content);
  });
}
