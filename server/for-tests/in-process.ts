/** Answers a test's requests without a network, as one person of the practice company. */

import { CConfig } from "../../src/core/config.ts";
import { setTransport } from "../../src/net/transport.ts";
import { type Area, Refusal } from "../area.ts";
import { coreArea } from "../areas/core.ts";
import { type Company, makeCompany } from "../company.ts";
import { Events } from "../events.ts";

export interface InProcess {
  company: Company;
  /** Every call so far: "POST /KVB/…". */
  calls: string[];
  /** Calls that are refused while they stand here. */
  refused: Set<string>;
  /** Calls that are answered, but whose answers get lost while they stand here. */
  lost: Set<string>;
  /** Has done its part, and lets a page wait for the answer as long as this takes. */
  holdBack: ((call: string) => Promise<unknown>) | null;
  /** Who is asking; 4 is the administrator. */
  userId: number;
  /** Which of the user's devices. */
  session: string;
  events: Events;
}

export function answerInProcess(areas: ((company: Company) => Area)[]): InProcess {
  const company = makeCompany("practice");
  const events = new Events();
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
    // a form knows only here how its parts are kept apart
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
        // the server's texts come in English, whatever the page speaks
        header: (key) => (key === "x-locale" ? undefined : all.get(key.toLowerCase())),
        raw: Buffer.from(await sent.arrayBuffer()),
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

/** Keeps the next answer on its way: `isMade` waits until the server has done its part, `arrive` lets the page have it. */
export function holdNextReply(server: InProcess): { isHandled: Promise<void>; send(): void } {
  let send = () => {};
  const isHandled = new Promise<void>((made) => {
    server.holdBack = () => {
      server.holdBack = null;
      made();
      return new Promise<void>((done) => {
        send = done;
      });
    };
  });
  return { isHandled, send: () => send() };
}
