declare global {
  /** Hash of the files that are requested with `versionQuery`. Each page brings it in its inline script. */
  var buildId: string | undefined;
}

/**
 * The part of a file's address that changes with the file, since browsers may cache it for a year. The server's version
 * alone isn't enough: it stays the same when only the client is replaced.
 */
export const versionQuery = (version: string | number = 0): string =>
  `ver=${[version, globalThis.buildId].filter((part) => part !== undefined).join("-")}`;
