/** Requests that the phone sends itself: no other origin stands in the way, and the session comes along. */
import { CapacitorCookies, CapacitorHttp, type HttpOptions } from "@capacitor/core";
import { environment } from "../app/address.ts";
import { timeouts } from "../app/network.ts";
import { networkErrorReply, type Reply, type Transport, timeoutReply } from "../net/transport.ts";
import { inTime, toBase64 } from "./native.ts";
import { prepareUpload } from "./upload.ts";

/** Pictures and sounds that the page asks for; the phone answers this address by a request of its own. */
export const carrier = "/_capacitor_http_interceptor_?u=";

function asReply(status: number, headers: Record<string, string>, data: unknown): Reply {
  const values = new Map(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
  // what comes as JSON has been read already
  const text = typeof data === "string" ? data : data === null || data === undefined ? "" : JSON.stringify(data);
  return { status, header: (name) => values.get(name.toLowerCase()) ?? null, text };
}

/** The phone's request goes on until it ends by itself; who has given up hears no more of it. */
function unlessAborted(answer: Promise<Reply>, signal: AbortSignal): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const giveUp = () => resolve(networkErrorReply);
    // one signal serves many requests
    const end = () => signal.removeEventListener("abort", giveUp);
    signal.addEventListener("abort", giveUp);
    answer.finally(end).then(resolve, reject);
  });
}

export const viaPhone: Transport = async (request) => {
  const { method, url, headers, body: data, signal, isLongPoll, onData } = request;
  if (signal?.aborted) return networkErrorReply;
  // what HTTP cannot carry fails here, as in a browser
  void new Headers(headers);
  const isText = data === undefined || typeof data === "string";
  const send = isText
    ? (options: HttpOptions) => CapacitorHttp.request({ ...options, data })
    : await prepareUpload(data);
  const readTimeout = isLongPoll ? timeouts.longPoll : timeouts.idle;
  const started = Date.now();
  const answer = send({
    url,
    method,
    headers: { "Accept-Language": navigator.languages.join(","), ...headers },
    responseType: "text",
    readTimeout,
    // without it a host that is not there keeps an Android phone waiting for minutes
    connectTimeout: readTimeout,
  }).then(
    (reply) => {
      onData?.();
      return asReply(reply.status, reply.headers, reply.data);
    },
    () => (Date.now() - started >= readTimeout ? timeoutReply : networkErrorReply),
  );
  return signal ? unlessAborted(answer, signal) : answer;
};

/** The content of a file of the server in base64, byte for byte; null when it gives none. */
export async function fetchBytes(url: string): Promise<string | null> {
  const address = carrier + encodeURIComponent(`${url}?cp=${Math.random()}`);
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(timeouts.idle) });
    return answer.status === 200 ? await toBase64(await answer.blob()) : null;
  } catch {
    return null;
  }
}

/** The phone's requests have cookies of their own; "" takes one away. */
export async function setCookie(key: string, value: string): Promise<void> {
  const url = environment.serverBase;
  await inTime(
    value === ""
      ? CapacitorCookies.deleteCookie({ url, key })
      : CapacitorCookies.setCookie({ url, key, value, path: "/" }),
  );
}
