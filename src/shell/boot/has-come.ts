/**
 * Decides for the whole page whether a script or a style has come. Browsers say so of whatever a proxy or a hotel answers in
 * its place: here that is a load that failed, for every loader, and none of them keeps it.
 */

const pageAsScript = /(Unexpected token|expected expression, got) '<'$/;
/** Of the script that has just run: nothing comes between that and its event. */
let wasPage = false;

addEventListener(
  "error",
  (event) => {
    if (!pageAsScript.test(event.message ?? "")) return;
    wasPage = true;
    // nobody can do anything about it
    event.stopImmediatePropagation();
    event.preventDefault();
  },
  true,
);

function hasCome(part: EventTarget | null): boolean {
  if (part instanceof HTMLScriptElement) return !wasPage;
  // a page is a style without any rules; those of another host may not be looked at
  const isOwn = part instanceof HTMLLinkElement && part.rel === "stylesheet" && part.href.startsWith(location.origin);
  return !isOwn || part.sheet?.cssRules.length !== 0;
}

document.addEventListener(
  "load",
  (event) => {
    const isHere = hasCome(event.target);
    wasPage = false;
    if (isHere) return;
    event.stopImmediatePropagation();
    event.target!.dispatchEvent(new Event("error"));
  },
  true,
);
