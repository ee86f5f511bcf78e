/** Reads the bodies of requests and prepares responses. */
import type { IncomingMessage } from "node:http";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { CConfig } from "../src/core/config.ts";
import { type HandlerResult, Refusal, type Reply } from "./routes.ts";

const maxBodyBytes = 32 * 1024 * 1024;

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let receivedBytes = 0;
  // read an oversized body to its end: otherwise the client sees a broken connection instead of the 413
  for await (const part of request as AsyncIterable<Buffer>) {
    receivedBytes += part.length;
    if (receivedBytes <= maxBodyBytes) chunks.push(part);
  }
  if (receivedBytes > maxBodyBytes) throw new Refusal("err.websvo.too_large", "", 413);
  return Buffer.concat(chunks);
}

/** Answers 304 if the browser has the current version. Call it only after the permission check. */
export function omitUnchangedBody(reply: Reply, request: IncomingMessage): Reply {
  const eTag = reply.headers?.ETag;
  return eTag && request.headers["if-none-match"] === eTag ? { ...reply, status: 304, body: "" } : reply;
}

/** Compresses texts of more than 1 KB: lists of records shrink to an eighth. */
export async function compressReply(reply: Reply, request: IncomingMessage): Promise<Reply> {
  const contentType = reply.headers?.["Content-Type"] ?? "";
  const isCompressible =
    reply.body.length > 1000 && /^text\/|json/.test(contentType) && !reply.headers?.["Content-Encoding"];
  if (!isCompressible || !String(request.headers["accept-encoding"]).includes("gzip")) return reply;
  const headers = { ...reply.headers, "Content-Encoding": "gzip", Vary: "Accept-Encoding" };
  return { ...reply, headers, body: await promisify(gzip)(reply.body) };
}

export const toReply = (result: HandlerResult): Reply => {
  if (!result) return { body: "" };
  return result instanceof CConfig ? { headers: { "Content-Type": "text/ini" }, body: result.toIni() } : result;
};

/** Returns the response for an error. An upload with `result_format=ext` gets the error in the body. */
export function makeErrorReply(request: IncomingMessage, status: number, errorId = "", detail = ""): Reply {
  const headers: Record<string, string> = errorId ? { "X-HelpID": errorId } : {};
  const isUpload = request.method === "POST" && /[?&]result_format=ext\b/.test(request.url ?? "");
  if (!isUpload || !errorId) return { status, headers, body: detail };
  const body = JSON.stringify({ success: false, helpid: errorId });
  return { status, headers: { ...headers, "Content-Type": "application/json" }, body };
}

export function convertErrorToReply(error: unknown, request: IncomingMessage): Reply {
  if (error instanceof Refusal) return makeErrorReply(request, error.httpStatus, error.errorId, error.message);
  const isInvalidUrl = error instanceof URIError || (error as NodeJS.ErrnoException).code === "ERR_INVALID_URL";
  if (isInvalidUrl) return makeErrorReply(request, 400, "err.websvo.no_file");
  // the page was closed during the request
  const isConnectionClosed = (error as NodeJS.ErrnoException).code === "ECONNRESET";
  if (!isConnectionClosed) console.error(error);
  return makeErrorReply(request, 500, "err.websvo.unknown", String(error));
}
