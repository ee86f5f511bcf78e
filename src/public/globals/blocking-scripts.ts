/**
 * Third-party code expects that a script has run when the function that loads it returns. That needs a synchronous request
 * and `eval`. The phone app allows `eval`, and a browser only if the page's Content-Security-Policy does.
 */
import { GlobalErrorHandler } from "../../app/boxes.ts";
import { isValidFileReply, type Reply } from "../../app/reply.ts";

declare global {
  var CapacitorWebXMLHttpRequest: Pick<XMLHttpRequest, "open"> | undefined;
}

/** Requests a file. The page is blocked until it has loaded. */
export function requestFileSync(address: string): Reply {
  const request = new XMLHttpRequest();
  // Capacitor replaces `open` in the phone app, and its function can't send synchronous requests
  const { open } = globalThis.CapacitorWebXMLHttpRequest ?? request;
  open.call(request, "GET", address, false);
  request.send();
  return { status: request.status, header: (name) => request.getResponseHeader(name), text: request.responseText };
}

// biome-ignore lint/security/noGlobalEval: only for scripts of modules that the company has installed
const runInGlobalScope = eval;

/** True if `runScriptNow` works. */
export function canRunScriptsNow(): boolean {
  try {
    return runInGlobalScope("true");
  } catch {
    return false;
  }
}

/**
 * Runs a text like the content of a <script> element. Without these changes, `eval` would keep names to itself: those that
 * are declared with `class`, `const` or `let`, and all names of a text that begins with "use strict".
 */
function runScriptText(text: string, address: string): void {
  const evaluateInScript = runInGlobalScope(
    `0;${text}\n;(function () { return eval(arguments[0]) })\n//# sourceURL=${encodeURI(address)}`,
  );
  const shareNames = (declaration: RegExp, describeProperty: (name: string) => PropertyDescriptor) => {
    for (const name of new Set(Array.from(text.matchAll(declaration), ([, declared = ""]) => declared))) {
      if (name in globalThis) continue;
      try {
        // throws if the name is only in a comment or inside a function
        evaluateInScript(name);
        Object.defineProperty(globalThis, name, { configurable: true, ...describeProperty(name) });
      } catch {}
    }
  };
  // a variable can get another value later
  shareNames(/\blet\s+([\w$]+)/g, (name) => ({
    get: evaluateInScript(`() => ${name}`),
    set: evaluateInScript(`(function () { ${name} = arguments[0] })`),
  }));
  shareNames(/\b(?:class|const)\s+([\w$]+)/g, (name) => ({ value: evaluateInScript(name), writable: true }));
}

/** The address of a loaded script or style sheet is the id of its element. */
export const isLoaded = (address: string): boolean => document.getElementById(address) !== null;

/** Runs a script before it returns, but each address only once. Throws if the script can't be loaded. */
export function runScriptNow(address: string): void {
  if (isLoaded(address)) return;
  const reply = requestFileSync(address);
  if (!isValidFileReply(reply)) throw new Error(`Unable to load ${address}: ${reply.status}`, { cause: reply.status });
  document.head.append(Object.assign(document.createElement("script"), { id: address, type: "text/plain" }));
  try {
    runScriptText(reply.text, address);
  } catch (error) {
    // as with a <script> element, the caller goes on
    GlobalErrorHandler(error, address);
  }
}
