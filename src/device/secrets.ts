/** The phone's protected storage for secrets. If the app has no plugin for it, nothing is stored. */
import { SecureStorage } from "@aparajita/capacitor-secure-storage";
import { hasPlugin, withTimeout } from "./native.ts";

const isSecureStorageAvailable = (): boolean => hasPlugin("SecureStorage");

export const readSecret = async (key: string): Promise<string> =>
  (isSecureStorageAvailable() && (await withTimeout(SecureStorage.getItem(key)))) || "";

export async function writeSecret(key: string, value: string): Promise<void> {
  if (isSecureStorageAvailable())
    await withTimeout(value === "" ? SecureStorage.removeItem(key) : SecureStorage.setItem(key, value));
}
