/** The phone's protected store. Without one no secret is kept anywhere. */
import { SecureStorage } from "@aparajita/capacitor-secure-storage";
import { hasPlugin, inTime } from "./native.ts";

const isThere = (): boolean => hasPlugin("SecureStorage");

export const readSecret = async (key: string): Promise<string> =>
  (isThere() && (await inTime(SecureStorage.getItem(key)))) || "";

export async function writeSecret(key: string, value: string): Promise<void> {
  if (isThere()) await inTime(value === "" ? SecureStorage.removeItem(key) : SecureStorage.setItem(key, value));
}
