/** Shared by the inline scripts of the pages. They send the first requests while the page's own scripts load. */
import "./offer-reload.ts";
import { fetchText, retryOnTimeout } from "../../app/network.ts";
import type { PrefetchedReply, Reply } from "../../app/reply.ts";

const replies: Record<string, PrefetchedReply> = {};
globalThis.prefetchedReplies = replies;
globalThis.prefetchCookies = document.cookie;

/** Sends a request, and keeps its response for the page's own scripts. Pass `locale` if the response depends on it. */
export function prefetch(path: string, locale?: string): Promise<Reply> {
  const headers = { Accept: "text/ini", ...(locale && { "X-Locale": locale }) };
  const reply = retryOnTimeout((attempt) => fetchText(`${path}?cp=${Math.random()}`, { headers, ...attempt }));
  replies[path] = { reply, locale };
  return reply;
}

export const readIniValue = ({ text }: Reply, name: string): string | undefined =>
  new RegExp(`^${name}:\\w+=(.*)`, "m").exec(text)?.[1]?.trim();
