/** From a request of HTTP to its parts, and from an answer to what travels. */
import type { IncomingMessage } from "node:http";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { CConfig } from "../src/core/config.ts";
import { type Answer, Refusal, type Reply } from "./area.ts";

const bodyLimit = 32 * 1024 * 1024;

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  // what is too much is still read, but not kept: who sends it should hear the answer
  for await (const part of request as AsyncIterable<Buffer>) {
    size += part.length;
    if (size <= bodyLimit) parts.push(part);
  }
  if (size > bodyLimit) throw new Refusal("err.websvo.too_large", "", 413);
  return Buffer.concat(parts);
}

/** What the browser has already is not sent again; only whoever may read it hears that. */
export function unlessKnown(reply: Reply, request: IncomingMessage): Reply {
  const tag = reply.headers?.ETag;
  return tag && request.headers["if-none-match"] === tag ? { ...reply, status: 304, body: "" } : reply;
}

/** Lists of people and records shrink to an eighth. */
export async function compressed(reply: Reply, request: IncomingMessage): Promise<Reply> {
  const type = reply.headers?.["Content-Type"] ?? "";
  const isWorthIt = reply.body.length > 1000 && /^text\/|json/.test(type) && !reply.headers?.["Content-Encoding"];
  if (!isWorthIt || !String(request.headers["accept-encoding"]).includes("gzip")) return reply;
  const headers = { ...reply.headers, "Content-Encoding": "gzip", Vary: "Accept-Encoding" };
  return { ...reply, headers, body: await promisify(gzip)(reply.body) };
}

export const asReply = (answer: Answer): Reply => {
  if (!answer) return { body: "" };
  return answer instanceof CConfig ? { headers: { "Content-Type": "text/ini" }, body: answer.SaveIni() } : answer;
};

/** Pages read the answer to an upload from its body. */
export function refusal(request: IncomingMessage, status: number, helpId = "", detail = ""): Reply {
  const headers: Record<string, string> = helpId ? { "X-HelpID": helpId } : {};
  const isUpload = request.method === "POST" && /[?&]result_format=ext\b/.test(request.url ?? "");
  if (!isUpload || !helpId) return { status, headers, body: detail };
  const body = JSON.stringify({ success: false, helpid: helpId });
  return { status, headers: { ...headers, "Content-Type": "application/json" }, body };
}

export function refuse(error: unknown, request: IncomingMessage): Reply {
  if (error instanceof Refusal) return refusal(request, error.status, error.helpId, error.message);
  const isNoAddress = error instanceof URIError || (error as NodeJS.ErrnoException).code === "ERR_INVALID_URL";
  if (isNoAddress) return refusal(request, 400, "err.websvo.no_file");
  // a page that was left in the middle of a request hears no answer
  const isGone = (error as NodeJS.ErrnoException).code === "ECONNRESET";
  if (!isGone) console.error(error);
  return refusal(request, 500, "err.websvo.unknown", String(error));
}
