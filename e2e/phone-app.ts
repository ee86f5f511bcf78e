/** Runs the client as in the phone app: the pages come from one host, the server is another one, and plugins are simulated. */
import { cp, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, extname, join } from "node:path";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { makePhoneAppFolder } from "../scripts/phone-folder.ts";
import type { PracticeServer } from "../server/practice.ts";
import { browserOptions, stopMotion, theBrowser } from "./harness.ts";
import { PhoneState, pluginsOf, troubleOf } from "./phone-plugins.ts";

const types: Record<string, string> = {
  ".css": "text/css",
  ".html": "text/html",
  ".js": "text/javascript",
  ".json": "application/json",
  ".mp3": "audio/mpeg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".woff2": "font/woff2",
};

/** Address prefix of requests that the app intercepts and sends itself. */
const interceptorPath = "/_capacitor_http_interceptor_";

/** Runs in the page before its scripts, like Capacitor's bridge. */
function bridge(plugins: Record<string, string[]>): void {
  const page = globalThis as unknown as Record<string, unknown> & {
    callPhone(plugin: string, method: string, options: unknown): Promise<{ answer?: unknown; error?: object | null }>;
    isSilent(): Promise<boolean>;
  };
  // the client's timeout for plugins is 3 s: let it fire only if the test simulates a silent plugin, not on a slow machine
  const later = setTimeout;
  page.setTimeout = (run: () => void, time: number, ...given: unknown[]) =>
    later(time === 3000 ? async () => (await page.isSilent()) && run() : run, time, ...given);
  const listeners = new Map<string, ((data: unknown) => void)[]>();
  const nativePromise = async (plugin: string, method: string, options: unknown) => {
    const { answer, error } = await page.callPhone(plugin, method, options);
    if (error !== undefined) throw error && Object.assign(new Error(), error);
    return answer;
  };
  const nativeCallback = (plugin: string, method: string, o: { eventName?: string }, run: (data: unknown) => void) => {
    const name = `${plugin}.${o.eventName ?? method}`;
    if (method !== "removeListener") {
      listeners.set(name, [...(listeners.get(name) ?? []), run]);
      void page.callPhone(plugin, method, o);
    }
    return name;
  };
  const listening = ["addListener", "removeListener"].map((name) => ({ name, rtype: "callback" }));
  const PluginHeaders = Object.entries(plugins).map(([name, methods]) => ({
    name,
    methods: [
      ...methods.map((method) => ({ name: method, rtype: method === "watchPosition" ? "callback" : "promise" })),
      ...listening,
    ],
  }));
  // Capacitor's requests are never synchronous
  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL) {
    open.call(this, method, url, true);
  };
  const convertFileSrc = (path: string) => location.origin + path.replace("file://", "/_capacitor_file_");
  Object.assign(page, {
    androidBridge: {},
    Capacitor: { PluginHeaders, nativePromise, nativeCallback, convertFileSrc },
    CapacitorWebXMLHttpRequest: { open },
    tellPage: (name: string, data: unknown) => {
      for (const run of listeners.get(name) ?? []) run(data);
    },
  });
}

/** Returns the server's address with another host name than that of the pages, so that they share no cookies. */
export const hostOf = ({ url }: PracticeServer): string => url.replace("http://localhost", "127.0.0.1");

export async function changeFile(path: string, change: (text: string) => string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, change(await readFile(path, "utf8").catch(() => "")));
}

/**
 * Copies the client without modules and emojis, because an update reads each file twice. Returns the folder, which replaces
 * "dist" for server and phone. The caller removes it.
 */
export async function smallClient(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "client-"));
  const all: { file: string }[] = JSON.parse(await readFile("dist/files.json", "utf8"));
  const list = all.filter(({ file }) => !file.startsWith("images/emoji/"));
  await Promise.all(list.map(({ file }) => cp(join("dist", file), join(folder, file))));
  await writeFile(join(folder, "files.json"), JSON.stringify(list));
  return folder;
}

/** Simulates that the app was updated before: its pages come from another folder. */
export async function laterVersion({ state }: PhoneApp): Promise<string> {
  const folder = join(state.disk, "DATA/client/1797000000000");
  await cp(state.pages, folder, { recursive: true });
  state.pages = folder;
  return folder;
}

/** Changes the first file that matches, and returns its name. */
export async function damage(folder: string, file: RegExp, change: (text: string) => string): Promise<string> {
  const name = (await readdir(folder, { recursive: true })).find((one) => file.test(one))!;
  await changeFile(join(folder, name), change);
  return name;
}

export async function typeHost(page: Page, host: string): Promise<void> {
  await page.locator("#idResetHostName").fill(host);
  await page.keyboard.press("Enter");
}

export async function chooseHost(page: Page, host: string): Promise<void> {
  await typeHost(page, host);
  await page.locator("#idLoginUserName").waitFor();
}

/** Timeout in ms. Pages of the app are slower than in a browser, because each plugin call goes through the test. */
export const patience = 90_000;

export async function submitLogin(page: Page, account: string): Promise<void> {
  await page.locator("#idLoginUserName").fill(account);
  await page.locator("#idLoginPs").fill("practice");
  await page.locator("#idLoginBtn").click();
}

/** Fills in the login form, and waits for the main list. */
export async function logInAs(page: Page, account: string): Promise<void> {
  await submitLogin(page, account);
  await page.locator("#idListRequestAndApproval").waitFor();
}

/** Chooses the host and logs in. Waits for the main list. */
export async function logIn(page: Page, host: string, account = "employee"): Promise<void> {
  await chooseHost(page, host);
  await logInAs(page, account);
}

/** Timeout for updates in ms. */
export const updateTime = 120_000;

/** Taps "Update now", and returns the text of the message box that shows the result. */
export async function updateNow(page: Page): Promise<string> {
  await page.getByLabel("System Settings").click();
  await page.getByText("Update now").click();
  const box = page.locator(".message-box", { hasText: "Update now" });
  await box.waitFor({ timeout: updateTime });
  const result = await box.innerText();
  await box.getByRole("button").click();
  return result;
}

export class PhoneApp {
  readonly state: PhoneState;
  readonly complaints: string[] = [];
  page!: Page;
  private context: BrowserContext | undefined;
  private readonly files: Server;
  /** Events that wait for a listener, as on a real phone. */
  private readonly waiting = new Map<string, unknown[]>();
  /** Names of the events that have a listener. */
  private readonly listenedTo = new Set<string>();

  /** True if `end` can be called. The app then has its own browser process, with a profile on the disk. */
  private readonly canEnd: boolean;

  private constructor(state: PhoneState, canEnd: boolean) {
    this.state = state;
    this.canEnd = canEnd;
    this.files = createServer((request, response) => {
      void this.answerPage(request.url!).then(
        ({ status = 200, type, body }) => response.writeHead(status, { "Content-Type": type }).end(body),
        // the file is missing, or the intercepted request has failed
        () => (request.url!.startsWith(interceptorPath) ? response.destroy() : response.writeHead(404).end()),
      );
    });
  }

  static async install(client = "dist", canEnd = false): Promise<PhoneApp> {
    const disk = await mkdtemp(join(tmpdir(), "phone-"));
    await makePhoneAppFolder(client, join(disk, "app"));
    const app = new PhoneApp(new PhoneState(join(disk, "app"), disk), canEnd);
    await new Promise<void>((resolve) => app.files.listen(0, "127.0.0.1", resolve));
    return app;
  }

  get address(): string {
    return `http://localhost:${(this.files.address() as AddressInfo).port}`;
  }

  private async answerPage(url: string) {
    const { pathname, searchParams } = new URL(url, this.address);
    if (pathname.startsWith(interceptorPath)) {
      const { status, headers, body } = await this.state.http.send("GET", searchParams.get("u")!);
      return { status, type: headers["content-type"] ?? "", body };
    }
    const path = decodeURIComponent(pathname);
    const isOnDisk = path.startsWith("/_capacitor_file_");
    const file = isOnDisk ? path.slice(17) : join(this.state.pages, path === "/" ? "index.html" : path);
    return { type: types[extname(file)] ?? "application/octet-stream", body: await readFile(file) };
  }

  /** Restarts the app. The storage of its pages stays, session cookies don't. */
  async start(): Promise<Page> {
    // close the old page first, because it would log in again
    await this.leave();
    this.state.http.cookies.clear();
    return this.open();
  }

  /** Kills the app's process, as phones do when they need memory. Storage that isn't on the disk yet is lost. */
  async end(): Promise<void> {
    const context = this.context!;
    const session = await context.browser()!.newBrowserCDPSession();
    const { processInfo } = await session.send("SystemInfo.getProcessInfo");
    const isGone = context.waitForEvent("close");
    process.kill(processInfo.find(({ type }) => type === "browser")!.id, "SIGKILL");
    await isGone;
    this.context = undefined;
  }

  /** Hides the page for a moment, as when a user leaves an app, and then closes it. */
  private async leave(): Promise<void> {
    if (!this.page || this.page.isClosed()) return;
    const isHidden = this.page.evaluate(() => {
      document.dispatchEvent(new Event("visibilitychange"));
      return new Promise((done) => setTimeout(done, 50));
    });
    // fails if the page has crashed or is just navigating
    await isHidden.catch(() => {});
    await this.page.close();
  }

  /** Opens the first page again and keeps all cookies, as after an update. */
  async open(): Promise<Page> {
    this.context ??= await this.prepare();
    await this.leave();
    this.listenedTo.clear();
    this.page = await this.context.newPage();
    this.page.on("console", (message) => {
      if (["error", "warning"].includes(message.type())) this.complaints.push(message.text());
    });
    this.page.on("pageerror", (error) => this.complaints.push(String(error)));
    await this.page.goto(this.address);
    return this.page;
  }

  private async prepare(): Promise<BrowserContext> {
    const userAgent =
      "Mozilla/5.0 (Linux; Android 15; HUAWEI P70) AppleWebKit/537.36 Chrome/140.0 Mobile Safari/537.36";
    const size = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
    const options = { ...size, userAgent, locale: "en-US" };
    const context = this.canEnd
      ? await chromium.launchPersistentContext(join(this.state.disk, "web"), { ...browserOptions, ...options })
      : await (await theBrowser()).newContext(options);
    context.setDefaultTimeout(patience);
    await stopMotion(context);
    const plugins = pluginsOf(this.state, await readFile("public/sounds/beep.mp3"));
    await context.exposeFunction("callPhone", async (plugin: string, method: string, options: never) => {
      if (method === "addListener") return this.listen(`${plugin}.${(options as { eventName: string }).eventName}`);
      const trouble = await troubleOf(this.state, plugin, method, options);
      if (trouble) return trouble;
      try {
        const answer = (await plugins[plugin]![method]!(options ?? ({} as never))) ?? {};
        if (method === "watchPosition") setTimeout(() => void this.moveTo(this.state.position).catch(() => {}));
        if (/^setServer.*Path$/.test(method)) setTimeout(() => void this.page.goto(this.address).catch(() => {}));
        return { answer };
      } catch (error) {
        return { error: { message: String(error), ...(error as object) } };
      }
    });
    await context.exposeFunction("isSilent", () => /never|late/.test(this.state.trouble?.how ?? ""));
    const names = Object.entries(plugins).map(([name, methods]) => [name, Object.keys(methods)]);
    await context.addInitScript(bridge, Object.fromEntries(names));
    return context;
  }

  private async listen(name: string): Promise<object> {
    this.listenedTo.add(name);
    for (const data of this.waiting.get(name) ?? []) setTimeout(() => void this.emit(name, data));
    this.waiting.delete(name);
    return {};
  }

  private emit = (name: string, data: unknown): Promise<void> =>
    this.page.evaluate(
      ([event, given]) =>
        (globalThis as unknown as { tellPage(name: unknown, data: unknown): void }).tellPage(event, given),
      [name, data],
    );

  /** Tells the page where the phone is; null if it has no signal. */
  async moveTo(position: PhoneState["position"]): Promise<void> {
    this.state.position = position;
    if (position) await this.emit("Geolocation.watchPosition", { coords: position });
  }

  pressBack = (): Promise<void> => this.emit("App.backButton", { canGoBack: true });
  showKeyboard = (): Promise<void> => this.emit("Keyboard.keyboardDidShow", { keyboardHeight: 300 });

  /** Keeps the event until there is a listener. */
  private async emitTap(name: string, data: object): Promise<void> {
    if (this.listenedTo.has(name)) await this.emit(name, data);
    else this.waiting.set(name, [data]);
  }

  tapPush = (payload: string): Promise<void> => this.emitTap("PushKit.tapped", { payload });

  /** Pass `isStarted` false if the tap starts the app. */
  async tapNotification(notification: object, isStarted = true): Promise<void> {
    if (!isStarted) this.listenedTo.clear();
    const name = "LocalNotifications.localNotificationActionPerformed";
    await this.emitTap(name, { actionId: "tap", notification });
  }

  async remove(): Promise<void> {
    await this.context?.close();
    this.files.closeAllConnections();
    await new Promise((resolve) => this.files.close(resolve));
    await rm(this.state.disk, { recursive: true, force: true });
  }
}
