/** Serves the built client's files: compressed, cached in memory, and only from its own folders. */
import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import type { Settings } from "../src/app/settings.ts";
import { makeContentSecurityPolicy } from "./page-policy.ts";
import { Refusal, type Reply } from "./routes.ts";

const contentTypes: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".htm": "text/html; charset=utf-8",
  ".html": "text/html; charset=utf-8",
  ".ini": "text/ini; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".mp3": "audio/mpeg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".woff2": "font/woff2",
};
/**
 * These formats are compressed already, so `loadFile` makes no gzip copy of them.
 */
const compressedFilePattern = /\.(png|mp3|woff2)$/;

const maxBytesOfJoinedFiles = 4 * 1024 * 1024;
/** Matches white space and comments. Nothing else is allowed in `common_header`, because code in it would run on the page. */
const blankOrCommentsPattern = /^(?:\s|\/\*(?:[^*]|\*(?!\/))*\*\/|\/\/[^\r\n\u2028\u2029]*[\r\n])*$/;

/**
 * `ver=0` counts as no version, just like a missing parameter: "?ver=12" allows caching for a
 * year, "?ver=0" doesn't.
 */
const hasVersion = (query: URLSearchParams): boolean => query.has("ver") && query.get("ver") !== "0";
/**
 * With "no-cache", browsers may keep a copy but must ask before they reuse it, which the ETag
 * answers cheaply.
 */
const cacheControlFor = (isImmutable: boolean): string => (isImmutable ? "max-age=31536000, immutable" : "no-cache");

const countLineBreaks = (text: string): number => text.split("\n").length - 1;

/** Browsers use only one source map of a script. So those of joined scripts become one, which has a section for each. */
function joinSourceMaps(scripts: string[], headerBeforeEachFile: string): string {
  const sections: object[] = [];
  let line = 0;
  for (const script of scripts) {
    line += countLineBreaks(headerBeforeEachFile);
    // Only inline base64 maps are found. A script without one gets no section, but its lines still
    // count.
    const [, map] = /^\/\/# sourceMappingURL=data:.*;base64,(.*)$/m.exec(script) ?? [];
    if (map) sections.push({ offset: { line, column: 0 }, map: JSON.parse(Buffer.from(map, "base64").toString()) });
    line += countLineBreaks(script);
  }
  if (sections.length === 0) return "";
  const joinedMap = Buffer.from(JSON.stringify({ version: 3, sections })).toString("base64");
  return `//# sourceMappingURL=data:application/json;base64,${joinedMap}\n`;
}

interface CachedFile {
  changedAtMs: number;
  body: Buffer;
  /**
   * Holds the promise rather than its result, so that requests arriving during the compression
   * share it. Null means that the file is only sent as it is.
   */
  gzippedBody: Promise<Buffer> | null;
  eTag: string;
}

export class ClientFileServer {
  private readonly rootFolders: string[];
  /**
   * The key is the absolute path. A changed file replaces its entry.
   */
  private readonly cache = new Map<string, CachedFile>();

  constructor(roots: string[]) {
    this.rootFolders = roots.map((root) => resolve(root));
  }

  /** Joins several scripts or style sheets into one response. The request's `common_header` comes before each of them. */
  async joinFiles(query: URLSearchParams): Promise<Reply> {
    // The set drops repeated paths and keeps the order of the first occurrences. A missing
    // `file_list` gives one empty path, which has no valid extension and so ends in the 404 below.
    const paths = [...new Set((query.get("file_list") ?? "").split("|"))];
    const headerBeforeEachFile = query.get("common_header") ?? "\r\n";
    const extension = extname(paths[0]!);
    const hasValidExtensions =
      [".js", ".css"].includes(extension) && paths.every((path) => extname(path) === extension);
    // With a wrong or mixed extension nothing is read, and the empty array makes every path count
    // as missing.
    const files = hasValidExtensions ? await Promise.all(paths.map((path) => this.findFile(path))) : [];
    const missingPaths = paths.filter((_, index) => !files[index]);
    if (missingPaths.length > 0) throw new Refusal("err.websvo.no_file", missingPaths.join("\n"), 404);
    if (!blankOrCommentsPattern.test(headerBeforeEachFile))
      throw new Refusal("err.websvo.invalid_header", headerBeforeEachFile, 400);
    // The header counts once per file because it is repeated: 1,000 characters before 50 files add
    // 50,000.
    const totalSize = files.reduce((size, file) => size + headerBeforeEachFile.length + file!.body.length, 0);
    if (totalSize > maxBytesOfJoinedFiles) throw new Refusal("err.websvo.too_large", "", 413);
    // without the line break, a comment at the end of a file would continue in the next file
    const texts = files.map((file) => `${file!.body}\n`);
    return {
      headers: { "Content-Type": contentTypes[extension]!, "Cache-Control": cacheControlFor(hasVersion(query)) },
      body: texts.map((text) => headerBeforeEachFile + text).join("") + joinSourceMaps(texts, headerBeforeEachFile),
    };
  }

  async serveFile(
    path: string,
    query: URLSearchParams,
    headers: Record<string, string | string[] | undefined>,
  ): Promise<Reply | null> {
    const file = await this.findFile(path);
    if (!file) return null;
    // A name ending in a hyphen, eight characters and an extension, such as "main-Ab3_x9Qz.js",
    // counts as versioned even without `ver`.
    const isImmutable = /-[\w-]{8}\.\w+$/.test(path) || hasVersion(query);
    const commonHeaders: Record<string, string> = {
      "Content-Type": contentTypes[extname(path)] ?? "application/octet-stream",
      "Cache-Control": cacheControlFor(isImmutable),
      ETag: file.eTag,
      "Last-Modified": new Date(file.changedAtMs).toUTCString(),
      Vary: "Accept-Encoding",
    };
    // This precedes the ETag check, so that a 304 response carries the policy as well.
    if (/\.html?$/.test(path))
      commonHeaders["Content-Security-Policy"] = makeContentSecurityPolicy(
        file.body.toString(),
        await this.readSettings(),
      );
    if (headers["if-none-match"] === file.eTag) return { status: 304, headers: commonHeaders, body: "" };
    // A missing header becomes the text "undefined", which lacks "gzip", so the plain body is
    // sent.
    if (!file.gzippedBody || !String(headers["accept-encoding"]).includes("gzip"))
      return { headers: commonHeaders, body: file.body };
    return { headers: { ...commonHeaders, "Content-Encoding": "gzip" }, body: await file.gzippedBody };
  }

  /**
   * Goes through `findFile`, so an edited settings file takes effect at the next page request.
   * Without the file, the settings are empty.
   */
  private async readSettings(): Promise<Partial<Settings>> {
    const settingsFile = await this.findFile("/mobile/settings.json");
    return JSON.parse(settingsFile?.body.toString() ?? "{}");
  }

  /** Returns the file if it is inside one of the root folders, otherwise null. */
  private async findFile(path: string): Promise<CachedFile | null> {
    // Earlier folders win if several contain the same path.
    for (const root of this.rootFolders) {
      const absolutePath = resolve(join(root, path));
      // `resolve` has already removed any "..", so the prefix shows where the path really leads.
      // The separator matters: without it, the root "/srv/app" would also admit
      // "/srv/app-old/x.js".
      if (absolutePath.includes("\0") || !absolutePath.startsWith(root + sep)) continue;
      const fileInfo = await stat(absolutePath).catch(() => null);
      if (fileInfo?.isFile()) return this.loadFile(absolutePath, fileInfo.mtimeMs);
    }
    return null;
  }

  private async loadFile(absolutePath: string, changedAtMs: number): Promise<CachedFile> {
    const cachedFile = this.cache.get(absolutePath);
    if (cachedFile?.changedAtMs === changedAtMs) return cachedFile;
    const body = await readFile(absolutePath);
    // The compression isn't awaited here, so a client that doesn't accept gzip needn't wait for
    // it.
    const gzippedBody = compressedFilePattern.test(absolutePath) ? null : promisify(gzip)(body, { level: 9 });
    // Depends on the content alone, so a file that is saved again unchanged still gets a 304
    // response.
    const eTag = `"${createHash("sha1").update(body).digest("base64url")}"`;
    const file = { changedAtMs, body, gzippedBody, eTag };
    this.cache.set(absolutePath, file);
    return file;
  }
}
