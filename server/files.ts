/** Serves the built client's files: compressed, cached in memory, and only from its own folders. */
import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { Refusal, type Reply } from "./area.ts";
import { pagePolicy } from "./page-policy.ts";

const types: Record<string, string> = {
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
const compressedTypes = /\.(png|mp3|woff2)$/;

const maxBatchSize = 4 * 1024 * 1024;
/** Matches white space and comments. Nothing else is allowed in `common_header`, because code in it would run on the page. */
const blankOrComment = /^(?:\s|\/\*(?:[^*]|\*(?!\/))*\*\/|\/\/[^\r\n\u2028\u2029]*[\r\n])*$/;

const isVersioned = (query: URLSearchParams): boolean => query.has("ver") && query.get("ver") !== "0";
const cacheControl = (isImmutable: boolean): string => (isImmutable ? "max-age=31536000, immutable" : "no-cache");

interface CachedFile {
  changed: number;
  body: Buffer;
  gzipped: Promise<Buffer> | null;
  tag: string;
}

export class Files {
  private readonly roots: string[];
  private readonly cache = new Map<string, CachedFile>();

  constructor(roots: string[]) {
    this.roots = roots.map((root) => resolve(root));
  }

  /** Joins several scripts or style sheets into one response. The request's `common_header` comes before each of them. */
  async gather(query: URLSearchParams): Promise<Reply> {
    const paths = [...new Set((query.get("file_list") ?? "").split("|"))];
    const header = query.get("common_header") ?? "\r\n";
    const kind = extname(paths[0]!);
    const isValid = [".js", ".css"].includes(kind) && paths.every((path) => extname(path) === kind);
    const found = isValid ? await Promise.all(paths.map((path) => this.find(path))) : [];
    const missing = paths.filter((_, index) => !found[index]);
    if (missing.length > 0) throw new Refusal("err.websvo.no_file", missing.join("\n"), 404);
    if (!blankOrComment.test(header)) throw new Refusal("err.websvo.invalid_header", header, 400);
    const sum = found.reduce((size, file) => size + header.length + file!.body.length, 0);
    if (sum > maxBatchSize) throw new Refusal("err.websvo.too_large", "", 413);
    return {
      headers: { "Content-Type": types[kind]!, "Cache-Control": cacheControl(isVersioned(query)) },
      // without the line break, a comment at the end of a file would continue in the next file
      body: found.map((file) => `${header}${file!.body}\n`).join(""),
    };
  }

  async answer(
    path: string,
    query: URLSearchParams,
    headers: Record<string, string | string[] | undefined>,
  ): Promise<Reply | null> {
    const file = await this.find(path);
    if (!file) return null;
    const isImmutable = /-[\w-]{8}\.\w+$/.test(path) || isVersioned(query);
    const common: Record<string, string> = {
      "Content-Type": types[extname(path)] ?? "application/octet-stream",
      "Cache-Control": cacheControl(isImmutable),
      ETag: file.tag,
      "Last-Modified": new Date(file.changed).toUTCString(),
      Vary: "Accept-Encoding",
    };
    if (/\.html?$/.test(path)) common["Content-Security-Policy"] = pagePolicy(file.body.toString());
    if (headers["if-none-match"] === file.tag) return { status: 304, headers: common, body: "" };
    if (!file.gzipped || !String(headers["accept-encoding"]).includes("gzip"))
      return { headers: common, body: file.body };
    return { headers: { ...common, "Content-Encoding": "gzip" }, body: await file.gzipped };
  }

  /** Returns the file if it is inside one of the root folders, otherwise null. */
  private async find(path: string): Promise<CachedFile | null> {
    for (const root of this.roots) {
      const place = resolve(join(root, path));
      if (place.includes("\0") || !place.startsWith(root + sep)) continue;
      const found = await stat(place).catch(() => null);
      if (found?.isFile()) return this.load(place, found.mtimeMs);
    }
    return null;
  }

  private async load(place: string, changed: number): Promise<CachedFile> {
    const cached = this.cache.get(place);
    if (cached?.changed === changed) return cached;
    const body = await readFile(place);
    const gzipped = compressedTypes.test(place) ? null : promisify(gzip)(body, { level: 9 });
    const tag = `"${createHash("sha1").update(body).digest("base64url")}"`;
    const file = { changed, body, gzipped, tag };
    this.cache.set(place, file);
    return file;
  }
}
