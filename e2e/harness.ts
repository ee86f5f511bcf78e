/** Starts the practice server and opens the client as a phone would. */
import { existsSync } from "node:fs";
import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import type { Area } from "../server/area.ts";
import type { Company } from "../server/company.ts";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import { browserPath } from "./browser.ts";

let browser: Promise<Browser> | undefined;

const quiet = ["--disable-quic", "--no-first-run", "--disable-background-networking", "--disable-component-update"];
export const browserOptions = {
  executablePath: browserPath(),
  args: [...quiet, "--disable-sync"],
  // phones keep the pages that were left in their memory
  ignoreDefaultArgs: ["--disable-back-forward-cache"],
};

let viewsMove = false;
/** Views slide in, and early taps are ignored, as they are for users. Call it once in a test file. */
export function letViewsMove(): void {
  viewsMove = true;
}

/** Saves waiting: views and boxes show at once, and the client doesn't ignore taps on what has just appeared. */
export async function stopMotion(context: BrowserContext): Promise<void> {
  if (viewsMove) return;
  await context.addInitScript(() => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(
      "*, ::before, ::after { transition-duration: 0s !important; animation-duration: 1ms !important }",
    );
    document.adoptedStyleSheets.push(sheet);
    // after scrolling, the tap guard accepts each tap
    addEventListener("mousedown", () => dispatchEvent(new Event("wheel")), true);
  });
}

/** For tests that open pages in their own way; `closeBrowser` ends it. */
export function theBrowser(): Promise<Browser> {
  browser ??= chromium.launch(browserOptions);
  return browser;
}

export async function startServer(
  others: string[] = [],
  areas: ((company: Company) => Area)[] = [],
): Promise<PracticeServer> {
  const webRoots = [...others, "dist"];
  // each test would wait for pages that never come
  if (!webRoots.every(existsSync)) throw new Error("Build the client first: npm run build -- --samples");
  return createPracticeServer({ webRoots, areas });
}

export interface Phone {
  page: Page;
  context: BrowserContext;
  /** What the browser's console complained about. */
  complaints: string[];
}

export interface PhoneOptions {
  /** Comes with a live session. */
  account?: string;
  locale?: string;
  path?: string;
}

export async function openPhone(server: PracticeServer, options: PhoneOptions = {}): Promise<Phone> {
  const { account, locale = "en-US", path = account ? "/mobile/main.html" : "/" } = options;
  const viewport = { width: 390, height: 844 };
  const context = await (await theBrowser()).newContext({ viewport, isMobile: true, hasTouch: true, locale });
  context.setDefaultTimeout(30_000);
  await stopMotion(context);
  if (account) await context.request.get(`${server.url}/practice/as/${account}`);
  const page = await context.newPage();
  const complaints: string[] = [];
  page.on("console", (message) => {
    if (["error", "warning"].includes(message.type())) complaints.push(`${message.text()} ${message.location().url}`);
  });
  page.on("pageerror", (error) => complaints.push(String(error)));
  await page.goto(server.url + path);
  return { page, context, complaints };
}

/** What its routes still had to fetch is of no interest to anybody. */
export async function closePhone({ context }: Phone): Promise<void> {
  for (const one of [context, ...context.pages()]) await one.unrouteAll({ behavior: "ignoreErrors" });
  await context.close();
}

export async function closeBrowser(): Promise<void> {
  await (await browser)?.close();
  browser = undefined;
}

/** The page may be gone before it could answer, and nothing says that another one comes. */
export const pressBack = (page: Page): Promise<void> => page.evaluate("void setTimeout(() => history.back())");
