/** Starts the practice server and opens the client as a phone would. */
import { existsSync } from "node:fs";
import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import type { Company } from "../server/company.ts";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import type { Routes } from "../server/routes.ts";
import { browserPath } from "./browser.ts";

let browser: Promise<Browser> | undefined;

const quiet = ["--disable-quic", "--no-first-run", "--disable-background-networking", "--disable-component-update"];
export const browserOptions = {
  executablePath: browserPath(),
  args: [...quiet, "--disable-sync"],
  // phones have the back/forward cache, which Playwright turns off
  ignoreDefaultArgs: ["--disable-back-forward-cache"],
};

let viewsMove = false;
/**
 * Keeps animations on, and the tap guard, which ignores accidental taps. Call it once in a test file, outside the tests.
 */
export function letViewsMove(): void {
  viewsMove = true;
}

/** Turns off animations and the tap guard, so that tests don't have to wait for them. Does nothing after `letViewsMove`. */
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

/** The browser that all tests of a file share. `closeBrowser` closes it. */
export function theBrowser(): Promise<Browser> {
  browser ??= chromium.launch(browserOptions);
  return browser;
}

export async function startServer(
  extraWebRoots: string[] = [],
  routeCreators: ((company: Company) => Routes)[] = [],
): Promise<PracticeServer> {
  const webRoots = [...extraWebRoots, "dist"];
  // without a build, each test would fail only after its timeout
  if (!webRoots.every(existsSync)) throw new Error("Build the client first: npm run build -- --samples");
  return createPracticeServer({ webRoots, routeCreators });
}

export interface Phone {
  page: Page;
  context: BrowserContext;
  /** Errors and warnings in the browser's console. */
  complaints: string[];
}

export interface PhoneOptions {
  /** Opens the page with a running session of this account. */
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
    const { url } = message.location();
    // browsers request this file for pages that name no icon, such as settings.json
    const isAboutIcon = url.endsWith("/favicon.ico");
    if (["error", "warning"].includes(message.type()) && !isAboutIcon) complaints.push(`${message.text()} ${url}`);
  });
  page.on("pageerror", (error) => complaints.push(String(error)));
  await page.goto(server.url + path);
  return { page, context, complaints };
}

/** Closes the pages. Ignores errors of intercepted requests that are still in flight. */
export async function closePhone({ context }: Phone): Promise<void> {
  for (const target of [context, ...context.pages()]) await target.unrouteAll({ behavior: "ignoreErrors" });
  await context.close();
}

export async function closeBrowser(): Promise<void> {
  await (await browser)?.close();
  browser = undefined;
}

/**
 * Goes back without waiting for another page, as `page.goBack` would. The timeout lets `evaluate` return before the page is
 * unloaded.
 */
export const pressBack = (page: Page): Promise<void> => page.evaluate("void setTimeout(() => history.back())");
