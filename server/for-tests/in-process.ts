/** Handles the client's requests without a network, as one person of the practice company. */

import { CConfig } from "../../src/core/config.ts";
import { setTransport } from "../../src/net/transport.ts";
import { type Company, makeCompany } from "../company.ts";
import { EventQueue } from "../events.ts";
import { createUserAndCompanyRoutes } from "../routes/core.ts";
import { Refusal, type Routes } from "../routes.ts";

export interface InProcessServer {
  company: Company;
  /** All calls so far, such as "POST /KVB/LCore/User/Get". */
  calls: string[];
  /** Calls that fail with an error. */
  refusedCalls: Set<string>;
  /** Calls that are executed, but whose responses get lost. */
  lostCalls: Set<string>;
  /** Delays the response to an executed call until the returned promise resolves. */
  delayResponse: ((call: string) => Promise<unknown>) | null;
  /** Id of the logged-in user; 4 is the administrator. */
  userId: number;
  /** Session id of the user's device. */
  session: string;
  events: EventQueue;
}

export function startInProcessServer(routeCreators: ((company: Company) => Routes)[]): InProcessServer {
  const company = makeCompany("practice");
  const events = new EventQueue();
  const routes: Routes = Object.assign(
    createUserAndCompanyRoutes(company, events, async () => []),
    ...routeCreators.map((make) => make(company)),
  );
  const server: InProcessServer = {
    company,
    calls: [],
    refusedCalls: new Set(),
    lostCalls: new Set(),
    delayResponse: null,
    userId: 4,
    session: "",
    events,
  };
  const makeReply = (status: number, text: string, errorId: string | null = null) => ({
    status,
    text,
    header: (name: string) => (name.toLowerCase() === "x-helpid" ? errorId : null),
  });
  setTransport(async ({ method, url, headers = {}, body }) => {
    const parsedUrl = new URL(url, "http://localhost");
    const routeName = `${method} ${decodeURIComponent(parsedUrl.pathname)}`;
    server.calls.push(routeName);
    const bodyTree = new CConfig();
    if (typeof body === "string") bodyTree.fillFromIni(body);
    // `Response` encodes a form and adds a content type, which contains the boundary between the form's parts
    const encodedBody = new Response(body);
    const formHeaders =
      body instanceof FormData ? { "content-type": encodedBody.headers.get("content-type") ?? "" } : {};
    const allHeaders = new Map(
      Object.entries({ ...headers, ...formHeaders }).map(([key, value]) => [key.toLowerCase(), value]),
    );
    try {
      const handler = routes[routeName];
      if (!handler || server.refusedCalls.has(routeName)) throw new Refusal("err.practice.refused", routeName);
      const reply = await handler({
        user: company.people.get(server.userId)!,
        company,
        body: bodyTree,
        query: parsedUrl.searchParams,
        // hide the client's language, so that the server's texts are English
        header: (key) => (key === "x-locale" ? undefined : allHeaders.get(key.toLowerCase())),
        rawBody: Buffer.from(await encodedBody.arrayBuffer()),
        session: server.session,
        push: (...event) => events.push(...event),
      });
      await server.delayResponse?.(routeName);
      if (server.lostCalls.has(routeName)) return makeReply(0, "");
      return makeReply(200, reply instanceof CConfig ? reply.toIni() : String(reply?.body ?? ""));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return makeReply(error.httpStatus, error.message, error.errorId);
    }
  });
  return server;
}

/** Delays the next response. `whenHandled` resolves when the call was executed; `send()` sends the response. */
export function delayNextResponse(server: InProcessServer): { whenHandled: Promise<void>; send(): void } {
  let sendResponse = () => {};
  const whenHandled = new Promise<void>((markHandled) => {
    server.delayResponse = () => {
      server.delayResponse = null;
      markHandled();
      return new Promise<void>((resolve) => {
        sendResponse = resolve;
      });
    };
  });
  return { whenHandled, send: () => sendResponse() };
}
