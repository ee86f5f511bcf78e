/** Part of each page's inline script: shows a button "Try again" if the page's own script or style doesn't load. */
import { pause } from "../../core/pause.ts";

declare global {
  /** The page's own script calls this as soon as it runs. The button then isn't needed. */
  var markPageAsStarted: (() => void) | undefined;
}

/** The button appears if the page's script hasn't run after this many ms. Dead connections fail only after minutes. */
const startTimeoutMs = 20_000;

const reloadButton = Object.assign(document.createElement("button"), { className: "reload", textContent: "Try again" });
reloadButton.onclick = async () => {
  // hide it instead of removing it: `stop` makes files fail, and their errors would add a removed button again
  reloadButton.hidden = true;
  // browsers open six connections to a server: if all are dead, the reload would wait for them
  stop();
  // the browser may have cached a captive portal's response, so load the files again
  const scriptsAndLinks = document.querySelectorAll<HTMLScriptElement & HTMLLinkElement>("script[src],link[href]");
  const requests = Array.from(scriptsAndLinks, ({ src, href }) => fetch(src || href, { cache: "reload" }));
  await Promise.race([Promise.allSettled(requests), pause(5000)]);
  location.reload();
};
const offerReload = () => document.documentElement.append(reloadButton);

let hasPageStarted = false;
let isPageBroken = false;

function offerReloadIfBroken({ target, type }: Event): void {
  const element = target as Partial<HTMLScriptElement & HTMLLinkElement>;
  if (!element.matches?.("script[type=module],#app~link")) return;
  // a captive portal answers with HTML: that "loads", but has no rules and runs nothing
  isPageBroken ||= type === "error" || (element.sheet ? element.sheet.cssRules.length === 0 : !hasPageStarted);
  if (isPageBroken) offerReload();
}

// the phone app repairs its own files: see rescue.js
if (localStorage.getItem("bIsNative") !== "true") {
  // listen on the document, because `load` events of elements don't reach the window
  for (const type of ["error", "load"]) document.addEventListener(type, offerReloadIfBroken, true);
  const reloadOfferTimer = setTimeout(offerReload, startTimeoutMs);
  globalThis.markPageAsStarted = () => {
    hasPageStarted = true;
    clearTimeout(reloadOfferTimer);
    if (!isPageBroken) reloadButton.remove();
  };
}
