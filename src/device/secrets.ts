/** The phone's protected store. Without one no secret is kept anywhere. */
import { SecureStorage } from "@aparajita/capacitor-secure-storage";
import { hasPlugin } from "./native.ts";

const isThere = (): boolean => hasPlugin("SecureStorage");

export const readSecret = async (key: string): Promise<string> =>
  (isThere() && (await SecureStorage.getItem(key))) || "";

export async function writeSecret(key: string, value: string): Promise<void> {
  if (!isThere()) return;
  if (value === "") await SecureStorage.removeItem(key);
  else await SecureStorage.setItem(key, value);
}
