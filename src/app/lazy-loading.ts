/**
 * Scripts and styles that come after the page. Browsers remember a module that got lost until the page is loaded anew, and
 * wait for ever on a connection that has died. So all of it comes by `fetch` first, and from the browser's cache into the page.
 */
import { once, perKey } from "../core/shared-work.ts";
import { textAt } from "./page.ts";

/** Others find by its id what has come. */
function arrival(element: HTMLScriptElement | HTMLLinkElement, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    element.onload = () => {
      element.id = address;
      resolve();
    };
    element.onerror = () => reject(new Error(`Unable to load ${address}`));
  });
}

/** Scripts, and lists of them, that somebody has requestedScripts for. */
export const requestedScripts = new Map<unknown, Promise<unknown>>();

/** Waits for all of them, also for what the scripts in them ask for. */
export async function whenScriptsLoaded(): Promise<void> {
  for (let done = 0; done < requestedScripts.size; ) {
    done = requestedScripts.size;
    await Promise.allSettled(requestedScripts.values());
  }
}

async function runScript(src: string): Promise<void> {
  await textAt(src);
  const script = Object.assign(document.createElement("script"), { src, async: false });
  const hasRun = arrival(script, src);
  document.head.append(script);
  await hasRun;
}

/** Each address once. */
export const loadScript = perKey(once, (src: string) => {
  const running = runScript(src);
  requestedScripts.set(src, running);
  return running;
});

/** Styles hold in the order in which they were first requestedScripts for. */
const places = new Map<string, HTMLLinkElement>();

export const loadStyle = perKey(once, async (href: string): Promise<void> => {
  const isOwn = !places.has(href) && [...document.styleSheets].some((sheet) => sheet.href === href);
  if (isOwn) return;
  const link = places.get(href) ?? Object.assign(document.createElement("link"), { rel: "stylesheet" });
  if (!places.has(href)) document.head.append(link);
  places.set(href, link);
  await textAt(href);
  const isThere = arrival(link, href);
  link.href = href;
  await isThere;
});

const fetchModule = perKey(once, async (address: string): Promise<void> => {
  const isRunning = [...document.scripts].some(({ src }) => src === address);
  if (!isRunning) await textAt(address);
});

/** Every `import()` of the client passes through it: the build names the files that the part needs, itself included. */
export async function loadPart<T>(load: () => Promise<T>, files: readonly string[], importer: string): Promise<T> {
  const addresses = files.map((file) => new URL(file, importer).href);
  await Promise.all(addresses.map((address) => (address.endsWith(".css") ? loadStyle : fetchModule)(address)));
  return load();
}
