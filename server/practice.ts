/** The practice server: an HTTP server with a small company in its memory. It listens on this machine only. */
import { statSync } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { defaultSettings, type Settings } from "../src/app/settings.ts";
import { CConfig } from "../src/core/config.ts";
import { type Company, makeCompany } from "./company.ts";
import { EventQueue } from "./events.ts";
import { SimulatedFaults } from "./faults.ts";
import { ClientFileServer } from "./files.ts";
import { compressReply, convertErrorToReply, makeErrorReply, omitUnchangedBody, readBody, toReply } from "./http.ts";
import { createPublicRoutes, type PublicApiCall } from "./routes/client.ts";
import { createUserAndCompanyRoutes, type InstalledModule } from "./routes/core.ts";
import { createMapRoutes } from "./routes/map.ts";
import { type ApiCall, Refusal, type Reply, type Routes } from "./routes.ts";
import { cookieName, SessionStore } from "./sessions.ts";

export interface PracticeServerOptions {
  /**
   * Without a port, the system picks a free one; `url` of the server tells which.
   */
  port?: number;
  /** Folders of the built client. A file is taken from the first folder that has it. */
  webRoots: string[];
  /**
   * Their routes are added last and replace earlier ones of the same name, which lets a test
   * override a built-in route.
   */
  routeCreators?: ((company: Company) => Routes)[];
}

export interface PracticeServer {
  url: string;
  company: Company;
  faults: SimulatedFaults;
  sessions: SessionStore;
  events: EventQueue;
  close(): Promise<void>;
}

/** `practice.ts` of a business module: its routes and sample data. */
type RouteFile = { default: (company: Company) => Routes };
/**
 * Vite expands this call when it transforms the code, so the pattern has to be a literal. With
 * `eager`, the modules are loaded at once and their routes can be collected without waiting.
 */
const moduleRouteFiles = import.meta.glob<RouteFile>("../modules/*/practice.ts", { eager: true });
const serverRouteFiles = import.meta.glob<RouteFile>("./routes/*-routes.ts", { eager: true });

async function findInstalledModules(webRoots: string[]): Promise<InstalledModule[]> {
  const modules: InstalledModule[] = [];
  for (const root of webRoots) {
    const folder = join(root, "DRes/Plugin");
    // A root without a Plugin folder simply contributes no modules. Sorting keeps the order
    // independent of the file system.
    for (const moduleName of (await readdir(folder).catch(() => [])).sort()) {
      const entryFileInfo = await stat(join(folder, moduleName, "fend/mobile/js/entry.js")).catch(() => null);
      // The time of the last change serves as the version, so a rebuilt entry file gets a new one.
      if (entryFileInfo) modules.push({ stBModName: moduleName, stVer: String(Math.round(entryFileInfo.mtimeMs)) });
    }
  }
  return modules;
}

/** Time of the client's build, in seconds. */
function readBuildTimeSeconds(webRoots: string[]): number {
  // The first root that has the page decides, as with served files. If none has it, the time is 0.
  const pageFileInfos = webRoots.map((root) => statSync(join(root, "mobile/main.html"), { throwIfNoEntry: false }));
  return Math.round((pageFileInfos.find((file) => file)?.mtimeMs ?? 0) / 1000);
}

/** Reads the settings, except those in the last folder: it has the built client, whose settings may be a real company's. */
async function readCustomSettings(webRoots: string[]): Promise<Partial<Settings>> {
  // A missing file counts as empty settings. Text that isn't valid JSON makes the parsing below
  // throw, and then the server doesn't start.
  const readSettingsText = (root: string) => readFile(join(root, "mobile/settings.json"), "utf8").catch(() => "{}");
  const settingsTexts = await Promise.all(webRoots.slice(0, -1).map(readSettingsText));
  // `Object.assign` lets later values win, so the order is reversed to give the first folder
  // precedence. For the roots A, B and C, the settings of B are applied first and then those of A.
  return Object.assign({}, ...settingsTexts.reverse().map((text) => JSON.parse(text)));
}

function sessionCookieOf(request: IncomingMessage): string {
  // The name must stand at the beginning or after a semicolon, so a cookie whose name merely ends
  // the same way isn't taken. Without a match the result is "".
  return new RegExp(`(?:^|;\\s*)${cookieName}=([^;]*)`).exec(request.headers.cookie ?? "")?.[1] ?? "";
}

/**
 * Builds the company and the routes first and starts listening last, so no request can meet a
 * server that is only half set up. The returned parts are the live ones, which lets tests change
 * people, push events or add faults while it runs.
 */
export async function createPracticeServer(options: PracticeServerOptions): Promise<PracticeServer> {
  const company = makeCompany(defaultSettings.schemeTag);
  const sessions = new SessionStore(company);
  const events = new EventQueue();
  const faults = new SimulatedFaults();
  const fileServer = new ClientFileServer(options.webRoots);
  // The build time is passed as a function and can be read anew for a later call, whereas the
  // custom settings are read once, at the start.
  const publicRoutes = {
    ...createPublicRoutes(company, () => readBuildTimeSeconds(options.webRoots)),
    ...createMapRoutes(await readCustomSettings(options.webRoots)),
  };
  // On equal names the later source wins: first the routes of users and company, then those of the
  // server's route files, of the modules, and of the options.
  const routes: Routes = Object.assign(
    createUserAndCompanyRoutes(company, events, () => findInstalledModules(options.webRoots)),
    ...[...Object.values(serverRouteFiles), ...Object.values(moduleRouteFiles)].map((one) => one.default(company)),
    ...(options.routeCreators ?? []).map((make) => make(company)),
  );

  // These handlers get the bare cookie, because they run before the check for a logged-in user.
  // Header names are in lower case, as Node delivers them.
  const loginRoutes: Record<string, (call: PublicApiCall, cookie: string) => Reply> = {
    "GET /KVB/Auth/LoginBegin": ({ header }) => {
      const { id, cookie } = sessions.beginLogin(header("x-stayloggedin") === "yes");
      return { headers: { "X-SID": id, "Set-Cookie": cookie }, body: "" };
    },
    "GET /KVB/Auth/LoginAnswer": ({ header }, cookie) => {
      const sessionCookie = sessions.finishLogin(cookie, header("x-user") ?? "", header("x-answer") ?? "");
      return { headers: { "Set-Cookie": sessionCookie }, body: "" };
    },
    "POST /KVB/Auth/Logout": (_, cookie) => {
      sessions.endSession(cookie);
      // A `Max-Age` of 0 makes the browser delete its cookie; the session itself has ended on the
      // server just before.
      return { headers: { "Set-Cookie": `${cookieName}=; Path=/; Max-Age=0` }, body: "" };
    },
    "GET /KVB/CLI/VerifySession": (_, cookie) => {
      if (!sessions.userOf(cookie)) throw new Refusal("err.websvo.invalid_session", "", 401);
      return { body: "" };
    },
  };

  // Tries the kinds of address in a fixed order and returns a reply or throws; `handleRequest`
  // turns the error into a reply. Whatever has to work before a login comes ahead of the check for
  // a session.
  async function answerRequest(request: IncomingMessage): Promise<Reply> {
    const url = new URL(request.url ?? "/", "http://localhost");
    // Decoding comes after `URL` has resolved the dot segments, so it can bring up new ones:
    // "/..%2fsecret.js" becomes "/../secret.js". The file server therefore has to check the path
    // itself. A malformed escape throws here.
    const path = decodeURIComponent(url.pathname);
    const routeName = `${request.method} ${path}`;
    const cookie = sessionCookieOf(request);
    const readHeader = (key: string) => request.headers[key]?.toString();
    const call: PublicApiCall = { header: readHeader, query: url.searchParams };
    if (path === "/") return { status: 302, headers: { Location: "/mobile/login.html" }, body: "" };
    if (routeName === "GET /GatherFiles") return fileServer.joinFiles(url.searchParams);
    if (publicRoutes[routeName]) return toReply(publicRoutes[routeName](call));
    if (loginRoutes[routeName]) {
      // only scripts may send these requests: a link or a picture with such an address could end the user's session
      if (!["empty", undefined].includes(readHeader("sec-fetch-dest")))
        throw new Refusal("err.websvo.no_right", "", 403);
      return loginRoutes[routeName](call, cookie);
    }
    // logs in without the form, for tests and measurements; the accounts' passwords are public
    if (path.startsWith("/practice/as/")) {
      // 13 is the length of "/practice/as/", so "/practice/as/hr" leaves "hr".
      const user = [...company.people.values()].find((one) => one.account?.login === path.slice(13));
      if (!user) throw new Refusal("err.websvo.invalid_user", "", 404);
      return { headers: { "Set-Cookie": sessions.openSession(user) }, body: "" };
    }
    const user = sessions.userOf(cookie);
    if (path.startsWith("/KVB/")) {
      // Checked before the route is looked up, so without a session even an unknown call gets 401
      // and not 404. The body is read only after both checks.
      if (!user) throw new Refusal("err.websvo.invalid_session", "", 401);
      const handler = routes[routeName];
      if (!handler) throw new Refusal("err.websvo.no_such_call", routeName, 404);
      return toReply(await handler(await parseApiCall(request, call, user)));
    }
    // Client files need no session, since the login page has to load before there is one.
    const fileReply = await fileServer.serveFile(path, url.searchParams, request.headers);
    if (!fileReply) throw new Refusal("err.websvo.no_file", path, 404);
    return fileReply;
  }

  async function parseApiCall(request: IncomingMessage, call: PublicApiCall, user: ApiCall["user"]): Promise<ApiCall> {
    const rawBody = await readBody(request);
    const body = new CConfig();
    const type = request.headers["content-type"] ?? "";
    // With another content type `body` stays empty, and the handler has to use `rawBody`, for
    // instance for an uploaded file.
    if (type.startsWith("text/ini")) body.fillFromIni(rawBody.toString());
    else if (type.startsWith("application/json")) body.fillFromJson(rawBody.toString());
    const session = sessionCookieOf(request);
    return { ...call, user, company, body, rawBody, session, push: (...event) => events.push(...event) };
  }

  // Applies a simulated fault, if one is due, before the normal answer. The order matters: delays
  // come first, then the execution whose reply is lost, then the ways of not replying.
  async function handleRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const fault = faults.takeFault(request.url ?? "");
    if (fault?.delayMs) await sleep(fault.delayMs);
    await fault?.responseBlocker;
    // Both the reply and an error are dropped here, because only the effect on the company counts.
    if (fault?.isExecutedFirst) await answerRequest(request).catch(() => {});
    // The response is left open on purpose; the client waits until it gives up or the server
    // closes.
    if (fault?.staysUnanswered) return;
    if (fault?.closesConnection) {
      request.socket.destroy();
      return;
    }
    let reply: Reply;
    if (fault?.status) {
      reply = makeErrorReply(request, fault.status, fault.errorId, fault.body);
    } else {
      // The unchanged body is removed before compression, so no work goes into bytes that aren't
      // sent. Errors of these two steps also become error replies.
      reply = await answerRequest(request)
        .then((result) => compressReply(omitUnchangedBody(result, request), request))
        .catch((error) => convertErrorToReply(error, request));
    }
    // The length is counted in bytes, because a character such as "林" takes three in UTF-8. The
    // reply's own headers come last and can replace these defaults.
    response.writeHead(reply.status ?? 200, {
      "X-Content-Type-Options": "nosniff",
      "Content-Length": Buffer.byteLength(reply.body),
      ...reply.headers,
    });
    response.end(reply.body);
  }

  // Node's 5 seconds are too short for a busy computer: a request that arrives late would find its connection closed
  const server = createServer({ keepAliveTimeout: 60_000 }, (request, response) => {
    // Without this handler, a failure while writing the response would be an unhandled rejection,
    // which by default ends the Node process.
    handleRequest(request, response).catch(() => response.destroy());
  });
  // Waits until the port is open, because the address is read right after. A port that is already
  // in use rejects the promise.
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(options.port ?? 0, "127.0.0.1", resolve);
  });
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    company,
    faults,
    sessions,
    events,
    async close() {
      // Open connections, such as those of long polls or unanswered requests, would keep
      // `server.close` from finishing, so they are cut first.
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
      events.stop();
    },
  };
}
