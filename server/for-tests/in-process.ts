/** Handles the client's requests without a network, as one person of the practice company. */

import { CConfig } from "../../src/core/config.ts";
import { setTransport } from "../../src/net/transport.ts";
import { type Area, Refusal } from "../area.ts";
import { coreArea } from "../areas/core.ts";
import { type Company, makeCompany } from "../company.ts";
import { EventQueue } from "../events.ts";

export interface InProcess {
  company: Company;
  /** All calls so far, such as "POST /KVB/LCore/User/Get". */
  calls: string[];
  /** Calls that fail with an error. */
  refused: Set<string>;
  /** Calls that are executed, but whose responses get lost. */
  lost: Set<string>;
  /** Delays the response to an executed call until the returned promise resolves. */
  holdBack: ((call: string) => Promise<unknown>) | null;
  /** Id of the logged-in user; 4 is the administrator. */
  userId: number;
  /** Session id of the user's device. */
  session: string;
  events: EventQueue;
}

export function answerInProcess(areas: ((company: Company) => Area)[]): InProcess {
  const company = makeCompany("practice");
  const events = new EventQueue();
  const area: Area = Object.assign(
    coreArea(company, events, async () => []),
    ...areas.map((make) => make(company)),
  );
  const server: InProcess = {
    company,
    calls: [],
    refused: new Set(),
    lost: new Set(),
    holdBack: null,
    userId: 4,
    session: "",
    events,
  };
  const answer = (status: number, text: string, helpId: string | null = null) => ({
    status,
    text,
    header: (name: string) => (name.toLowerCase() === "x-helpid" ? helpId : null),
  });
  setTransport(async ({ method, url, headers = {}, body }) => {
    const address = new URL(url, "http://localhost");
    const name = `${method} ${decodeURIComponent(address.pathname)}`;
    server.calls.push(name);
    const tree = new CConfig();
    if (typeof body === "string") tree.OpenIni(body);
    // `Response` encodes a form and adds a content type, which contains the boundary between the form's parts
    const sent = new Response(body);
    const form = body instanceof FormData ? { "content-type": sent.headers.get("content-type") ?? "" } : {};
    const all = new Map(Object.entries({ ...headers, ...form }).map(([key, value]) => [key.toLowerCase(), value]));
    try {
      const handler = area[name];
      if (!handler || server.refused.has(name)) throw new Refusal("err.practice.refused", name);
      const reply = await handler({
        user: company.people.get(server.userId)!,
        company,
        body: tree,
        query: address.searchParams,
        // hide the client's language, so that the server's texts are English
        header: (key) => (key === "x-locale" ? undefined : all.get(key.toLowerCase())),
        rawBody: Buffer.from(await sent.arrayBuffer()),
        session: server.session,
        push: (...event) => events.push(...event),
      });
      await server.holdBack?.(name);
      if (server.lost.has(name)) return answer(0, "");
      return answer(200, reply instanceof CConfig ? reply.SaveIni() : String(reply?.body ?? ""));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return answer(error.status, error.message, error.helpId);
    }
  });
  return server;
}

/** Delays the next response. `isHandled` resolves when the call was executed; `send()` sends the response. */
export function holdNextReply(server: InProcess): { isHandled: Promise<void>; send(): void } {
  let send = () => {};
  const isHandled = new Promise<void>((markHandled) => {
    server.holdBack = () => {
      server.holdBack = null;
      markHandled();
      return new Promise<void>((resolve) => {
        send = resolve;
      });
    };
  });
  return { isHandled, send: () => send() };
}
