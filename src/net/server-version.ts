/** Requests the server's version, for which no login is needed. */
import { environment, makeCacheBustingQuery } from "../app/address.ts";
import { CConfig } from "../core/config.ts";
import { MIMETYPE } from "./content-types.ts";
import { type Reply, send, sendWithRetry } from "./transport.ts";

const maxRetries = 5;
/** Number of retries since the page's start, for all hosts together. */
let retryCount = 0;

/** Retries immediately while the server is busy (status 600). */
export async function fetchVersionReply(
  host = environment.serverBaseUrl,
  accept: string = MIMETYPE.INI,
  signal?: AbortSignal,
): Promise<Reply> {
  const url = `${host}/KVB/CLI/GetAppVersion${makeCacheBustingQuery()}`;
  const request = { method: "GET", url, headers: { Accept: accept } };
  const reply = await (signal ? send({ ...request, signal }) : sendWithRetry(request));
  if (reply.status !== 600 || retryCount >= maxRetries) return reply;
  retryCount += 1;
  return fetchVersionReply(host, accept, signal);
}

/** Returns 0 if the response contains no version. It may come from another program, and have any content. */
export function readVersion({ status, text }: Reply): number {
  const tree = new CConfig();
  if (status === 200) tree.fillFromIni(text);
  const rawVersion = tree.ReadRawValue("", "Version");
  return typeof rawVersion === "number" ? rawVersion : 0;
}
