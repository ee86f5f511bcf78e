import { hmac } from "@noble/hashes/hmac.js";
import { sha1 } from "@noble/hashes/legacy.js";

/** Keeps only the low 8 bits of each UTF-16 code unit. The server does this, too, when it checks a login. */
function bytesOf(text: string): Uint8Array {
  return Uint8Array.from({ length: text.length }, (_, index) => text.charCodeAt(index) & 0xff);
}

/**
 * Without the padding a byte such as 10 would give "a" instead of "0a", and the digest would lose
 * digits.
 */
function toHex(bytes: Uint8Array, bUpper: boolean): string {
  const hexDigits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
  return bUpper ? hexDigits.toUpperCase() : hexDigits;
}

const toBinaryString = (bytes: Uint8Array): string => String.fromCharCode(...bytes);

export const HexSha1 = (text: string, bUpper = false): string => toHex(sha1(bytesOf(text)), bUpper);
export const sha1AsBinaryString = (text: string): string => toBinaryString(sha1(bytesOf(text)));
export const Sha1UnitTest_ = (): boolean => HexSha1("abc") === "a9993e364706816aba3e25717850c26c9cd0d89d";

export const HexHmacSha1 = (key: string, message: string, bUpper = false): string =>
  toHex(hmac(sha1, bytesOf(key), bytesOf(message)), bUpper);
export const hmacSha1AsBinaryString = (key: string, message: string): string =>
  toBinaryString(hmac(sha1, bytesOf(key), bytesOf(message)));
