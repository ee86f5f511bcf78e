declare global {
  /** Hash of the files that are requested with `versionQuery`. Each page sets it in its inline script. */
  var buildId: string | undefined;
}

/**
 * Returns the part of a file's address that changes whenever the file changes, because browsers may cache it for a
 * year. The server's version isn't enough: it stays the same if only the client is replaced.
 */
export const versionQuery = (version: string | number = 0): string =>
  `ver=${[version, globalThis.buildId].filter((part) => part !== undefined).join("-")}`;
