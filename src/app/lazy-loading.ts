/**
 * Loads scripts and styles after the page's start. Each file is first requested by `fetchClientText`, which has a
 * timeout and retries. The browser's own loading then finds it in the cache. Without this:
 * - a module that failed to load once would fail until the page is reloaded
 * - the browser would wait for minutes on a dead connection
 */
import { pause } from "../core/pause.ts";
import { once, shareWorkPerKey } from "../core/shared-work.ts";
import { environment } from "./address.ts";
import { fetchClientText } from "./page.ts";

/** Resolves when the element has loaded. Sets the address as its id, by which third-party code finds loaded files. */
function waitForLoad(element: HTMLScriptElement | HTMLLinkElement, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    element.onload = () => {
      element.id = address;
      resolve();
    };
    element.onerror = () => reject(new Error(`Unable to load ${address}`));
  });
}

/** Scripts that `waitForScripts` waits for. The key is a script's address, or a list of scripts. */
export const requestedScripts = new Map<unknown, Promise<unknown>>();

/** Resolves when all requested scripts have run or failed, including those that they request themselves. */
export async function waitForScripts(): Promise<void> {
  for (let settledCount = 0; settledCount < requestedScripts.size; ) {
    settledCount = requestedScripts.size;
    await Promise.allSettled(requestedScripts.values());
  }
}

async function runScript(src: string): Promise<void> {
  await fetchClientText(src);
  const script = Object.assign(document.createElement("script"), { src, async: false });
  const loadingPromise = waitForLoad(script, src);
  document.head.append(script);
  await loadingPromise;
}

/** Runs a classic script, but each address only once. */
export const loadScript = shareWorkPerKey(once, (src: string) => {
  const promise = runScript(src);
  requestedScripts.set(src, promise);
  return promise;
});

const linksByHref = new Map<string, HTMLLinkElement>();

/**
 * Loads a style sheet, but each address only once. The sheets are in the order of the calls, because a later sheet
 * overrides the earlier ones.
 */
export const loadStyle = shareWorkPerKey(once, async (href: string): Promise<void> => {
  const earlierLink = linksByHref.get(href);
  const isOnPage = !earlierLink && [...document.styleSheets].some((sheet) => sheet.href === href);
  if (isOnPage) return;
  // each attempt needs a new element, because a <link> that has failed never loads again
  const link = Object.assign(document.createElement("link"), { rel: "stylesheet" });
  if (earlierLink) earlierLink.replaceWith(link);
  else document.head.append(link);
  linksByHref.set(href, link);
  await fetchClientText(href);
  const loadingPromise = waitForLoad(link, href);
  link.href = href;
  await loadingPromise;
});

const prefetchModule = shareWorkPerKey(once, async (address: string): Promise<void> => {
  const isOnPage = [...document.scripts].some(({ src }) => src === address);
  if (!isOnPage) await fetchClientText(address);
});

/**
 * The build replaces each `import()` by a call of this function (scripts/lazy-loading.ts). `files` are all scripts and
 * styles that the imported module needs, including its own.
 */
export async function fetchAndImport<T>(
  importModule: () => Promise<T>,
  files: readonly string[],
  importer: string,
): Promise<T> {
  const addresses = files.map((file) => new URL(file, importer).href);
  await Promise.all(addresses.map((address) => (address.endsWith(".css") ? loadStyle : prefetchModule)(address)));
  return importModule();
}

/** Retries after 1 and 2 seconds, to survive a short loss of connection. */
export async function retryLoading<T>(load: () => Promise<T>): Promise<T> {
  // the phone app loads from its own disk, where a retry can't help
  for (const delayMs of environment.isNative ? [] : [1000, 2000]) {
    try {
      return await load();
    } catch {
      await pause(delayMs);
    }
  }
  return load();
}
