/** What the server answers. */
export interface Reply {
  /** 0 when the server was not reached. */
  status: number;
  header(name: string): string | null;
  text: string;
}

export const networkErrorReply: Reply = { status: 0, header: () => null, text: "" };
/** The server took the request and then said nothing: whether it did what was asked is not known. */
export const timeoutReply: Reply = { ...networkErrorReply };

/** The error id of a request whose outcome is not known: the server took it and said nothing. */
export const timeoutErrorId = "err.network.no_answer";

/** What a proxy or a hotel answers in the server's place, which never answers so. */
export const isHtml = (text: string): boolean => /^\s*</.test(text);

/**
 * False if the file is missing, or a proxy or captive portal has answered in place of the server. Only a script may be
 * empty or begin with `<!--`.
 */
export function isValidFile({ status, header, text }: Reply): boolean {
  // files in the phone app have no status
  if (status !== 200 && status !== 0) return false;
  const isScript = header("Content-Type")?.includes("javascript") ?? false;
  return isScript ? !/^\s*<(?!!--)/.test(text) : text !== "" && !isHtml(text);
}

declare global {
  /** What the page's first lines asked for while the scripts were loading, by address without its query. */
  var prefetchedReplies: Record<string, PrefetchedReply | undefined> | undefined;
  /** The page's cookies when it asked. */
  var prefetchCookies: string | undefined;
}

export interface PrefetchedReply {
  reply: Promise<Reply>;
  /** None where the answer is the same in all of them. */
  locale?: string;
}

/** Each early answer is used once, and only in its language. */
export function takePrefetched(url: string, locale?: string): Promise<Reply> | undefined {
  const path = url.split("?")[0]!;
  const early = globalThis.prefetchedReplies?.[path];
  if (!early || (early.locale && early.locale !== locale)) return undefined;
  delete globalThis.prefetchedReplies![path];
  return early.reply;
}

/** Everybody waits for the main list. */
export const isStarting = (): boolean => globalThis.prefetchedReplies !== undefined;

/** The page has what it needed. What nobody has taken would be old by the time that somebody asks. */
export function dropPrefetched(): void {
  globalThis.prefetchedReplies = undefined;
}
