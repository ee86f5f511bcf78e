/** Sends the built client: compressed, from memory, and never anything outside its folders. */
import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import type { Reply } from "./area.ts";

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
const compressedAlready = /\.(png|mp3|woff2)$/;

interface CachedFile {
  changed: number;
  body: Buffer;
  packed: Promise<Buffer> | null;
  tag: string;
}

export class Files {
  private readonly roots: string[];
  private readonly cache = new Map<string, CachedFile>();

  constructor(roots: string[]) {
    this.roots = roots.map((root) => resolve(root));
  }

  /** The file below one of the roots, or null; ".." and the like lead nowhere. */
  async read(path: string): Promise<Buffer | null> {
    return (await this.find(path))?.body ?? null;
  }

  async answer(
    path: string,
    query: URLSearchParams,
    headers: Record<string, string | string[] | undefined>,
  ): Promise<Reply | null> {
    const file = await this.find(path);
    if (!file) return null;
    const named = /-[\w-]{8}\.\w+$/.test(path) || (query.has("ver") && query.get("ver") !== "0");
    const common: Record<string, string> = {
      "Content-Type": types[extname(path)] ?? "application/octet-stream",
      "Cache-Control": named ? "max-age=31536000, immutable" : "no-cache",
      ETag: file.tag,
      Vary: "Accept-Encoding",
    };
    if (headers["if-none-match"] === file.tag) return { status: 304, headers: common, body: "" };
    if (!file.packed || !String(headers["accept-encoding"]).includes("gzip"))
      return { headers: common, body: file.body };
    return { headers: { ...common, "Content-Encoding": "gzip" }, body: await file.packed };
  }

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
    const packed = compressedAlready.test(place) ? null : promisify(gzip)(body, { level: 9 });
    const tag = `"${createHash("sha1").update(body).digest("base64url")}"`;
    const file = { changed, body, packed, tag };
    this.cache.set(place, file);
    return file;
  }
}
