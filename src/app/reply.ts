/** Response of the server, or a failure. */
export interface Reply {
  /** 0 if there was no response. */
  status: number;
  header(name: string): string | null;
  text: string;
}

/** The server wasn't reached, or the request was aborted. */
export const networkErrorReply: Reply = { status: 0, header: () => null, text: "" };
/** The server didn't respond in time. It may have executed the request. Test for it with `reply === timeoutReply`. */
export const timeoutReply: Reply = { ...networkErrorReply };

/** Error id of `timeoutReply`. */
export const timeoutErrorId = "err.network.no_answer";

/** True if a proxy or captive portal has responded: the server itself never responds with HTML. */
export const isHtml = (text: string): boolean => /^\s*</.test(text);

/**
 * False if the file is missing, or a proxy or captive portal has answered in place of the server. Only a script may be
 * empty or begin with `<!--`.
 */
export function isValidFileReply({ status, header, text }: Reply): boolean {
  // files in the phone app have no status
  if (status !== 200 && status !== 0) return false;
  const isScript = header("Content-Type")?.includes("javascript") ?? false;
  return isScript ? !/^\s*<(?!!--)/.test(text) : text !== "" && !isHtml(text);
}

declare global {
  /** Requests that the page's inline script has sent, by address without query. undefined after the start. */
  var prefetchedReplies: Record<string, PrefetchedReply | undefined> | undefined;
  var prefetchCookies: string | undefined; // the page's cookies when these requests were sent
}

export interface PrefetchedReply {
  reply: Promise<Reply>;
  /** Language of the response. Not set if it is the same in all languages. */
  locale?: string;
}

/** Returns a prefetched response once, and only for its language. */
export function takePrefetchedReply(url: string, locale?: string): Promise<Reply> | undefined {
  const path = url.split("?")[0]!;
  const prefetchedReply = globalThis.prefetchedReplies?.[path];
  if (!prefetchedReply || (prefetchedReply.locale && prefetchedReply.locale !== locale)) return undefined;
  delete globalThis.prefetchedReplies![path];
  return prefetchedReply.reply;
}

/** True until the main list is shown. */
export const isPageStarting = (): boolean => globalThis.prefetchedReplies !== undefined;

/** Called when the main list is shown. Drops unused responses, because they would be outdated when they are needed. */
export function dropPrefetchedReplies(): void {
  globalThis.prefetchedReplies = undefined;
}
