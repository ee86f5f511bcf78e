/** What goes over the line to the server: connections die without a word, and pages end in the middle of a request. */

import { isStarting, isValidFile, networkErrorReply, type Reply, timeoutReply } from "./reply.ts";
import { unlessUnloading } from "./unload.ts";

/** How long nothing may move in a request. */
export const timeouts = {
  milliseconds: 60_000,
  /** With or without news the server answers a waiting request within 50 seconds: after that its connection is dead. */
  waiting: 65_000,
  /** For the first tries of what can be asked for once more. */
  short: [6000, 15_000],
};

/** Breaks a request off in which nothing has moved for that long. */
export function startIdleTimer(breakOff: () => void, longest = timeouts.milliseconds) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const watch = {
    hasTimedOut: false,
    stop: () => clearTimeout(timer),
    reset() {
      clearTimeout(timer);
      timer = setTimeout(() => {
        watch.hasTimedOut = true;
        breakOff();
      }, longest);
    },
  };
  watch.reset();
  return watch;
}

async function textOf(answer: Response, moves: () => void): Promise<string> {
  if (!answer.body) return answer.text();
  const [reader, decoder] = [answer.body.getReader(), new TextDecoder()];
  let text = "";
  for (;;) {
    moves();
    const { done, value } = await reader.read();
    if (done) return text + decoder.decode();
    text += decoder.decode(value, { stream: true });
  }
}

/** One request of the browser; never rejects. */
export async function fetchText(what: string | Request, { signal, ...init }: RequestInit, longest?: number) {
  const abort = new AbortController();
  const breakOff = () => abort.abort();
  const watch = startIdleTimer(breakOff, longest);
  signal?.addEventListener("abort", breakOff);
  if (signal?.aborted) breakOff();
  try {
    const answer = await fetch(what, { ...init, signal: abort.signal });
    const text = await textOf(answer, watch.reset);
    return { status: answer.status, header: (name: string) => answer.headers.get(name), text };
  } catch {
    return unlessUnloading(watch.hasTimedOut ? timeoutReply : networkErrorReply);
  } finally {
    watch.stop();
    signal?.removeEventListener("abort", breakOff);
  }
}

/** Where the page itself was long in coming the server is slow, and what waits for it in the browser's queue is slower still. */
function slowness(): number {
  const [page] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  return page ? 3 * (page.responseStart - page.requestStart) : 0;
}

/**
 * For what can be asked for twice and somebody waits for: a phone that changes its network leaves connections behind that
 * never answer. The silent one is given up first: the browser's cache would let the next one wait for it.
 */
export async function retryOnTimeout(ask: (longest?: number) => Promise<Reply>): Promise<Reply> {
  for (const longest of timeouts.short) {
    const reply = await ask(longest + slowness());
    if (reply !== timeoutReply) return reply;
  }
  return ask();
}

declare global {
  /** The client's own files on their way, by their addresses. */
  var filesInFlight: Map<string, Promise<Reply>> | undefined;
}

/**
 * Whoever asks for the same file meanwhile gets the same answer, and at the start also later: the page's first lines ask before
 * its scripts do. After that the browser's cache has it.
 */
export async function fetchClientFile(address: string): Promise<Reply> {
  globalThis.filesInFlight ??= new Map();
  const files = globalThis.filesInFlight;
  const known = await files.get(address);
  // what has just got lost is asked for once more
  if (known && isValidFile(known)) return known;
  const coming = files.get(address) ?? retryOnTimeout((longest) => fetchText(address, {}, longest));
  files.set(address, coming);
  void coming.then((reply) => {
    if (!isValidFile(reply) || !isStarting()) files.delete(address);
  });
  return coming;
}
